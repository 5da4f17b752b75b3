/*
 * Shows the kit's components with made-up bots, people and meetings. KitPieces is a block of small
 * pieces that gallery.tsx places among its sections, while the components behind kitScreens each
 * fill a page. PhoneShell is the working base of most of them: it keeps its own list, search and
 * opened meeting, and draws a dialog, sheet or toaster passed as its child after the dock. The
 * sample arrays are shared and never changed, so each screen starts from the same rows.
 */
import { Archive, Mail, Pin } from 'lucide-react'
import { type ReactElement, useEffect, useState } from 'react'
import { toast } from 'sonner'
import type { Person } from '#common/records/person.ts'
import { t } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { FailedPart } from '#renderer/kit/error-boundary.tsx'
import { icons, MeetingPlatformIcon } from '#renderer/kit/meeting-platform-icon.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { mobileScreenTransition } from '#renderer/kit/phone/mobile-screen-transition.ts'
import { MobileSheetHeader } from '#renderer/kit/phone/mobile-sheet-header.tsx'
import { SwipeReference } from '#renderer/kit/phone/swipe-reference.tsx'
import { ResizeHandle } from '#renderer/kit/resize-handle.tsx'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { MobileLibrarySearch } from '#renderer/shell/phone/mobile-library-search.tsx'
import { MobileTabIcon } from '#renderer/shell/phone/mobile-tab-icon.tsx'
import './kit.css'

const nothing = () => {}

/**
 * The name is the React key wherever bots are listed and so has to be unique. KitPieces repeats
 * the first two at the large size, which gives one busy and one idle bot, so their order matters.
 */
const bots = [
  {
    name: 'Research Desk',
    color: '#a68bfa',
    busy: true,
    preview: 'I compared the three offers. The second…',
  },
  { name: 'Follow-up', color: '#60a886', busy: false, preview: 'Sent to everyone who was there.' },
  { name: 'Travel', color: '#dc9e7e', busy: false, preview: 'There is a train at 9:12 with one change.' },
  { name: 'Ines’ assistant', color: '#79b9cf', busy: false, preview: 'Shall I move the review to Thursday?' },
  { name: 'Numbers', color: '#d8b47c', busy: true, preview: 'Reading the March report' },
]

const person = (name: string, more: Partial<Person> = {}): Person => ({
  id: name,
  name,
  email: `${name.split(' ')[0]?.toLowerCase()}@example.com`,
  is_self: false,
  ...more,
})

/**
 * One entry is marked as the user, so both cases of `isSelf` are drawn.
 */
const people = [
  person('Mira Lindqvist', { is_self: true }),
  person('Jonas Weber'),
  person('Aiko Tanaka'),
  person('Priya Raman'),
]

/**
 * The title doubles as identity in PhoneShell: it is the React key, the value that marks a meeting
 * as opened, and what deletion compares. Two meetings with one title would be deleted together.
 */
const meetings = [
  { title: 'Weekly design review', source: 'google_meet', when: 'Today, 10:00' },
  { title: 'Pricing with Northwind', source: 'teams', when: 'Today, 14:30' },
  { title: 'Call with Jonas', source: 'phone_call', when: 'Yesterday, 17:05' },
  { title: 'Hiring: second interview', source: 'zoom', when: 'Monday, 9:00' },
  { title: 'Walk with Aiko', source: 'microphone', when: 'Monday, 12:15' },
]

