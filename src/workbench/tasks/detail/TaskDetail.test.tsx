import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page as browser, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { heldReply } from '#relay/testRelay.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { keptNotesOf } from '../../discussion/KeptNotes.ts'
import { type Fields, refuse, testRelay } from '../../results/detail/testRelay.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { tapWhatAppears } from '../../testTaps.ts'
import { tasksOf } from '../Tasks.ts'
import { TaskDetail } from './TaskDetail.tsx'

setLocale('zh')

const mia = { kind: 'ai', id: 'mia' }
const lin = { kind: 'human', id: 'p1' }
let relay: ReturnType<typeof testRelay>
let task: Fields | undefined
const back = vi.fn()

beforeEach(() => {
  back.mockReset()
  relay = testRelay()
  Object.assign(relay.workbench.signIn.ctl, { onLinkRestored: () => () => {}, httpAuth: () => null })
  relay.answers.participants = () => ({ participants: [{ ...mia, name: '小舟' }] })
  relay.answers.undefined = ({ id }) => ({
    conv: 'g:1',
    members: [{ username: 'lin' }],
    agents: [{ colleagueId: 'mia', name: '小舟' }],
    tasks: [],
    workingIds: [],
    ...(id ? { task } : {}),
  })
  relay.answers.replies = () => ({ comments: [] })
})

const drawn = (id: string) => (
  <div style={{ height: 700 }}>
    <TaskDetail workbench={relay.workbench} id={id} onBack={back} />
  </div>
)

const open = (fields: Fields = {}) => {
  task = { id: 'wb-1', revision: 1, text: '订帐篷', ...fields }
  navigationOf(relay.workbench).openTask('wb-1')
  return render(drawn('wb-1'))
}

test('a task that no list has opens once the relay answers', async () => {
  const { undefined: answer } = relay.answers
  relay.answers.undefined = (fields) => (fields.id ? refuse(503) : answer!(fields))
  const screen = await open()
  await expect.element(screen.getByText('不行')).toBeVisible()
  relay.answers.undefined = answer!
  await screen.getByRole('button', { name: '重试' }).click()
  await expect.element(screen.getByRole('heading', { name: '订帐篷' })).toBeVisible()
})

test('a result that it has brought stays within the page, and Back from it leads to the task', async () => {
  const title = '报价'.repeat(200)
  relay.answers.versions = () => ({ versions: [{ id: 'r1', title }] })
  const screen = await open({ deliverables: [{ resultId: 'r1', title, kind: 'file' }] })
  const result = screen.getByRole('button', { name: `文件 · ${title}` })
  await expect.element(result).toBeInViewport({ ratio: 1 })
  await result.click()
  const navigation = navigationOf(relay.workbench)
  await expect.poll(() => navigation.snapshot().result?.id).toBe('r1')
  navigation.goBack()
  expect(navigation.snapshot()).toMatchObject({ task: 'wb-1', result: undefined })
})

test('an approval that has run out says so', async () => {
  relay.answers.approve = () => ({ unavailable: true })
  const work = { id: 'w', state: 'awaiting', canDecide: true, batch: { id: 'b', total: 3, awaitingCount: 1 } }
  const screen = await open({ assignee: mia, work })
  const approve = screen.getByRole('button', { name: /^批准/ })
  await expect.element(approve).toBeVisible()
  expect(approve.elements()).toHaveLength(1)
  await approve.click()
  await expect.element(screen.getByRole('alert')).toHaveTextContent('审批已失效')
})

test('a note that is being written outlives what happens to its task', async () => {
  const screen = await open({ assignee: mia, work: { id: 'w', state: 'running' } })
  await screen.getByRole('button', { name: '补充' }).click()
  await userEvent.keyboard('要蓝')
  task = { ...task, revision: 2, text: '订两顶帐篷', work: { id: 'w', state: 'failed' } }
  relay.workbench.news.tell()
  await relay.clock.advance(400)
  await expect.element(screen.getByRole('heading', { name: '订两顶帐篷' })).toBeVisible()
  await userEvent.keyboard('色的')
  await expect.element(screen.getByRole('textbox', { name: '任务批注' })).toHaveValue('要蓝色的')
  await screen.getByRole('button', { name: '收起' }).click()
  await expect.element(browser.getByText('要蓝色的')).toBeVisible()
  await expect.element(screen.getByRole('button', { name: '继续编辑' })).toBeVisible()

  for (const what of [{ ...task, revision: 3, assignee: undefined, work: undefined }, undefined]) {
    task = what
    relay.workbench.news.tell()
    await relay.clock.advance(400)
    await expect.element(screen.getByRole('button', { name: '继续编辑' })).not.toBeInTheDocument()
    await expect.element(browser.getByText('要蓝色的')).toBeVisible()
  }
  await expect.element(screen.getByText('这项任务已删除或不可见')).toBeVisible()
  await expect.element(screen.getByRole('button', { name: '重试' })).not.toBeInTheDocument()
})

