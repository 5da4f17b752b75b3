import { fileURLToPath } from 'node:url'
import { defineConfig } from 'electron-vite'
import { defineBuildSettings } from '#scripts/build-settings.ts'
import page from './vite.config.ts'

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export default defineConfig({
  main: {
    define: defineBuildSettings(),
    build: { outDir: folder('out/main'), rollupOptions: { input: { index: folder('main/index.ts') } } },
  },
  preload: {
    build: {
      outDir: folder('out/bridge'),
      // A sandboxed window's script can't load further files, nor ES modules: each is one CommonJS file.
      isolatedEntries: true,
      externalizeDeps: false,
      rollupOptions: {
        input: {
          index: folder('bridge/index.ts'),
          'permission-guide': folder('bridge/permission-guide.ts'),
          'recorder-overlay': folder('bridge/recorder-overlay.ts'),
          'windows-capture': folder('bridge/windows-capture.ts'),
        },
        output: { format: 'cjs', entryFileNames: '[name].cjs' },
      },
    },
  },
  renderer: page,
})
