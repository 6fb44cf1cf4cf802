/*
 * Sets up forms about tasks, results, spaces, colleagues, knowledge bases, assistants, folders and
 * skills, so that a test can fill in each of them by the labels a user sees. An `open` function
 * gets the phone, prepares what the form needs and gives back a draw function, which takes `close`
 * and returns the element. The `steps` are then gone through in order: a string or pattern names
 * something on the screen, and a pair is a field with the text for it. Last comes `press`, the
 * button that sends the form. The helpers above the table are shared by entries that begin on the
 * same screen.
 */
import { ColleagueApiKeySheet } from '#colleagues/api/ColleagueApiKeySheet.tsx'
import { ColleagueEditor } from '#colleagues/editor/ColleagueEditor.tsx'
import { ColleagueGroupsSheet } from '#colleagues/groups/ColleagueGroupsSheet.tsx'
import { MoveColleagueSheet } from '#colleagues/moving/MoveColleagueSheet.tsx'
import { OfferColleagueSheet } from '#colleagues/moving/OfferColleagueSheet.tsx'
import { RemoteFileBrowser } from '#hosts/folders/RemoteFileBrowser.tsx'
import { KnowledgeBasePage } from '#hosts/knowledge/KnowledgeBasePage.tsx'
import { KnowledgeBaseSettings } from '#hosts/knowledge/KnowledgeBaseSettings.tsx'
import { knowledgeBaseScope } from '#hosts/knowledge/knowledgeBaseScope.ts'
import { readLibraries } from '#hosts/knowledge/knowledgeRecords.ts'
import { AssistantSettingsPage } from '#hosts/settings/AssistantSettingsPage.tsx'
import { SkillsManager } from '#hosts/skills/SkillsManager.tsx'
import { contactsFor } from '#people/contacts/Contacts.ts'
import type { AiColleague, ColleagueGroup } from '#people/roster/colleague.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { SpaceSwitcher } from '#workbench/spaces/SpaceSwitcher.tsx'
import type { Form } from './testForms.tsx'
import { bench, type Draw, nothing, type Opens, withSendButton, workbench } from './testRooms.tsx'
import type { Here } from './testScreenPhone.ts'

type Ctl = Here['ctl']

/**
 * Takes the first computer in the list as the one to work on. The `!` checks nothing at run time,
 * so a phone without computers would throw here on reading `device`.
 */
const home = (ctl: Ctl) => ctl.hosts[0]!.device

/** Something about somebody's first colleague. */
const colleague =
  (draw: (ctl: Ctl, colleague: AiColleague, groups: readonly ColleagueGroup[]) => Draw): Opens =>
  async ({ ctl }) => {
    // The refresh is awaited because the snapshot is read only once, right after it, and the sheet
    // is drawn from that row and those groups. With an empty list, `rows[0]!` would hand undefined
    // to `draw`.
    const roster = rosterFor(ctl)
    await roster.refreshColleagueList()
    const { groups, rows } = roster.snapshot()
    return draw(ctl, rows[0]!, groups)
  }

/** The same, when Rachel Chen is a friend and there is a second computer. */
const withMore =
  (open: Opens): Opens =>
  async (here) => {
    // The order matters: the request of 'chen' has to exist before it can be answered, and `open`
    // runs last so that the sheet finds both the friend and the second computer. The computer is
    // ordered only if no host has its device id yet, so opening a form again on the same phone
    // doesn't add it twice.
    const { ctl, order } = here
    await order('befriend', { from: 'chen' })
    await contactsFor(ctl).answerFriendRequest('chen', true)
    if (!ctl.hosts.some(({ device }) => device === office.device)) await order('computer', office)
    return open(here)
  }

/**
 * Stands below `withMore`, which is fine because it is read only when a form is opened, long after
 * the module has been evaluated. Its name is what the step `/^Office PC/` of the move looks for,
 * so the two have to change together.
 */
const office = { device: 'pc-office', name: 'Office PC', version: '3.2.0', platform: 'win32' }

/**
 * The outer arrow gets the loaded colleague and groups, the inner one gets `close` when the sheet
 * is drawn. Two entries use it: one only makes a group, the other makes one first and then picks
 * it for the colleague.
 */
const groupsSheet = colleague((ctl, one, groups) => (close) => (
  <ColleagueGroupsSheet ctl={ctl} colleague={one} groups={groups} onClose={close} />
))

const spaces = bench((workbench) => <SpaceSwitcher workbench={workbench} />)

/**
 * Begins at the page with the list, so an entry that uses it has to choose a library in its steps,
 * as with `/^Roastery/`. `library` below skips that and draws the settings of one library at once.
 */
const libraries: Opens =
  ({ ctl }) =>
  () => <KnowledgeBasePage ctl={ctl} onBack={nothing} />

/**
 * The answer to `kb.create` isn't used; the new library is found by its exact name in a fresh
 * `kb.list`, since the settings need the whole record. The form then renames it, which leaves the
 * libraries that were there before as they are.
 */
const library: Opens = async ({ ctl }) => {
  const call = knowledgeBaseScope(ctl, home(ctl))
  await call('kb.create', { name: '菜单' })
  const made = readLibraries(await call('kb.list')).libraries.find(({ name }) => name === '菜单')!
  return () => <KnowledgeBaseSettings call={call} library={made} onChanged={nothing} onDeleted={nothing} />
}

const assistant: Opens =
  ({ ctl }) =>
  () => <AssistantSettingsPage ctl={ctl} host={home(ctl)} onBack={nothing} onSkills={nothing} />

/** What else there is beside a task, a library and the settings of an assistant, and changes none of them. */
const besideTask = /^(跳到讨论|搜索讨论|复制评论|朗读|补充|收起|工作台小助手)/
/**
 * These patterns are tied to the start of a label only. A longer label that begins with 文档 still
 * matches, while one that has the word further on doesn't.
 */