test('whoever types on behind an "@" looks for a name, and has it in the note where nobody is meant', async () => {
  const people = [
    { ...lin, name: 'lin' },
    { ...mia, name: '小舟' },
  ]
  relay.answers.participants = () => ({ participants: people })
  const screen = await open({ assignee: mia, work: { id: 'w', state: 'running' } })
  await screen.getByRole('button', { name: '补充' }).click()
  const picker = browser.getByRole('dialog', { name: '选择提醒的人' })
  await userEvent.keyboard('@')
  await expect.element(picker.getByRole('button', { name: /小舟/ })).toBeVisible()
  await userEvent.keyboard('3F')
  await expect.element(picker.getByText('没有匹配的人')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(picker).not.toBeInTheDocument()
  const field = screen.getByRole('textbox', { name: '任务批注' })
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard(' 见')
  await expect.element(field).toHaveValue('@3F 见')
})

test('a question stays in sight while somebody answers it and the keyboard comes', async () => {
  const asked = { id: 'q', createdAt: 9, author: mia, text: '用中文还是英文写？' }
  const others = Array.from({ length: 9 }, (_, at) => ({
    ...asked,
    id: `o${at}`,
    author: lin,
    createdAt: at,
  }))
  relay.answers.replies = () => ({ comments: [asked, ...others] })
  const screen = await open({ assignee: mia, work: { id: 'w', state: 'running', waitingForReply: true } })
  await screen.getByText('回复', { exact: true }).last().click()
  await expect.element(screen.getByRole('textbox', { name: '任务批注' })).toBeVisible()
  const { style } = document.documentElement
  style.setProperty('--kb', '300px')
  onTestFinished(() => void style.removeProperty('--kb'))
  const field = screen.getByRole('textbox', { name: '任务批注' }).element()
  const question = screen.container.querySelector('[data-comment-id="q"]')!
  const gap = () => field.getBoundingClientRect().top - question.getBoundingClientRect().bottom
  await expect.poll(gap).toBeGreaterThan(0)
})

test('another task shows nothing of what belonged to the one before', async () => {
  const { undefined: answer } = relay.answers
  const other = { id: 'wb-2', revision: 1, text: '租车', assignee: mia, work: { id: 'v', state: 'running' } }
  relay.answers.undefined = (fields) => ({ ...(answer!(fields) as Fields), tasks: [other] })
  const screen = await open({ assignee: mia, work: { id: 'w', state: 'running' } })
  await screen.getByRole('button', { name: '搜索讨论' }).click()
  await screen.getByRole('button', { name: '补充' }).click()
  await userEvent.keyboard('要蓝色的')
  expect(tasksOf(relay.workbench).find('wb-2')).toBeDefined()
  navigationOf(relay.workbench).openTask('wb-2')
  await screen.rerender(drawn('wb-2'))
  await expect.element(screen.getByRole('heading', { name: '租车' })).toBeVisible()
  await expect.element(screen.getByRole('searchbox')).not.toBeInTheDocument()
  await expect.element(screen.getByText('要蓝色的')).not.toBeInTheDocument()
  await screen.getByRole('button', { name: '补充' }).click()
  await userEvent.keyboard('七座')
  await screen.getByRole('button', { name: '发送补充' }).click()
  await expect.poll(() => relay.askedFor('annotate')).toMatchObject([{ id: 'wb-2', text: '七座' }])
})

test('a note answers whom it was written to, however long its files take', async () => {
  const said = { id: 'q', createdAt: 9, author: lin, text: '几点？' }
  relay.answers.replies = () => ({ comments: [said] })
  let arrive = (_: string) => {}
  const upload = () => new Promise<string>((resolve) => (arrive = resolve))
  const file = { name: '图.png', kind: 'file' as const, release() {}, upload }
  vi.spyOn(relay.workbench.files, 'file').mockReturnValue(file)
  const screen = await open({ assignee: mia, work: { id: 'w', state: 'running' } })
  await screen.getByRole('button', { name: '补充' }).click()
  const data = new DataTransfer()
  data.items.add(new File(['a'], file.name))
  const dropped = new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer: data })
  screen.getByRole('textbox', { name: '任务批注' }).element().dispatchEvent(dropped)
  await screen.getByRole('button', { name: '发送补充' }).click()
  await expect.element(screen.getByRole('button', { name: '回复', exact: true })).toBeDisabled()
  arrive('f1')
  await expect.poll(() => relay.askedFor('annotate')).toMatchObject([{ fileIds: ['f1'] }])
  await expect.element(screen.getByRole('button', { name: '回复', exact: true })).toBeEnabled()
})

