import { registerHooks } from 'node:module'

const standIn = new URL('./electron.ts', import.meta.url).href

/** From here on `import … from 'electron'` gives this process the stand-in. */
registerHooks({
  resolve: (specifier, context, nextResolve) =>
    // A package that asks by `require` can't be sent on to an address, only given one.
    /^electron(\/main|\/common)?$/.test(specifier)
      ? { url: standIn, shortCircuit: true }
      : nextResolve(specifier, context),
})
