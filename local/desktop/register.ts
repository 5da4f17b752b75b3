import { registerHooks } from 'node:module'

const standIn = new URL('./electron.ts', import.meta.url).href

/** From here on `import … from 'electron'` gives this process the stand-in. */
registerHooks({
  resolve: (specifier, context, nextResolve) =>
    nextResolve(/^electron(\/main|\/common)?$/.test(specifier) ? standIn : specifier, context),
})
