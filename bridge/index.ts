import { contextBridge, ipcRenderer } from 'electron'
import { createDesktopBridge } from './desktop-bridge.ts'

contextBridge.exposeInMainWorld('desktop', createDesktopBridge(ipcRenderer, process.platform))
