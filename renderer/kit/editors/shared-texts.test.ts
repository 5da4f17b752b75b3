/*
 * Runs `createSharedTexts` against small services in memory that tidy, refuse, lose answers or go
 * out, and checks what ends up stored. Most tests first bring about a failure, then change the
 * flags or the stored text, as others would, and save again through the same `save`. That order
 * matters, because the second call relies on what the first one left in the maps of the shared
 * texts.
 */
import { expect, test } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { mergeText } from './merge-text.ts'
import { createSharedTexts } from './shared-texts.ts'

/** A text at a service that takes off blanks, and refuses to replace what no longer stands there. */
function share(stored: string) {
  // With `losesAnswer` a write is stored and then fails; with `isOut` reading can't tell what
  // stands there either. Both together make an outage that the text still got through.
  const service = { stored, writes: 0, losesAnswer: false, isOut: false }
  const texts = createSharedTexts()
  const place = {
    async write(text: string, expected: string) {
      service.writes += 1
      // Compared to the letter, so even a blank at the end of `expected` gets a write refused.
      if (expected !== service.stored) throw new AnswerError('This was changed elsewhere', 409)
      service.stored = text.trim()
      if (service.losesAnswer) throw new Error('Connection lost')
      return service.stored
    },
    read: async () => (service.isOut ? undefined : service.stored),
  }
  // Every save of one `share` uses the same key, so each call builds on the one before.
  const save = (text: string, replaced: string, merge?: typeof mergeText, isRepeated?: boolean) =>
    texts.save('text', text, replaced, { ...place, merge, isRepeated })
  return { service, save }
}

test('what the service has tidied is replaced all the same, and at once from then on', async () => {
  const { service, save } = share('One')
  await save('Two ', 'One ')
  // "One " is refused, as "One" stands there. That differs only in blanks, so a second write
  // follows unasked: two writes. The next save already expects the tidied "Two" and needs just
  // one, the third.
  expect(service).toMatchObject({ stored: 'Two', writes: 2 })
  await save('Three', 'Two ')
  expect(service).toMatchObject({ stored: 'Three', writes: 3 })
})

test('what one person writes alone stays as it is, however the service writes lists and rules', async () => {
  let stored = 'One'
  const { save } = createSharedTexts()
  // Takes no `expected` and refuses nothing, so only a needless merge could spoil the text.
  const write = async (text: string) => {
    stored = text.replace(/^---$/gm, '***').replace(/^- /gm, '-   ')
    return stored
  }
  const texts = ['One', 'One\n\n---\n\n- [ ] Two\n- Three', 'One\n\n- [x] Two\n- Three', 'One\n\n- [x] Two']
  // The entries count from 0 in the shortened list, so `texts[index]` is the text before `text`.
  for (const [index, text] of texts.slice(1).entries())
    await save('text', text, texts[index] ?? '', { write, read: async () => stored, merge: mergeText })
  expect(stored).toBe('One\n\n-   [x] Two')
})

test('a text whose answer is lost is saved', async () => {
  const { service, save } = share('One')
  service.losesAnswer = true
  expect(await save('Two', 'One')).toBe('Two')
  // Reading finds "Two" in place, which counts as the answer, so nothing is sent again.
  expect(service.writes).toBe(1)
})

test('what others wrote is refused once and then replaced, or else merged', async () => {
  const { service, save } = share('By Ana')
  await expect(save('By Ben', 'One')).rejects.toThrow('changed elsewhere')
  expect(service.stored).toBe('By Ana')
  // The refusal has noted "By Ana" as what stands there, so the same call now expects that and
  // gets through.
  expect(await save('By Ben', 'One')).toBe('By Ben')

  const notes = share('One, by Ana\n\nTwo')
  expect(await notes.save('One\n\nTwo, by Ben', 'One\n\nTwo', mergeText)).toBe('One, by Ana\n\nTwo, by Ben')
})

