import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { defineBuildSettings } from '#scripts/build-settings.ts'
import { compileAhead } from '#scripts/compile-ahead.ts'
import { contentPolicyTag } from '#scripts/content-policy.ts'
import { englishTexts } from '#scripts/english-texts.ts'
import { splitByParts } from '#scripts/split-code.ts'

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The page, built the same for the browser and the desktop app. */
export default defineConfig({
  root: folder('renderer'),
  // The desktop app opens the page as a file, so its addresses are relative.
  base: './',
  define: defineBuildSettings(),
  plugins: [react(), contentPolicyTag(), englishTexts(), compileAhead()],
  build: {
    outDir: folder('out/renderer'),
    emptyOutDir: true,
    target: 'es2024',
    // The oldest that the README names. They know `light-dark()`: rewritten for older ones, a colour would follow only
    // the root's theme.
    cssTarget: ['chrome126', 'firefox126', 'safari18'],
    // The desktop app's build would leave it as it is.
    minify: true,
    rollupOptions: {
      input: {
        index: folder('renderer/index.html'),
        // The desktop app's small windows
        overlay: folder('renderer/overlay.html'),
        recorder: folder('renderer/recorder.html'),
        'permission-guide': folder('renderer/permission-guide.html'),
      },
      output: { codeSplitting: { groups: splitByParts() } },
    },
  },
})
