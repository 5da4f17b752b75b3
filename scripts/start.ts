/*
 * Builds the app first, because servePage reads the finished page into memory as soon as it is
 * called.
 */
import { fileURLToPath } from 'node:url'
import { buildApp } from './build.ts'
import { openWebApp } from './open-web-app.ts'
import { servePage } from './serve-page.ts'

await buildApp()
const page = fileURLToPath(new URL('../out/renderer', import.meta.url))
await openWebApp(({ apiUrl }) => servePage(page, apiUrl))
