/*
 * Renders the stage, its status and the dock together over one test relay, and checks what can be
 * seen and pressed. Two AI colleagues start out at work on the same task. A test changes their
 * states with `tell`, and the screen follows because the relay builds its answers from `working`
 * at each request.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { heldReply } from '#relay/testRelay.ts'
import { testRelay } from '../results/detail/testRelay.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { LiveStage } from './LiveStage.tsx'
import { StageStatus } from './StageStatus.tsx'
import { WorkbenchDock } from './WorkbenchDock.tsx'

const workers = [
  ['c1', '小舟'],
  ['c2', '阿栗'],
] as const

let relay: ReturnType<typeof testRelay>
let working: Record<string, string>

/** The state of each colleague's work on the one task. */
const tell = async (states: Record<string, string>) => {
  // The states must be in place before the news is told, since the news makes the workbench ask
  // again. They replace the old ones, so a colleague who is left out loses the assignment.
  working = states
  relay.workbench.news.tell({ records: true, people: false })
  await relay.clock.advance(400)
}

beforeEach(() => {
  setLocale('zh')
  relay = testRelay()
  working = { c1: 'running', c2: 'running' }
  relay.answers.participants = () => ({
    participants: workers.map(([id, name]) => ({ kind: 'ai', id, name })),
  })
  relay.answers.undefined = ({ id }) => {
    const assignments = Object.entries(working).map(([id, state]) => ({
      assignee: { kind: 'ai', id },
      assignmentId: id,
      work: { id, state },
    }))
    const task = { id: 'wb-1', text: '核对备货清单', assignments }
    const agents = workers.map(([colleagueId, name]) => ({ colleagueId, name }))
    return id ? { task } : { conv: 'g:1', members: [], agents, tasks: [task], results: [], workingIds: [] }
  }
})

const drawn = () => (
  <>
    <StageStatus workbench={relay.workbench} />
    <LiveStage workbench={relay.workbench} />
    <WorkbenchDock workbench={relay.workbench} />
  </>
)

test('a card shows the colleague who was chosen, for as long as that one works', async () => {
  const screen = await render(drawn())
  const chip = (name: string) => screen.getByRole('button', { name: new RegExp(name) })
  await expect.element(screen.getByRole('article', { name: '核对备货清单' })).toBeVisible()
  await expect.element(chip('详情与讨论')).toHaveAccessibleDescription('核对备货清单')
  await expect.element(chip('小舟')).toHaveAttribute('aria-pressed', 'true')
  await chip('阿栗').click()
  await expect.element(chip('阿栗')).toHaveAttribute('aria-pressed', 'true')
  // c1 is named again to keep its part of the task. Once c2 is done, the choice of c2 no longer
  // holds and the card shows c1.
  await tell({ c1: 'running', c2: 'done' })
  await expect.element(chip('阿栗')).not.toBeInTheDocument()
  await expect.element(screen.getByTitle('小舟')).toBeVisible()
  await expect.element(screen.getByText('本体实时信息流')).toBeVisible()
})

test('nobody is said to rest before the relay has answered', async () => {
  // The reply is held back, so the first drawing happens while nothing is known. Only the empty
  // answer given later may bring up the two texts about resting.
  const late = heldReply<object>()
  relay.answers.undefined = () => late.reply
  const screen = await render(drawn())
  await expect.element(screen.getByText('加载中…')).toBeVisible()
  const resting = screen.getByText(/待命中|暂时没有/)
  expect(resting.elements()).toEqual([])
  late.give({ tasks: [], results: [], workingIds: [] })
  await expect.poll(() => resting.elements()).toHaveLength(2)
})

test('finished work stands by until somebody puts it away; the dock counts what is open', async () => {
  const screen = await render(drawn())
  await expect.element(screen.getByText('1 项正在执行')).toBeVisible()
  await expect.element(screen.getByRole('button', { name: '任务 1' })).toBeVisible()
  await tell({ c1: 'done', c2: 'done' })
  await expect.element(screen.getByText('刚完成')).toBeVisible()
  await expect.element(screen.getByText('实时执行区 · 待命中')).toBeVisible()
  expect(screen.container.querySelector('[data-live-savers]')).toBeNull()

  // Looking at the task and coming back must leave the finished card in place; only the button
  // pressed last puts it away.
  await screen.getByRole('button', { name: '核对备货清单' }).click()
  expect(navigationOf(relay.workbench).snapshot().task).toBe('wb-1')
  await screen.getByRole('button', { name: '返回实时展示区' }).click()
  await screen.getByRole('button', { name: '收起已完成卡片' }).click()
  await expect.element(screen.getByText('暂时没有执行中的任务或成果')).toBeVisible()
})
