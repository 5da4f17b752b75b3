import type { Editor } from '@tiptap/core'
import { useLayoutEffect, useRef } from 'react'

/**
 * Where an editor made with `element: null` stands, for as long as that is on the page. The library's own hook makes
 * the editor while rendering and destroys it again when the page comes a moment later, as it does under `Suspense`.
 */
export function useEditorPlace(editor: Editor) {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (place.current) editor.mount(place.current)
    return () => editor.unmount()
  }, [editor])
  return place
}
