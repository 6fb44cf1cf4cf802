/*
 * Drives the payslip view and the Payroll store in a browser against an office whose relay answers
 * from a table of replies. An entry is a body, a number for a failing HTTP status, or a function
 * that gives either, even later. Tests swap entries to change what the relay says next, so it
 * matters whether that happens before or after a tap. They then check what is drawn, what say was
 * told and which requests went out; the last test looks at the page of a single payslip by itself.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { heldReply } from '#relay/testRelay.ts'
import { testOffice } from '../testOffice.ts'
import { OaPayslipsView } from './OaPayslipsView.tsx'
import { Payroll } from './Payroll.ts'
import { payslipPage } from './payslipPage.ts'

// Buttons and messages are looked up by their Chinese labels, so the locale has to be set before
// anything is drawn.
setLocale('zh')

const months = ['2026-05', '2026-04']
/**
 * The id of the batch has a blank in it, which is why the routes for pushing, binding and revoking
 * contain %20.
 */
const batchOf = (month: string) => ({
  months,
  batch: { id: `batch ${month}`, month, title: '', template: '{{name}}', css: '' },
  items: [{ id: '1', name: `${month} 的人`, matched: true, who: { username: 'a' }, values: {} }],
  noRealName: [],
})
const payslip = (month: string) => ({ id: month, month, title: '', template: '', css: '', values: {} })
const mine = 'GET /app/oa/payslips/mine'
const managed = 'GET /app/oa/orgs/o1/payslips'
const button = (name: string | RegExp) => page.getByRole('button', { name })

/** The chip, which stands behind the button of the wheels. */
const month = (name: string) => page.getByRole('button', { name, exact: true }).last()

async function open(replies: Parameters<typeof testOffice>[1]) {
  // The replies of a test are spread last, so they can replace the empty list of one's own
  // payslips.
  const office = testOffice({ myRole: 'owner' }, { [mine]: { payslips: [] }, ...replies })
  const say = vi.fn()
  await render(
    <OaPayslipsView organisation={office.organisation} say={say} onBack={vi.fn()} onView={vi.fn()} />,
  )
  return { ...office, say }
}

test('an import elsewhere leaves the month that is open, and what was drawn for it is what goes out', async () => {
  // The relay may send some and refuse others in one successful answer; those it names have to
  // turn up in the message.
  const push = vi.fn(() => ({ pushed: 1, blocked: ['甲', '乙'] }))
  const { replies, say, tellOa } = await open({
    [managed]: batchOf('2026-05'),
    'POST /app/oa/payslips/batch%202026-04/push': push,
  })
  await page.getByRole('radio', { name: '发放管理' }).click()
  // The relay's answers don't depend on the question here, so the table is changed before it comes.
  replies[managed] = batchOf('2026-04')
  await month('2026-04').click()
  await expect.element(page.getByText('2026-04 的人')).toBeVisible()
  // The spy starts only when April is on the screen, so it sees none of the requests that led
  // there.
  const asked = vi.spyOn(globalThis, 'fetch')
  tellOa({ event: 'payslip', org: 'o2' })
  // Only the event for o1 may cause a load. The list below must hold exactly one address, and that
  // one has to ask for April, not for the month first shown.
  tellOa({ event: 'payslip', org: 'o1' })
  const addresses = () =>
    asked.mock.calls.map(([url]) => `${url}`).filter((url) => url.includes('/orgs/o1/pay'))
  await expect.poll(addresses).toEqual([expect.stringContaining('/payslips?month=2026-04')])
  await button(/一键推送全部/).click()
  await expect.poll(() => say.mock.calls).toEqual([['已推送 1 人 · 2 人没推出去:甲、乙']])
  // Every row of this month is certain, so one request for all of them is enough.
  expect(push).toHaveBeenCalledWith({ all: true })
})

test('a month that doesn’t come, or comes too late, leaves the one that is shown', async () => {
  const late = heldReply<object>()
  const { replies, say, tellOa } = await open({ [managed]: batchOf('2026-05') })
  await page.getByRole('radio', { name: '发放管理' }).click()
  // April is asked for first and answered last. May is asked for in between, so April's answer is
  // out of date when it comes.
  replies[managed] = () => late.reply
  await month('2026-04').click()
  replies[managed] = batchOf('2026-05')
  await month('2026-05').click()
  late.give(batchOf('2026-04'))
  // An answer that is ignored leaves nothing to wait for, so a wrong redraw is given 100 ms to
  // show itself.
  await new Promise((resolve) => setTimeout(resolve, 100))
  await expect.element(page.getByText('2026-05 的人')).toBeVisible()
  replies[managed] = 502
  await month('2026-04').click()
  await expect.poll(() => say.mock.calls).toEqual([['HTTP 502']])
  const asked = vi.spyOn(globalThis, 'fetch')
  tellOa({ event: 'payslip', org: 'o1' })
  // April was the last month tapped but never arrived. A reload has to go by the month that is
  // shown, which is still May.
  await expect.poll(() => asked.mock.calls.map(([url]) => `${url}`).join()).toContain('month=2026-05')
})

