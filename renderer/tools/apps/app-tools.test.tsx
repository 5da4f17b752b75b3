/*
 * Checks in the browser that the search box outlives the moment in which its text is empty and no
 * tool is listed.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { createAppPage } from './app-page.ts'
import { AppTools } from './app-tools.tsx'

test('after a search without a result another one can be written at once', async () => {
  // The slug is enough here, since nothing in this test sends a request.
  const linear = { plugin: { slug: 'linear' } } as Parameters<typeof createAppPage>[0]
  const app = createAppPage(linear)
  app.store.setState({ search: 'x', toolsSearch: 'x' })
  mount(<AppTools page={app} isWanted />)
  const field = page.getByRole('searchbox', { name: 'Search tools' })
  // After the backspace only toolsSearch still holds "x", and that has to keep the field mounted.
  await userEvent.type(field, '{Backspace}create')
  await expect.element(field).toHaveValue('create')
})
