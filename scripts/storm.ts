// npm run storm [-- seed]
import { installTestPrograms } from './install-test-programs.ts'
import { runNotesStorm } from './storm/run-notes-storm.ts'
import { runRecordingStorm } from './storm/run-recording-storm.ts'
import { runStorm } from './storm/run-storm.ts'

installTestPrograms()
/**
 * Without an argument a whole number from 0 to 999999999 is drawn; passing the printed one again
 * repeats the choices that were drawn from it.
 */
const seed = Number(process.argv[2] ?? Math.floor(Math.random() * 1e9))
if (!Number.isInteger(seed)) throw new Error('A seed is a whole number.')
console.log(`Seed ${seed}`)
const { lost, doubled, disordered, ...figures } = await runStorm(seed)
console.log({ ...figures, lost, doubled, disordered })
const recordings = await runRecordingStorm(seed)
console.log(recordings)
const notes = await runNotesStorm(seed)
console.log(notes)
/**
 * Each entry is a list, so a single lost word or doubled message is enough to fail the run.
 */
const faults = [
  ...[lost, doubled, disordered],
  ...[recordings.lost, recordings.doubled, recordings.unwanted],
  ...[notes.lost, notes.doubled, notes.displaced, notes.outdated],
]
// Setting the code instead of exiting lets pending output be written first.
if (faults.some(({ length }) => length > 0)) process.exitCode = 1
