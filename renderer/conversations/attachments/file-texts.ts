import { isFinalRefusal, statusOf } from '#common/answer-error.ts'
import type { App } from '#renderer/app/app.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { lateError, timeLimits, within } from '#renderer/data/time-limits.ts'
import { keysLeft } from '#renderer/kit/editors/drafts-on-device.ts'
import { isSentAgain, saveLeftDraft } from '#renderer/kit/editors/inline-drafts.ts'
import { mergeText } from '#renderer/kit/editors/merge-text.ts'
import { createSharedTexts } from '#renderer/kit/editors/shared-texts.ts'
import { readFile } from './file-addresses.ts'

/** Names what is typed in a markdown file. */
export const fileDraftKey = (path: string) => `file:${path}`

type Reader = (path: string, text: string) => void

const readers = new Set<Reader>()

/** Tells what stands in a file after each save, also after one that began before somebody opened it. */
export function watchFiles(reader: Reader) {
  readers.add(reader)
  return () => void readers.delete(reader)
}

/** Saves what is typed in markdown files. What their bots write into them meanwhile stays. */
export function createFileTexts(api: Api) {
  const texts = createSharedTexts()
  return async (path: string, typed: string, replaced: string) => {
    const stored = await texts.save(path, typed, replaced, {
      async write(content, expected_content) {
        await api('/files/content', 'PATCH', { path, content, expected_content }, { timeoutMs: 30_000 })
        return content
      },
      // Also when only the answer is lost, as to a page that is loaded anew: what arrived would pass for others' words.
      async read(error) {
        try {
          const bytes = await within(timeLimits.read, readFile(path, undefined, api))
          return new TextDecoder().decode(bytes)
        } catch (failure) {
          // Told of the refusal alone, its user would have to save again what an outage holds up.
          if (statusOf(error) === 409) throw isFinalRefusal(failure) ? failure : lateError(failure)
          return undefined
        }
      },
      merge,
      isRepeated: isSentAgain(fileDraftKey(path)),
    })
    for (const tell of readers) tell(path, stored)
  }
}

/** The editor drops the line break that ends a file: to the merge it would be a change of the last paragraph. */
function merge(mine: string, original: string, theirs: string) {
  return mergeText(mine.trimEnd(), original.trimEnd(), theirs.trimEnd())
}

/** Saves what was still being written when a page went: the file may not be opened for long, and bots work with it. */
export function saveLeftFiles({ account: { id, api } }: Pick<App, 'account'>) {
  if (!id) return
  const save = createFileTexts(api)
  for (const key of keysLeft(fileDraftKey(`${id}/`))) {
    const path = key.slice(fileDraftKey('').length)
    void saveLeftDraft(key, (text, replaced) => save(path, text, replaced))
  }
}