// The columns are the outcome, the message, the action, and what the rows carry before and after
// the lost answer.
test.each<[string, string, 'push' | 'revoke', object, object]>([
  ['sent', '已推送 2 人', 'push', {}, { pushedAt: 1 }],
  ['revoked', '工资条已撤回', 'revoke', { pushedAt: 1 }, {}],
  ['neither', 'HTTP 502', 'push', {}, {}],
])('payslips whose answer got lost are %s', async (_, told, action, before, after) => {
  const [first] = batchOf('2026-05').items
  const batch = (traits: object) => ({
    ...batchOf('2026-05'),
    items: ['1', '2'].map((id) => ({ ...first, ...traits, id, who: { username: id } })),
  })
  // The table changes before the 502 goes out, as if the relay had done its work and only the
  // answer had failed. In the last case before and after are the same, so the failure is what gets
  // told.
  const lost = () => {
    replies[managed] = batch(after)
    return 502
  }
  const { organisation, replies } = testOffice(
    { members: [{ username: 'a', payroll: true }] },
    {
      [managed]: batch(before),
      [mine]: { payslips: [] },
      [`POST /app/oa/payslips/batch%202026-05/${action}`]: lost,
      'POST /app/oa/orgs/o1/payroll-admin': 502,
    },
  )
  const say = vi.fn()
  const payroll = new Payroll(organisation, say)
  await payroll.reload()
  const { batch: shown, rows } = payroll.snapshot()
  await (action === 'push' ? payroll.push(shown!) : payroll.revoke(shown!, rows[0]!))
  // This request fails with 502 as well, but the roster has the member with the grant, so it is
  // told as done.
  await payroll.grant('a', true)
  expect(say.mock.calls).toEqual([[told], ['已授予']])
})

test('what was sent of a month says so over another one', async () => {
  const { give, reply } = heldReply<object>()
  const { count, replies, say } = await open({
    [managed]: batchOf('2026-05'),
    'POST /app/oa/payslips/batch%202026-05/push': () => reply,
  })
  await page.getByRole('radio', { name: '发放管理' }).click()
  await button(/一键推送全部/).click()
  await expect.poll(() => count('POST /app/oa/payslips/batch%202026-05/push')).toBe(1)
  // The push of May is still waiting for its answer while April is opened. The message therefore
  // begins with the month, which it doesn't when the month sent is the one shown.
  replies[managed] = batchOf('2026-04')
  await month('2026-04').click()
  await expect.element(page.getByText('2026-04 的人')).toBeVisible()
  give({ pushed: 1 })
  await expect.poll(() => say.mock.calls).toEqual([['2026-05 · 已推送 1 人']])
})

test('whose payslip moves up under the finger doesn’t get it by the same taps', async () => {
  const [first] = batchOf('2026-05').items
  const items = (pushedAt: number) => ({
    ...batchOf('2026-05'),
    items: [
      { ...first, pushedAt },
      { ...first, id: '2', who: { username: 'b' } },
    ],
  })
  const { replies } = await open({
    [managed]: items(0),
    'POST /app/oa/payslips/batch%202026-05/push': () => {
      // The reload after the push finds the first row sent, which moves it behind the second and
      // puts the second in its place.
      replies[managed] = items(1)
      return { pushed: 1 }
    },
  })
  await page.getByRole('radio', { name: '发放管理' }).click()
  const push = page.getByRole('button', { name: '推送', exact: true })
  // null means that the attribute is absent, so both buttons can be pressed at the start.
  await expect.poll(() => push.elements().map(({ ariaDisabled }) => ariaDisabled)).toEqual([null, null])
  const next = push.last().element()
  const seen: (string | null)[] = []
  // The button may be held back for a moment only, which polling could miss. The observer notes
  // each change of an attribute, and it has to watch before the first tap.
  new MutationObserver(() => seen.push(next.ariaDisabled)).observe(next, { attributes: true })
  await push.first().click()
  await expect.element(button('撤回')).toBeVisible()
  await expect.poll(() => seen).toContain('true')
})

