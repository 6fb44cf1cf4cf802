/*
 * Fills a sandbox with people, groups, friends and AI colleagues that share their names, and
 * checks that screens tell them apart. beforeAll makes them once, and the tests then work on that
 * same sandbox through here. For an entry of places the screen is opened and its steps are taken;
 * then readWith collects the text around each bearer of the name, in which the expected marks have
 * to turn up. Two smaller tables look at the menu of a chat and at the header above it.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { CloudTablesScreen } from '#drive/lists/CloudListScreen.tsx'
import { CloudDriveScreen } from '#drive/screen/CloudDriveScreen.tsx'
import { ForwardSheet } from '#forward/content/ForwardSheet.tsx'
import { messagingFor } from '#im/data/Messaging.ts'
import { MobileIM } from '#im/MobileIM.tsx'
import type { OfficePageName } from '#oa/OfficeView.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { WorkbenchHubPage } from '#workbench/hub/WorkbenchHubPage.tsx'
import { GroupWorkbench } from '#workbench/screen/GroupWorkbench.tsx'
import { type Step, take, top } from './testControls.ts'
import { nothing, type Opens, office } from './testRooms.tsx'
import { here, show } from './testShow.tsx'

/**
 * One screen where namesakes meet. The steps lead from what open draws to the state that is read.
 */
interface Place {
  open: Opens
  steps: readonly Step[]
  /** What they are all called there. */
  name: string
  /** What has to stand beside that name, each time something else. */
  told: readonly string[]
}

/**
 * Three people of one firm, of whom two do the same work, two who do it in two firms, two groups of these firms, and two
 * of friends; two AI colleagues of the user, and in a group one of them beside somebody else's.
 */
const people = {
  name: '王伟',
  told: ['staff3 · 研发部 · 工程师', 'staff5 · 研发部 · 工程师', '客服部 · 顾问'],
}
const acrossFirms = { name: '李娜', told: ['云杉连锁', '南山咨询'] }
const groups = { name: '周会', told: ['云杉连锁', '南山咨询'] }
const friends = { name: '聚餐', told: ['赵晓东', '钱雨桐'] }
const agents = { name: '小满', told: ['Studio Mac', 'Office PC'] }
/**
 * In a group it is the owner who tells the two apart. The username is read on import, so here.ctl
 * has to exist by then.
 */
const staff = { name: '小满', told: ['林夏', here.ctl.username] }

/** Some of those who work at a firm get one name. */
async function nameAlike(org: string) {
  // staff5 is employed beside staff3, which gives both the same department and job, so only the
  // account separates them. staff4 is somewhere else and is told by department and job alone.
  const { name: realName } = people
  for (const account of ['staff3', 'staff4']) await here.control('employ', { account, org, realName })
  await here.control('employ', { account: 'staff5', org, realName, beside: 'staff3' })
}

/** Somebody of the one firm works for the other too, where somebody new of the same name does the same. */
async function employAcross(org: string, otherOrg: string) {
  const employ = (account: string, firm: string) =>
    here.control('employ', { account, org: firm, realName: acrossFirms.name, beside: 'staff1' })
  const { username = '' } = await here.control('account')
  // Three employments for two people: staff6 is in both firms, the new account only in the other
  // one. The name of the firm thus has to be shown, and where one person stands for both jobs, the
  // account.
  await employ('staff6', org)
  await employ('staff6', otherOrg)
  await employ(username, otherOrg)
}

/** The user's other AI colleague of that name goes where Lin's is. */
async function bringAgentTogether() {
  const { control, ctl, order } = here
  const device = 'pc-office'
  await order('computer', { device, name: 'Office PC', version: '3.2.0', platform: 'win32' })
  // The command below is sent to this computer, so it has to be within reach first.
  await vi.waitFor(() => expect(ctl.reachOf(device)).toBe('there'))
  const profile = { name: agents.name, title: '周报和文案', avatar: '', persona: '' }
  const made = await ctl.command('colleagues.create', profile, undefined, device)
  const { id } = (made as { colleague: { id: string } }).colleague
  for (const colleagueId of ['col-mia', id])
    await signedInTo(ctl).ask(
      'GET',
      `/app/im/colleague-private/messages?colleagueId=${colleagueId}&after=0&open=1`,
    )
  const { conv } = await control('group', {
    account: 'lin',
    title: '徒步',
    members: [ctl.username, 'staff3'],
  })
  // The user brings the new colleague and Lin brings one of hers, so the group has two of the same
  // name with different owners.
  await order('groupAgent', { conv, colleagueId: id })
  await control('groupAgent', { account: 'lin', conv, colleagueId: 'col-mia' })
  // The request that this puts into the chat is what 'who is allowed to use an AI colleague'
  // reads: it has to name staff3 by account.
  await order('agentTask', { from: 'staff3', conv, colleagueId: id, kind: 'approval' })
}

