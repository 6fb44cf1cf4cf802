/*
 * Opens a room whose code fails to load and checks that the user gets a retry button and a way
 * back to the tabs.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { openRoom } from '#ui/rooms.ts'
import { Rooms } from './Rooms.tsx'

// The getter throws when the screen is read, with an error like that of a failed download.
vi.mock('#drive/screen/CloudDriveScreen.tsx', () => ({
  get CloudDriveScreen() {
    throw new TypeError('Failed to fetch')
  },
}))

test('a room that does not arrive can be left', async () => {
  const page = await render(
    <Rooms ctl={new MultiNodeController()}>
      <p>tabs</p>
    </Rooms>,
  )
  openRoom({ room: 'drive' })
  await expect.element(page.getByRole('button', { name: '重试' })).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  await expect.element(page.getByText('tabs')).toBeVisible()
})
