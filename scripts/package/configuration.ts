import { accessSync, readFileSync } from 'node:fs'
import type { Configuration } from 'electron-builder'

// macOS wants the English texts in the app's own description, and each language's in its folder.
const english = readFileSync(
  new URL('../../packaging/locales/en.lproj/InfoPlist.strings', import.meta.url),
  'utf8',
)
const usageTexts = Object.fromEntries(
  Array.from(english.matchAll(/^(\w+) = (".*");$/gm), ([, name, text]) => [name, JSON.parse(text ?? '')]),
)

/** What goes into the app that people install, and what their system is told about it. */
export function packageConfiguration({
  TANDELO_FFMPEG: ffmpegFile,
  TANDELO_UPDATE_URL: updateUrl,
  TANDELO_PUBLISHER: publisherName,
}: NodeJS.ProcessEnv) {
  // The builder only mentions a missing file, and packs the app without it.
  if (ffmpegFile) accessSync(ffmpegFile)
  if (updateUrl && new URL(updateUrl).protocol !== 'https:') {
    throw new Error('TANDELO_UPDATE_URL must begin with https: what comes from there is installed.')
  }

  /** FFmpeg lies beside the archive: the system can't start a program that is inside. */
  const ffmpeg = (name: string) =>
    ffmpegFile ? [{ from: ffmpegFile, to: `app.asar.unpacked/native/bin/${name}` }] : []

  return {
    appId: 'app.korvelbots.desktop',
    productName: 'Tandelo',
    directories: { output: 'dist', buildResources: 'packaging' },
    // Page, bridge and main process are bundled: what they import must not be packed again.
    files: [
      'out/**',
      '!out/**/.*',
      'assets/*.png',
      'assets/locales/*.json',
      'package.json',
      '!node_modules/**',
    ],
    protocols: [{ name: 'Tandelo', schemes: ['korvel-bots'] }],
    publish: updateUrl ? [{ provider: 'generic', url: updateUrl }] : null,
    npmRebuild: false,
    // The installed program serves nothing but this app. Its page is a file, so files keep their privileges.
    electronFuses: {
      runAsNode: false,
      enableNodeOptionsEnvironmentVariable: false,
      enableNodeCliInspectArguments: false,
      enableEmbeddedAsarIntegrityValidation: true,
      onlyLoadAppFromAsar: true,
      // Signs anew what the fuses changed, with a tool that only a Mac has.
      resetAdHocDarwinSignature: process.platform === 'darwin',
    },
    mac: {
      // The updater takes the zip, people the disk image.
      target: ['dmg', 'zip'],
      // From a PNG the builder makes its own, with a tool that it downloads.
      icon: 'packaging/icon.icns',
      category: 'public.app-category.productivity',
      hardenedRuntime: true,
      entitlements: 'packaging/entitlements.plist',
      entitlementsInherit: 'packaging/entitlements.plist',
      extendInfo: usageTexts,
      extraResources: [
        { from: 'packaging/locales', to: '.' },
        // The native helpers are made elsewhere. The app looks for them in the resources folder itself.
        { from: 'native/bin/mac', to: '.' },
        ...ffmpeg('ffmpeg'),
      ],
    },
    win: {
      icon: 'packaging/icon.ico',
      target: ['nsis'],
      // Updates signed by anybody else are refused.
      ...(publisherName && { signtoolOptions: { publisherName } }),
      extraResources: [
        { from: 'native/bin/win', to: '.' },
        // Lists the windows that are open. Only a computer with Windows has it among its packages.
        {
          // biome-ignore lint/suspicious/noTemplateCurlyInString: the builder fills it in.
          from: 'node_modules/@miniben90/x-win-win32-${arch}-msvc/x-win.win32-${arch}-msvc.node',
          to: 'list-windows.node',
        },
        ...ffmpeg('ffmpeg.exe'),
      ],
    },
    nsis: { oneClick: true, perMachine: false },
    linux: { icon: 'assets/icon.png', target: ['dir'], extraResources: ffmpeg('ffmpeg') },
  } satisfies Configuration
}
