import type { App } from '#renderer/app/app.ts'
import { type MeetingTarget, meetingTarget, type Place, type Section } from '#renderer/app/place.ts'
import { endWith, watch } from '#renderer/app/watch.ts'
import { tabMemory } from '#renderer/data/device-memory.ts'

type Left = Pick<Place, 'section' | 'selected' | 'mobileChatReturn' | 'appsFromSettings'> & {
  meeting?: string
  /** The conversation whose link led to the meeting or the action, and to which Back returns. */
  linkedFrom?: MeetingTarget['linkedFrom']
  /** An app is connected on a page of its own, and phones seldom keep the one before it. */
  modal?: 'plugins'
}

const sections: Section[] = ['bots', 'meetings', 'action-items', 'team']

/** Leads back to where the user was when the page is loaded anew: phones often throw it out of their memory. */
export function keepPlace({ account, bots, store, get, go }: App) {
  const { id, signal } = account
  if (!id) return
  const memory = tabMemory<Left>(`place:${id}`)
  let isBack = false

  function returnOnce() {
    if (isBack || !bots.get().isReady) return
    isBack = true
    const { modal, meetingTarget: target, messageTarget } = get()
    const left = memory.read()
    // A link may have led somewhere else.
    if (left && sections.includes(left.section) && !target && !messageTarget) {
      const { meeting = '', linkedFrom, modal: sheet = null, ...place } = left
      const opened = meeting || linkedFrom ? meetingTarget(meeting, { linkedFrom }) : null
      go({ ...place, modal: modal ?? sheet, meetingTarget: opened })
    }
    watch([store], signal, () => Object.values(describe(get())), keep)
  }

  const keep = () => memory.write(describe(get()))

  // Until then, the first checks of the account have a say in what it opens on.
  watch([bots.store], signal, () => [bots.get().isReady], returnOnce)
  endWith(signal, memory.forget)
}

const describe = ({
  section,
  selected,
  mobileChatReturn,
  appsFromSettings,
  meetingTarget,
  modal,
}: Place): Left => ({
  section,
  selected,
  mobileChatReturn,
  appsFromSettings,
  meeting: meetingTarget?.id,
  linkedFrom: meetingTarget?.linkedFrom,
  modal: modal === 'plugins' ? modal : undefined,
})
