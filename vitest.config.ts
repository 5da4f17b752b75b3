import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { serviceCommands } from '#local/service/page-test-commands.ts'
import { defineBuildSettings } from '#scripts/build-settings.ts'
import { findProgram } from '#scripts/find-program.ts'

/**
 * Bundled before the first page test begins. A library that turned up later would be bundled anew with all others, and
 * the tests that run would have two of each: two Reacts draw nothing. So Vite may not look for more. One that is missing
 * here is read as it stands, which fails at once where it isn't a module.
 */
const pageLibraries = [
  '@radix-ui/react-alert-dialog',
  '@supabase/auth-js',
  '@supabase/realtime-js',
  '@supabase/supabase-js',
  '@tanstack/react-virtual',
  '@tiptap/core',
  '@tiptap/extension-list',
  '@tiptap/extension-table',
  '@tiptap/extensions',
  '@tiptap/extensions/undo-redo',
  '@tiptap/markdown',
  '@tiptap/pm/model',
  '@tiptap/pm/state',
  '@tiptap/pm/view',
  '@tiptap/react',
  '@tiptap/starter-kit',
  'axe-core',
  'heic-to/csp',
  'idb',
  'input-otp',
  'lucide-react',
  'marked',
  'mdast-util-gfm',
  'micromark',
  'micromark-core-commonmark',
  'micromark-extension-gfm',
  'micromark-util-subtokenize',
  'node-diff3',
  'posthog-js/dist/posthog-recorder',
  'posthog-js/no-external',
  'react-dom',
  'react-dom/client',
  'react-markdown',
  'remark-gfm',
  'sonner',
  'zustand',
  'zustand/shallow',
  'zustand/vanilla',
]

/** Only a test that fails waits this long; a computer with much else to do slows all of them down, some tenfold. */
const patience = 180_000
const patient = {
  testTimeout: patience,
  hookTimeout: patience,
  // For what the program is about to do.
  expect: { poll: { timeout: 60_000 } },
}

/**
 * Chromium now and then loses a socket before it has opened. A test page then opens another one, but waits for the first
 * until its file has failed: so that tells of the other's opening.
 */
const openingSockets = `
  const { WebSocket } = window
  let first
  window.WebSocket = class extends WebSocket {
    constructor(url, protocols) {
      super(url, protocols)
      if (!String(url).includes('/__vitest_browser_api__')) return
      first ??= this
      this.addEventListener('open', () => {
        window.WebSocket = WebSocket
        if (this !== first) first.dispatchEvent(new Event('open'))
      })
    }
  }`

/** Page code is tested in a real browser, everything else in Node. `e2e/` holds the whole-program runs. */
export default defineConfig({
  define: defineBuildSettings(),
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{common,bridge,main,local,scripts}/**/*.test.ts'],
          ...patient,
        },
      },
      {
        extends: true,
        plugins: [
          react(),
          {
            name: 'opening-sockets',
            transformIndexHtml: () => [
              { tag: 'script', children: `{${openingSockets}}`, injectTo: 'head-prepend' },
            ],
          },
        ],
        optimizeDeps: { include: pageLibraries, noDiscovery: true },
        test: {
          name: 'page',
          include: ['renderer/**/*.test.{ts,tsx}'],
          setupFiles: 'renderer/fresh-storage.test-support.ts',
          ...patient,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            connectTimeout: patience,
            provider: playwright({
              launchOptions: {
                executablePath: findProgram('chromium'),
                // A microphone that hums, and nobody to ask for it.
                args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
              },
            }),
            instances: [{ browser: 'chromium' }],
            commands: serviceCommands,
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'whole',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/build-app.ts',
          // Each runs a service, a browser and perhaps the desktop app.
          maxWorkers: '50%',
          // Without a turn of its own, it can't run with others that have another number of workers.
          sequence: { groupOrder: 1 },
          ...patient,
        },
      },
    ],
  },
})
