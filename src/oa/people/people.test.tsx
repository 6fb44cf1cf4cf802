/*
 * Drives the directory and the settings in a real browser against a test office, whose replies are
 * set by method and path. A number as the reply stands for an HTTP status, an object for a
 * successful body, and a function works either out per request. Several tests change the stored
 * state first and announce it afterwards, or change it while refusing, to see whether the views go
 * by the state or by the answer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { dispatchBack } from '#ui/layers/back.ts'
import { testOffice } from '../testOffice.ts'
import { OaMemberDirectory } from './OaMemberDirectory.tsx'
import { OaOrgSettings } from './OaOrgSettings.tsx'

/**
 * The user is "me", an admin in the same department as lin. The owner, the AI colleague and the
 * deleted account have no department.
 */
const members = [
  { memberId: 'm1', username: 'zhou', realName: '周敏', role: 'owner', jobTitle: '人事经理' },
  { memberId: 'm2', username: 'me', realName: '叶知秋', role: 'admin', deptId: 'd1', deptName: '产品部' },
  { memberId: 'm3', username: 'lin', realName: '林夏', role: 'member', deptId: 'd1', deptName: '产品部' },
  { username: '小满', agent: true, colleagueId: 'c1', role: 'member' },
  { username: '(已注销)', deleted: true, role: 'member' },
]
const departments = [{ id: 'd1', name: '产品部', leader: { username: 'me', realName: '叶知秋' } }]
const invites = [{ username: 'ming', invitedBy: 'zhou' }]
/**
 * The default answer for the organisation; tests spread it and override what they need.
 */
const detail = { members, departments, invites, myRole: 'admin', jobTitles: ['人事经理', '设计师'] }

afterEach(() => vi.unstubAllGlobals())

/**
 * Also takes OaOrgSettings, which needs only some of these props. The spies are put on the
 * returned page, so that a test can ask what was said.
 */
function open(View: typeof OaMemberDirectory, office: ReturnType<typeof testOffice>) {
  const [say, onBack, onView] = [vi.fn(), vi.fn(), vi.fn()]
  const view = (
    <div style={{ height: 800 }}>
      <View organisation={office.organisation} say={say} onBack={onBack} onView={onView} />
    </div>
  )
  return render(view).then((page) => Object.assign(page, { say, onBack, onView }))
}

test('a member is found in their department and gets a title; Back leads the same way out', async () => {
  const asked = vi.fn(() => ({}))
  const office = testOffice(detail, { 'POST /app/oa/orgs/o1/job-title': asked })
  const page = await open(OaMemberDirectory, office)
  // The two people counted are me and lin, the ones with deptId d1.
  await page.getByRole('button', { name: /产品部.*叶知秋.*2 人/ }).click()
  await expect.element(page.getByText('2 位成员 · 主管 叶知秋')).toBeVisible()
  const row = page.getByRole('button', { name: '林夏 · 成员详情' })
  await expect.element(row).toHaveAccessibleDescription(/lin/)
  await row.click()
  // The question is opened and cancelled before anything else is done, so the rest of the test
  // also shows that cancelling leaves the member's page usable.
  await page.getByRole('button', { name: '移出企业' }).click()
  const question = page.getByRole('alertdialog', { name: '确定把 林夏 (lin) 移出企业？' })
  await question.getByRole('button', { name: '取消' }).click()
  await page.getByRole('button', { name: '设置职位' }).click()
  await expect.element(page.getByText('林夏 (lin)')).toBeVisible()
  await page.getByRole('button', { name: '设计师' }).click()
  // The chosen suggestion goes away once it fills the field.
  await expect.element(page.getByRole('button', { name: '设计师' })).not.toBeInTheDocument()
  // Adds a space before sending; the request below has the title without it.
  await userEvent.type(page.getByRole('textbox', { name: /职位/ }), ' {Enter}')
  await vi.waitFor(() => expect(asked).toHaveBeenCalledWith({ username: 'lin', jobTitle: '设计师' }))
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // The sheet has closed by itself, so this Back is for the pages beneath it.
  dispatchBack()
  await expect.element(page.getByRole('heading', { name: '组织成员' })).toBeVisible()
})

