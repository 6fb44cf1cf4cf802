/*
 * Draws the task panel in a browser against a test relay, then checks what the user sees, what was
 * opened and what the relay was asked for. The tests begin with `drawn`, which lists two open
 * tasks, and then replace entries of `relay.answers` to refuse, delay or change a reply. The
 * navigation, people, tasks and batch stores are reached through the same `relay.workbench` that
 * the panel draws, so a test can also act on them directly. An answer has to be in place before
 * the press that asks for it.
 */
import { expect, test } from 'vitest'
import { page as browser } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { peopleOf } from '../people/People.ts'
import { refuse, testRelay } from '../results/detail/testRelay.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { batchHandOverOf } from './BatchHandOver.ts'
import { TaskPanel } from './TaskPanel.tsx'
import { tasksOf } from './Tasks.ts'

setLocale('zh')

/**
 * The first has a result to open. The second repeats twelve characters twenty times, 240 in all,
 * so it is folded and is the one row with a button to unfold it.
 */
const tasks = [
  { id: 'wb-1', text: '订帐篷', deliverables: [{ resultId: 'r1', title: '报价', kind: 'file' }] },
  { id: 'wb-2', text: '挑一份两小时的背景音乐。'.repeat(20) },
]

async function drawn() {
  const relay = testRelay()
  // Reads of the task lists are answered under the key `undefined`. Only the open list gets rows,
  // so a text is never found twice.
  relay.answers.undefined = ({ state }) => ({ tasks: state === 'open' ? tasks : [], workingIds: [] })
  const panel = <TaskPanel workbench={relay.workbench} />
  const screen = await render(panel)
  // Once the first task is visible the list has been read, and a test may replace the answers
  // without changing this first read.
  await expect.element(screen.getByText('订帐篷')).toBeVisible()
  // A function, because a snapshot taken here would still show the state before the test's
  // presses.
  return { relay, panel, screen, opened: () => navigationOf(relay.workbench).snapshot() }
}

test('a finger that stays on a task begins the choice of several, and its lifting takes nothing back', async () => {
  const { opened, screen } = await drawn()
  const row = screen.getByText('订帐篷').element().closest('button')!
  const touch = { bubbles: true, pointerType: 'touch', isPrimary: true, clientX: 50, clientY: 50 }
  // No `pointerup` follows yet, so the finger counts as resting on the row. The check below waits
  // until that has lasted long enough to begin the choice.
  row.dispatchEvent(new PointerEvent('pointerdown', touch))
  const chosen = screen.getByRole('checkbox', { name: /订帐篷/ })
  await expect.element(chosen).toBeChecked()
  row.dispatchEvent(new PointerEvent('pointerup', touch))
  // A browser sends a click after the finger lifts. It must not count as a second press, which
  // would take the task out of the choice again.
  row.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  await expect.element(chosen).toBeChecked()
  await expect.element(screen.getByRole('button', { name: '指定 AI 同事 (1)' })).toBeEnabled()
  // A real press on the chosen row does take it out. With nothing chosen the hint returns, and the
  // choice itself goes on until the list is changed.
  await chosen.click()
  await expect.element(screen.getByText('点选任务加入批次')).toBeVisible()
  expect(opened().task).toBeUndefined()
  await screen.getByRole('radio', { name: '已完成' }).click()
  await expect.element(screen.getByText('点选任务加入批次')).not.toBeInTheDocument()
})

test('a long text unfolds without opening its task; a result that doesn’t come can be asked for again', async () => {
  const { opened, relay, screen } = await drawn()
  await screen.getByRole('button', { name: '展开' }).click()
  await expect.element(screen.getByRole('button', { name: '收起' })).toBeVisible()
  relay.answers.versions = () => refuse()
  await screen.getByRole('button', { name: '文件 · 报价' }).click()
  await expect.element(screen.getByRole('alert')).toHaveTextContent('暂时无法查看该成果')
  // Neither the unfolding nor the failed result may lead anywhere, although both buttons stand in
  // the task's row.
  expect([opened().task, opened().result]).toEqual([undefined, undefined])
  // A 404 means that the result is gone, so its message differs from that of a failure that may
  // pass.
  relay.answers.versions = () => refuse(404)
  await screen.getByRole('button', { name: '文件 · 报价' }).click()
  await expect.element(screen.getByRole('alert')).toHaveTextContent('这项成果已删除或不可见')
  relay.answers.versions = () => ({ versions: [{ id: 'r1', title: '报价' }] })
  await screen.getByRole('button', { name: '文件 · 报价' }).click()
  await expect.poll(() => opened().result?.id).toBe('r1')
})

