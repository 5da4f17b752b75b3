import { toast } from 'sonner'
import { expect, test } from 'vitest'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { service } = await signInPage()
const { signOut } = await import('./sign-out.ts')
const { readSession } = await import('#renderer/data/client.ts')

test('a user signs out without a word also when the service can’t be told', async () => {
  await service.next('POST /logout', { drop: 'request' })
  await signOut()
  expect(await readSession()).toBeNull()
  expect(toast.getToasts()).toEqual([])
})
