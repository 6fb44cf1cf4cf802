import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { AiColleague } from '#people/roster/colleague.ts'
import { testRelay } from '#people/testRelay.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { MoveColleagueSheet } from './MoveColleagueSheet.tsx'
import { OfferColleagueSheet } from './OfferColleagueSheet.tsx'
import { testComputers } from './testComputers.ts'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  ['history', OfferColleagueSheet, '我已确认，可以将这些历史资料转交给所选用户'],
  ['knowledge', MoveColleagueSheet, '我已了解并同意解除挂载'],
])('consent to give away %s ends with the sheet', async (_, Sheet, name) => {
  const { ctl } = testComputers({ pending: false, running: false })
  const both = { ...testRelay('me', {}).ctl, ...ctl, hosts: [] } as unknown as MultiNodeController
  const colleague = { id: 'c', name: '小满', hostId: 'a', kbIds: ['k'] } as unknown as AiColleague
  const open = () =>
    render(<Sheet ctl={both} colleague={colleague} hosts={[]} onClose={closeWith(() => {})} />)
  const first = await open()
  await first.getByRole('checkbox', { name }).click()
  await expect.element(first.getByRole('checkbox', { name })).toBeChecked()
  await first.unmount()
  await expect.element((await open()).getByRole('checkbox', { name })).not.toBeChecked()
})