test('a refused invitation keeps what was typed, also when its sheet is closed', async () => {
  // Used up one per request: the first invitation is refused, the second finds that the person has
  // already joined.
  const replies = [403, { already: true }]
  const bodies: unknown[] = []
  const invite = (body: unknown) => {
    bodies.push(body)
    return replies.shift()!
  }
  const page = await open(OaMemberDirectory, testOffice(detail, { 'POST /app/oa/orgs/o1/invite': invite }))
  await page.getByRole('button', { name: '邀请', exact: true }).click()
  await page.getByRole('textbox', { name: /对方用户名/ }).fill(' Ming ')
  const send = page.getByRole('dialog').getByRole('button', { name: '邀请', exact: true })
  await send.click()
  await vi.waitFor(() => expect(page.say).toHaveBeenCalledWith('HTTP 403'))
  // Closes the sheet, and the next line opens it again. The field must still hold the text as
  // typed, spaces and capital included.
  dispatchBack()
  await page.getByRole('button', { name: '邀请', exact: true }).click()
  await expect.element(page.getByRole('textbox', { name: /对方用户名/ })).toHaveValue(' Ming ')
  await send.click()
  await vi.waitFor(() => expect(page.say).toHaveBeenLastCalledWith('对方已经是企业成员'))
  // What is sent is trimmed and in lower case both times, though the field keeps " Ming ".
  expect(bodies).toEqual([{ username: 'ming' }, { username: 'ming' }])
})

test('why the AI colleagues can’t be listed is told', async () => {
  // Just the user's own colleagues fail to load; the organisation itself is there, so the page and
  // its sheet can still be opened.
  const page = await open(OaMemberDirectory, testOffice(detail, { 'GET /app/colleagues': 503 }))
  await page.getByRole('button', { name: /^AI 同事/ }).click()
  await page.getByRole('button', { name: '添加我的 AI 同事' }).click()
  await expect.element(page.getByRole('dialog').getByText('HTTP 503')).toBeVisible()
})

test('what may be done no longer closes, and so does the page of a department that has gone', async () => {
  const office = testOffice(detail)
  const page = await open(OaMemberDirectory, office)
  await page.getByRole('button', { name: /产品部/ }).click()
  await page.getByRole('button', { name: '林夏 · 成员详情' }).click()
  await page.getByRole('button', { name: '设置部门' }).click()
  await expect.element(page.getByRole('dialog', { name: '设置部门' })).toBeVisible()
  // Set before the event below, which makes the office load again. Two things go at once: without
  // the admin role the department may no longer be set, so the sheet closes, and without d1 its
  // page has nothing to show.
  office.replies['GET /app/oa/orgs/o1'] = { ...detail, departments: [], myRole: 'member' }
  office.tellOa({ event: 'org', org: 'o1' })
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await expect.element(page.getByText('还没有部门')).toBeVisible()
  // Inviting is for admins, so the button goes with the role.
  await expect.element(page.getByRole('button', { name: '邀请', exact: true })).not.toBeInTheDocument()
})

test('members that couldn’t be loaded come with the next connection', async () => {
  const office = testOffice(detail, { 'GET /app/oa/orgs/o1': 502 })
  const page = await open(OaMemberDirectory, office)
  await expect.element(page.getByText('HTTP 502')).toBeVisible()
  // The office is mended first, and restoring the link is then what brings the members; the user
  // does nothing.
  office.replies['GET /app/oa/orgs/o1'] = detail
  office.restoreLink()
  await expect.element(page.getByText('部门目录')).toBeVisible()
  await expect.element(page.getByText('HTTP 502')).not.toBeInTheDocument()
})

test('a department that was founded without an answer is there, and its sheet closes', async () => {
  const office = testOffice(detail)
  // Founds the department and then answers 504, as if the answer had been lost on the way. The
  // name 总部 in the reloaded list is what proves it done.
  office.replies['POST /app/oa/orgs/o1/departments'] = () => {
    const founded = [...departments, { id: 'd2', name: '总部' }]
    office.replies['GET /app/oa/orgs/o1'] = { ...detail, departments: founded }
    return 504
  }
  const page = await open(OaMemberDirectory, office)
  await page.getByRole('button', { name: '管理', exact: true }).click()
  await page.getByRole('button', { name: '新建部门' }).click()
  await page.getByRole('textbox', { name: '部门名称' }).fill('总部')
  await page.getByRole('button', { name: '建部门' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: /总部/ })).toBeVisible()
  // Not even the 504 is told, since the department is there.
  expect(page.say).not.toHaveBeenCalled()
})

