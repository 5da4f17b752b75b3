/** The app's name, and the folder of the system's application data that keeps its files. */
export function appIdentity({ isPackaged, env }: { isPackaged: boolean; env: NodeJS.ProcessEnv }) {
  const isLivePrototype = !isPackaged && env.TD_LIVE_TRANSCRIPTION_DEV === '1'
  return isLivePrototype
    ? { name: 'Tandelo Live (Dev)', folder: 'Tandelo Live Prototype' }
    : { name: 'Tandelo', folder: 'Korvel Bots' }
}