const besideLibrary = /^(更多操作|当前电脑|文档|问答)/
const besideAssistant = /^(技能|记忆|人格|通道)/

/** Computers do what they are asked, or don't answer. */
const isTold = false

/** What people write and choose for those who work for them. */
export const workForms: Record<string, Form> = {
  'a note to a task': {
    open: workbench,
    steps: [/^任务/, /写一封给供应商的邮件/, '回复', ['任务批注', '用中文']],
    press: '发送回复',
    also: besideTask,
    mayLeave: 'its text is kept, and the folded form tells of a refusal',
  },
  'a part of a task': {
    open: workbench,
    steps: [/^任务/, /^盘点库存/, ['完成回复', '都在']],
    press: '完成',
    also: besideTask,
  },
  'a task that is deleted': {
    open: workbench,
    steps: [/^任务/, /^更新排班表/, '删除'],
    press: '确认删除',
    also: besideTask,
    isTold,
  },
  'tasks for one colleague': {
    open: workbench,
    steps: [
      /^任务/,
      '批量委派',
      /订下周的会议室/,
      /^指定 AI 同事/,
      /^小满/,
      ['补充说明（可选）', '先订会议室'],
    ],
    press: /^委派/,
  },
  'a comment on a result': {
    open: withSendButton(workbench),
    steps: [/^成果/, /^改版说明/, ['发表评论', '先看首页']],
    press: '发送',
    also: /./,
    mayLeave: 'its text is kept, and the result tells of a refusal',
  },
  'a result': { open: workbench, steps: [/^成果/, '新建成果', ['正文', '计划']], press: '保存' },
  'the name of a space': {
    open: spaces,
    steps: [/^切换工作台/, /^重命名 开新店/, ['', '周年庆']],
    press: '保存',
  },
  'a space that is deleted': { open: spaces, steps: [/^切换工作台/, /^删除 开新店/], press: '确认删除' },
  'a colleague': {
    open:
      ({ ctl }) =>
      (close) => {
        // `as const` keeps `kind` as the literal 'create' instead of widening it to string, so the
        // object can be spread into the editor's props with its exact type. The hosts are read
        // when the form is drawn, not when the table is built.
        const about = { target: { kind: 'create' }, hosts: ctl.hosts, onSaved: nothing } as const
        return <ColleagueEditor ctl={ctl} {...about} onClose={close} />
      },
    steps: [
      [/^名字/, '小北'],
      [/^岗位/, '前端'],
    ],
    press: '创建同事',
    isTold,
  },
  'a group of colleagues': { open: groupsSheet, steps: [['新分组名字', '设计']], press: '创建' },
  'the group of a colleague': {
    open: groupsSheet,
    steps: [['新分组名字', '销售'], '创建', '未分组', '销售'],
    press: '保存',
  },
  'an offer of a colleague': {
    open: withMore(
      colleague((ctl, one) => (close) => (
        <OfferColleagueSheet ctl={ctl} colleague={one} hosts={ctl.hosts} onClose={close} />
      )),
    ),
    steps: ['选择接收人', 'Rachel Chen', '确定接收人', /^我已确认/],
    press: '发送转交卡',
    isTold,
  },
  'the move of a colleague': {
    open: withMore(
      colleague((ctl, one) => (close) => (
        <MoveColleagueSheet ctl={ctl} colleague={one} hosts={ctl.hosts} onClose={close} />
      )),
    ),
    steps: [
      /^目标电脑/,
      /^Office PC/,
      '选择或新建',
      '新建文件夹…',
      ['文件夹名', '小满'],
      '创建',
      '选择此目录',
    ],
    press: '开始迁移',
    isTold,
  },
  'a key of a colleague': {
    open: colleague((ctl, one) => (close) => (
      <ColleagueApiKeySheet ctl={ctl} colleagueId={one.id} onClose={close} />
    )),
    steps: ['生成 API Key'],
    press: '生成',
    also: /^复制/,
    isTold,
  },
  'a question with its answer': {
    open: libraries,
    steps: [/^Roastery/, /^问答/, '添加问答', ['问题', '几点开门？'], ['答案', '八点']],
    press: '添加',
    also: besideLibrary,
    isTold,
  },
  'the name of a knowledge base': { open: library, steps: [['知识库名字', '手册']], press: '改名', isTold },
  'who an assistant is': {
    open: assistant,
    steps: ['人格', ['人格', '话少']],
    press: '保存',
    also: besideAssistant,
    isTold,
  },
  'something that an assistant forgets': {
    open: assistant,
    steps: ['删除'],
    press: '删除',
    also: besideAssistant,
    isTold,
  },
  'a folder on a computer': {
    // The `also` pattern of this entry is a negative lookahead: it matches any label that doesn't
    // begin with 创建. So 新建文件夹… matches and the pressed button 创建 doesn't.
    open:
      ({ ctl }) =>
      (close) => (
        <RemoteFileBrowser ctl={ctl} computerId={home(ctl)} defaultCwd="" browseOnly onCancel={close} />
      ),
    steps: ['新建文件夹…', ['文件夹名', '秋季']],
    press: '创建',
    also: /^(?!创建)/,
    isTold,
  },
  'a skill': {
    // Unlike the sheets, this draw ignores `close`, because the manager is a page that is left by
    // `onBack`. The steps go from the shop to a skill and its target, and only `press` confirms
    // the installation.
    open:
      ({ ctl }) =>
      () => <SkillsManager ctl={ctl} world="code" onBack={nothing} />,
    steps: [/^商店/, '安装', '代码'],
    press: '确认安装',
    isTold,
  },
}
