/*
 * Runs signing out against a test service with a real client session. The page is signed in first
 * and the modules that use the client are imported after it, an order that has to stay. The first
 * test uses up that session, and each later one sets its own.
 */
import { toast } from 'sonner'
import { expect, onTestFinished, test } from 'vitest'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'

const { service, email, owner } = await signInPage()
const { signOut } = await import('./sign-out.ts')
const { readSession, supabase } = await import('#renderer/data/client.ts')
const { ownSignOut } = await import('#renderer/data/own-sign-out.ts')
const { app } = await import('#renderer/app/app.ts')
const { followAccounts } = await import('./follow-account.ts')

test('a user signs out without a word also when the service can’t be told', async () => {
  onTestFinished(followAccounts())
  const { get, store } = app()
  await expect.poll(() => get().selected).toBeTruthy()
  await service.next('POST /logout', { drop: 'request' })
  // Closing the cloud browser takes longer than what was still being read, however slow the computer is.
  await service.next('POST /computer/disconnect', { hold: true })
  // With setTimeout stopped, the five seconds that signOut gives the browser can't run out, so the
  // held disconnect alone decides when it goes on.
  stopTimers()
  // Begun before signing out, so that its answer arrives when the list has already been emptied.
  const read = app().bots.refresh()
  const chosen: unknown[] = []
  onTestFinished(store.subscribe(({ selected }) => chosen.push(selected)))
  const signedOut = signOut()
  // Read without waiting: signOut has to leave this mark before its first await.
  expect(ownSignOut(owner).read(), 'for whoever closes the page now').toBe('begun')
  await read
  await service.release()
  await signedOut
  expect(await readSession()).toBeNull()
  expect(toast.getToasts()).toEqual([])
  // Nor does another bot's conversation open for the moment that is left.
  expect(new Set(chosen)).toEqual(new Set([null]))
})

test('whoever closed the page while they were being signed out is signed out at the next start', async () => {
  await supabase().auth.setSession(await service.signIn(email))
  // The mark that a page closed halfway leaves behind.
  ownSignOut(owner).write('begun')
  onTestFinished(followAccounts())
  await expect.poll(readSession).toBeNull()
})

test('who has signed out before, and in on another page of the web app, isn’t signed out again', async () => {
  await supabase().auth.setSession(await service.signIn(email))
  ownSignOut(owner).write('done')
  onTestFinished(followAccounts())
  expect(ownSignOut(owner).read()).toBeUndefined()
})

test('who signs in while another page’s sign-out still waits for a browser to close stays signed in', async () => {
  const { auth } = supabase()
  await auth.setSession(await service.signIn(email))
  onTestFinished(followAccounts())
  await service.next('POST /computer/disconnect', { hold: true })
  const signedOut = signOut()
  // Plays the other page, which finishes first. Once released, signOut has to find its account
  // gone and stop before endSession, which would end the new session.
  await auth.signOut({ scope: 'local' })
  await auth.setSession(await service.signIn('next@example.com'))
  await service.release()
  await signedOut
  expect((await readSession())?.user.email).toBe('next@example.com')
})
