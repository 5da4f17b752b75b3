/** Runs once before the whole-program tests, which all use the same build. */
export { buildApp as setup } from '#scripts/build.ts'
