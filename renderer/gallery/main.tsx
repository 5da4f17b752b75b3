import { createRoot } from 'react-dom/client'
import { resolveLocale } from '#common/locales.ts'
import { setLocale } from '#renderer/data/texts.ts'
import '#renderer/styles/layers.css'
import { Gallery } from './gallery.tsx'
import { screens } from './screens.tsx'

// `gallery.html?screen=code` shows one screen alone, as a browser does; `&desktop` as the desktop app does,
// `&language=de` in that language.
const query = new URLSearchParams(location.search)
document.documentElement.classList.toggle('web-app', !query.has('desktop'))

const locale = resolveLocale(query.get('language'), [])
await setLocale(locale)
document.documentElement.lang = locale

const root = document.getElementById('root')
if (root) createRoot(root).render(screens[query.get('screen') ?? ''] ?? <Gallery />)
