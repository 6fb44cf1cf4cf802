/*
 * Browser tests of the sheets for moving a colleague and for offering one to somebody else, and of
 * the picker for the recipient. They check that a consent lasts no longer than the sheet and the
 * person it was given for, that a cancelled move leaves its options editable, and that late
 * answers neither choose the wrong person nor shift the list. Replies come from a fake relay and
 * fake computers; some are held back, so that a test decides what happens before they arrive.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { bringLineBack } from '#ui/testLineBack.ts'
import { HandoverRecipientPicker } from './HandoverRecipientPicker.tsx'
import { MoveColleagueSheet } from './MoveColleagueSheet.tsx'
import { OfferColleagueSheet } from './OfferColleagueSheet.tsx'
import { testComputers } from './testComputers.ts'

afterEach(() => void vi.unstubAllGlobals())

// Both sheets run through the same steps; only the component and the label of its checkbox differ.
test.each([
  ['history', OfferColleagueSheet, '我已确认，可以将这些历史资料转交给所选用户'],
  ['knowledge', MoveColleagueSheet, '我已了解并同意解除挂载'],
])('consent to give away %s ends with the sheet', async (_, Sheet, name) => {
  const { ctl } = testComputers({ pending: false, running: false })
  // The order of the spreads matters: where both fakes have a member of the same name, the one
  // from the computers wins.
  const both = { ...testRelay('me', {}).ctl, ...ctl, cloud: {}, hosts: [] } as unknown as MultiNodeController
  const colleague = { id: 'c', name: '小满', hostId: 'a', kbIds: ['k'] } as unknown as AiColleague
  const open = () =>
    render(<Sheet ctl={both} colleague={colleague} hosts={[]} onClose={closeWith(() => {})} />)
  const first = await open()
  await first.getByRole('checkbox', { name }).click()
  await expect.element(first.getByRole('checkbox', { name })).toBeChecked()
  // Unmounting throws the component state away. Opening the sheet again with the same fakes then
  // shows whether the consent was kept anywhere else.
  await first.unmount()
  await expect.element((await open()).getByRole('checkbox', { name })).not.toBeChecked()
})

test('a move that was called off can be made again with the same files', async () => {
  const under = { targetHostId: 'b', cwd: '/new', includeWorkspace: true }
  // Shared with the fake computer below, which reads it for each answer, so a cancel changes what
  // later status reads say.
  let status: object = { pending: true, running: true, ...under }
  const { ctl } = testComputers(({ action }) => {
    // The idle status no longer carries the order, so the ticked box expected below can't come
    // from this answer. It has to come from what the sheet remembers of the move.
    if (action === 'migration.cancel') status = { pending: false, running: false }
    return { ok: true, ...status }
  })
  const both = { ...testRelay('me', {}).ctl, ...ctl, cloud: {}, hosts: [] } as unknown as MultiNodeController
  const colleague = { id: 'c', name: '小满', hostId: 'a' } as AiColleague
  await render(
    <MoveColleagueSheet ctl={both} colleague={colleague} hosts={[]} onClose={closeWith(() => {})} />,
  )
  await page.getByRole('button', { name: '取消迁移并恢复' }).click()
  const files = page.getByRole('checkbox', { name: '同时迁移工作目录内的文件' })
  await expect.element(files).toBeChecked()
  // Being ticked isn't enough: the box must also react, which it wouldn't if the ended move still
  // fixed its value.
  await files.click()
  await expect.element(files).not.toBeChecked()
})

test('a colleague is offered to whom was chosen last, with a consent for them alone', async () => {
  const friends = ['lin', 'chen'].map((username) => ({ username, kind: 'person' }))
  const relay = testRelay('me', { 'GET /app/im/friends': { friends } })
  const { ctl } = testComputers({})
  const both = {
    ...relay.ctl,
    ...ctl,
    cloud: {},
    hosts: [],
    moduleHosts: [],
  } as unknown as MultiNodeController
  const colleague = { id: 'c', name: '小满', hostId: 'a' } as AiColleague
  await render(
    <OfferColleagueSheet ctl={both} colleague={colleague} hosts={[]} onClose={closeWith(() => {})} />,
  )
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const choose = async (name: string) => {
    await page.getByRole('checkbox', { name }).click()
    await button('确定接收人').click()
  }
  // Holds back the profile for the first choice, so that a second one can be made while it is
  // still awaited.
  const late = heldReply<object>()
  relay.replies['GET /app/im/profile'] = () => late.reply
  await button('选择接收人').click()
  await choose('lin')
  await page.getByRole('checkbox', { name: 'chen' }).click()
  // The answer for lin arrives only after chen was ticked. Were it still acted on, lin would
  // become the recipient.
  late.give({ id: 'lin' })
  // Set after the held reply was given, so it serves the request that confirming chen makes.
  relay.replies['GET /app/im/profile'] = { id: 'chen' }
  await button('确定接收人').click()
  await expect.element(button(/^chen · chen/)).toBeVisible()

  const consent = page.getByRole('checkbox', { name: /^我已确认/ })
  await consent.click()
  await expect.element(consent).toBeChecked()
  // The button now shows the recipient, and clicking it opens the picker again with a consent
  // already given.
  await button(/^chen · chen/).click()
  await choose('lin')
  await expect.element(button(/^lin · lin/)).toBeVisible()
  // The consent was given for chen, so changing to lin must take it back.
  await expect.element(consent).not.toBeChecked()
})

test('nobody moves under the finger while colleagues that are missing are asked for again', async () => {
  // The friends load while the organisations fail with 502, which leaves a partial list and the
  // button to load again.
  const relay = testRelay('me', {
    'GET /app/im/friends': { friends: [{ username: 'lin', kind: 'person' }] },
    'GET /app/im/bots': { bots: [] },
    'GET /app/oa/orgs': 502,
  })
  const { ctl } = testComputers({})
  const both = {
    ...relay.ctl,
    ...ctl,
    cloud: {},
    hosts: [],
    moduleHosts: [],
  } as unknown as MultiNodeController
  await render(<HandoverRecipientPicker ctl={both} onPick={() => {}} onClose={closeWith(() => {})} />)
  const again = page.getByRole('button', { name: '重新加载联系人' })
  await expect.element(again).toBeVisible()
  const [asked, late] = [vi.fn(), heldReply<object>()]
  // From here on the request succeeds, but only once the test lets the answer go.
  relay.replies['GET /app/oa/orgs'] = () => {
    asked()
    return late.reply
  }
  bringLineBack()
  // Without this wait, the check below could pass simply because nothing had been asked for yet.
  await vi.waitFor(() => expect(asked).toHaveBeenCalled())
  // Three frames give the page time to draw a change, so a button that vanished on asking would be
  // noticed.
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
  await expect.element(again).toBeVisible()
  // An empty list is still a successful answer: nothing is missing any more, and the button may
  // go.
  late.give({ orgs: [] })
  await expect.element(again).not.toBeInTheDocument()
})