test('a text that arrived just before an outage is written on, not repeated, also when others changed it', async () => {
  const outage = { losesAnswer: true, isOut: true }
  const { service, save } = share('Agenda')
  Object.assign(service, outage)
  await expect(save('Agenda\n\nCall An', 'Agenda', mergeText)).rejects.toThrow('Connection lost')
  Object.assign(service, { losesAnswer: false, isOut: false })
  // "Call An" turns out to have arrived, so it becomes the original in place of "Agenda". It is
  // also all that stands there, so the new text is written without a merge.
  expect(await save('Agenda\n\nCall Ana', 'Agenda', mergeText)).toBe('Agenda\n\nCall Ana')

  Object.assign(service, outage)
  const mine = 'Agenda\n\nCall Ana\n\nWrite to B'
  await expect(save(mine, 'Agenda\n\nCall Ana', mergeText)).rejects.toThrow('Connection lost')
  Object.assign(service, { stored: `${service.stored}\n\nBy Ana`, losesAnswer: false, isOut: false })
  // All new words of `mine` are found in order above "By Ana", so only the "en" typed since is
  // merged in.
  expect(await save(`${mine}en`, 'Agenda\n\nCall Ana', mergeText)).toBe(`${mine}en\n\nBy Ana`)

  // Also in the same line
  const shown = `${mine}en`
  Object.assign(service, outage)
  await expect(save(`${shown} today`, shown, mergeText)).rejects.toThrow('Connection lost')
  const stored = service.stored.replace('today', 'today at noon')
  Object.assign(service, { stored, losesAnswer: false, isOut: false })
  expect(await save(`${shown} today\n\nCall Cem`, shown, mergeText)).toBe(`${stored}\n\nCall Cem`)

  // Without `merge`, another try is made only because "One a", which stands there, is one of the
  // texts sent from here.
  const title = share('One')
  Object.assign(title.service, outage)
  await expect(title.save('One a', 'One')).rejects.toThrow('Connection lost')
  Object.assign(title.service, { losesAnswer: false, isOut: false })
  expect(await title.save('One and two', 'One')).toBe('One and two')
})

test('what an outage held back stays when others write meanwhile, also below a table that the editor writes otherwise', async () => {
  const { service, save } = share('One\n\n|Shop|\n|---|\n|Ghent|\n\nTwo')
  const replaced = service.stored
  const text = (one: string, two: string) => `${one}\n\n| Shop  |\n| ----- |\n| Ghent |\n\n${two}`
  const mine = text('One', 'Two, from the train')
  Object.assign(service, { losesAnswer: true, isOut: true })
  await expect(save(mine, replaced, mergeText)).rejects.toThrow('Connection lost')
  // It hadn't arrived.
  Object.assign(service, { stored: text('One, from the office', 'Two'), losesAnswer: false, isOut: false })
  // Of the new words "from", "the" and "train", the office's text has two, and of their three
  // pairs only "from the". So `mine` counts as not arrived, and the merge starts from `replaced`.
  expect(await save(mine, replaced, mergeText)).toBe(text('One, from the office', 'Two, from the train'))
})

test('what an outage held back stays when somebody else has made a part of the same changes', async () => {
  const { service, save } = share('Call Ana on Monday at noon')
  const mine = 'Call Ana\n\nWrite to Ben'
  Object.assign(service, { losesAnswer: true, isOut: true })
  await expect(save(mine, service.stored, mergeText)).rejects.toThrow('Connection lost')
  // It hadn't arrived.
  Object.assign(service, { stored: 'Call Ana\n\nAsk Cem', losesAnswer: false, isOut: false })
  // None of "Write", "to" and "Ben" stands there, so the shared removal of "on Monday at noon"
  // isn't taken for an arrival.
  expect(await save(mine, 'Call Ana on Monday at noon', mergeText)).toBe('Call Ana\n\nAsk Cem\nWrite to Ben')
})

test('what arrived from a former page is not repeated, also where others have written on both sides of it', async () => {
  const { save } = share('Call Ana today, please')
  // Words that neither "Call" nor "Call today" has are left out before pairs are compared, so
  // "Ana" doesn't part "Call" from "today". The text counts as arrived, and merging adds nothing
  // to what stands there.
  expect(await save('Call today', 'Call', mergeText, true)).toBe('Call Ana today, please')
})