beforeAll(async () => {
  const { control, ctl, order } = here
  const { username: me = '' } = ctl
  const { org = '' } = await order('organisation', { people: 7 })
  // The name of this firm is one of the marks. The first firm is made without a name, so the
  // sandbox has to call it 云杉连锁 by itself.
  const { org: otherOrg = '' } = await order('organisation', { name: '南山咨询', people: 3 })
  await nameAlike(org)
  await employAcross(org, otherOrg)
  for (const from of ['staff3', 'staff4', 'staff5']) await order('message', { from, text: '在吗？' })
  await order('group', { title: '周会', members: ['staff1'], org: otherOrg })
  // Both groups have the same title and no firm, and differ in a single member, so the marks of
  // friends are names of members.
  for (const staff of ['staff1', 'staff2']) await order('group', { title: '聚餐', members: [staff, 'chen'] })
  // The first of the members owns the group: here that is whoever looks.
  await control('group', { account: 'staff4', title: '周会', members: [me, 'staff3', 'staff5'], org })
  await bringAgentTogether()
})

const chats: Opens = async ({ ctl }) => {
  await messagingFor(ctl).chats.refreshConversations()
  return () => <MobileIM ctl={ctl} wide={false} />
}

const forward: Opens =
  ({ ctl }) =>
  (close) => <ForwardSheet ctl={ctl} payload={{ origin: '', text: '方案' }} onClose={close} />

const drive: Opens = async ({ ctl, order }) => {
  await order('busyDrive')
  return () => <CloudDriveScreen ctl={ctl} onBack={nothing} />
}

/** Without a title, as a phone makes them, in each of the groups of that name. */
const tables =
  (name: string): Opens =>
  async ({ ctl }) => {
    // Two groups share the title, so at least one table is made for each of them, and without
    // titles these look alike but for their group. Each opening adds new tables to the sandbox,
    // which is why places must not rely on how many there are.
    const { chats } = messagingFor(ctl)
    await chats.refreshConversations()
    const { ask } = signedInTo(ctl)
    for (const { id: conv } of chats.snapshot().rows.filter(({ title }) => title === name)) {
      const made = await ask('POST', '/app/tables', { body: { title: '' } })
      await ask('POST', `/app/tables/${made?.ok?.id}/groups`, { body: { conv, attach: true } })
    }
    return () => <CloudTablesScreen ctl={ctl} onBack={nothing} />
  }

const hub: Opens =
  ({ ctl }) =>
  () => <WorkbenchHubPage ctl={ctl} onBack={nothing} />

/**
 * A pair is a step that types: first the field, then the text for it.
 */
const search = (text: string): Step => [/^搜索/, text]
// Whoever comes back from a chat still sees what they looked for.
const toGroup = [search('周会'), /^周会.*云杉连锁/] as const
const toSettings = [...toGroup, '群设置'] as const
const toHike = [search('徒步'), /^徒步/, '群设置'] as const

/** A page of a firm that has people of one name, and a month of payslips with them. */
const firm = (page: OfficePageName) =>
  office(page, async ({ id: org }, { control }) => {
    // The people come before the payroll, so that the month can have payslips for them.
    await nameAlike(org)
    await control('payroll', { org, month: '2026-06' })
  })

/** The workbench of the group that has them all. */
const bench: Opens = async ({ ctl }) => {
  const { chats } = messagingFor(ctl)
  await chats.refreshConversations()
  // Two groups are called 周会, so the title can't pick the right one. The one with everybody has 4
  // members: staff4 who makes it, the user, staff3 and staff5. Another member in beforeAll, or
  // another group of 4, would break this.
  const { id: conv } = chats.snapshot().rows.find(({ memberCount }) => memberCount === 4)!
  const place = { room: 'workbench' as const, conv, title: '周会' }
  return () => <GroupWorkbench ctl={ctl} place={place} onBack={nothing} />
}

/**
 * A spread brings the usual name and marks, and what follows it replaces them, so told has to
 * stand after the spread. It is replaced where a page shows just one of the namesakes, as in the
 * settings of the chat with staff3, or tells them apart by something shorter, such as accounts
 * alone.
 */
