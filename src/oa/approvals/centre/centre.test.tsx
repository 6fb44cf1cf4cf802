/*
 * Tests the approval centre in a browser against an office whose replies are scripted by method
 * and path. Most tests go through open(), which renders the centre in a pane and returns the page
 * together with handles to hide it, show it again or try to leave it. Replies can be swapped while
 * a test runs, and heldReply keeps one back until give is called, so that a test decides what
 * happens while a request is on its way. Several tests rest on that order: act, wait until the
 * request is out, disturb, then answer.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { heldReply } from '#relay/testRelay.ts'
import { askBefore, LeaveQuestions, LeavingContext } from '#ui/layers/leaving.ts'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { testOffice } from '../../testOffice.ts'
import { readApproval } from '../approval.ts'
import { OaApprovalsView } from '../OaApprovalsView.tsx'
import { ApprovalCenter } from './ApprovalCenter.tsx'
import { ApprovalInbox } from './ApprovalInbox.ts'

/**
 * An approval at its only step, which waits for "me". Tests spread it and replace what they need.
 * The null beside the row of 553 is there on purpose: a broken row must not keep the form from
 * being drawn.
 */
const approval = {
  id: 'a1',
  org: 'o1',
  sn: 'BX-1',
  typeName: '报销',
  initiator: { username: 'lin', realName: '林夏' },
  status: 'pending',
  stepNo: 1,
  steps: [{ stepNo: 1, status: 'pending', approver: { username: 'me' } }],
  createdAt: Date.now(),
  canAct: true,
  formView: [
    {
      key: 'items',
      label: '费用明细',
      kind: 'group',
      value: [{ amount: '553' }, null],
      fields: [{ key: 'amount', label: '金额', kind: 'number' }],
    },
  ],
}

// Neither stubbed globals nor stored values may reach the next test.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/**
 * A test's own replies are spread last, so they replace the two defaults where they name the same
 * request. With a target, the page starts out looking for that approval.
 */
async function open(replies: Parameters<typeof testOffice>[1], target?: { approval: string }) {
  const office = testOffice(
    { myRole: 'member' },
    {
      'GET /app/oa/approvals': { approvals: [approval], more: false },
      'GET /app/oa/approvals/a1': approval,
      ...replies,
    },
  )
  const say = vi.fn()
  // Two separate sets of questions: mayLeave asks those for Back, lead those for being led
  // elsewhere in the app.
  const [onBack, onLedAway] = [new LeaveQuestions(), new LeaveQuestions()]
  // Hiding draws the same tree with the pane inactive, so the centre lives on with what it has
  // under way; unmounting ends it.
  const draw = (isShown: boolean) => (
    <LeavingContext value={{ onBack: onBack.add, onLedAway: onLedAway.add }}>
      <KeepAlivePane active={isShown}>
        <ApprovalCenter
          organisation={office.organisation}
          target={target}
          say={say}
          onBack={vi.fn()}
          onView={vi.fn()}
          refile={vi.fn()}
        />
      </KeepAlivePane>
    </LeavingContext>
  )
  const page = await render(draw(true))
  // True only if all questions agree, and so also when there are none. It needs no "this", which
  // lets tests hand it to expect.poll as it is.
  const mayLeave = async () => (await Promise.all(onBack.all.map((ask) => ask()))).every(Boolean)
  /** Somebody taps a notification while something is under way. */
  const lead = () =>
    vi.waitFor(() => {
      // Each try gets a go of its own. As long as nothing holds the leaving up, go is called at
      // once and the try fails; the one returned is still waiting for its turn.
      const go = vi.fn()
      askBefore(onLedAway.all, go)
      expect(go).not.toHaveBeenCalled()
      return go
    })
  return Object.assign(page, {
    say,
    office,
    mayLeave,
    lead,
    hide: () => page.rerender(draw(false)),
    show: () => page.rerender(draw(true)),
  })
}

