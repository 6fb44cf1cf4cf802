import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { normalizeColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ColleagueSheet } from './ColleagueSheet.tsx'

setLocale('zh')
afterEach(() => void vi.unstubAllGlobals())

test('why something failed is told until the next try begins', async () => {
  const pin = 'PATCH /app/colleagues/c'
  const { ctl, replies } = testRelay('ann', { [pin]: 500 })
  const colleague = normalizeColleague({ id: 'c', name: '小满', hostId: 'mac' })
  const told = vi.fn()
  const nothing = () => {}
  await render(
    <ColleagueSheet
      ctl={ctl as unknown as MultiNodeController}
      row={{ colleague, place: 'Mac', presence: 'online', activeAt: 0, line: '' }}
      groups={[]}
      hosts={[]}
      onEdit={nothing}
      onMove={nothing}
      onHandOver={nothing}
      onError={told}
      onClose={closeWith(nothing)}
    />,
  )
  const press = () => page.getByRole('button', { name: '置顶' }).click()
  await press()
  await expect.poll(() => told.mock.lastCall?.[0]).toMatch(/^置顶没成功/)
  const held = heldReply<object>()
  replies[pin] = () => held.reply
  await press()
  await expect.poll(() => told.mock.lastCall).toEqual([''])
  held.give({})
})
