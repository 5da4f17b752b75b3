import type { MouseEvent, ReactNode } from 'react'
import { useLocale } from '#renderer/data/texts.ts'
import { Translated } from '#renderer/data/translated.tsx'

type Opener = (address: string) => void

type LegalNoticeProps = {
  /** Where the legal pages are; the page's own origin unless given. */
  origin?: string
  /** Opens a legal page in place of the browser's own new window. */
  onOpen?: Opener
}

export function LegalNotice({ origin = '', onOpen }: LegalNoticeProps) {
  useLocale()
  return (
    <p className="legal-notice">
      <Translated
        text="By continuing, you agree to our <terms>Terms of Service</terms> and <privacy>Privacy Policy</privacy>."
        tags={{
          terms: <LegalLink address={`${origin}/terms`} onOpen={onOpen} />,
          privacy: <LegalLink address={`${origin}/privacy`} onOpen={onOpen} />,
        }}
      />
    </p>
  )
}

/** The translated text brings the words. */
function LegalLink(props: { address: string; onOpen: Opener | undefined; children?: ReactNode }) {
  const { address, onOpen, children } = props
  function open(event: MouseEvent) {
    if (!onOpen) return
    event.preventDefault()
    onOpen(address)
  }
  return (
    <a href={address} target="_blank" rel="noopener noreferrer" onClick={open}>
      {children}
    </a>
  )
}
