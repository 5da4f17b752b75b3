/*
 * Takes over a bot's remote browser from a phone, types into it and hands it back. What the user
 * does goes through the page, while the check reads what has arrived in the remote computer
 * itself. On the way the remote browser restarts and the service refuses one request to
 * disconnect, and the user must be able to go on after both.
 */
import { expect, test } from 'vitest'
import { phone, signIn, startWebApp } from './open-page.ts'

test('a user signs in for a bot on the phone, however the connection holds', async () => {
  const { service, openPage } = await startWebApp({ botPace: 0 })
  // The test fills the clipboard itself further down and the page reads it, so both permissions
  // are needed.
  const page = await openPage({ ...phone, permissions: ['clipboard-read', 'clipboard-write'] })
  await signIn(page, service)
  const otto = service.world.accountOf('mira@example.com').bots.find(({ name }) => name === 'Otto')
  if (!otto) throw new Error('Otto has left.')
  const remote = () => service.computers.look(otto.id)
  const browser = page.getByRole('dialog', { name: 'Otto’s Browser' })
  const button = (name: string) => browser.getByRole('button', { name })

  await page.getByRole('button', { name: 'Bots' }).tap()
  await page.getByText('Otto', { exact: true }).last().tap()
  await page.getByRole('textbox', { name: /Message/ }).fill('Please log in to the trains site')
  await page.getByRole('button', { name: 'Send message' }).tap()
  await page.getByRole('button', { name: 'Take over', exact: true }).tap()

  await button('Take Control').tap()
  // The phone's keyboard is up at once, and so is whoever types on it.
  await page.keyboard.type('mira@')
  await button('I’m done').waitFor()
  await page.keyboard.type('trains')
  // "mira@" was typed before control was confirmed and "trains" after it. Only both together, in
  // order, show that the early keys were kept.
  await expect.poll(() => remote()?.typed.email).toBe('mira@trains')

  // Its corrections replace what stands there already.
  const field = browser.getByRole('textbox', { name: 'Type in browser' })
  await field.fill('mira@train.example')
  await expect.poll(() => remote()?.typed.email).toBe('mira@train.example')
  await page.keyboard.press('Tab')
  await page.evaluate(() => navigator.clipboard.writeText('geheim'))
  await button('Paste from Phone').tap()
  await expect.poll(() => remote()?.typed.password).toBe('geheim')

  // The browser starts anew: what is typed now belongs nowhere.
  service.computers.restart(otto.id)
  await button('Take Control').waitFor()
  await page.keyboard.type('lost')
  await button('Take Control').tap()
  await button('I’m done').waitFor()
  // The phone is turned on its side: width and height change places, and the tap that follows must
  // still hit the right field.
  await page.setViewportSize({ width: 844, height: 390 })
  await browser.getByTitle('Browser viewport').tap({ position: { x: 220, y: 150 } })
  // The keyboard stays up.
  await page.keyboard.type('found')
  // The whole record is compared, so "lost" may not turn up in any field, nor may anything from
  // before the restart.
  await expect.poll(() => remote()?.typed).toEqual({ station: 'found' })

  service.next('POST /computer/disconnect', { status: 503 })
  await button('Back to chat').tap()
  await browser.getByRole('alert').waitFor()
  // The refused attempt leaves the dialog open with its alert, so the same button serves for the
  // second try.
  await button('Back to chat').tap()
  await browser.waitFor({ state: 'detached' })
  await expect.poll(() => remote()?.isControlled).toBe(false)
})
