import type { Plugin } from 'vite'

/**
 * Has Chromium compile the functions of each file while that arrives, not one by one when the page first calls them.
 * For the desktop app's files it remembers nothing from the last start.
 */
export function compileAhead(): Plugin {
  return {
    name: 'compile-ahead',
    apply: 'build',
    generateBundle: {
      // Nothing may stand above the mark.
      order: 'post',
      handler(_options, files) {
        for (const file of Object.values(files)) {
          if (file.type === 'chunk') file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
        }
      },
    },
  }
}
