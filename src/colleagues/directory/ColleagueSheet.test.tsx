/*
 * Renders the sheet of one colleague in a real browser against a relay with scripted replies. One
 * test checks when the row for moving can be pressed, the other the order in which `onError` hears
 * of a failure and of the next try. Buttons are found by their Chinese names, which is why the
 * locale is set first.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { normalizeColleague } from '#people/roster/colleague.ts'
import type { HostPresence } from '#people/roster/hostPresence.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ColleagueSheet } from './ColleagueSheet.tsx'

setLocale('zh')
afterEach(() => void vi.unstubAllGlobals())

const nothing = () => {}

/**
 * `migration` belongs to the colleague and is taken out before the rest is spread. The spread
 * comes last, so a test's own `onError` replaces the empty one.
 */
function show(
  { ctl }: Pick<ReturnType<typeof testRelay>, 'ctl'>,
  { migration, ...props }: Partial<Parameters<typeof ColleagueSheet>[0]> & { migration?: object },
  presence: HostPresence = 'online',
) {
  const colleague = normalizeColleague({ id: 'c', name: '小满', hostId: 'mac', migration })
  return render(
    <ColleagueSheet
      ctl={ctl as unknown as MultiNodeController}
      row={{ colleague, place: 'Mac', presence, activeAt: 0, line: '' }}
      groups={[]}
      hosts={[]}
      onEdit={nothing}
      onMove={nothing}
      onHandOver={nothing}
      onError={nothing}
      onClose={closeWith(nothing)}
      {...props}
    />,
  )
}

test('a move that has stopped can be opened while the colleague’s computer is off', async () => {
  const relay = testRelay('ann', {})
  // A locator looks the button up at each use, so it can be made before anything is rendered and
  // serves both sheets.
  const move = page.getByRole('button', { name: '迁移到其他电脑' })
  const { unmount } = await show(relay, {}, 'offline')
  await expect.element(move).toBeDisabled()
  // With the first sheet still there, the name would match two buttons.
  await unmount()
  const migration = { id: 'm', state: 'prepared', sourceHostId: 'mac', targetHostId: 'pc', sessionId: 's' }
  await show(relay, { migration }, 'offline')
  await expect.element(move).toBeEnabled()
})

test('why something failed is told until the next try begins', async () => {
  const pin = 'PATCH /app/colleagues/c'
  const relay = testRelay('ann', { [pin]: 500 })
  const told = vi.fn()
  await show(relay, { onError: told })
  const press = () => page.getByRole('button', { name: '置顶' }).click()
  await press()
  await expect.poll(() => told.mock.lastCall?.[0]).toMatch(/^置顶没成功/)
  // The second reply is held back, so the empty text can only come from the start of the try and
  // not from its success.
  const held = heldReply<object>()
  relay.replies[pin] = () => held.reply
  await press()
  await expect.poll(() => told.mock.lastCall).toEqual([''])
  held.give({})
})