const places: Record<string, Place> = {
  'the list of chats with groups': { ...groups, open: chats, steps: [] },
  'the list of chats with people': { ...people, open: chats, steps: [] },
  'the list of chats with AI colleagues': { ...agents, open: chats, steps: [] },
  'what is set for an AI colleague': {
    ...agents,
    told: ['Office PC'],
    open: chats,
    steps: [search('小满'), /小满.*Office PC/, '同事资料'],
  },
  'a search among the chats': { ...people, open: chats, steps: [search('王伟')] },
  'a search among the people of two firms': { ...acrossFirms, open: chats, steps: [search('李娜')] },
  'a search for groups': { ...groups, open: chats, steps: [search('周会')] },
  'a search among the contacts': { ...people, open: chats, steps: ['通讯录', search('王伟')] },
  'whom an "@" may mean': { ...people, open: chats, steps: [...toGroup, ['发消息', '@']] },
  'what is set for a chat': {
    ...people,
    told: ['staff3'],
    open: chats,
    steps: [search('王伟'), /^王伟.*staff3/, '聊天信息'],
  },
  'all colleagues': { ...people, told: ['staff3', 'staff5', '顾问'], open: chats, steps: ['通讯录'] },
  'all colleagues of two firms': { ...acrossFirms, told: ['staff6'], open: chats, steps: ['通讯录'] },
  'who gets a task': {
    ...people,
    open: bench,
    steps: [/^任务/, ['新任务', '@王伟 订会议室'], '添加'],
  },
  'to whom something is forwarded': { ...people, open: forward, steps: [search('王伟')] },
  'to which group something is forwarded': { ...groups, open: forward, steps: [search('周会')] },
  'to which friends something is forwarded': { ...friends, open: forward, steps: [search('聚餐')] },
  'to which friends a file goes': { ...friends, open: drive, steps: [/^宝石山/, '分享到群文件'] },
  'into which group a file goes': { ...groups, open: drive, steps: [/^宝石山/, '分享到群文件'] },
  'what is set for a group': { open: chats, steps: toSettings, name: '群类型', told: ['云杉连锁'] },
  'which group ends': {
    name: '周会',
    told: ['云杉连锁'],
    open: chats,
    steps: [...toSettings, /^(解散|退出)群聊/],
  },
  'all members of a group': { ...people, open: chats, steps: [...toSettings, /^查看全部成员/] },
  'the question whether somebody gets a group': {
    open: chats,
    steps: [...toSettings, /^查看全部成员/, '转让'],
    name: '把群主转让给 王伟',
    told: ['客服部 · 顾问'],
  },
  'who is removed from a group': {
    ...people,
    open: chats,
    steps: [...toSettings, '移出成员', search('部')],
  },
  'who is added to a group': {
    ...people,
    open: chats,
    steps: [search('周会'), /^周会.*南山咨询/, '群设置', '添加成员', search('王伟')],
  },
  'who of two firms is added to a group': {
    ...acrossFirms,
    open: chats,
    steps: [...toSettings, '添加成员', search('李娜')],
  },
  'which AI colleague is written to': { ...agents, open: chats, steps: [search('小满')] },
  'to which AI colleague something is forwarded': { ...agents, open: forward, steps: [search('小满')] },
  'which AI colleague joins a group': {
    ...agents,
    open: chats,
    steps: [...toSettings, '添加成员', search('小满')],
  },
  'who is allowed to use an AI colleague': {
    name: '王伟 (',
    told: ['staff3'],
    open: chats,
    steps: [search('徒步'), /^徒步/],
  },
  'whose AI colleague leaves a group': { ...staff, open: chats, steps: [...toHike, '移出成员'] },
  'whose AI colleagues are in a group': { ...staff, open: chats, steps: [...toHike, /^查看全部成员/] },
  'the workbenches of all groups': { ...groups, open: hub, steps: [] },
  'the workbenches of friends': { ...friends, open: hub, steps: [] },
  'whose a table is': { ...groups, name: '云表格', open: tables(groups.name), steps: [] },
  'whose a table among friends is': { ...friends, name: '云表格', open: tables(friends.name), steps: [] },
  'whose table is open': {
    name: '周会',
    told: ['南山咨询'],
    open: tables(groups.name),
    steps: [/^云表格.*南山咨询/],
  },
  'whose table is deleted': {
    name: '周会',
    told: ['南山咨询'],
    open: tables(groups.name),
    steps: [/^云表格.*南山咨询/, '删除表格'],
  },
  'whose workbench is open': { name: '周会', told: ['云杉连锁'], open: bench, steps: [] },
  'whose a payslip is': {
    ...people,
    open: firm('pay'),
    steps: ['发放管理', '绑定', ['搜真名或账号', '王伟']],
  },
  'who may handle salaries': { ...people, open: firm('pay'), steps: ['发放管理', /^工资条权限/] },
  'who decides about a claim': {
    ...people,
    open: firm('compose'),
    steps: [/用印/, /^审批人/, search('王伟')],
  },
  'who was chosen to decide about it': {
    open: firm('compose'),
    steps: [/用印/, /^审批人/, /staff3/, /staff4/, '完成'],
    name: '1. 王伟',
    told: ['staff3'],
  },
  'whose claim it is': {
    name: '王伟',
    told: ['staff1'],
    open: office('inbox', async ({ id: org }, { control, order }) => {
      // With staff1 four people of this firm bear the name, so the claim has to show the account.
      // They get it before the claim is made.
      await nameAlike(org)
      await control('employ', { account: 'staff1', org, realName: '王伟' })
      await order('seal', { org, paper: '合同' })
    }),
    steps: [],
  },
  'whose days are counted': {
    ...people,
    told: ['staff3', 'staff4', 'staff5'],
    open: firm('att'),
    steps: ['团队统计'],
  },
  'who has how much leave': {
    ...people,
    told: ['staff3', 'staff4', 'staff5'],
    open: firm('att'),
    steps: ['设置'],
  },
  'who may see a moment': {
    ...people,
    open: chats,
    steps: [/^朋友圈/, '添加', '发朋友圈', /^谁可以看/, /^部分可见/, search('王伟')],
  },
  // It stays open for whoever comes back.
  'who begins a group': {
    ...people,
    open: chats,
    steps: ['添加', '发起群聊', /^个人群/, '下一步', search('王伟')],
  },
}