test('whom a payslip was bound to by mistake is put right until it is sent', async () => {
  // A payslip bound by hand keeps its button for binding as long as it hasn't been sent.
  const bound = { ...batchOf('2026-05').items[0], boundBy: 'me' }
  const { replies, tellOa } = await open({
    [managed]: { ...batchOf('2026-05'), items: [bound] },
    'GET /app/oa/orgs/o1': { members: [{ username: 'zhou' }], departments: [], myRole: 'owner' },
  })
  await page.getByRole('radio', { name: '发放管理' }).click()
  await expect.element(button('推送').first()).toBeVisible()
  await expect.element(page.getByRole('button', { name: '绑定', exact: true })).toBeVisible()
  // Whoever was found by the name alone may be a namesake.
  replies[managed] = batchOf('2026-05')
  tellOa({ event: 'payslip', org: 'o1' })
  await button('预览').click()
  await button('绑定成员').click()
  const member = page.getByRole('dialog').getByRole('button', { name: /zhou/ })
  await expect.element(member).toBeEnabled()
  // The payslip is sent from elsewhere while the sheet for binding is open, so the choice there
  // has to close under the user's eyes.
  replies[managed] = { ...batchOf('2026-05'), items: [{ ...bound, pushedAt: 1 }] }
  tellOa({ event: 'payslip', org: 'o1' })
  await expect.element(member).toBeDisabled()
  await button('关闭').click()
  await expect.element(button('撤回')).toBeVisible()
  await expect.element(page.getByRole('button', { name: '绑定', exact: true })).not.toBeInTheDocument()
})

const namesakes = {
  members: ['w1', 'w2'].map((username) => ({ username, realName: '王伟', deptName: `${username} 部` })),
  departments: [],
  myRole: 'owner',
}

/** A month whose relay hands all payslips of one name to the first who bears it. */
const monthOfNamesakes = (bound: Record<string, string> = {}, sent: readonly string[] = []) => ({
  ...batchOf('2026-05'),
  items: [
    ...['1', '2'].map((id) => {
      // Unless bound says otherwise, both rows of 王伟 point to w1, who thereby seems to have two
      // payslips.
      const who = { username: bound[id] ?? 'w1', realName: '王伟' }
      // Only c1 tells the two rows apart, with 11,000.00 for row 1 and 21,000.00 for row 2; c0 is
      // the same in both.
      const values = { name: '王伟', c0: '专员', c1: `${id}1,000.00` }
      return { id, name: '王伟', matched: true, who, ...(bound[id] && { boundBy: 'me' }), values }
    }),
    { id: '3', name: '李娜', matched: true, who: { username: 'li', realName: '李娜' }, values: {} },
  ].map((row) => ({ ...row, pushedAt: sent.includes(row.id) ? 1 : 0 })),
})

