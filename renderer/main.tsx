import { createRoot } from 'react-dom/client'
import { Gates } from '#renderer/shell/gates/gates.tsx'
import { DesktopAnalytics } from './data/analytics.ts'
import { isMac } from './data/platform.ts'
import { startPreferences } from './data/preferences.ts'
import { returnFocusAfterWork } from './kit/return-focus-after-work.ts'
import { DesktopUpdateProvider } from './settings/updates/desktop-updates.tsx'
import './styles/layers.css'

/** The texts of another language than English come over the network; they hold nobody up for longer. */
const longestWait = 2_000
await Promise.race([startPreferences(), new Promise((resolve) => setTimeout(resolve, longestWait))])

returnFocusAfterWork()

// An iPhone zooms into every field whose text is smaller than 16 px, and stays there: held sideways it has the wide
// layout with its smaller text. Two fingers zoom in all the same.
if (isMac && navigator.maxTouchPoints > 0) {
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  if (viewport) viewport.content += ', maximum-scale=1'
}

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <DesktopUpdateProvider>
      <DesktopAnalytics />
      <Gates />
    </DesktopUpdateProvider>,
  )
}
