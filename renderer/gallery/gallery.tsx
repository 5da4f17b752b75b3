/*
 * Draws a page of samples of the kit's colours, text, buttons, fields, icons and shadows, once in
 * light and once in dark. Gallery renders Theme for each scheme, and Theme lays its samples out in
 * Section blocks. Three tables of plain strings feed it: their entries become the ends of CSS
 * custom property names, so the samples follow whatever the stylesheets define. Nothing here holds
 * state. The last section turns the keys of the screens record into `?screen=` links, the
 * parameter main.tsx reads to show one screen alone.
 */
import {
  Bell,
  Calendar,
  Check,
  FileText,
  Link,
  Mic,
  MoreHorizontal,
  Plus,
  RefreshCw,
  Search,
  Settings,
  Video,
} from 'lucide-react'
import type { ReactNode } from 'react'
import appIcon from '#assets/icon.svg'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { KitPieces } from './kit.tsx'
import { screens } from './screens.tsx'
import './gallery.css'

/**
 * Each name is written without its prefix: Theme turns 'page' into `var(--color-page)`. A name
 * with no such property behind it still gets its caption, but its swatch has no background. The
 * group titles serve only as React keys and are not drawn, so they must differ from each other.
 */
const colours = {
  Surfaces: ['page', 'sidebar', 'raised', 'well'],
  'Over any surface': ['hover', 'selected', 'pressed', 'line', 'line-strong', 'line-field'],
  Accent: ['accent', 'accent-hover', 'accent-pressed', 'accent-soft', 'focus'],
  State: ['success', 'warning', 'danger', 'recording', 'success-soft', 'warning-soft', 'danger-soft'],
}

/**
 * These take the same `--color-` prefix as the swatches but are applied to the words themselves,
 * so 'text-faint' is the word "text-faint" in that colour. That shows whether it can be read on
 * the page.
 */
const textColours = [
  'text',
  'text-soft',
  'text-faint',
  'accent-text',
  'success-text',
  'warning-text',
  'danger-text',
]

/**
 * Each key is used twice, as the paragraph's class and as the end of a property name: `title`
 * gives class "title" and `var(--font-size-title)`. Renaming a key therefore needs both the class
 * rule and the property to follow. The value is only sample wording.
 */
const typeSizes = {
  title: 'Weekly design review',
  heading: 'What we decided',
  reading: 'Notes and messages are set a little larger, with room between the lines, because they are read.',
  text: 'Lists, menus, buttons and fields',
  small: '14 minutes ago · 3 action items',
}

/** What every screen is made of, in both themes side by side. */
export function Gallery() {
  // Both themes are mounted at once, so everything inside Theme is in the document twice. An id in
  // there would be a duplicate, which is why the labels wrap their inputs instead of pointing at
  // them by id.
  return (
    <main className="gallery">
      <Theme scheme="light" />
      <Theme scheme="dark" />
    </main>
  )
}

/**
 * The scheme is used in a single place, the `color-scheme` of the article. Descendants inherit it,
 * so native controls and CSS `light-dark()` values below it follow this argument and not the
 * system's setting. The markup is otherwise the same for both.
 */
function Theme({ scheme }: { scheme: 'light' | 'dark' }) {
  // States are shown through attributes (`disabled`, `aria-pressed`, `aria-invalid`) and not
  // through handlers. The inputs use `defaultValue`, which leaves them uncontrolled: they can be
  // typed in without any state, where a bare `value` would make React hold the text fixed.
  return (
    <article style={{ colorScheme: scheme }}>
      <header>
        <BrandLogo size={36} />
        <h1>Tandelo</h1>
        <img className="app-icon" src={appIcon} alt="App icon" width={56} height={56} />
      </header>

      <Section title="Colours">
        {Object.entries(colours).map(([group, names]) => (
          <div key={group} className="swatches">
            {names.map((name) => (
              <figure key={name}>
                <i style={{ background: `var(--color-${name})` }} />
                <figcaption>{name}</figcaption>
              </figure>
            ))}
          </div>
        ))}
      </Section>

      <Section title="Text">
        {Object.entries(typeSizes).map(([size, words]) => (
          <p key={size} className={size} style={{ fontSize: `var(--font-size-${size})` }}>
            {words}
          </p>
        ))}
        <p className="row">
          {textColours.map((name) => (
            <span key={name} style={{ color: `var(--color-${name})` }}>
              {name}
            </span>
          ))}
        </p>
      </Section>

      <Section title="Buttons">
        <div className="row">
          <button type="button" className="button primary">
            Continue
          </button>
          <button type="button" className="button">
            <RefreshCw aria-hidden />
            Try again
          </button>
          <button type="button" className="button quiet">
            Cancel
          </button>
          <button type="button" className="button danger">
            Delete
          </button>
          <button type="button" className="button link">
            Show all
          </button>
        </div>
        <div className="row">
          <button type="button" className="button primary large">
            Large
          </button>
          <button type="button" className="button small">
            Small
          </button>
          <button type="button" className="button primary" disabled>
            Disabled
          </button>
          <button type="button" className="button" disabled>
            Disabled
          </button>
          <LoadingSpinner />
        </div>
        <div className="row tight">
          <IconButton title="New chat">
            <Plus aria-hidden />
          </IconButton>
          <IconButton title="Search">
            <Search aria-hidden />
          </IconButton>
          <IconButton title="Notifications" aria-pressed>
            <Bell aria-hidden />
          </IconButton>
          <IconButton title="Settings" disabled>
            <Settings aria-hidden />
          </IconButton>
          <IconButton title="More" className="small">
            <MoreHorizontal aria-hidden />
          </IconButton>
        </div>
      </Section>

      <Section title="Fields">
        <label className="field">
          <span className="label">Email address</span>
          <input className="text-input" placeholder="you@example.com" />
        </label>
        <label className="field">
          <span className="label">Meeting link</span>
          <input className="text-input" aria-invalid defaultValue="meet.example" />
          <span className="error-line">Paste the whole link.</span>
        </label>
        <label className="field">
          <span className="label">Instructions</span>
          <textarea className="text-input" rows={2} defaultValue="Send me the open points on Friday." />
          <span className="hint">Your bot reads this before each meeting.</span>
        </label>
        <input className="text-input" aria-label="Disabled" disabled defaultValue="Not yours to change" />
      </Section>

      <Section title="Icons">
        <div className="row icons">
          {[Calendar, Video, Mic, FileText, Link, Check, Bell, Search].map((Icon) => (
            <Icon key={Icon.displayName} size={16} />
          ))}
        </div>
      </Section>

      <Section title="People, bots and platforms">
        <KitPieces />
      </Section>

      <Section title="Elevation">
        <div className="row elevation">
          <div style={{ boxShadow: 'var(--shadow-control)', border: '1px solid var(--color-line-strong)' }}>
            control
          </div>
          <div style={{ boxShadow: 'var(--shadow-menu)' }}>menu</div>
          <div style={{ boxShadow: 'var(--shadow-dialog)' }}>dialog</div>
        </div>
      </Section>

      <Section title="Screens">
        <div className="row">
          {Object.keys(screens).map((name) => (
            <a key={name} href={`?screen=${name}`}>
              {name}
            </a>
          ))}
        </div>
      </Section>
    </article>
  )
}

/**
 * Supplies the h2 that belongs under the h1 of Theme, so the order of headings holds as long as
 * samples with headings of their own start at h3.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2>{title}</h2>
      {children}
    </section>
  )
}
