import { usePhoneLayout } from '#renderer/data/platform.ts'
import { type BackProps, BrowserBack } from '../browser-back.tsx'

/** `BrowserBack` only on a phone, for what stands beside something else in a wide window. */
export function PhoneBack({ leave }: BackProps) {
  return usePhoneLayout() && <BrowserBack leave={leave} />
}
