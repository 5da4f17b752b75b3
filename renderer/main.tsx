import { createRoot } from 'react-dom/client'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { Gates } from '#renderer/shell/gates/gates.tsx'
import { DesktopAnalytics } from './data/analytics.ts'
import { followSystemPreferences } from './data/preferences.ts'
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
