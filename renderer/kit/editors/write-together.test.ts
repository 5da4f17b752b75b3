import { expect, test } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { mergeText } from './merge-text.ts'
import { createSharedTexts } from './shared-texts.ts'

/** Whole numbers below `most`, as if by chance, and the same ones each time. */
function createChance(seed: number) {
  let state = seed
  return (most: number) => {
    state = (state * 48_271) % 2_147_483_647
    return Math.floor((state / 2_147_483_647) * most)
  }
}

/** Counts the items of the list anew, as the editor does. */
function number(text: string) {
  let count = 0
  return text.replace(/^\d+(?=\. )/gm, () => `${++count}`)
}

/** Resolves to what two people made of a text at once, and to all that they wrote, each word with the one before it. */
async function writeTogether(chance: ReturnType<typeof createChance>) {
  let stored = 'Plan\n\n- one\n- two\n\n1. three\n2. four\n\nEnd'
  const written: { word: string; before?: string }[] = []

  async function pause() {
    for (let turns = chance(12); turns > 0; turns--) await undefined
  }
  async function replace(text: string, expected: string) {
    await pause()
    if (expected !== stored) throw new AnswerError('This was changed elsewhere', 409)
    stored = text
    await pause()
    return text
  }
  async function read() {
    await pause()
    return stored
  }

  async function write(name: string) {
    const { save } = createSharedTexts()
    let seen = stored
    let text = seen
    for (let count = 0; count < 12; count++) {
      const word = `${name}${count}`
      const ends = [...text.matchAll(/\w+$/gm)]
      const { 0: before = '', index = 0 } = ends[chance(ends.length)] ?? {}
      const end = index + before.length
      const isNewLine = chance(3) === 0
      const [mark] = /^(- |\d+\. |)/.exec(text.slice(text.lastIndexOf('\n', index) + 1, end)) ?? ['']
      text = number(`${text.slice(0, end)}${isNewLine ? `\n${mark || '\n'}` : ' '}${word}${text.slice(end)}`)
      written.push({ word, before: isNewLine ? undefined : before })
      await pause()
      if (chance(3) && count < 11) continue
      const saved = await save('notes', text, seen, { write: replace, read, merge: mergeText })
      // Whoever leaves the text for a moment sees what the other one wrote.
      if (chance(2)) text = saved
      seen = text
    }
  }
  await Promise.all([write('a'), write('b')])
  return { stored, written }
}

test('each word that two people write at once stays, once, and in its line', async () => {
  for (let seed = 1; seed <= 300; seed++) {
    const { stored, written } = await writeTogether(createChance(seed))
    const words = ['Plan', 'one', 'two', 'three', 'four', 'End', ...written.map(({ word }) => word)]
    expect(stored.match(/[a-z]\w*/gi)?.sort(), `run ${seed}`).toEqual(words.sort())
    for (const { word, before } of written) {
      const place = before ? `\\b${before}\\b.* ` : '^(- |\\d+\\. |)'
      expect(stored, `run ${seed}`).toMatch(new RegExp(`${place}${word}\\b`, 'm'))
    }
  }
})