test('a colleague who is named in a new task gets it, also if the members come later', async () => {
  const { relay, screen } = await drawn()
  const others = relay.answers.undefined!
  const group = { conv: 'g:1', members: [], agents: [{ colleagueId: 'mia', name: '小满' }] }
  // The earlier answer is spread last, so its `tasks` and `workingIds` stay and the group only
  // adds who is in it.
  relay.answers.undefined = (fields) => ({ ...group, ...(others(fields) as object) })
  Object.assign(relay.workbench.signIn.ctl, { onLinkRestored: () => () => {}, httpAuth: () => null })
  // The first read of the members fails, which brings up the button to load them again.
  relay.answers.participants = () => refuse()
  await screen.getByRole('textbox', { name: '新任务' }).fill('@小满 订票')
  await screen.getByRole('button', { name: '添加', exact: true }).click()
  await expect.element(screen.getByRole('dialog')).toBeVisible()
  const again = screen.getByRole('button', { name: '重新加载成员' })
  await expect.element(again).toBeVisible()
  let answer = (_: object) => {}
  // The test fulfils this promise itself, so the loading text stays on screen until it has been
  // checked.
  const answered = new Promise((resolve) => (answer = resolve))
  relay.answers.participants = () => answered
  await again.click()
  await expect.element(screen.getByText('正在加载群成员…')).toBeVisible()
  // The answer has only a kind and an id. The name written after the @ stands in `agents`, under
  // the same id `mia`.
  answer({ participants: [{ kind: 'ai', id: 'mia' }] })
  await expect.element(screen.getByRole('checkbox', { name: /小满/ })).toBeChecked()
  await expect.element(screen.getByRole('button', { name: '添加并指派' })).toBeEnabled()
})

test('a result that comes late opens for nobody who has gone elsewhere', async () => {
  const { opened, relay, screen } = await drawn()
  let answer = (_: object) => {}
  relay.answers.versions = () => new Promise((resolve) => (answer = resolve))
  const result = screen.getByRole('button', { name: '文件 · 报价' })
  await result.click()
  await expect.element(result).toHaveAttribute('aria-busy', 'true')
  // This changes the navigation's `steps` while the versions are still awaited, so the result that
  // comes is not opened over the second task.
  navigationOf(relay.workbench).openTask('wb-2')
  answer({ versions: [{ id: 'r1', title: '报价' }] })
  await expect.element(result).not.toHaveAttribute('aria-busy')
  expect(opened()).toMatchObject({ task: 'wb-2', result: undefined })
})

test('a task that is refused stays in its field, also when the panel is closed meanwhile', async () => {
  const { panel, relay, screen } = await drawn()
  relay.answers.create = () => refuse(500)
  await screen.getByRole('textbox', { name: '新任务' }).fill('排班')
  await screen.getByRole('button', { name: '添加', exact: true }).click()
  await browser.getByRole('button', { name: '确认添加' }).click()
  await expect.element(screen.getByRole('alert')).toHaveTextContent('不行')
  // Drawing something else unmounts the panel, so the words survive only if they are kept outside
  // its components.
  await screen.rerender(<p />)
  await screen.rerender(panel)
  await expect.element(screen.getByRole('textbox', { name: '新任务' })).toHaveValue('排班')
  relay.answers.create = () => ({ task: { id: 'wb-3', text: '排班' } })
  await screen.getByRole('button', { name: '添加', exact: true }).click()
  await browser.getByRole('button', { name: '确认添加' }).click()
  await expect.element(screen.getByRole('textbox', { name: '新任务' })).toHaveValue('')
  const [first, second] = relay.askedFor('create').map(({ requestId }) => requestId)
  // Both tries carry one request id: the second repeats the first and doesn't ask for another
  // task.
  expect(second).toBe(first)
})

test('tasks go to a colleague with what others have finished of them only after a question', async () => {
  const { relay, screen } = await drawn()
  const lin = { kind: 'human', id: 'lin' }
  // Somebody's part is finished, which is what makes the hand-over ask first.
  const begun = { ...tasks[0], assignments: [{ assignee: lin, assignmentId: 'a', done: true }] }
  const group = { conv: 'g:1', members: [], agents: [{ colleagueId: 'mia', name: '小满' }], workingIds: [] }
  relay.answers.undefined = ({ state }) => ({ ...group, tasks: state === 'open' ? [begun] : [] })
  relay.answers.participants = () => ({ participants: [{ kind: 'ai', id: 'mia' }] })
  Object.assign(relay.workbench.signIn.ctl, { onLinkRestored: () => () => {}, httpAuth: () => null })
  await peopleOf(relay.workbench).retry()
  // People and tasks are read again after the answers have changed, so the batch starts from the
  // finished part and knows the colleague.
  await tasksOf(relay.workbench).reload()
  const batch = batchHandOverOf(relay.workbench)
  batch.start('wb-1')
  batch.ask()
  await screen.getByRole('button', { name: '委派 1 项任务' }).click()
  const question = browser.getByRole('alertdialog')
  await expect.element(question).toBeVisible()
  // Nothing may be sent while the question stands; the one request follows the yes.
  expect(relay.askedFor('batch_assign')).toEqual([])
  await question.getByRole('button', { name: '重新指派' }).click()
  await expect.poll(() => relay.askedFor('batch_assign')).toHaveLength(1)
})
