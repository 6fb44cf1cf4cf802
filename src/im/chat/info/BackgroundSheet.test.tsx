/*
 * Checks in a real browser that a photo arriving after the sheet is unmounted neither chooses a
 * background nor closes anything, and that a new attempt clears the notice about size.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { heldReply } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { type Im, ImContext } from '../../Im.ts'
import { BackgroundSheet } from './BackgroundSheet.tsx'
import type { ChatBackground } from './chatBackground.ts'

/**
 * Vitest lifts `vi.mock` above the imports, so the object its factory returns has to be hoisted
 * too.
 */
const picking = vi.hoisted(() => ({ pickBackgroundPhoto: vi.fn() }))
vi.mock('./pickBackgroundPhoto.ts', () => picking)

test('a photo that comes after its sheet was closed lies behind nothing', async () => {
  const photo = heldReply<ChatBackground | 'large'>()
  // The first pick is refused at once; the second stays pending until `give` is called.
  picking.pickBackgroundPhoto.mockReturnValueOnce(Promise.resolve('large')).mockReturnValueOnce(photo.reply)
  const [choose, close] = [vi.fn(), vi.fn()]
  const page = await render(
    <ImContext value={{ ctl: { httpAuth: () => null } } as unknown as Im}>
      <BackgroundSheet chosen={undefined} onChoose={choose} onClose={closeWith(close)} />
    </ImContext>,
  )
  const pick = page.getByRole('button', { name: '从相册选择' })
  await pick.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('这张图太大')
  await pick.click()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  await page.unmount()
  photo.give({ kind: 'image', url: 'data:,' })
  await photo.reply
  // A timer runs after the waiting promise callbacks, so the sheet's own continuation has finished
  // before the mocks are read.
  await new Promise((resolve) => setTimeout(resolve))
  expect([choose.mock.calls, close.mock.calls]).toEqual([[], []])
})