test('whoever gives a task to several doesn’t undo unseen what others have changed meanwhile', async () => {
  const participants = [
    { ...mia, name: '小舟' },
    { ...lin, name: 'lin' },
  ]
  relay.answers.participants = () => ({ participants })
  const screen = await open()
  await screen.getByRole('button', { name: '多人协同' }).click()
  task = { ...task, revision: 2, assignee: lin, assignments: [{ assignee: lin, assignmentId: 'a' }] }
  relay.workbench.news.tell()
  await relay.clock.advance(400)
  await expect.element(screen.getByText('当前执行')).toBeInTheDocument()
  await browser.getByRole('button', { name: /^清空指派|^保存指派/ }).click()
  await expect.poll(() => relay.askedFor('assign')).toMatchObject([{ revision: 1, assignees: [] }])
})

test('whoever chooses who gets a task is asked no more once somebody else has given it away, or takes it back', async () => {
  relay.answers.participants = () => ({ participants: [{ ...lin, name: 'lin' }] })
  const screen = await open()
  await screen.getByRole('button', { name: '指派', exact: true }).click()
  const picker = browser.getByRole('dialog', { name: '指派给' })
  await expect.element(picker).toBeVisible()
  const assign = async (revision: number, assignee?: Fields) => {
    task = { ...task, revision, assignee }
    relay.workbench.news.tell()
    await relay.clock.advance(400)
  }
  await assign(2, mia)
  await expect.element(screen.getByText('当前执行')).toBeInTheDocument()
  await expect.element(picker).not.toBeInTheDocument()
  await assign(3)
  await expect.element(screen.getByText('当前执行')).not.toBeInTheDocument()
  await expect.element(picker).not.toBeInTheDocument()
})

test('a note and its list of names don’t open by themselves when the task takes notes again', async () => {
  const screen = await open({ assignee: mia })
  await screen.getByRole('button', { name: '补充' }).click()
  const picker = browser.getByRole('dialog', { name: '选择提醒的人' })
  await userEvent.keyboard('问 @')
  await expect.element(picker).toBeVisible()
  const assign = async (revision: number, assignee?: Fields) => {
    task = { ...task, revision, assignee }
    relay.workbench.news.tell()
    await relay.clock.advance(400)
  }
  await assign(2)
  await expect.element(picker).not.toBeInTheDocument()
  await assign(3, mia)
  await expect.element(screen.getByRole('button', { name: '继续编辑' })).toBeVisible()
  await expect.element(picker).not.toBeInTheDocument()
})

