import { createRoot } from 'react-dom/client'
import type { PermissionGuideBridge } from '#bridge/contract.ts'
import { isLocaleCode } from '#common/locales.ts'
import { setLocale } from '#renderer/data/texts.ts'
import { PermissionGuide } from './permission-guide.tsx'
import '#renderer/styles/layers.css'

declare const permissionGuide: PermissionGuideBridge

const query = new URLSearchParams(location.search)
const locale = query.get('locale')
// Its texts lie beside the page; should they be damaged, English is better than nothing.
if (isLocaleCode(locale)) await setLocale(locale).catch(() => {})

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <div className="floating-window">
      <PermissionGuide bridge={permissionGuide} audio={query.has('audio')} />
    </div>,
  )
