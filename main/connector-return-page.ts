/*
 * Builds the whole HTML page that the browser gets at the end of a connection, in the app's
 * current language. The variant picks a heading and a paragraph; the rest is the same for all
 * three. The page has no script and loads nothing, because its style is inline and its logo is
 * handed in.
 */
import type { TextKey } from '#common/texts.ts'
import { getLocale, localizedHtml } from './texts.ts'

/**
 * Heading first, then paragraph. `satisfies` checks both against the known texts and still keeps
 * the three keys, from which the type of `variant` is made.
 */
const wordings = {
  expired: ['This link has expired', 'Return to Tandelo and connect your app again.'],
  connected: ['Connection successful', 'Please return to the Tandelo app.'],
  neutral: [
    'Return to Tandelo',
    'We’ve opened Tandelo so you can check your connection and try again if needed.',
  ],
} satisfies Record<string, [TextKey, TextKey]>

/** The look of the app's sign-in, in a browser that has none of its styles. */
const style = `
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; background: #101010; color: #ededed;
    font: 14px/1.5 system-ui, sans-serif }
  main { display: grid; justify-items: center; width: 320px; padding: 24px; text-align: center }
  img { width: 44px; height: 44px; border-radius: 10px }
  h1 { margin: 20px 0 8px; font-size: 22px; font-weight: 600; line-height: 1.25; letter-spacing: -0.015em }
  p { margin: 0; color: #b0b0b0 }
  a { box-sizing: border-box; width: 100%; margin: 32px 0 16px; padding: 10px; border-radius: 8px;
    background: #5667ec; color: #fff; font-weight: 500; text-decoration: none }
  a:hover { background: #4b5be0 }
  a:focus-visible { outline: 2px solid #a5b0ff; outline-offset: 2px }`

/** What the browser shows when the user has come back from connecting an app. */
export function connectorReturnPage(variant: keyof typeof wordings, nonce: string, logo: string) {
  const [heading, paragraph] = wordings[variant]
  // The nonce has to equal the one in the response's Content-Security-Policy, or the browser
  // ignores the style. That policy also allows images from data addresses alone, so `logo` must be
  // one.
  return `<!doctype html>
<html lang="${getLocale()}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="dark">
<title>${localizedHtml('Return to Tandelo')}</title>
<style nonce="${nonce}">${style}</style>
<main>
  <img src="${logo}" alt="Tandelo">
  <h1>${localizedHtml(heading)}</h1>
  <p>${localizedHtml(paragraph)}</p>
  <a href="korvel-bots://open">${localizedHtml('Open Tandelo')}</a>
  <p>${localizedHtml('You can close this tab.')}</p>
</main>
</html>`
}
