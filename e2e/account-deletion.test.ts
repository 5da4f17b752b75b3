/*
 * Deletes an account while two pages are signed in to it, and follows both from the pause to the
 * sign-in screen. The test plays the service's part by hand: it loses the answer to the request,
 * and later announces the deletion and removes the account.
 */
import { expect, test } from 'vitest'
import { signIn, startWebApp } from './open-page.ts'

test('an account that is deleted pauses on every device, also when the answer is lost, and then leaves them', async () => {
  const { service, openPage } = await startWebApp({ deletionSeconds: 3600 })
  const here = await openPage()
  await signIn(here, service)
  const elsewhere = await openPage({})
  await signIn(elsewhere, service)

  await here.keyboard.press('Control+,')
  await here.getByRole('button', { name: 'Delete account' }).click()
  // This has to be arranged before the click that sends the request.
  service.next('DELETE /deprovision-user', { drop: 'answer' })
  const question = here.getByRole('alertdialog')
  // The double click tries to send the request twice; the count below accepts just one.
  await question.getByRole('button', { name: 'Delete account' }).dblclick()
  for (const page of [here, elsewhere]) await page.getByRole('heading', { name: 'Deleting…' }).waitFor()
  expect(service.requests().filter(({ method }) => method === 'DELETE')).toHaveLength(1)

  const account = service.world.accountOf('mira@example.com')
  service.world.announce(account.user.id, {
    type: 'account',
    operation: 'DELETE',
    entity: account.user.id,
  })
  service.world.accounts.delete(account.user.id)
  // This page gets to the sign-in without a reload, while the other one is reloaded first, which
  // covers both ways of learning that the account is gone.
  await here.getByLabel('Email address').waitFor()
  await elsewhere.reload()
  await elsewhere.getByLabel('Email address').waitFor()
})