test('payslips of one name leave only once somebody has said whose each is, and hold back nobody else’s', async () => {
  const bind = 'POST /app/oa/payslips/batch%202026-05/bind'
  const push = vi.fn((_: unknown) => {
    replies[managed] = monthOfNamesakes({}, ['3'])
    return { pushed: 1 }
  })
  const { replies, say } = await open({
    [managed]: monthOfNamesakes(),
    'GET /app/oa/orgs/o1': namesakes,
    'POST /app/oa/payslips/batch%202026-05/push': push,
    [bind]: 502,
  })
  await page.getByRole('radio', { name: '发放管理' }).click()
  const [wait, send] = ['绑定', '推送'].map((name) => page.getByRole('button', { name, exact: true }))
  // Both rows of 王伟 wait to be bound, and 李娜 alone can be sent to.
  await expect.poll(() => [wait!, send!].map((one) => one.elements().length)).toEqual([2, 1])
  await expect.element(send!).toHaveAccessibleDescription(/李娜/)
  await button('预览').first().click()
  await expect.element(button('绑定成员')).toBeVisible()
  await expect.element(button('推送给 TA')).not.toBeInTheDocument()
  await button('关闭').click()
  await button(/一键推送全部/).click()
  await expect.poll(() => say.mock.calls.flat()).toEqual(['已推送 1 人 · 2 人没推出去:王伟、王伟'])
  // A request for all would take the uncertain rows along, so the one that is certain goes by its
  // own id. The other two are reported as not sent without having been asked for.
  expect(push.mock.calls).toEqual([[{ item: '3' }]])

  // The relay has given it to the same one already, which doesn't make a lost binding one that was done.
  await wait!.first().click()
  // The sheet shows the cell in which this row differs from its namesake's, so that one can tell
  // whose it is.
  await expect.element(page.getByText('11,000.00', { exact: true })).toBeVisible()
  const first = page.getByRole('dialog').getByRole('button', { name: /w1/ })
  await first.click()
  await expect.poll(() => say.mock.lastCall).toEqual(['HTTP 502'])
  replies[bind] = () => {
    replies[managed] = monthOfNamesakes({ 1: 'w1' }, ['3'])
    return {}
  }
  await first.click()
  await expect.element(page.getByText('王伟(w1)')).toBeVisible()
  await button(/一键推送全部/).click()
  // With row 1 bound, only row 2 is uncertain. Row 3 has been sent already, so row 1 is the only
  // one to go, again by its id.
  await expect.poll(() => push.mock.lastCall).toEqual([{ item: '1' }])
  // Now both rows of 王伟 are bound and nothing in the month is uncertain, so the next push is a
  // single request for all.
  replies[managed] = monthOfNamesakes({ 1: 'w1', 2: 'w2' })
  await month('2026-05').click()
  await expect.element(page.getByText('王伟(w2) · w2 部')).toBeVisible()
  await button(/一键推送全部/).click()
  await expect.poll(() => push.mock.lastCall).toEqual([{ all: true }])

  replies[managed] = monthOfNamesakes({ 1: 'w1', 2: 'w2' }, ['1', '2', '3'])
  await month('2026-05').click()
  await button('撤回').nth(1).click()
  // The name alone would fit two people, so the question before revoking adds the username.
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('王伟 (w2) · 2026-05')
})

// The columns are the case, the status given for an item, the items asked for in order, and the
// message. A 422 concerns one payslip and the next is tried; after a 502 the rest stay unsent and
// are counted as such. 王伟 comes first among those left out, having been held back before any
// request.
test.each<[string, Record<string, number>, string[], string]>([
  ['whoever is refused holds up nobody', { 1: 422 }, ['1', '2', '3'], '已推送 2 人 · 2 人没推出去:王伟、甲'],
  ['a line that breaks ends it', { 2: 502 }, ['1', '2'], '已推送 1 人 · 3 人没推出去:王伟、乙、丙'],
])('payslips that go one by one: %s', async (_, refusals, asked, told) => {
  const item = (id: string, name: string, username: string) => ({
    id,
    name,
    matched: true,
    who: { username },
  })
  const people = ['甲', '乙', '丙'].map((name, at) => item(`${at + 1}`, name, `p${at + 1}`))
  // A number from the table becomes the status of the answer; items without one are pushed.
  const push = vi.fn((body: unknown) => refusals[(body as { item: string }).item] ?? { pushed: 1 })
  const { organisation } = testOffice(
    { members: ['w1', 'w2'].map((username) => ({ username, realName: '王伟' })) },
    {
      [managed]: { ...batchOf('2026-05'), items: [...people, item('4', '王伟', 'w1')] },
      [mine]: { payslips: [] },
      'POST /app/oa/payslips/batch%202026-05/push': push,
    },
  )
  const say = vi.fn()
  const payroll = new Payroll(organisation, say)
  // The month has a single row for 王伟, so only the roster shows that two members bear the name. It
  // has to be loaded before the push, or the row could not be told from the certain ones.
  await Promise.all([organisation.reloadRole(), payroll.reload()])
  await payroll.push(payroll.snapshot().batch!)
  expect(push.mock.calls).toEqual(asked.map((item) => [{ item }]))
  expect(say.mock.calls).toEqual([[told]])
})

test('whoever comes back while payslips are leaving can’t send them once more', async () => {
  const late = heldReply<object>()
  const push = vi.fn(() => late.reply)
  const { organisation } = testOffice(
    { myRole: 'owner' },
    {
      [managed]: batchOf('2026-05'),
      [mine]: { payslips: [] },
      'POST /app/oa/payslips/batch%202026-05/push': push,
    },
  )
  const say = vi.fn()
  const visit = async () => {
    const view = { organisation, say, onBack: vi.fn(), onView: vi.fn() }
    const { unmount } = await render(<OaPayslipsView {...view} />)
    await page.getByRole('radio', { name: '发放管理' }).click()
    return unmount
  }
  const leave = await visit()
  await button(/一键推送全部/).click()
  await vi.waitFor(() => expect(push).toHaveBeenCalledOnce())
  // The view goes away while the push is still unanswered. The new one has to show it as busy, so
  // that state can't live in the view.
  await leave()
  await visit()
  await expect.element(button(/一键推送全部/)).toHaveAttribute('aria-busy', 'true')
  late.give({ pushed: 1 })
  await expect.element(button(/一键推送全部/)).not.toHaveAttribute('aria-busy')
  // One request and one message in all: the second visit neither sends again nor repeats what is
  // told.
  expect([push.mock.calls.length, say.mock.calls]).toEqual([1, [['已推送 1 人']]])
})

