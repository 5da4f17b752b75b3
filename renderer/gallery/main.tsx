import { createRoot } from 'react-dom/client'
import '../styles/layers.css'
import { Gallery } from './gallery.tsx'
import { screens } from './screens.tsx'

// `gallery.html?screen=code` shows one screen alone, as a browser does; `&desktop` as the desktop app does.
const query = new URLSearchParams(location.search)
document.documentElement.classList.toggle('web-app', !query.has('desktop'))

const root = document.getElementById('root')
if (root) createRoot(root).render(screens[query.get('screen') ?? ''] ?? <Gallery />)
