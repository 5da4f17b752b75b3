import type { DesktopBridge } from '#bridge/contract.ts'

/** The desktop app's main process; undefined in a browser. */
export const desktop = (globalThis as { desktop?: DesktopBridge }).desktop