test('nothing that appears by itself takes a tap that was meant for something else', async () => {
  relay.answers.participants = () => ({ participants: [{ ...lin, name: 'lin' }] })
  const followup = { colleagueId: 'mia', status: 'awaiting', workState: 'awaiting' }
  const approvals = [
    { ...followup, taskId: 'v', canDecide: true },
    { ...followup, taskId: 'x' },
  ]
  relay.answers.replies = () => ({
    comments: [{ id: 'q', createdAt: 9, author: lin, text: '看一下', approvals }],
  })
  const tapped = tapWhatAppears(/批准|拒绝|完成|取消/)
  const work = { id: 'w', state: 'awaiting', canDecide: true }
  const assignments = [
    { assignee: mia, assignmentId: 'a', work },
    { assignee: lin, assignmentId: 'b' },
  ]
  const screen = await open({ assignee: mia, assignments })
  const names = ['批准', '批准', '拒绝', '拒绝', '完成', '取消协同', '取消指派']
  await expect.poll(() => tapped.toSorted()).toEqual(names.toSorted())
  await screen.getByRole('button', { name: '取消协同' }).click()
  const done = () => ['approve', 'deny', 'complete', 'assign', 'cancel_work'].flatMap(relay.askedFor)
  await expect.poll(done).toMatchObject([{ op: 'cancel_work' }])
})

test('a failed task isn’t given again to somebody who has left the group', async () => {
  relay.answers.participants = () => ({
    participants: [
      { ...mia, name: '小舟' },
      { ...lin, name: 'lin' },
    ],
  })
  const leo = { kind: 'ai', id: 'leo' }
  const screen = await open({ assignee: leo, work: { id: 'w', state: 'failed' } })
  await screen.getByRole('button', { name: '多人协同' }).click()
  await browser.getByRole('checkbox', { name: /小舟/ }).click()
  await browser.getByRole('button', { name: '保存指派（1人）' }).click()
  await expect.poll(() => relay.askedFor('assign')).toMatchObject([{ assignees: [mia] }])
})

test('a part that failed is tried again though somebody else with a part has left the group', async () => {
  const failed = { state: 'failed' }
  const assignments = [
    { assignee: { kind: 'ai', id: 'leo' }, assignmentId: 'a', work: { id: 'v', ...failed } },
    { assignee: mia, assignmentId: 'b', work: { id: 'w', ...failed } },
  ]
  const screen = await open({ assignee: mia, assignments })
  await screen.getByRole('button', { name: '重试 小舟' }).click()
  await expect.poll(() => relay.askedFor('assign')).toMatchObject([{ assignees: [mia] }])
})

test('a task is taken back with what somebody has finished only after a question', async () => {
  const assignments = [
    { assignee: mia, assignmentId: 'a', done: true },
    { assignee: lin, assignmentId: 'b' },
  ]
  const screen = await open({ assignee: mia, assignments })
  const takeBack = screen.getByRole('button', { name: '取消指派' })
  await takeBack.click()
  const question = browser.getByRole('alertdialog')
  await expect.element(question).toHaveTextContent('小舟')
  await question.getByRole('button', { name: '取消', exact: true }).click()
  await expect.element(question).not.toBeInTheDocument()
  expect(relay.askedFor('assign')).toEqual([])
  await takeBack.click()
  await question.getByRole('button', { name: '取消指派' }).click()
  await expect.poll(() => relay.askedFor('assign')).toMatchObject([{ assignees: [] }])
})

test('while one thing is being done, nothing else about the task can be decided', async () => {
  relay.answers.participants = () => ({ participants: [{ ...lin, name: 'lin' }] })
  const asked = {
    taskId: 'v',
    colleagueId: 'mia',
    status: 'awaiting',
    canDecide: true,
    workState: 'awaiting',
  }
  const said = { id: 'q', createdAt: 9, author: lin, text: '@小舟 看一下', approvals: [asked] }
  relay.answers.replies = () => ({ comments: [said] })
  const work = { id: 'w', state: 'awaiting', canDecide: true }
  const assignments = [
    { assignee: mia, assignmentId: 'a', work },
    { assignee: lin, assignmentId: 'b' },
    { assignee: { kind: 'ai', id: 'leo' }, assignmentId: 'c', work: { id: 'x', state: 'failed' } },
  ]
  const screen = await open({ assignee: mia, assignments })
  await expect.element(screen.getByText('@小舟 看一下')).toBeVisible()
  const deciding = () =>
    screen
      .getByRole('button', { name: /批准|拒绝|重试|完成|取消|删除|回复|引用/ })
      .elements()
      .map((one) => [one.ariaLabel ?? one.textContent, one.matches(':disabled')])
  await expect.poll(() => deciding().length).toBeGreaterThan(8)
  expect(deciding().filter(([, isDisabled]) => isDisabled)).toEqual([])
  let end = () => {}
  void tasksOf(relay.workbench).run(() => new Promise<void>((resolve) => (end = resolve)))
  await expect.poll(() => deciding().filter(([, isDisabled]) => !isDisabled)).toEqual([])
  end()
  await expect.poll(() => deciding().filter(([, isDisabled]) => isDisabled)).toEqual([])
})

