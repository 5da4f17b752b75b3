import { createClient } from '@supabase/supabase-js'
import { createInstance } from 'i18next'
import * as react from 'react'
import * as dom from 'react-dom'
import { createRoot } from 'react-dom/client'
import { Toaster, toast } from 'sonner'
import english from '#assets/locales/en.json'

/** What stands on the page counts as used, and so stays in the bundle. */
Object.assign(window, {
  libraries: [createClient, createInstance, react, dom, createRoot, Toaster, toast, english],
})