/** The kit's pieces that fit on the page beside each other. */
export function KitPieces() {
  // The parent owns the width. ResizeHandle reports a new one through `onChange`, and the pane and
  // the handle both read it back from here; the start value lies inside the 200 to 380 given as
  // limits.
  const [width, setWidth] = useState(260)
  // The large avatars reuse names as keys without a clash, since React compares keys only within
  // one array. In the row of sources, icon keys starting with 'phone' are left out and
  // 'phone_call' and 'desktop' added by hand, while the row after it shows every image in `icons`.
  // The tab icons come as three names times two states, six in all.
  return (
    <div className="kit-pieces">
      <div className="row">
        {bots.map((bot) => (
          <Avatar key={bot.name} bot={bot} />
        ))}
        {bots.slice(0, 2).map((bot) => (
          <Avatar key={bot.name} bot={bot} large />
        ))}
      </div>
      <div className="row">
        {people.map((each) => (
          <PersonTooltip key={each.id} name={each.name} email={each.email} isSelf={each.is_self}>
            <button type="button" className="button small quiet">
              <PersonAvatar person={each} name={each.name} />
              {each.name}
            </button>
          </PersonTooltip>
        ))}
      </div>
      <div className="row">
        {[...Object.keys(icons).filter((icon) => !icon.startsWith('phone')), 'phone_call', 'desktop'].map(
          (source) => (
            <span key={source} className="row tight">
              <MeetingPlatformIcon source={source} />
              {source}
            </span>
          ),
        )}
      </div>
      <div className="row">
        {Object.entries(icons).map(([name, image]) => (
          <img key={name} src={image} alt={name} width={40} height={40} />
        ))}
      </div>
      <div className="row">
        {(['calendar', 'actions', 'team'] as const).flatMap((name) =>
          [true, false].map((selected) => (
            <MobileTabIcon key={`${name}-${selected}`} name={name} selected={selected} />
          )),
        )}
      </div>
      <div className="kit-pane" style={{ width }}>
        Drag the edge
        <ResizeHandle label="Resize sidebar" width={width} min={200} max={380} onChange={setWidth} />
      </div>
    </div>
  )
}

/**
 * The texts go through `t()` inside the component, so they are looked up at render and not on
 * import. The two buttons have no handlers, and closing leads to the empty function, so the dialog
 * stays open.
 */
function DialogScreen() {
  return (
    <PhoneShell>
      <Dialog title={t('Bot settings')} onClose={nothing}>
        <h2>{t('Bot settings')}</h2>
        <label className="field kit-dialog-field">
          <span className="label">{t('Name')}</span>
          <input className="text-input" defaultValue="Research Desk" />
        </label>
        <div className="modal-actions">
          <button type="button" className="button">
            {t('Cancel')}
          </button>
          <button type="button" className="button primary">
            {t('Save')}
          </button>
        </div>
      </Dialog>
    </PhoneShell>
  )
}

function ToastScreen() {
  // Toasts are raised in an effect because React runs the effects of children before those of
  // their parent: whatever Toaster sets up in its own effects is in place by then. The empty
  // dependency list keeps later renders from raising them again.
  useEffect(() => {
    toast.error(t('Could not save. Your draft is kept.'), {
      action: { label: t('Retry'), onClick: nothing },
    })
    toast.success(t('Meeting notes and action items are ready.'), { description: 'Weekly design review' })
    // Toasts live outside this component, so unmounting alone would leave them standing. Called
    // without an id, `dismiss` removes all of them; `void` discards its result, since a cleanup
    // should return nothing.
    return () => void toast.dismiss()
  }, [])
  return (
    <PhoneShell>
      <Toaster expand />
    </PhoneShell>
  )
}

/**
 * The dialog's own close button is switched off because MobileSheetHeader brings the controls for
 * closing and confirming. The title is given twice, to the dialog and to the header that shows it
 * in the sheet.
 */
function SheetScreen() {
  return (
    <PhoneShell>
      <Dialog title={t('Assignees')} showClose={false} focusInput={false} onClose={nothing}>
        <MobileSheetHeader
          title={t('Assignees')}
          confirmLabel={t('Save')}
          onClose={nothing}
          onConfirm={nothing}
        />
        <ul className="kit-people">
          {people.map((each) => (
            <li key={each.id}>
              <PersonAvatar person={each} name={each.name} />
              {each.name}
            </li>
          ))}
        </ul>
      </Dialog>
    </PhoneShell>
  )
}

/**
 * Gives SwipeReference its full set of actions: one on each side, a menu, a preview and deletion.
 * `onDelete` has to return a promise, and here it resolves without removing anything, so the row
 * stays in the data; in PhoneShell deletion really takes the row out.
 */
