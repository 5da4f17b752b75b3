// npm run storm [-- seed]
import { runStorm } from './storm/run-storm.ts'

const seed = Number(process.argv[2] ?? Math.floor(Math.random() * 1e9))
if (!Number.isInteger(seed)) throw new Error('A seed is a whole number.')
console.log(`Seed ${seed}`)
const { lost, doubled, disordered, ...figures } = await runStorm(seed)
console.log({ ...figures, lost, doubled, disordered })
if ([lost, doubled, disordered].some(({ length }) => length > 0)) process.exitCode = 1