test('nothing leaves before it is known who else has a name', async () => {
  const roster = 'GET /app/oa/orgs/o1'
  const rows = monthOfNamesakes()
  const { organisation, replies } = await open({
    [managed]: { ...rows, items: rows.items.slice(1) },
    [roster]: 502,
  })
  await page.getByRole('radio', { name: '发放管理' }).click()
  const sendable = () =>
    page
      .getByRole('button', { name: /^(推送|一键推送全部.*)$/ })
      .elements()
      .map((one) => one.matches(':enabled'))
  // The three are the button for all and one for each row, drawn but not enabled while the roster
  // is missing.
  await expect.poll(sendable).toEqual([false, false, false])
  replies[roster] = namesakes
  await organisation.reloadRole()
  // With the roster, 王伟 turns out to be shared and loses the button for sending. Those of 李娜 and
  // of the whole month are left, both enabled.
  await expect.poll(sendable).toEqual([true, true])
})

test.each([
  ['of two firms say whose they are', ['o1', 'o2'], ['5 月工资', '南山咨询']],
  ['of the only firm don’t', ['o1'], ['5 月工资']],
])('payslips %s', async (_, firms, texts) => {
  const slip = { ...payslip('2026-05'), title: '5 月工资', orgName: '南山咨询' }
  const orgs = firms.map((id) => ({ id, name: id }))
  const { organisation } = await open({
    [managed]: 403,
    [mine]: { payslips: [slip] },
    'GET /app/oa/orgs': { orgs },
  })
  await expect.element(button(/2026-05/)).toBeVisible()
  // Whether the firm is named depends on how many firms there are, so the list of them is fetched
  // before the texts are compared.
  await oaOrgStoreFor(organisation.ctl).refresh()
  const about = () => [
    ...button(/2026-05/)
      .element()
      .querySelectorAll('span > span'),
  ]
  await expect.poll(() => about().map(({ textContent }) => textContent)).toEqual(texts)
})

test('the button that leads to members without a real name is called by them', async () => {
  await open({ [managed]: { ...batchOf('2026-05'), noRealName: [{ username: 'li' }] } })
  await page.getByRole('radio', { name: '发放管理' }).click()
  await expect.element(button(/: ?li 去设置/)).toBeVisible()
})

test('nobody is said to be missing from a roster that hasn’t come', async () => {
  const bound = { ...batchOf('2026-05').items[0], boundBy: 'me' }
  await open({ [managed]: { ...batchOf('2026-05'), items: [bound] }, 'GET /app/oa/orgs/o1': 502 })
  await page.getByRole('radio', { name: '发放管理' }).click()
  await page.getByRole('button', { name: '绑定', exact: true }).click()
  const sheet = page.getByRole('dialog')
  await expect.element(sheet.getByText('名单还没拉回来')).toBeVisible()
  // A search that finds nobody must not change the message either, since without a roster nobody
  // can be said to be missing.
  await sheet.getByRole('searchbox').fill('周敏')
  await expect.element(sheet.getByText('名单还没拉回来')).toBeVisible()
})

test('another month begins afresh: with all people, and without a question about one of the last', async () => {
  const { count, replies } = await open({ [managed]: batchOf('2026-05') })
  await page.getByRole('radio', { name: '发放管理' }).click()
  const pushed = { ...batchOf('2026-05').items[0], pushedAt: 1 }
  replies[managed] = { ...batchOf('2026-05'), items: [pushed] }
  await month('2026-05').click()
  // This narrows the list to sent payslips. April's only row isn't sent, so it can be seen below
  // only if the filter is gone.
  await button(/^已推送 1/).click()
  await expect.element(button(/^已推送 1/)).toHaveAttribute('aria-pressed', 'true')
  const late = heldReply<object>()
  replies[managed] = () => late.reply
  await month('2026-04').click()
  // The question is about a payslip of May while April is already on its way. When April arrives
  // it has to vanish unanswered, and no revoke may go out.
  await button('撤回').click()
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  late.give(batchOf('2026-04'))
  await expect.element(page.getByText('2026-04 的人')).toBeVisible()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  expect(count('POST /app/oa/payslips/batch%202026-05/revoke')).toBe(0)
})

