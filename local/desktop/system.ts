/** Screens, sources and settings of a computer that nobody sits at. */
import { EventEmitter } from 'node:events'
import { readPlayedCall, showCall } from '../capture/played-call.ts'
import { createPlayedPermissions } from '../capture/played-permissions.ts'
import { asElectron } from './stand-in.ts'

const permissions = createPlayedPermissions()
const area = { x: 0, y: 25, width: 1440, height: 875 }
const display = asElectron<Electron.Display>({
  id: 1,
  bounds: { x: 0, y: 0, width: 1440, height: 900 },
  workArea: area,
  scaleFactor: 1,
} as never)
export const screen = Object.assign(new EventEmitter(), {
  getCursorScreenPoint: () => ({ x: 700, y: 400 }),
  getDisplayNearestPoint: () => display,
  getDisplayMatching: () => display,
})
export const desktopCapturer = {
  getSources: async ({ types }: Electron.SourcesOptions) =>
    [
      { id: 'screen:0:0', name: 'Entire screen' },
      ...showCall(readPlayedCall())
        .openWindows()
        .map(({ id, title }) => ({ id: `window:${id}:0`, name: title })),
    ].filter(({ id }) => types.some((type) => id.startsWith(type))) as Electron.DesktopCapturerSource[],
}
export const systemPreferences = Object.assign(new EventEmitter(), {
  getMediaAccessStatus: () =>
    permissions.isAllowed('microphone')
      ? 'granted'
      : permissions.wasRefused('microphone')
        ? 'denied'
        : 'not-determined',
  askForMediaAccess: async () => permissions.ask('microphone'),
  isTrustedAccessibilityClient: () => true,
  getAnimationSettings: () => ({
    shouldRenderRichAnimation: true,
    scrollAnimationsEnabledBySystem: true,
    prefersReducedMotion: false,
  }),
})
