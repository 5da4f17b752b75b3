/*
 * Fetches the hits for a query and reports them with their loading and error state. Each question
 * has a label made of the term and a retry count; an answer is stored with its label and shown
 * only while that is still the current one. So a change of term hides old hits in the same render,
 * before the effect has run.
 */
import { useEffect, useState } from 'react'
import { messageOf } from '#common/message-of.ts'
import type { TextKey } from '#common/texts.ts'
import { useApi } from '#renderer/data/account.ts'
import { type SearchHit, searchTerm } from './search-rows.ts'

const typingPause = 200
const nothing = { results: [] as SearchHit[], error: '', loading: false }
const notAList: TextKey = 'Something went wrong. Please try again.'

/** Asks the service once the typing pauses; answers to an earlier term are dropped. */
export function useSearchResults(query: string) {
  const api = useApi()
  const term = searchTerm(query)
  const [revision, setRevision] = useState(0)
  // Retrying turns "0:meet" into "1:meet", which runs the effect again though the term is the
  // same.
  const asked = `${revision}:${term}`
  const [answer, setAnswer] = useState({ ...nothing, asked: '' })

  useEffect(() => {
    if (!term) return
    let isDropped = false
    const timer = setTimeout(async () => {
      const found = await api<SearchHit[]>(`/search?q=${encodeURIComponent(term)}`).then(
        (results) => (Array.isArray(results) ? { ...nothing, results } : { ...nothing, error: notAList }),
        (error: unknown) => ({ ...nothing, error: messageOf(error) }),
      )
      if (!isDropped) setAnswer({ ...found, asked })
    }, typingPause)
    // Clearing the timer stops a request that wasn't sent yet; isDropped covers one that is
    // already on its way.
    return () => {
      isDropped = true
      clearTimeout(timer)
    }
  }, [api, term, asked])

  // Loading is true from the first key press, through the pause as well; with an empty term it
  // stays false.
  const current = answer.asked === asked ? answer : { ...nothing, loading: Boolean(term) }
  return { ...current, term, retry: () => setRevision((count) => count + 1) }
}