// The same text is put to three trials: a change from elsewhere, a tab that would drop it, and a
// page that is closed and opened again.
test('an opinion outlives a change elsewhere, and isn’t dropped without a question', async () => {
  const page = await open({})
  await page.getByRole('button', { name: /报销.*林夏/ }).click()
  // This is 553 written out in Chinese financial numerals, so the sum was made in spite of the
  // null row.
  await expect.element(page.getByText('人民币伍佰伍拾叁元整')).toBeVisible()
  const opinion = page.getByRole('textbox', { name: '审批意见(选填)' })
  await userEvent.type(opinion, '齐全')
  page.office.tellOa({ event: 'update', org: 'o1', approval: 'a1' })
  await page.getByRole('tab', { name: '我发起的' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  await expect.element(opinion).toHaveValue('齐全')
  // Unlike the tab, unmounting asks nothing. The text has to come back with the next page.
  await page.unmount()

  const again = await open({})
  await again.getByRole('button', { name: /报销.*林夏/ }).click()
  // The locator was made on the first page but looks its element up anew at each use, so it finds
  // the box of the second one.
  await expect.element(opinion).toHaveValue('齐全')
  await page.getByRole('tab', { name: '我发起的' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '放弃' }).click()
  await expect.element(opinion).not.toBeInTheDocument()
})

test('a quick approval that is refused says why, and can be tried again', async () => {
  // The first try is answered with 409, the second with a success.
  const outcomes = [409, { ok: true }]
  const act = vi.fn((_: unknown) => outcomes.shift()!)
  const page = await open({ 'POST /app/oa/approvals/a1/act': act })
  // All quick buttons share one name, so the description has to tell which approval a button is
  // for.
  await expect
    .element(page.getByRole('button', { name: '快速同意' }))
    .toHaveAccessibleDescription(/报销.*林夏/)
  await page.getByRole('button', { name: '快速同意' }).click()
  const question = page.getByRole('alertdialog')
  await expect.element(question).toHaveTextContent(/林夏 · 报销/)
  await question.getByRole('button', { name: '确认' }).click()
  await expect.element(question.getByRole('alert')).toBeVisible()
  // The failure stands in the question, which stays open for another try; nothing is said besides.
  expect(page.say).not.toHaveBeenCalled()
  await question.getByRole('button', { name: '确认' }).click()
  await expect.element(question).not.toBeInTheDocument()
  expect(page.say).toHaveBeenCalledWith('已同意')
  // No opinion is asked for here, yet the comment is sent, as an empty string.
  expect(act.mock.lastCall).toEqual([{ action: 'approve', comment: '' }])
})

// A row lists the buttons that lead to the question, then the way in which the page goes: hidden
// but alive, or unmounted.
test.each([
  ['a quick approval', ['快速同意'], 'hide'],
  ['a decision', [/报销.*林夏/, '拒绝'], 'hide'],
  ['a decision', [/报销.*林夏/, '同意'], 'unmount'],
] as const)('the question about %s closes with its page', async (_, steps, leave) => {
  const page = await open({})
  // Without exact, a text matches parts of names too, and "同意" would also find "快速同意".
  for (const name of steps) await page.getByRole('button', { name, exact: true }).click()
  const question = page.getByRole('alertdialog')
  await expect.element(question).toBeVisible()
  await page[leave]()
  await expect.element(question).not.toBeInTheDocument()
})

test('an approval that comes in takes no tap that was meant for the one it pushes down', async () => {
  const page = await open({})
  const quick = page.getByRole('button', { name: '快速同意' })
  // The button has to be free first, so that the lock seen later comes from the new arrival and
  // not from the start.
  await expect.poll(() => quick.query()?.ariaDisabled).toBeNull()
  // An element, not a locator: it stays the button of BX-1 when another one is drawn above it.
  const first = quick.element()
  const seen: (string | null)[] = []
  // The lock may be lifted so soon that polling would miss it, so an observer notes the value
  // whenever an attribute changes.
  new MutationObserver(() => seen.push(first.ariaDisabled)).observe(first, { attributes: true })
  // One millisecond is enough to put it on top, since the list is sorted with the newest first.
  const newer = { ...approval, id: 'a2', sn: 'BX-2', createdAt: approval.createdAt + 1 }
  page.office.replies['GET /app/oa/approvals'] = { approvals: [newer, approval], more: false }
  page.office.tellOa({ event: 'update', org: 'o1' })
  await expect.element(quick.last()).toHaveAccessibleDescription(/BX-1/)
  await expect.poll(() => seen).toContain('true')
})

test('whoever hands an approval on sees who has it by now, and no trouble if that is none of their business', async () => {
  // Namesakes on purpose: only the account tells them apart, so the page has to show it, as in "王伟
  // (w1)".
  const members = ['w1', 'w2'].map((username) => ({ username, realName: '王伟' }))
  const waiting = { stepNo: 1, status: 'pending', approver: members[0] }
  const shared = { ...approval, steps: [...approval.steps, waiting] }
  const page = await open({
    'GET /app/oa/orgs/o1': { members, departments: [], myRole: 'member' },
    'GET /app/oa/approvals/a1': shared,
    'POST /app/oa/approvals/a1/reassign': () => {
      // Both replies change before this one is given, so whatever the page reads after handing on
      // already finds the approval out of its reach.
      page.office.replies['GET /app/oa/approvals/a1'] = 404
      page.office.replies['GET /app/oa/approvals'] = { approvals: [], more: false }
      return {}
    },
  })
  await page.getByRole('button', { name: /报销.*林夏/ }).click()
  await expect.element(page.getByText(/王伟 \(w1\)/)).toBeVisible()
  await page.getByRole('button', { name: '更多', exact: true }).click()
  // The order is that of the dialogs: hand on, open the choice of approvers, pick w2, finish
  // choosing, confirm.
  for (const name of ['转交', /^选择审批人/, /w2/, '完成', '确认'])
    await page.getByRole('button', { name, exact: true }).click()
  // The whole list of calls is compared, so a second message about the 404 would fail here.
  await expect.poll(() => page.say.mock.calls).toEqual([['已转交']])
  await expect.element(page.getByText('暂时没有要你审批的单子')).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('a lost approval isn’t taken for the one at a later step', async () => {
  const path = '/app/oa/approvals/a1'
  const mine = (stepNo: number, status: string) => ({ stepNo, status, approver: { username: 'me' } })
  // The answer is lost, and the approval can't be read afterwards either, so it stays open whether
  // step 1 was approved.
  const act = vi.fn(() => {
    page.office.replies[`GET ${path}`] = 503
    return 502
  })
  const page = await open({ [`POST ${path}/act`]: act })
  const question = page.getByRole('alertdialog')
  await page.getByRole('button', { name: '快速同意' }).click()
  await question.getByRole('button', { name: '确认' }).click()
  await expect.element(question.getByRole('alert')).toBeVisible()
  await question.getByRole('button', { name: '取消' }).click()
  // Step 1 did go through, and step 2 waits for the same person. If the page took the approved
  // step for the outcome of the new try, it would send nothing and the second call would be
  // missing.
  const steps = [mine(1, 'approved'), mine(2, 'pending')]
  // In this object mockReturnValue replaces what act did, so reading isn't broken again; it
  // returns the mock itself, which serves as the reply.
  Object.assign(page.office.replies, {
    [`GET ${path}`]: { ...approval, stepNo: 2, steps },
    [`POST ${path}/act`]: act.mockReturnValue(200),
  })
  await page.getByRole('button', { name: '快速同意' }).click()
  await question.getByRole('button', { name: '确认' }).click()
  await vi.waitFor(() => expect(act).toHaveBeenCalledTimes(2))
})

test.each([
  ['at once', '快速同意'],
  ['where it was opened', '同意'],
])('that an approval was given %s isn’t said over another one that was opened meanwhile', async (_, name) => {
  // Held back, so that the page can be hidden between the sending and the answer.
  const { give, reply } = heldReply<object>()
  const act = vi.fn(() => reply)
  const page = await open({ 'POST /app/oa/approvals/a1/act': act })
  // The quick button is in the list already; the other one appears only once the card is unfolded.
  if (name === '同意') await page.getByRole('button', { name: /报销/ }).click()
  await page.getByRole('button', { name, exact: true }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await vi.waitFor(() => expect(act).toHaveBeenCalled())
  // This call shows that the answer has been dealt with. Without waiting for it, the last check
  // would pass merely because nothing had happened yet.
  const changed = vi.spyOn(page.office.organisation, 'changed')
  await page.hide()
  give({})
  await vi.waitFor(() => expect(changed).toHaveBeenCalled())
  await vi.waitFor(() => expect(page.getByRole('alertdialog').query()).toBeNull())
  expect(page.say).not.toHaveBeenCalled()
})

// The counterpart to the test above: a success may go unmentioned, a failure may not.
test('that an approval failed is told at the return of whoever has opened something else meanwhile', async () => {
  const { give, reply } = heldReply<number>()
  const act = vi.fn(() => reply)
  const page = await open({ 'POST /app/oa/approvals/a1/act': act })
  await page.getByRole('button', { name: /报销/ }).click()
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await vi.waitFor(() => expect(act).toHaveBeenCalled())
  await page.hide()
  // The refusal comes in while the page is hidden, and has to be kept until it is shown.
  give(403)
  await page.show()
  await expect.element(page.getByRole('alert').getByText('HTTP 403')).toBeVisible()
  // The question is gone, so the alert stands in the page itself.
  expect(page.getByRole('alertdialog').query()).toBeNull()
})

test('Back doesn’t end an export', async () => {
  const held = heldReply<object>()
  // The menu offers all approvals to admins only, hence the owner.
  const page = await open({ 'GET /app/oa/orgs/o1': { members: [], departments: [], myRole: 'owner' } })
  await page.getByRole('button', { name: '审批中心菜单' }).click()
  await page.getByRole('button', { name: '全部单据' }).click()
  // The list is there by now or on its way; requests from here on hang, which stops the export at
  // its first page.
  page.office.replies['GET /app/oa/approvals'] = () => held.reply
  await page.getByRole('button', { name: '导出 CSV' }).click()
  await expect.element(page.getByText('导出中…')).toBeVisible()
  expect(await page.mayLeave()).toBe(false)
  held.give({ approvals: [], more: false })
  // No rows means a message instead of a file, which spares the test the saving.
  await vi.waitFor(() => expect(page.say).toHaveBeenCalledWith('没有可导出的单据'))
  // Leaving is free again once the export has ended, so the hold is tied to the work and not to
  // the page.
  await expect.poll(page.mayLeave).toBe(true)
})

test.each([
  ['given', {}],
  ['refused', 403],
])(
  'whoever taps a notification while an approval is being %s is led on after that was told',
  async (_, answer) => {
    const held = heldReply<object | number>()
    const act = vi.fn(() => held.reply)
    const page = await open({ 'POST /app/oa/approvals/a1/act': act })
    await page.getByRole('button', { name: /报销.*林夏/ }).click()
    await page.getByRole('button', { name: '同意', exact: true }).click()
    await page.getByRole('button', { name: '确认' }).click()
    await vi.waitFor(() => expect(act).toHaveBeenCalledOnce())
    // The request is out and unanswered, so the tap is held up here.
    const go = await page.lead()
    held.give(answer)
    // A refusal keeps the user until they have closed the question; a success lets them go by
    // itself.
    if (answer === 403) {
      await expect.element(page.getByRole('alertdialog').getByText('HTTP 403')).toBeVisible()
      expect(go).not.toHaveBeenCalled()
      await page.getByRole('button', { name: '取消' }).click()
    }
    await vi.waitFor(() => expect(go.mock.calls).toEqual([[true]]))
  },
)

// Here the tap comes earlier than in the test above: the user has agreed, but nothing has been
// sent.
test('a quick approval is sent though a notification is tapped right after the yes', async () => {
  const { give, reply } = heldReply<object>()
  const act = vi.fn(() => ({}))
  const page = await open({ 'POST /app/oa/approvals/a1/act': act })
  // A quick approval reads the approval afresh before it sends anything. Holding this reply keeps
  // the test between the two steps.
  page.office.replies['GET /app/oa/approvals/a1'] = () => reply
  await page.getByRole('button', { name: '快速同意' }).click()
  await page.getByRole('button', { name: '确认' }).click()
  // The count proves that the reading has begun; a tap before it would test another moment.
  await vi.waitFor(() => expect(page.office.count('GET /app/oa/approvals/a1')).toBe(1))
  const go = await page.lead()
  give(approval)
  await vi.waitFor(() => expect(go.mock.calls).toEqual([[true]]))
  // By the time the user is led on, the approval has gone out, and just once.
  expect(act).toHaveBeenCalledOnce()
})

test('Back waits until it is known what became of a comment', async () => {
  const held = heldReply<object>()
  const send = vi.fn(() => held.reply)
  const page = await open({ 'POST /app/oa/approvals/a1/comments': send })
  await page.getByRole('button', { name: /报销.*林夏/ }).click()
  await page.getByRole('button', { name: '评论', exact: true }).click()
  await page.getByRole('textbox', { name: '写评论…' }).fill('齐全')
  await page.getByRole('button', { name: '发送评论' }).click()
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce())
  // The comment may or may not have arrived, so leaving is refused until the reply settles it.
  expect(await page.mayLeave()).toBe(false)
  held.give({ id: 'c1' })
  await expect.poll(page.mayLeave).toBe(true)
})

test('who was added although that had seemed to fail isn’t added once more, and no opinion is lost', async () => {
  const path = '/app/oa/approvals/a1'
  // The request fails with 502 and reading fails as well, so the page can't tell whether the
  // approver was added.
  const add = vi.fn(() => {
    page.office.replies[`GET ${path}`] = 503
    return 502
  })
  // This member has no real name, so the account is what the buttons show.
  const page = await open({
    'GET /app/oa/orgs/o1': { members: [{ username: 'zhou' }], departments: [], myRole: 'member' },
    [`POST ${path}/add-approver`]: add,
  })
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  await page.getByRole('button', { name: /报销.*林夏/ }).click()
  // The sheet of approvers covers it meanwhile.
  const opinion = page.getByRole('textbox', { name: '审批意见(选填)', includeHidden: true })
  await userEvent.type(opinion, '齐全')
  await button('更多').click()
  await button('后加签').click()
  await button(/选择审批人/).click()
  await button('zhou').click()
  await button('完成').click()
  await button('确认').click()
  await expect.element(page.getByText('HTTP 502')).toBeVisible()
  // The addition had worked after all: zhou is at step 2 while step 1 is still the current one,
  // which is why the page says "未开始".
  const steps = [...approval.steps, { stepNo: 2, status: 'pending', approver: { username: 'zhou' } }]
  page.office.replies[`GET ${path}`] = { ...approval, steps }
  // Nobody taps anything here; the return of the link alone has to bring the new steps in.
  page.office.restoreLink()
  await expect.element(page.getByText('未开始')).toBeInTheDocument()
  await expect.element(opinion).toHaveValue('齐全')
  await button('确认').click()
  await vi.waitFor(() => expect(page.say).toHaveBeenCalledWith('已加签'))
  // The second yes finds zhou among the steps, reports success and sends no second request.
  expect(add).toHaveBeenCalledOnce()
})

test('a long approval comes into sight as soon as all of it is there', async () => {
  // All three have the same time of filing. Sorting keeps equal rows in their order, so a1 stays
  // at the bottom, where a long card has the least room.
  const list = ['a3', 'a2', 'a1'].map((id) => ({ ...approval, id, sn: id }))
  // Thirty lines and then one that looks like a total of the form; it has to stay folded away
  // until the user asks for the full text.
  const reason = { key: 'why', label: '用途', kind: 'text', value: `${'事由\n'.repeat(30)}合计: 12` }
  const whole = heldReply<object>()
  const page = await open({
    'GET /app/oa/approvals': { approvals: list, more: false },
    'GET /app/oa/approvals/a1': () => whole.reply,
  })
  const last = page.getByRole('button', { name: /报销.*a1/ })
  await last.click()
  await expect.element(page.getByText('加载中…')).toBeVisible()
  // Measured while the card says only that it is loading. Once the 21 fields are there, the button
  // must have moved up by more than 100 pixels.
  const { top } = last.element().getBoundingClientRect()
  const formView = [
    reason,
    ...Array.from({ length: 20 }, (_, key) => ({ ...reason, key: `${key}`, value: '—' })),
  ]
  // The last of the list is a1, the one that was opened.
  whole.give({ ...list[2], formView })
  await expect.poll(() => last.element().getBoundingClientRect().top).toBeLessThan(top - 100)
  // What whoever files it writes can't pass for the lines around it.
  await expect.element(page.getByText('合计: 12')).not.toBeInTheDocument()
  await page.getByRole('button', { name: '展开全文' }).click()
  await expect.element(page.getByText('合计: 12')).toBeVisible()
})

test('who asks is read whole beside the button, however long the name', async () => {
  // 64 letters without a space, so there is no gap between words at which a line could break.
  const initiator = { username: 'kon', realName: 'Konstantinopolou'.repeat(4) }
  const page = await open({
    'GET /app/oa/approvals': { approvals: [{ ...approval, initiator }], more: false },
  })
  await expect.element(page.getByText(initiator.realName)).toBeVisible()
  const who = page.getByText(initiator.realName).element()
  const approve = page.getByRole('button', { name: '快速同意' }).element()
  // Text that is cut off or runs over its box would make scrollWidth the larger one.
  expect(who.scrollWidth).toBeLessThanOrEqual(who.clientWidth)
  expect(who.getBoundingClientRect().right).toBeLessThan(approve.getBoundingClientRect().left)
})

test('a notice opens its approval, also one that no list has; a foreign one says that it can’t be seen', async () => {
  // The list stays empty in both cases, so the approval can only come from being asked for by its
  // id.
  const none = { 'GET /app/oa/approvals': { approvals: [], more: false } }
  const page = await open(none, { approval: 'a1' })
  await expect
    .element(page.getByRole('button', { name: /报销.*林夏/ }))
    .toHaveAttribute('aria-expanded', 'true')
  await page.unmount()
  // No reply is set up for this id.
  const other = await open(none, { approval: 'elsewhere' })
  await expect.element(other.getByRole('alert')).toBeVisible()
})

test('an approval that somebody came for during an outage opens after it', async () => {
  const page = await open({ 'GET /app/oa/approvals/a1': 502 }, { approval: 'a1' })
  const alert = page.getByRole('alert')
  await expect.element(alert).toBeVisible()
  page.office.replies['GET /app/oa/approvals/a1'] = approval
  // There is no tap on a retry: the page has to look for its target again by itself.
  page.office.restoreLink()
  await expect
    .element(page.getByRole('button', { name: /报销.*林夏/ }))
    .toHaveAttribute('aria-expanded', 'true')
  await expect.element(alert).not.toBeInTheDocument()
})

test('an approval that is found late takes nobody away from one that was opened meanwhile', async () => {
  const { give, reply } = heldReply<object>()
  // The race lies in ApprovalInbox alone, so no page is drawn. Looking for a1 takes turn 1,
  // opening a2 raises the count to 2, and the late answer gives way because 1 is no longer the
  // latest.
  const { organisation } = testOffice({}, { 'GET /app/oa/approvals/a1': () => reply })
  const inbox = new ApprovalInbox(organisation)
  const finding = inbox.find('a1')
  inbox.open(readApproval({ ...approval, id: 'a2' })!)
  give(approval)
  expect(await finding).toBeUndefined()
})

test('no kind of approval is said to be out of use before the kinds are known', async () => {
  // A rejected approval can be filed again, which needs its type and so the list of types that
  // fails to load here.
  const over = { ...approval, status: 'rejected', canAct: false }
  const { organisation } = testOffice(
    {},
    {
      'GET /app/oa/approvals': { approvals: [over], more: false },
      'GET /app/oa/approvals/a1': over,
      'GET /app/oa/orgs/o1/types': 502,
    },
  )
  // The view around the centre is drawn this time, since the centre itself only passes the wish to
  // file again on through refile.
  const [nothing, say] = [vi.fn(), vi.fn()]
  const page = await render(
    <div style={{ display: 'flex', height: 800 }}>
      <OaApprovalsView view="inbox" organisation={organisation} say={say} onBack={nothing} onView={nothing} />
    </div>,
  )
  await page.getByRole('button', { name: /报销.*林夏/ }).click()
  await page.getByRole('button', { name: '更多', exact: true }).click()
  await page.getByRole('button', { name: '再次发起' }).click()
  // The failure to load is what gets told, and nothing about the type.
  await vi.waitFor(() => expect(say.mock.calls).toEqual([['HTTP 502']]))
})

test('what went on is marked as seen once it is in sight, and again after a failure', async () => {
  const orgs = (mineUpdated: number) => ({
    orgs: [{ id: 'o1', name: '青桐设计', memberCount: 3, mineUpdated }],
  })
  // Marking fails once and then works.
  const outcomes = [502, { ok: true }]
  const seen = vi.fn(() => {
    const outcome = outcomes.shift()!
    // Only a success takes the count to 0, so the hint on the tab can't vanish after the failed
    // try.
    if (outcome !== 502) page.office.replies['GET /app/oa/orgs'] = orgs(0)
    return outcome
  })
  const page = await open({ 'GET /app/oa/orgs': orgs(2), 'POST /app/oa/orgs/o1/mine-seen': seen })
  const mine = page.getByRole('tab', { name: /我发起的/ })
  await expect.element(mine).toHaveAccessibleName(/有新进展/)
  // Having the hint on display isn't enough; the tab has to be opened.
  expect(seen).not.toHaveBeenCalled()
  await mine.click()
  await vi.waitFor(() => expect(seen).toHaveBeenCalledOnce())
  // The event is sent anew with each try, as the page may not be ready for a second request right
  // after the failure.
  await vi.waitFor(() => {
    document.dispatchEvent(new Event('visibilitychange'))
    expect(seen).toHaveBeenCalledTimes(2)
  })
  await expect.element(mine).not.toHaveAccessibleName(/有新进展/)
})

test('an outage is told once, and one tap asks for everything again', async () => {
  let isDown = true
  // The switch is read at each request, so turning it once brings all three replies back.
  const orDown = (reply: object) => () => (isDown ? 502 : reply)
  const page = await open({
    'GET /app/oa/approvals': orDown({ approvals: [approval], more: false }),
    'GET /app/oa/orgs/o1': orDown({ members: [], departments: [], myRole: 'owner' }),
    'GET /app/oa/orgs/o1/types': orDown({ types: [] }),
  })
  const retry = page.getByRole('button', { name: '重试' })
  await expect.element(retry).toBeVisible()
  // The types have to have failed as well; otherwise a single button would prove nothing about
  // several failures.
  await vi.waitFor(() => expect(page.office.organisation.snapshot().typeList.error).not.toBe(''))
  expect(retry.elements()).toHaveLength(1)
  // Everything is asked for again by itself, too, once the outage is over.
  retry.element().addEventListener('pointerdown', () => (isDown = false))
  await retry.click()
  await expect.element(page.getByRole('button', { name: /报销.*林夏/ })).toBeVisible()
  await expect.element(retry).not.toBeInTheDocument()
})

test('whoever looks for approvals of one state isn’t told that none wait', async () => {
  // The centre starts with what waits for the user, so an empty list means at first that nothing
  // does.
  const page = await open({ 'GET /app/oa/approvals': { approvals: [], more: false } })
  const nothingWaits = page.getByText('暂时没有要你审批的单子')
  await expect.element(nothingWaits).toBeVisible()
  await page.getByRole('button', { name: '全部状态' }).click()
  // With a status chosen, an empty list says only that none match, and the text has to change
  // accordingly.
  await page.getByRole('dialog').getByRole('button', { name: '已拒绝' }).click()
  await expect.element(page.getByText('暂无记录')).toBeVisible()
  await expect.element(nothingWaits).not.toBeInTheDocument()
})

test('an approval of the old year says so once the new one has begun', async () => {
  // Without a zone the text is read as local time, so the day is 12.30 wherever the test runs.
  const createdAt = Date.parse('2026-12-30T09:00')
  // Only Date is faked. Real timers keep running, which the waiting and polling need.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-31T23:00') })
  // Runs after a failed test too, so the false clock can't reach the next one.
  onTestFinished(() => void vi.useRealTimers())
  const page = await open({
    'GET /app/oa/approvals': { approvals: [{ ...approval, createdAt }], more: false },
  })
  const heading = page.getByRole('heading', { name: /12\.30/ })
  await expect.element(heading).not.toHaveTextContent('2026')
  vi.setSystemTime(Date.parse('2027-01-01T08:00'))
  // Moving the clock draws nothing by itself; coming back to the window makes the page look at the
  // time again.
  window.dispatchEvent(new Event('focus'))
  await expect.element(heading).toHaveTextContent('2026')
})