test('the first Back closes the search in a discussion, or the note, not the task', async () => {
  const screen = await open({ assignee: mia })
  await screen.getByRole('button', { name: '补充' }).click()
  await expect.element(screen.getByRole('textbox')).toHaveFocus()
  expect(dispatchBack()).toBe(true)
  await expect.element(screen.getByRole('textbox')).not.toBeInTheDocument()
  await screen.getByRole('button', { name: '搜索讨论' }).click()
  await expect.element(screen.getByRole('searchbox')).toHaveFocus()
  expect(dispatchBack()).toBe(true)
  await expect.element(screen.getByRole('searchbox')).not.toBeInTheDocument()
  expect(dispatchBack()).toBe(false)
})

test('whoever has a part in it completes that', async () => {
  relay.answers.participants = () => ({ participants: [{ ...lin, name: 'lin' }] })
  let answer = (_: object) => {}
  relay.answers.complete = () => new Promise((resolve) => (answer = resolve))
  const screen = await open({ assignee: lin })
  const navigation = navigationOf(relay.workbench)
  const tasks = tasksOf(relay.workbench)
  const complete = async (times: number) => {
    const field = screen.getByRole('textbox', { name: '完成回复' })
    await field.fill(' 订好了 ')
    await screen.getByRole('button', { name: '完成' }).click()
    await expect.poll(() => relay.askedFor('complete')).toHaveLength(times)
    expect(tasks.snapshot().isBusy).toBe(true)
    // It may still be refused.
    await expect.element(field).toHaveValue(' 订好了 ')
  }
  await complete(1)
  navigation.openTask('wb-2')
  answer({})
  await expect.poll(() => tasks.snapshot().isBusy).toBe(false)
  // A late answer closes nothing else.
  expect(navigation.snapshot().task).toBe('wb-2')

  navigation.openTask('wb-1')
  await complete(2)
  answer({})
  await expect.poll(() => navigation.snapshot().task).toBeUndefined()
  expect(relay.askedFor('complete')[0]).toMatchObject({ id: 'wb-1', revision: 1, text: '订好了' })
  expect(tasks.snapshot().error).toBe('')
  expect(keptNotesOf(relay.workbench).snapshot().drafts).toEqual(new Map())
})

test('a slow answer to “完成” leaves the task open in which somebody has begun a note', async () => {
  relay.answers.participants = () => ({ participants: [{ ...lin, name: 'lin' }] })
  const late = heldReply<object>()
  relay.answers.complete = () => late.reply
  const screen = await open({ assignee: lin })
  await screen.getByRole('button', { name: '完成' }).click()
  await screen.getByRole('button', { name: '补充' }).click()
  await userEvent.keyboard('发票在')
  late.give({})
  await expect.poll(() => tasksOf(relay.workbench).snapshot().isBusy).toBe(false)
  await userEvent.keyboard('桌上')
  await expect.element(screen.getByRole('textbox', { name: '任务批注' })).toHaveValue('发票在桌上')
  expect(navigationOf(relay.workbench).snapshot().task).toBe('wb-1')
})

test('what somebody was saying about their part stays readable when others take it over', async () => {
  const participants = [
    { ...lin, name: 'lin' },
    { ...mia, name: '小舟' },
  ]
  relay.answers.participants = () => ({ participants })
  const screen = await open({ assignee: lin })
  const field = screen.getByRole('textbox', { name: '完成回复' })
  await field.fill('订好了')
  task = { ...task, revision: 2, assignee: mia }
  relay.workbench.news.tell()
  await relay.clock.advance(400)
  await expect.element(field).not.toBeInTheDocument()
  await expect.element(browser.getByText('订好了')).toBeVisible()
})

test('a task that somebody deletes closes', async () => {
  const screen = await open()
  await screen.getByRole('button', { name: '删除' }).click()
  await browser.getByRole('button', { name: '确认删除' }).click()
  await expect.poll(() => navigationOf(relay.workbench).snapshot().task).toBeUndefined()
})