test('whoever may no longer manage salaries sees only their own, and hears nothing of it', async () => {
  const { replies, say, tellOa } = await open({ [managed]: batchOf('2026-05') })
  await page.getByRole('radio', { name: '发放管理' }).click()
  replies[managed] = 403
  // The change of rights is noticed through an event on the organisation: the load that follows
  // gets 403, which takes the tab away and isn't told as an error.
  tellOa({ event: 'org', org: 'o1' })
  await expect.element(page.getByText('还没有发给你的工资条')).toBeVisible()
  await expect.element(page.getByText('发放管理')).not.toBeInTheDocument()
  expect(say).not.toHaveBeenCalled()
})

test('payslips that can’t be loaded aren’t taken for none, and come with the next connection', async () => {
  const { replies, restoreLink } = await open({ [managed]: 403, [mine]: 502 })
  await expect.element(page.getByText('HTTP 502')).toBeVisible()
  await expect.element(page.getByText('还没有发给你的工资条')).not.toBeInTheDocument()
  replies[mine] = { payslips: months.map(payslip) }
  // Nobody taps anything here; the restored connection alone has to bring the list, after which
  // the error goes and May stands open.
  restoreLink()
  await expect.element(button(/2026-05/)).toHaveAttribute('aria-expanded', 'true')
  await expect.element(page.getByText('HTTP 502')).not.toBeInTheDocument()
})

test('a payslip that was revoked doesn’t come back with a list that is late', async () => {
  const late = heldReply<object>()
  const { replies, tellOa } = await open({ [managed]: 403, [mine]: () => late.reply })
  // The first request is still held when the event causes a second one, which is answered at once
  // with an empty list. The older answer comes last and must not replace it.
  replies[mine] = { payslips: [] }
  tellOa({ event: 'payslip', org: 'o1' })
  await expect.element(page.getByText('还没有发给你的工资条')).toBeVisible()
  late.give({ payslips: [payslip('2026-05')] })
  await new Promise((resolve) => setTimeout(resolve, 100))
  await expect.element(button(/2026-05/)).not.toBeInTheDocument()
})

test('an outage is told once, and one tap asks for the salaries of the others again, too', async () => {
  const { replies, say } = await open({ [managed]: 502, [mine]: 502 })
  // Both lists fail, yet the error stands on the page only, and say stays silent.
  await expect.element(page.getByText('HTTP 502')).toBeVisible()
  Object.assign(replies, { [managed]: batchOf('2026-05'), [mine]: { payslips: [] } })
  // The tab for managing appears only if the tap loads the others' salaries too, not just one's
  // own.
  await button('重试').click()
  await expect.element(page.getByRole('radio', { name: '发放管理' })).toBeVisible()
  expect(say).not.toHaveBeenCalled()
})

test('a payslip holds its figures as text, and nothing that could carry them away', () => {
  // The values try the filling itself. "$&" would turn into the matched place if it were used as a
  // replacement pattern, and "{{c1}}" inside c0 would become 8000 if the result were filled twice.
  // c9 has no value and comes out empty, while "{{other}}" is no place and stays as it is.
  const html = payslipPage({
    template: `<b>{{name}}|{{c0}}|{{c9}}|{{other}}</b><img src="https://x.example/?{{c1}}"><a href="//x/{{c1}}">x</a>
      <link rel="dns-prefetch" href="//{{c1}}.x"><meta http-equiv="refresh" content="0;url=//x/{{c1}}">`,
    css: '</style><base href="https://x.example/">',
    values: { name: '<i>$&</i>', c0: '{{c1}}', c1: '8000' },
  })
  const parsed = new DOMParser().parseFromString(html, 'text/html')
  expect(parsed.querySelector('b')?.textContent).toBe('<i>$&</i>|{{c1}}||{{other}}')
  // The policy has to be the first element of the head, as that position alone spares it when
  // other http-equiv tags are removed.
  const policy = parsed.head.firstElementChild?.getAttribute('content')
  expect(policy).toBe("default-src 'none'; style-src 'unsafe-inline'; img-src data:")
  // The one element left is the policy's own tag. The link, the refresh, the base that the css
  // brings in after closing its style, and the address of the anchor are all gone.
  expect(parsed.querySelectorAll('[href], base, link, [http-equiv]')).toHaveLength(1)
})