test('a new name of the organisation shows at once, but replaces none that is being typed', async () => {
  const office = testOffice({ ...detail, myRole: 'owner' })
  const page = await open(OaOrgSettings, office)
  const name = page.getByRole('textbox', { name: '企业名称' })
  const rename = (name: string) => {
    // The name shown in the settings comes from the list of organisations and not from the
    // organisation's detail, so that is the reply to change.
    office.replies['GET /app/oa/orgs'] = { orgs: [{ id: 'o1', name, memberCount: 3 }] }
    office.tellOa({ event: 'org', org: 'o1' })
  }
  await expect.element(name).toHaveValue('青桐设计')
  rename('青桐')
  await expect.element(name).toHaveValue('青桐')
  await name.fill('云杉')
  rename('青桐工作室')
  // Waits until the new name has arrived. Without this the last check could pass simply because
  // nothing had changed yet.
  await expect.poll(() => office.organisation.summary?.name).toBe('青桐工作室')
  await expect.element(name).toHaveValue('云杉')
})

test.each([
  ['is told so', {}],
  // Browsers repeat a request whose line broke.
  ['is refused when that is asked for twice', 403],
])('an owner who hands the organisation over %s, and may then leave it', async (_, answer) => {
  // A second 林夏, so that the heirs are shown with their accounts and the button reads "林夏 (lin)".
  const namesake = { memberId: 'm4', username: 'xia', realName: '林夏', role: 'member' }
  const office = testOffice({ ...detail, members: [...members, namesake], myRole: 'owner' })
  // The handover takes place before either answer is given. With 403 the settings must therefore
  // find lin as the owner after reloading, and report success.
  office.replies['POST /app/oa/orgs/o1/transfer'] = () => {
    const owned = members.map((member) => ({
      ...member,
      role: member.username === 'lin' ? 'owner' : 'member',
    }))
    // The user's own role decides what the settings offer: as an admin they get the way out
    // instead of dissolving, and can't edit the name.
    office.replies['GET /app/oa/orgs/o1'] = { ...detail, members: owned, myRole: 'admin' }
    return answer
  }
  const page = await open(OaOrgSettings, office)
  await expect.element(page.getByRole('button', { name: '解散企业' })).toBeVisible()
  await page.getByRole('button', { name: '林夏 (lin)' }).click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('林夏 (lin)')
  await page.getByRole('button', { name: '转让', exact: true }).click()
  await expect.element(page.getByRole('button', { name: '退出企业' })).toBeVisible()
  await expect.element(page.getByText('转让企业')).not.toBeInTheDocument()
  await expect.element(page.getByRole('textbox', { name: '企业名称' })).toBeDisabled()
  expect(page.say).toHaveBeenCalledWith('已转让')
})

test('what others have done before isn’t said to be done: an heir was named, the invited one has joined', async () => {
  const office = testOffice({ ...detail, myRole: 'owner' })
  // Ming is no longer invited but is a member, and lin is still no owner. A check that looked just
  // for a missing invitation, or for the user's lost ownership, would wrongly report success.
  const meanwhile = { ...detail, members: [...members, { username: 'ming', role: 'member' }], invites: [] }
  const refuse = () => {
    office.replies['GET /app/oa/orgs/o1'] = meanwhile
    return 404
  }
  Object.assign(office.replies, {
    'POST /app/oa/orgs/o1/transfer': refuse,
    'POST /app/oa/orgs/o1/invite-revoke': refuse,
  })
  const directory = await open(OaMemberDirectory, office)
  await directory.getByRole('button', { name: /^待接受邀请/ }).click()
  await directory.getByRole('button', { name: '撤回' }).click()
  // Compares the whole list of calls, so a success text next to the error would fail as well.
  await vi.waitFor(() => expect(directory.say.mock.calls).toEqual([['HTTP 404']]))
  await directory.unmount()

  // The refusal above left a state in which the user is an admin; heirs are offered to the owner
  // alone.
  office.replies['GET /app/oa/orgs/o1'] = { ...detail, myRole: 'owner' }
  const settings = await open(OaOrgSettings, office)
  await settings.getByRole('button', { name: '林夏' }).click()
  await settings.getByRole('button', { name: '转让', exact: true }).click()
  // The error of a transfer stays in the open question, while that of a withdrawal is said. Hence
  // say is expected to be silent here.
  await expect.element(settings.getByRole('alertdialog').getByText('HTTP 404')).toBeVisible()
  expect(settings.say).not.toHaveBeenCalled()
})
