/*
 * Draws three cards from what a tool might say and checks that just the valid one shows, and that
 * a tap on it opens the app without reaching the element around it.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { hangRoomAbove } from '#ui/rooms.ts'
import { ToolMiniAppCard } from './ToolMiniAppCard.tsx'

setLocale('zh')

test('a card says what a tool has told of a small app, and opens it without a tap on what is around', async () => {
  const open = vi.fn()
  const around = vi.fn()
  const takeDown = hangRoomAbove({ open, close: () => {}, questions: () => [] })
  // The title has a line break and 80 characters, of which 60 must be left; the blank description
  // must vanish from the share.
  const details = {
    appId: 'four-in-a-row',
    title: `\n${'长'.repeat(80)}`,
    description: ' ',
    params: { room: 'A1' },
  }
  await render(
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for a message
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a message
    <div onClick={around}>
      <ToolMiniAppCard details={details} />
      <ToolMiniAppCard details={{ ...details, appId: 'short' }} />
      <ToolMiniAppCard details={{ ...details, params: { deep: 'x'.repeat(5000) } }} />
    </div>,
  )
  // A click needs exactly one match. The other two cards have the same title, so it would fail if
  // either were drawn.
  await page.getByRole('button', { name: `打开小程序 · ${'长'.repeat(60)}` }).click()
  const share = { appId: 'four-in-a-row', title: '长'.repeat(60), params: { room: 'A1' } }
  expect(open.mock.calls).toEqual([[{ room: 'miniapps', share }]])
  expect(around).not.toHaveBeenCalled()
  takeDown()
})
