/*
 * Shows the options of an open menu in a popup and passes what the user does there back to the
 * composer, which owns the query, the highlight and the choice. A menu without a place was typed:
 * the field keeps the focus and handles the keys. A menu with a place was opened by a button and
 * has its own search input, whose keys go to the same composer. Two hooks tie the popup to the
 * window: one keeps it in position, the other closes it on a press outside or a resize.
 */
import type { EditorView } from '@tiptap/pm/view'
import { Check, SquareCheck } from 'lucide-react'
import { type KeyboardEvent, memo, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { MeetingPlatformIcon } from '#renderer/kit/meeting-platform-icon.tsx'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { followKeyboard, placeBeside } from '#renderer/kit/place-beside.ts'
import { usePortions } from '#renderer/kit/use-portions.ts'
import { messageDay } from '../message-date.ts'
import type { createComposerEditor } from './composer-editor.ts'
import type { ComposerMenu, MenuOption } from './composer-menu.ts'
import './composer-menu-popup.css'

/**
 * The options arrive already filtered, and active is an index into them, not an id. The ids of the
 * rows are made from listId and that index, which is how the field or the search input names the
 * highlighted row.
 */
type ComposerMenuPopupProps = {
  composer: ReturnType<typeof createComposerEditor>
  view: EditorView
  menu: ComposerMenu
  options: readonly MenuOption[]
  active: number
  listId: string
  /** The conversation's bot, which is marked. */
  recipient: string
  /** How the meetings and actions are coming along. */
  references?: { loading: boolean; error: string; retry: () => void }
}

/** More than it has room for. */
const firstOptions = 20

/** What "@" or "#" offers, above the caret or the button that asked for it. */
export function ComposerMenuPopup({
  composer,
  view,
  menu,
  options,
  active,
  listId,
  recipient,
  references,
}: ComposerMenuPopupProps) {
  useLocale()
  const popup = useRef<HTMLDivElement>(null)
  usePlaceAboveComposer(popup, view, menu)
  useClosing(popup, composer, view, !menu.place)

  const [shown] = usePortions(options, firstOptions)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row may be highlighted in another list.
  useLayoutEffect(() => {
    // The highlighted row may not be rendered yet, in which case nothing is found and nothing
    // scrolls. The effect runs again when more rows are shown. "nearest" leaves a row that is
    // already in view where it is.
    popup.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [active, shown.length])

  const onKeyDown = (event: KeyboardEvent) => {
    // During composition, Enter and the arrows belong to the input method, so the menu must not
    // see them. Keys that the menu does not take, such as letters, go on to the input as usual.
    if (event.nativeEvent.isComposing || !composer.handleMenuKey(view, event)) return
    event.preventDefault()
    event.stopPropagation()
  }

  const isBots = menu.kind === '@'
  // In the body, the popup is not clipped by what surrounds the field. React events still bubble
  // to the composer's parents, which is why a key that was taken is stopped above.
  return createPortal(
    <div
      ref={popup}
      className="composer-menu"
      role="dialog"
      aria-label={isBots ? t('Choose bot') : t('Reference meeting or action')}
      data-dialog-popover
    >
      {menu.place && <PhoneBack leave={composer.dismiss} />}
      {menu.place && (
        <input
          className="search"
          // The button that opened the menu asked for it.
          // biome-ignore lint/a11y/noAutofocus: the search is what the menu is opened for.
          autoFocus
          value={menu.query}
          placeholder={isBots ? t('Search bots…') : t('Search meetings and actions…')}
          aria-label={isBots ? t('Search bots') : t('Search references')}
          role="combobox"
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={options[active] && `${listId}-${active}`}
          onChange={({ target }) => composer.search(target.value)}
          onKeyDown={onKeyDown}
        />
      )}
      <div
        id={listId}
        className="options"
        role="listbox"
        aria-label={isBots ? t('Bots') : t('Meetings and actions')}
      >
        {shown.map((option, index) => (
          <Option
            key={`${option.kind}:${option.id}`}
            id={`${listId}-${index}`}
            option={option}
            index={index}
            isActive={index === active}
            isRecipient={option.id === recipient}
            composer={composer}
            view={view}
          />
        ))}
      </div>
      <MenuState isEmpty={!options.length} {...references} />
    </div>,
    document.body,
  )
}

/**
 * The highlight comes as a flag instead of the active index: when it moves, the flag changes only
 * for the row left and the row reached.
 */
type OptionProps = Pick<ComposerMenuPopupProps, 'composer' | 'view'> & {
  id: string
  option: MenuOption
  index: number
  isActive: boolean
  isRecipient: boolean
}

/** There may be thousands, of which a key changes two. */
const Option = memo(function Option(props: OptionProps) {
  const { id, option, index, isActive, isRecipient, composer, view } = props
  const { kind, title, heldAt } = option
  return (
    // The keys are the field's, which keeps the focus.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    // biome-ignore lint/a11y/useFocusableInteractive: see above
    <div
      id={id}
      role="option"
      aria-selected={isActive}
      onMouseDown={(event) => event.preventDefault()}
      onMouseMove={() => !isActive && composer.highlight(index)}
      onClick={() => composer.choose(view, option)}
    >
      <OptionIcon option={option} />
      <span className="title">{title}</span>
      {kind === 'meeting' && (
        <small>
          {heldAt ? t('{{v0}} · {{v1}}', { v0: t('Meeting'), v1: messageDay(heldAt) }) : t('Meeting')}
        </small>
      )}
      {kind === 'action-item' && <small>{t('Action')}</small>}
      {isRecipient && <Check className="chosen" size={14} aria-hidden />}
    </div>
  )
})

/**
 * Only options made from bots carry a bot, so its presence decides for the avatar. Of the others,
 * a meeting shows its platform and an action a tick.
 */
function OptionIcon({ option: { kind, bot, source } }: { option: MenuOption }) {
  if (bot) return <Avatar bot={bot} />
  return (
    <span className="mark">
      {kind === 'meeting' ? <MeetingPlatformIcon source={source} /> : <SquareCheck size={14} aria-hidden />}
    </span>
  )
}

/**
 * One line below the options, the first that applies: loading, then an error, then no matches. An
 * empty list is thus not called a lack of matches while it is still loading. A menu of bots passes
 * no references, so there only emptiness counts.
 */
function MenuState({
  isEmpty,
  loading,
  error,
  retry,
}: { isEmpty: boolean } & Partial<NonNullable<ComposerMenuPopupProps['references']>>) {
  if (loading) {
    return (
      <p className="state">
        <LoadingSpinner label={t('Loading references')} />
        {t('Loading references')}
      </p>
    )
  }
  if (error) {
    return (
      <p className="state" role="alert">
        {error}
        <button type="button" className="button small" onClick={retry}>
          {t('Retry')}
        </button>
      </p>
    )
  }
  return isEmpty ? <p className="state">{t('No matches.')}</p> : null
}

/** Begins where the caret or the button is, and stands clear of the composer while that grows. */
function usePlaceAboveComposer(
  popup: { readonly current: HTMLElement | null },
  view: EditorView,
  { place }: ComposerMenu,
) {
  useLayoutEffect(() => {
    const follow = () => {
      if (!popup.current) return
      // A typed menu begins at the moving end of the selection, a button's menu at the place it
      // was given.
      const { left, top } = place ?? view.coordsAtPos(view.state.selection.head)
      const composer = view.dom.closest('.composer')?.getBoundingClientRect()
      // The anchor has no width, just a left edge. Its height is the composer's, so the popup
      // clears the whole composer and not only the caret's line. With the caret at 120 and the
      // composer's top at 500, the popup starts at 120 and ends at 492, if there is room.
      const anchor = { left, right: left, top: composer?.top ?? top, bottom: composer?.bottom ?? top }
      placeBeside(popup.current, anchor, { side: 'above', distance: 8, margin: 8 })
    }
    follow()
    const size = new ResizeObserver(follow)
    // The field grows with its text and the popup changes with its options. Either would leave the
    // popup overlapping the composer or too far from it.
    size.observe(view.dom)
    if (popup.current) size.observe(popup.current)
    const listening = new AbortController()
    const { signal } = listening
    // Scroll events of inner elements do not bubble, so the window hears of them only while
    // capturing.
    addEventListener('scroll', follow, { capture: true, passive: true, signal })
    // The search brings up a phone's keyboard, and that moves the composer.
    if (popup.current) followKeyboard(popup.current, follow, signal)
    return () => {
      size.disconnect()
      // Ends the scroll listener, and whatever followKeyboard tied to the same signal.
      listening.abort()
    }
  }, [popup, view, place])
}

/**
 * Dismisses the menu on a press outside it. What counts as outside depends on isTyped: the field
 * belongs to a typed menu, where a press just moves the caret, but not to a menu that a button
 * opened.
 */
function useClosing(
  popup: { readonly current: HTMLElement | null },
  composer: ComposerMenuPopupProps['composer'],
  view: EditorView,
  isTyped: boolean,
) {
  useEffect(() => {
    const onPress = ({ target }: Event) => {
      if (!(target instanceof Node) || popup.current?.contains(target)) return
      if (!isTyped || !view.dom.contains(target)) composer.dismiss()
    }
    // Capturing lets this run before a handler further in can stop the event. Removal has to name
    // the same phase, or the listener would stay.
    addEventListener('pointerdown', onPress, { capture: true })
    addEventListener('resize', composer.close)
    return () => {
      removeEventListener('pointerdown', onPress, { capture: true })
      removeEventListener('resize', composer.close)
    }
  }, [popup, composer, view, isTyped])
}
