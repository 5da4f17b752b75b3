import { FilePlus } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { app } from '#renderer/app/app.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import './app-file-drop.css'

type AppFileDropProps = {
  /** The bot whose conversation is open. */
  target?: string | null
  onFiles: (files: File[]) => void
}

/** Lets files be dropped anywhere on the window, which never opens them itself. */
export function AppFileDrop({ target, onFiles }: AppFileDropProps) {
  useLocale()
  const [isOver, setOver] = useState(false)

  const onDrop = useEffectEvent((event: DragEvent) => {
    const items = [...(event.dataTransfer?.items ?? [])].filter(({ kind }) => kind === 'file')
    const isFolder = items.map((item) => item.webkitGetAsEntry()?.isDirectory)
    const files = [...(event.dataTransfer?.files ?? [])].filter((_, index) => !isFolder[index])
    const isTaken = event.defaultPrevented
    if (hasFiles(event)) event.preventDefault()
    if (!target || isTaken) return
    if (files.length) onFiles(files)
    if (isFolder.includes(true)) app().showError(t('Folders can’t be attached.'))
  })

  useEffect(() => {
    // Each part of the page that the pointer crosses is entered before the last one is left.
    let entered = 0
    const count = (change: number) => (event: DragEvent) => {
      if (!target || !hasFiles(event)) return
      entered = Math.max(0, entered + change)
      setOver(entered > 0)
    }
    const reset = () => {
      entered = 0
      setOver(false)
    }
    const onOver = (event: DragEvent) => {
      if (!event.dataTransfer || !hasFiles(event)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = target ? 'copy' : 'none'
    }
    const drop = (event: DragEvent) => onDrop(event)
    const listening = new AbortController()
    const { signal } = listening
    addEventListener('dragenter', count(1), { signal })
    addEventListener('dragleave', count(-1), { signal })
    addEventListener('dragover', onOver, { signal })
    addEventListener('drop', reset, { signal, capture: true })
    addEventListener('drop', drop, { signal })
    addEventListener('dragend', reset, { signal })
    addEventListener('blur', reset, { signal })
    return () => {
      listening.abort()
      reset()
    }
  }, [target])

  if (!isOver) return null
  return (
    <div className="file-drop" role="status">
      <FilePlus size={32} strokeWidth={1.5} aria-hidden />
      {t('Drop files here to add to chat')}
    </div>
  )
}

function hasFiles({ dataTransfer }: DragEvent) {
  return dataTransfer?.types.includes('Files') ?? false
}