function RowsScreen() {
  return (
    <main>
      <MobileAnimatedList as="ul" className="kit-rows">
        {bots.map((bot) => (
          <li key={bot.name}>
            <SwipeReference
              deleteLabel={`Delete ${bot.name}`}
              menuLabel={bot.name}
              onDelete={async () => {}}
              leadingAction={{
                label: `Mark as unread ${bot.name}`,
                icon: <Mail size={22} />,
                onSelect: nothing,
              }}
              trailingAction={{ label: `Pin ${bot.name}`, icon: <Pin size={22} />, onSelect: nothing }}
              menuActions={[
                { label: 'Mark as unread', icon: <Mail size={20} />, onSelect: nothing },
                { label: 'Hide', icon: <Archive size={20} />, onSelect: nothing },
              ]}
              preview={<div className="kit-preview">{bot.preview}</div>}
            >
              <button type="button" className="kit-row">
                <Avatar bot={bot} large />
                <span>
                  <b>{bot.name}</b>
                  <small>{bot.preview}</small>
                </span>
              </button>
            </SwipeReference>
          </li>
        ))}
      </MobileAnimatedList>
    </main>
  )
}

/** A small phone app: a list, a meeting on top of it, a search and the dock. */
function PhoneShell({ children }: { children?: ReactElement }) {
  // Holds the title of the opened meeting; undefined means the list is showing.
  const [opened, setOpened] = useState<string>()
  const [searching, setSearching] = useState(false)
  // The filter reads this text alone, lower-cased on both sides: 'CALL' finds "Call with Jonas".
  // The empty string is contained in every title, so the whole list shows at first.
  const [query, setQuery] = useState('')
  // A copy in state, not the shared array, is what deletion shortens: `filter` makes a new array,
  // so a fresh mount has all the rows again. The updater form works on the latest rows even when
  // two deletions overlap.
  const [list, setList] = useState(meetings)
  // A title means going forward and undefined means going back. The state change is handed over as
  // a callback, so the transition decides when it runs; calling `setOpened` before it would swap
  // the content ahead of the transition.
  const go = (title: string | undefined) =>
    mobileScreenTransition(title ? 'push' : 'pop', () => setOpened(title))
  // Changing the key on `main` makes React discard that element and build a new one, so scroll
  // position does not carry over between the list and a meeting. Header, dock and `children` sit
  // outside it and keep their state. The dock is for show: 'calendar' is always the selected one
  // and its buttons have no handlers.
  return (
    <div className="shell kit-shell">
      <header>
        <MobileLibrarySearch
          active={searching}
          query={query}
          onQuery={setQuery}
          onClose={() => setSearching(false)}
        >
          {opened ? (
            <button type="button" className="button quiet" onClick={() => go(undefined)}>
              {t('Back')}
            </button>
          ) : (
            <h1>{t('Meetings')}</h1>
          )}
          <button type="button" className="button quiet" onClick={() => setSearching(true)}>
            {t('Search')}
          </button>
        </MobileLibrarySearch>
      </header>
      <main key={opened} data-mobile-stack-scroll={opened ?? 'list'}>
        {opened ? (
          <h2>{opened}</h2>
        ) : (
          <MobileAnimatedList as="ul" className="kit-rows" allSizes>
            {list
              .filter(({ title }) => title.toLowerCase().includes(query.toLowerCase()))
              .map(({ title, source, when }) => (
                <li key={title}>
                  <SwipeReference
                    onReference={nothing}
                    onDelete={async () => setList((rows) => rows.filter((row) => row.title !== title))}
                  >
                    <button type="button" className="kit-row" onClick={() => go(title)}>
                      <span>
                        <b>{title}</b>
                        <small>
                          <MeetingPlatformIcon source={source} />
                          {when}
                        </small>
                      </span>
                    </button>
                  </SwipeReference>
                </li>
              ))}
          </MobileAnimatedList>
        )}
      </main>
      <nav className="mobile-dock kit-dock">
        {(['calendar', 'actions', 'team'] as const).map((name) => (
          <button key={name} type="button" aria-label={name}>
            <MobileTabIcon name={name} selected={name === 'calendar'} />
          </button>
        ))}
      </nav>
      {children}
    </div>
  )
}

/**
 * Creating these elements on import does not run the components; their hooks and `t()` calls wait
 * until one is rendered. 'phone-library' is the shell with nothing on top of it.
 */
export const kitScreens: Record<string, ReactElement> = {
  'failed-part': <FailedPart onRetry={nothing} />,
  dialog: <DialogScreen />,
  sheet: <SheetScreen />,
  toasts: <ToastScreen />,
  'phone-library': <PhoneShell />,
  'phone-bots': <RowsScreen />,
}