/**
 * Looks only at text directly inside the element. Otherwise every ancestor up to the screen would
 * bear the name too, and readWith could not separate one bearer from the next.
 */
const bears = (name: string) => (one: Element) =>
  one.checkVisibility() &&
  [...one.childNodes].some((node) => node instanceof Text && node.data.includes(name))

/** What is read with each of those who bear the name: all around it that belongs to nobody else of that name. */
function readWith(name: string) {
  // Climbs from each bearer as long as the parent holds no other bearer, and returns the text of
  // where it stops. For two rows, '王伟' with 'staff3' and '王伟' with 'staff5', it stops at each row,
  // since the list around them holds both, and gives '王伟staff3' and '王伟staff5'. A single bearer
  // climbs up to the whole screen, so a mark anywhere on it counts.
  const screen = top()
  const bearers = [...screen.querySelectorAll('*')].filter(bears(name))
  return bearers.map((bearer) => {
    const isShared = (around: Element) => bearers.some((one) => one !== bearer && around.contains(one))
    let around = bearer
    while (around !== screen && !isShared(around.parentElement!)) around = around.parentElement!
    return around.textContent
  })
}

// Before what stays open there.
test.each([
  ['a person', /^王伟.*客服部/, '王伟 (客服部 · 顾问)'],
  ['a group', /^周会.*南山咨询/, '周会 (南山咨询)'],
  ['an AI colleague', /小满.*Office PC/, '小满 (Office PC · 周报和文案)'],
])('what is done to the chat with %s says which it is', async (_, row, name) => {
  const { unmount } = await show(await chats(here))
  await page.getByRole('button', { name: row }).click({ button: 'right' })
  await expect.element(page.getByRole('menu', { name, exact: true })).toBeVisible()
  await take(['清空聊天记录'])
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent(name)
  // Only the question is of interest: the history has to stay for the tests that follow.
  await take(['取消'])
  await unmount()
})

test.each([
  ['a person', /^王伟.*客服部/, '客服部 · 顾问'],
  ['an AI colleague', /小满.*Office PC/, 'Office PC'],
  ['friends', /^聚餐/, /赵晓东|钱雨桐/],
])('above the chat with %s stands which it is', async (_, row, told) => {
  const { unmount } = await show(await chats(here))
  await take([row])
  const heads = () => [...document.querySelectorAll('header')].map(({ textContent }) => textContent)
  // Either name will do for the friends, as /^聚餐/ fits both of their groups.
  await expect.poll(heads).toContainEqual(expect.stringMatching(told))
  await unmount()
})

test.each(Object.entries(places))('%s tells namesakes apart', async (_, { name, open, steps, told }) => {
  const { unmount } = await show(await open(here))
  await take(steps)
  // Each text becomes the first mark it contains, so one text can't stand for two marks: the three
  // marks of people need three bearers. A text without a mark stays whole, which shows in a
  // failure what was read. Further bearers are accepted, as arrayContaining only asks that no mark
  // is missing.
  const marks = () => readWith(name).map((text) => told.find((mark) => text.includes(mark)) ?? text)
  await expect.poll(marks).toEqual(expect.arrayContaining([...told]))
  await unmount()
})

test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))
