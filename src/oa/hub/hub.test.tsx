/*
 * Runs the office in a browser against testOffice, whose replies are keyed by method and path.
 * Most tests go through open, which renders OaScreen and returns what is needed to click, to open
 * another place and to watch onBack. Where the list of organisations changes, its reply is swapped
 * or given as a function. Replies that are held back let a test decide whether the answer or some
 * other event comes first. A few tests do without the screen and ask the controllers directly.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { heldReply } from '#relay/testRelay.ts'
import { oaSpecialistFor } from '../specialist/OaSpecialist.ts'
import { SpecialistRoom } from '../specialist/SpecialistRoom.tsx'
import { testOffice } from '../testOffice.ts'
import { joiningFor } from './Joining.ts'
import { OaScreen } from './OaScreen.tsx'

const orgs = [
  { id: 'o1', name: '青桐设计', memberCount: 3, todo: 120 },
  { id: 'o2', name: '远山读书会', memberCount: 2, mineUpdated: 1 },
]

// What one test leaves in localStorage would otherwise be there when the next one opens the
// office.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

async function open(place: object, office: ReturnType<typeof testOffice>) {
  const onBack = vi.fn()
  const screen = (place: object) => (
    <div style={{ display: 'flex', height: '100vh' }}>
      <OaScreen ctl={office.ctl} place={place} onBack={onBack} />
    </div>
  )
  const page = await render(screen(place))
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  // Rendering the same tree again keeps the state of OaScreen. It compares places by identity, so
  // each new object counts as another opening, even with equal content.
  return { page, button, onBack, reopen: (place: object) => page.rerender(screen(place)) }
}

test('the home page tells my part, what waits here, and leads to the other organisations', async () => {
  const second = { members: [{ username: 'me' }], departments: [], myRole: 'owner' }
  const { page, button } = await open(
    {},
    testOffice(
      { myRole: 'admin', members: [{ username: 'me' }, { username: 'lin' }] },
      { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o1' }, 'GET /app/oa/orgs/o2': second },
    ),
  )
  // The 3 comes from memberCount in the list; the detail names only two members.
  await expect.element(page.getByText('管理员 · 3 人')).toBeVisible()
  await expect.element(page.getByRole('heading', { level: 2 }).first()).toHaveTextContent('个人工具')
  await expect.element(button(/^审批中心$/)).toHaveAccessibleDescription('99+')
  await button('青桐设计').click()
  await page.getByRole('searchbox').fill('远山')
  await button('远山读书会').click()
  await expect.element(page.getByText('创建人 · 2 人')).toBeVisible()
  await expect.element(button(/^审批中心$/)).toHaveAccessibleDescription('有新进展')
})

test('what the office was opened at stands alone; something else wanted meanwhile lies over it', async () => {
  // A view in the first place makes this page the entry, with no home page beneath it.
  const { page, button, onBack, reopen } = await open({ view: 'inbox' }, testOffice({}))
  await expect.element(page.getByRole('heading', { name: '审批中心' })).toBeVisible()
  // No listed organisation has this id, so the page is refused instead of being shown for the
  // current one.
  await reopen({ view: 'inbox', target: { org: 'gone', approval: 'a1' } })
  await expect.element(page.getByText('审批不存在或无权查看')).toBeVisible()
  // The first Back closes only the page that lies on top. The second one finds nothing above the
  // entry, and so leaves the office.
  await button('返回').click()
  await expect.element(page.getByText('审批不存在或无权查看')).not.toBeInTheDocument()
  expect(onBack).not.toHaveBeenCalled()
  await button('返回').click()
  expect(onBack).toHaveBeenCalledOnce()
})

test('the way home asks before it closes a page on which something is written', async () => {
  const fields = [{ key: 'why', label: '用途', kind: 'text' }]
  const type = { id: 't1', name: '用印', fields, flow: { steps: [{ approvers: [{ username: 'lin' }] }] } }
  const office = testOffice({}, { 'GET /app/oa/orgs/o1/types': { types: [type] } })
  const { page, button, reopen } = await open({}, office)
  await button('发起审批').click()
  await button(/用印/).click()
  // This text is what makes the form ask before it goes.
  await page.getByRole('textbox', { name: '用途' }).fill('合同')
  // The announcements now cover the form. Going home empties the whole stack, so the question
  // comes from a page that isn't in sight.
  await reopen({ view: 'ann' })
  await button('工作台').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  // Cancelling has to leave the stack as it was, with the announcements still on top.
  await expect.element(page.getByRole('region', { name: '公告' })).toBeVisible()
  await button('工作台').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '放弃' }).click()
  await expect.element(page.getByRole('heading', { name: '个人工具' })).toBeVisible()
})

test('a page that was opened for one organisation goes over to another, and is still what Back leaves', async () => {
  // The target wins over the primary organisation, which is the other one here.
  const { button, onBack, page } = await open(
    { view: 'pay', target: { org: 'o1' } },
    testOffice({}, { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o2' } }),
  )
  await button('青桐设计').click()
  await button(/^远山读书会/).click()
  await expect.element(page.getByRole('heading', { name: '远山读书会' })).toBeVisible()
  // Switching replaces the entry instead of laying a page over it, so a single Back is enough to
  // leave.
  await button('返回').click()
  expect(onBack).toHaveBeenCalledOnce()
})

test('a page that was opened for one organisation stays there while another page goes over to the next', async () => {
  const office = testOffice({}, { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o1' } })
  const { page, button, reopen } = await open({}, office)
  // A page that is opened from the home page takes the current organisation along, here o1, and
  // keeps it.
  await button('公告').click()
  await expect.element(page.getByRole('region', { name: '公告' })).toBeVisible()
  await expect.element(page.getByRole('group', { name: '公告', exact: true })).toHaveFocus()
  await reopen({ view: 'pay' })
  await expect.element(page.getByRole('navigation').getByText('工资条')).toBeVisible()
  await button('青桐设计').click()
  // This changes the page on top and the organisation of the home page, but not the page in
  // between.
  await button('远山读书会').click()
  await expect.element(button('远山读书会')).toBeVisible()
  await button('返回').click()
  await expect.element(page.getByRole('region', { name: '公告' })).toBeVisible()
  // The announcements still belong to o1, although o2 was chosen last.
  await expect.element(button('青桐设计')).toBeVisible()
})

test('the office opens at the organisation that was switched to last, for as long as the user is in it', async () => {
  const office = testOffice({}, { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o1' } })
  const first = await open({}, office)
  await first.button('青桐设计').click()
  await first.button('远山读书会').click()
  // The last organisation is read once, when the screen mounts, so the screen has to go and come
  // back.
  await first.page.unmount()
  const second = await open({}, office)
  await expect.element(second.page.getByRole('heading', { name: '远山读书会' })).toBeVisible()
  await second.page.unmount()
  // With o2 gone from the list, the remembered id matches nothing and the primary organisation is
  // next in line.
  office.replies['GET /app/oa/orgs'] = { orgs: orgs.slice(0, 1), primaryOrg: 'o1' }
  const third = await open({}, office)
  await expect.element(third.page.getByRole('heading', { name: '青桐设计' })).toBeVisible()
})

test('whoever is put out while the home page is open hears of it', async () => {
  const office = testOffice({}, { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o2' } })
  const { page } = await open({}, office)
  await expect.element(page.getByRole('heading', { name: '远山读书会' })).toBeVisible()
  // The reply is swapped before the event is told, because the event makes the office read the
  // list again.
  office.replies['GET /app/oa/orgs'] = { orgs: orgs.slice(0, 1), primaryOrg: 'o1' }
  office.tellOa({ event: 'org', org: 'o2' })
  await expect.element(page.getByText('你已不在「远山读书会」')).toBeVisible()
  await expect.element(page.getByRole('heading', { name: '青桐设计' })).toBeVisible()
})

test.each([
  ['before the answer', true],
  ['some time after it', false],
])(
  'whoever leaves by themselves is asked about that organisation, and told so once, be it gone %s',
  async (_, isFast) => {
    // The settings belong to o1 while the primary organisation is o2, so a question about the
    // wrong one would show.
    const office = testOffice({}, { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o2' } })
    const { give, reply } = heldReply<object>()
    office.replies['POST /app/oa/orgs/o1/leave'] = () => reply
    const { button, page } = await open({ view: 'settings', target: { org: 'o1' } }, office)
    await button('退出企业').click()
    const question = page.getByRole('alertdialog')
    await expect.element(question).toHaveTextContent('青桐设计')
    const heard: string[] = []
    // Notices pass after a while, so they are gathered as they appear instead of being looked up
    // at the end. The same text twice in a row is kept once.
    const watching = new MutationObserver(() => {
      const text = document.querySelector('[role=status]')?.textContent
      if (text && text !== heard.at(-1)) heard.push(text)
    })
    watching.observe(document.body, { childList: true, subtree: true, characterData: true })
    await question.getByRole('button', { name: '退出' }).click()
    // This is the news from the server that o1 is gone. It can arrive before or after the answer
    // to the request itself.
    const goes = async () => {
      office.replies['GET /app/oa/orgs'] = { orgs: orgs.slice(1), primaryOrg: 'o2' }
      office.tellOa({ event: 'org', org: 'o1' })
      await expect.element(page.getByRole('heading', { name: '远山读书会' })).toBeVisible()
    }
    // In the fast case the page has lost its organisation before its own request is answered; the
    // answer still has to be told.
    if (isFast) await goes()
    give({})
    await expect.element(page.getByText('已退出企业')).toBeVisible()
    if (!isFast) await goes()
    // A second entry such as 你已不在「青桐设计」 would mean that one's own departure was taken for being
    // put out.
    expect(heard).toEqual(['已退出企业'])
    watching.disconnect()
  },
)

test.each([
  ['announcements', 'ann', '发布公告', '标题'],
  ['reports', 'rep', '写汇报', '标题'],
  ['types', 'compose', /^用印/, '用途'],
] as const)('another organisation has its own %s, and nothing of what is being written', async (...row) => {
  const [list, view, write, label] = row
  const start = () => {
    // Both organisations hold a paper with the same id, so that a draft filed under the id alone
    // would turn up in the other one.
    const replies = orgs.flatMap(({ id }) => {
      const fields = [{ key: 'why', label: '用途', kind: 'text' }]
      // One object serves all three lists: the types use its name and fields, the announcements
      // and reports its title and body.
      const paper = { id: 'same', name: `用印 ${id}`, title: `停电 ${id}`, body: '…', kind: 'daily', fields }
      const about = { author: { username: 'lin' }, createdAt: 1, updatedAt: 1 }
      return [
        [`GET /app/oa/orgs/${id}`, { members: [], departments: [], myRole: 'owner' }],
        [`GET /app/oa/orgs/${id}/${list}`, { [list]: [{ ...paper, ...about }] }],
      ]
    })
    const all = { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o1' }, ...Object.fromEntries(replies) }
    return open({ view, target: { org: 'o1' } }, testOffice({}, all))
  }
  const first = await start()
  await first.button(write).first().click()
  await first.page.getByRole('textbox', { name: label }).first().fill('半句')
  // The half sentence is left behind without being sent, and localStorage isn't cleared before the
  // second start.
  await first.page.unmount()

  const { button, page } = await start()
  // Each paper ends in the id of its organisation, which tells whose list is on the screen.
  await expect.element(page.getByText(/ o1$/)).toBeVisible()
  await button('青桐设计').click()
  await button(/^远山读书会/).click()
  await expect.element(page.getByText(/ o2$/)).toBeVisible()
  await button(write).first().click()
  // The text that was begun in o1 must not turn up under o2.
  await expect.element(page.getByRole('textbox', { name: label }).first()).toHaveValue('')
})

test.each([
  ['at home', {}, {}],
  ['where an organisation is missing, though a second try is refused', { view: 'ann' }, 404],
])('an invitation is accepted once: %s', async (_, place, answer) => {
  const list: object[] = []
  const invites = [{ org: 'o9', orgName: '南山读书会', invitedBy: { username: 'song' }, memberCount: 12 }]
  // The user has joined before the reply goes out. With 404 as the answer, only the list shows
  // that it worked.
  const accept = vi.fn(() => {
    list.push({ id: 'o9', name: '南山读书会', memberCount: 13 })
    invites.length = 0
    return answer
  })
  const { page, button } = await open(
    place,
    testOffice(
      {},
      {
        'GET /app/oa/orgs': () => ({ orgs: list }),
        'GET /app/oa/invites': () => ({ invites }),
        'POST /app/oa/invites/respond': accept,
      },
    ),
  )
  await expect.element(page.getByText('还没有加入任何企业')).toBeVisible()
  // It stays for a moment only, which may be over when the click returns.
  await Promise.all([expect.element(page.getByText('已加入企业')).toBeVisible(), button('加入').dblClick()])
  await expect.element(page.getByRole('heading', { name: '南山读书会' })).toBeVisible()
  await expect.element(button('加入')).not.toBeInTheDocument()
  // The double click must end in one request, not two.
  expect(accept.mock.calls).toEqual([[{ org: 'o9', accept: true }]])
})

test('an invitation that was accepted in another window isn’t said to be declined', async () => {
  // The invitation is no longer in the list, though the caller still holds it, as a window would
  // that hasn't heard of the change.
  const { ctl } = testOffice({}, { 'GET /app/oa/invites': { invites: [] } })
  const invitation = { org: 'o1', orgName: '青桐设计', invitedBy: { username: 'song' }, memberCount: 3 }
  expect(await joiningFor(ctl).respond(invitation, false)).not.toBe('已婉拒邀请')
})

test.each([
  ['is founded though the answer got lost', true],
  ['is founded late', false],
])('an organisation that %s is founded once, and none is ever dissolved', async (_, isFounded) => {
  const list: object[] = []
  // The answer is 504 in both cases; they differ in whether the organisation exists by then. Two
  // of the same name are added in the first case, and neither may be deleted.
  const found = vi.fn(() => {
    if (isFounded) list.push({ id: 'o9', name: '云杉' }, { id: 'desktop', name: '云杉' })
    return 504
  })
  const office = testOffice({}, { 'GET /app/oa/orgs': () => ({ orgs: list }), 'POST /app/oa/orgs': found })
  const { page, button } = await open({}, office)
  await expect.element(page.getByText('还没有加入任何企业')).toBeVisible()
  await button('创建企业').first().click()
  await expect.element(page.getByRole('textbox', { name: '企业名称' })).toHaveFocus()
  await page.getByRole('textbox', { name: '企业名称' }).fill(' 云杉 ')
  await page.getByRole('dialog').getByRole('button', { name: '创建' }).click()
  if (isFounded) await expect.element(page.getByRole('heading', { name: '云杉' })).toBeVisible()
  else {
    await expect.element(page.getByText(/结果未确认/)).toBeVisible()
    await expect.element(page.getByRole('textbox', { name: '企业名称' })).toHaveValue(' 云杉 ')
    // The organisation turns up only after the first attempt has ended as unconfirmed. The second
    // click has to succeed without another POST.
    list.push({ id: 'late', name: '云杉', memberCount: 1 })
    await page.getByRole('dialog').getByRole('button', { name: '创建' }).click()
    await expect.element(page.getByRole('heading', { name: '云杉' })).toBeVisible()
  }
  expect(found).toHaveBeenCalledOnce()
  expect(office.count('DELETE /app/oa/orgs/desktop')).toBe(0)
})

test('whoever leaves the office while somebody is being removed hears that they weren’t', async () => {
  const lin = { memberId: 'm1', username: 'lin', realName: '林夏', role: 'member' }
  const refusal = heldReply<number>()
  const office = testOffice(
    { myRole: 'owner', members: [lin] },
    { 'POST /app/oa/orgs/o1/kick': () => refusal.reply },
  )
  const { page, button } = await open({ view: 'members' }, office)
  await button('未分部门').click()
  await button('林夏 · 成员详情').click()
  await button('移出企业').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '移出' }).click()
  // The request has to be on its way before the screen goes; otherwise there would be no refusal
  // to hear of.
  await vi.waitFor(() => expect(office.count('POST /app/oa/orgs/o1/kick')).toBe(1))
  await page.unmount()
  refusal.give(403)
  // The screen is gone, so the whole body is searched. The word 组织 in front comes from the
  // notice's late word, which tells where the trouble was.
  await expect.poll(() => document.body.textContent).toContain('组织: HTTP 403')
})

test('an organisation that is dissolved though the answer got lost leads home, not to the settings of another', async () => {
  // A copy, because dissolving shifts the list and the other tests share the original.
  const list = [...orgs]
  const detail = { members: [{ username: 'me' }], departments: [], myRole: 'owner' }
  // The organisation is gone before the 504 goes out, so the page can learn of its success only
  // from the list.
  const dissolve = () => {
    list.shift()
    return 504
  }
  const replies = { 'GET /app/oa/orgs/o2': detail, 'DELETE /app/oa/orgs/o1': dissolve }
  const office = testOffice(detail, { ...replies, 'GET /app/oa/orgs': () => ({ orgs: list }) })
  const { page, button } = await open({}, office)
  await button('企业设置').click()
  await button('解散企业').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '解散' }).click()
  await expect.element(page.getByText('已解散企业')).toBeVisible()
  await expect.element(page.getByRole('heading', { name: '远山读书会' })).toBeVisible()
  await expect.element(button('解散企业')).not.toBeInTheDocument()
})

test.each([
  ['home, not to the reports of another one', {}, undefined, '远山读书会'],
  ['home from reports at which the office was opened', { view: 'rep' }, undefined, '远山读书会'],
  ['nowhere from one’s own documents', {}, { view: 'docs' }, '云文档'],
])('being removed from an organisation leads %s', async (_, place, own, heading) => {
  const list = [...orgs]
  const detail = { members: [], departments: [], myRole: 'member' }
  const office = testOffice(detail, {
    'GET /app/oa/orgs': () => ({ orgs: list }),
    'GET /app/oa/orgs/o2': detail,
    'GET /app/oa/orgs/o1/reports': { reports: [] },
  })
  // The case with one's own documents opens a page that needs this subscription; here it reports
  // nothing and its end does nothing.
  Object.assign(office.ctl, { onDocs: () => () => {} })
  const { page, button, reopen } = await open(place, office)
  // In the second case the office was opened at the reports, which are then the entry and not a
  // page over the home page.
  if (!('view' in place)) await button('汇报').click()
  await button('写汇报').first().click()
  // Something written doesn't hold the page back this time: its organisation is gone, and it
  // closes without a question.
  await page.getByRole('textbox', { name: '标题' }).fill('周报')
  if (own) await reopen(own)
  list.shift()
  office.tellOa({ event: 'org', org: 'o1' })
  await expect.element(page.getByText('你已不在「青桐设计」')).toBeVisible()
  await expect.element(page.getByRole('heading', { name: heading })).toBeVisible()
  await expect.element(button('写汇报')).not.toBeInTheDocument()
  // The reports were taken out from under the documents, so one Back leads straight to the home
  // page.
  if (own) await button('返回').first().click()
  await expect.element(page.getByRole('heading', { name: '个人工具' })).toBeVisible()
})

test('what was opened while an organisation is being dissolved stays, and only the settings close', async () => {
  const { give, reply } = heldReply<object>()
  const office = testOffice({ myRole: 'owner' }, { 'DELETE /app/oa/orgs/o1': () => reply })
  const { page, button, reopen } = await open({}, office)
  await button('企业设置').click()
  await button('解散企业').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '解散' }).click()
  // The settings are covered while their request is still open.
  await reopen({ view: 'ann' })
  await expect.element(page.getByRole('region', { name: '公告' })).toBeVisible()
  give({})
  await expect.element(page.getByText('已解散企业')).toBeVisible()
  await expect.element(page.getByRole('region', { name: '公告' })).toBeVisible()
  // Going home from a covered page removes that page alone. Nothing is left between the
  // announcements and the home page, so one Back gets there.
  await button('返回').click()
  await expect.element(page.getByRole('heading', { name: '个人工具' })).toBeVisible()
})

test('an approval that is filed late takes nobody away from what they have opened meanwhile', async () => {
  const { give, reply } = heldReply<object>()
  const fields = [{ key: 'why', label: '用途', kind: 'text' }]
  const type = { id: 't1', name: '用印', fields, flow: { steps: [{ approvers: [{ username: 'lin' }] }] } }
  const replies = {
    'GET /app/oa/orgs/o1/types': { types: [type] },
    'GET /app/oa/approvals': { approvals: [] },
    'POST /app/oa/approvals': () => reply,
  }
  const { page, button, reopen } = await open({}, testOffice({}, replies))
  await button('发起审批').click()
  await button(/用印/).click()
  await page.getByRole('textbox', { name: '用途' }).fill('合同')
  await button('提交').click()
  // The form lies beneath the announcements when its answer comes.
  await reopen({ view: 'ann' })
  await expect.element(page.getByRole('region', { name: '公告' })).toBeVisible()
  give({})
  await expect.element(page.getByText('审批已发起')).toBeVisible()
  await expect.element(page.getByRole('region', { name: '公告' })).toBeVisible()
  await button('返回').click()
  // The approvals took the place of the form in the stack, below the announcements, and so Back
  // finds them there.
  await expect.element(page.getByRole('heading', { name: '审批中心' })).toBeVisible()
})

test('an organisation isn’t founded once more before the list of them can be read again', async () => {
  const list: object[] = []
  const office = testOffice({}, { 'GET /app/oa/orgs': () => ({ orgs: list }) })
  const found = vi.fn(() => {
    list.push({ id: 'o9', name: '云杉' })
    // The connection drops along with the answer, so the list can't be read to find out whether
    // the organisation exists.
    Object.assign(office.ctl, { status: 'connecting' })
    return 504
  })
  office.replies['POST /app/oa/orgs'] = found
  const joining = joiningFor(office.ctl)
  // The second call must not post again: as long as the list is out of reach, the result stays
  // unconfirmed.
  for (const _ of ['at once', 'a little later']) expect(await joining.create('云杉')).toMatch(/结果未确认/)
  Object.assign(office.ctl, { status: 'online' })
  // Once the list can be read, the organisation is found in it, and undefined stands for success.
  expect(await joining.create('云杉')).toBeUndefined()
  expect(found).toHaveBeenCalledOnce()
})

test('after an outage an organisation is asked for once', async () => {
  const { count, organisation, path, restoreLink } = testOffice({})
  const stop = organisation.subscribe(() => {})
  // The first load has to be over before the link is restored, so that the request counted at the
  // end is the one after the outage.
  await expect.poll(() => organisation.snapshot().typeList.isReady).toBe(true)
  count('')
  restoreLink()
  // A second load would only begin once the first has ended.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(count(`GET ${path}/types`)).toBe(1)
  stop()
})

test('whoever no longer waits for the office’s assistant isn’t led to it later', async () => {
  const colleague = { id: 'oa', kind: 'oa', name: 'OA 专员', sessionId: 'oa-me' }
  const { ctl } = testOffice({}, { 'GET /app/colleagues/oa/session': { colleague, ready: false } })
  // Without a host nothing can take over the assistant, so the page stays in waiting.
  Object.assign(ctl, { hosts: [] })
  const page = await render(
    <SpecialistRoom ctl={ctl} place={{ session: 'oa-me', name: 'OA 专员' }} onBack={vi.fn()} />,
  )
  await expect.element(page.getByText('等待在线电脑接管 OA 专员，可取消等待。')).toBeVisible()
  await page.unmount()
  // The state outlives the page and is looked up by the controller, so the waiting has to be ended
  // when the page goes.
  expect(oaSpecialistFor(ctl).snapshot().isWaiting).toBe(false)
})
