/*
 * Drives the hand-over sheet in a browser against a fake relay and fake computers. The relay's
 * replies are a mutable table, so a test can change what the next reading says, just as a real
 * acceptance or cancellation would. The tests cover accepting with a form that survives closing,
 * ending from either side while the request is still pending, and a card that was copied to
 * another chat.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { HandoverSheet } from './HandoverSheet.tsx'
import { testComputers } from './testComputers.ts'

afterEach(() => void vi.unstubAllGlobals())

const offered = {
  id: 'h',
  state: 'offered',
  name: '小满',
  senderAccountId: 'lin',
  recipientAccountId: 'me',
  sourceHostId: 'pc-lin',
  conv: 'd:lin+me',
  messageId: 'm',
}
const accepted = { ...offered, state: 'accepted', targetHostId: 'b', targetCwd: '/e', targetName: '麦子' }
/**
 * Has the same conv and messageId as the offered record, so the sheet takes the card for the
 * original and shows its buttons.
 */
const origin = { conv: 'd:lin+me', messageId: 'm' }

function setUp() {
  const relay = testRelay('me', {
    'GET /app/colleague-handovers/h': { handover: offered, viewerRole: 'recipient' },
  })
  // A request without an action is answered as a folder listing with no entries, which makes /e
  // eligible as an empty folder. Any other request counts as the acceptance, and the relay's
  // record is switched along with it; otherwise the next reading would put the sheet back to
  // "offered".
  const computers = testComputers(({ action }) => {
    if (!action) return { path: '/e', parent: '/', entries: [] }
    relay.replies['GET /app/colleague-handovers/h'] = { handover: accepted, viewerRole: 'recipient' }
    return { handover: accepted }
  })
  const hosts = [{ device: 'b', name: 'Studio', online: true }]
  const ctl = { ...relay.ctl, ...computers.ctl, hosts } as unknown as MultiNodeController
  return { ...computers, ctl, relay }
}

test('a colleague is accepted into an empty folder; what was filled in outlives the sheet', async () => {
  const { asked, ctl } = setUp()
  const sheet = <HandoverSheet ctl={ctl} id="h" origin={origin} onClose={closeWith(() => {})} />
  const first = await render(sheet)
  await first.getByRole('button', { name: '接受并选择电脑' }).click()
  await first.getByLabelText('接收后的同事名称').fill('麦子')
  await first.getByRole('button', { name: '目标电脑' }).click()
  await first.getByRole('button', { name: 'Studio' }).click()
  // Name and computer are set by now, but no folder is, so the target isn't ready.
  await expect.element(first.getByRole('button', { name: '确认接收' })).toBeDisabled()
  await first.getByRole('button', { name: '选择或新建' }).click()
  await first.getByRole('button', { name: '选择此目录' }).click()
  await expect.element(first.getByRole('button', { name: '确认接收' })).toBeEnabled()
  await first.unmount()

  // A fresh mount builds new objects. The name, computer and folder must therefore come from the
  // kept choices, and confirming works without picking anything again.
  const page = await render(sheet)
  await page.getByRole('button', { name: '接受并选择电脑' }).click()
  await expect.element(page.getByLabelText('接收后的同事名称')).toHaveValue('麦子')
  await page.getByRole('button', { name: '确认接收' }).click()
  await expect.element(page.getByText('已接收，等待准备')).toBeVisible()
  const acceptances = asked.filter(([, { action }]) => action === 'handover.accept')
  const params = { action: 'handover.accept', id: 'h', cwd: '/e', targetName: '麦子' }
  // Comparing the whole filtered list proves that exactly one acceptance went out, to computer b,
  // with the newly typed name and not the record's.
  expect(acceptances).toEqual([['b', params]])
})

test.each([
  ['sender', '撤销转交', 'cancel', 'cancelled', '转交已取消'],
  ['recipient', '拒绝接收', 'decline', 'declined', '你已拒绝'],
])(
  'the %s ends it in their own way, nothing else seems to happen, and folders are the recipient’s own business',
  async (viewerRole, name, way, state, outcome) => {
    const { ctl, relay } = setUp()
    // Holds the POST open, so that the busy state can be looked at before the answer arrives.
    const late = heldReply<object>()
    const ended = { handover: { ...accepted, state }, viewerRole }
    relay.replies['GET /app/colleague-handovers/h'] = { handover: accepted, viewerRole }
    relay.replies[`POST /app/colleague-handovers/h/${way}`] = () => late.reply
    const page = await render(
      <HandoverSheet ctl={ctl} id="h" origin={origin} onClose={closeWith(() => {})} />,
    )
    await page.getByRole('button', { name }).click()
    await expect.element(page.getByRole('button', { name })).toHaveAttribute('aria-busy')
    await expect.element(page.getByRole('button', { name: '继续或重试转交' })).toBeDisabled()
    // Switched before the held answer is released, so a reading that follows the action can't
    // bring the accepted state back.
    relay.replies['GET /app/colleague-handovers/h'] = ended
    late.give(ended)
    await expect.element(page.getByText(outcome)).toBeVisible()
    // The folder /e is in the record for both roles, but it may appear once for the recipient and
    // not at all for the sender.
    expect(page.getByText(/\/e/).elements()).toHaveLength(viewerRole === 'recipient' ? 1 : 0)
  },
)

test('a copy of the card only tells', async () => {
  const { ctl } = setUp()
  // Both parts differ from the record here; either one would be enough to make it a copy.
  const copy = { conv: 'g:1', messageId: 'other' }
  const page = await render(<HandoverSheet ctl={ctl} id="h" origin={copy} onClose={closeWith(() => {})} />)
  await expect.element(page.getByText(/^这是转交卡片的副本/)).toBeVisible()
  expect(page.getByRole('button', { name: /接受|拒绝/ }).elements()).toEqual([])
})
