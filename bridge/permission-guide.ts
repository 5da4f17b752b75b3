import { contextBridge, ipcRenderer } from 'electron'
import { type PermissionGuideBridge, permissionGuideEvents, permissionGuideSends } from './contract.ts'

const bridge: PermissionGuideBridge = {
  drag: () => ipcRenderer.send(permissionGuideSends.drag),
  close: () => ipcRenderer.send(permissionGuideSends.close),
  reveal: () => ipcRenderer.send(permissionGuideSends.reveal),
  onMotion(callback) {
    ipcRenderer.on(permissionGuideEvents.onMotion, (_event, isReduced) => callback(isReduced === true))
  },
}
contextBridge.exposeInMainWorld('permissionGuide', bridge)
