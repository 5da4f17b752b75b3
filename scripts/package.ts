// npm run package: makes the installers for this system. With --check, packs the app for all and starts it.
import { build } from 'electron-builder'
import { buildApp } from './build.ts'
import { checkPackage } from './package/check-package.ts'
import { packageConfiguration } from './package/configuration.ts'

await buildApp()
if (process.argv.includes('--check')) {
  for (const system of ['linux', 'win', 'mac'] as const) {
    console.log(`${system}: starts, ${((await checkPackage(system)) / 1e6).toFixed(1)} MB`)
  }
} else {
  await build({ config: packageConfiguration(process.env) })
}
