const { contextBridge, ipcRenderer } = require('electron')

class Colour {
  name = process.argv.find((argument) => argument.startsWith('--colour=')).slice(9)
  paint() {}
}

contextBridge.exposeInMainWorld('bridge', {
  colour: new Colour(),
  call: (channel, value) => ipcRenderer.invoke(channel, value),
  onOpenSettings(listener) {
    const receive = (_event, request) => listener(request)
    ipcRenderer.on('open-settings', receive)
    return () => ipcRenderer.off('open-settings', receive)
  },
})
