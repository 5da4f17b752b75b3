import { createRoot } from 'react-dom/client'
import { DesktopAnalytics } from './data/analytics.ts'
import { followSystemPreferences } from './data/preferences.ts'
import { Toaster } from './shell/kit/toaster.tsx'
import { Gates } from './shell/screens/gates/gates.tsx'
import './styles/layers.css'

followSystemPreferences()

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <>
      <DesktopAnalytics />
      <Gates />
      <Toaster />
    </>,
  )
}
