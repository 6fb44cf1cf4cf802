import { randomUUID } from 'node:crypto'
import type { World } from '../../core/world.ts'
import { type Chat, chatsOf, type GroupAgent } from '../messaging/Chats.ts'
import { type Ask, isOver, isReachable, type Task, tasksOf } from './state.ts'

const stepMs = 1200
/** For so long a task waits for a computer that is away. */
const patienceMs = 600_000

const steps = [
  { stage: 'thinking', type: 'think', detail: '先想想怎么做' },
  { stage: 'history', type: 'search', detail: '翻了 6 月的退款记录' },
  { stage: 'working', type: 'read', detail: 'refunds/rules.md' },
  { stage: 'working', type: 'edit', detail: 'refunds/week-24.csv' },
]

const subTasks = [
  { id: 'west', label: '城西店', status: 'done' },
  { id: 'lake', label: '湖滨店', status: 'running', detail: '核对第 38 单' },
  { id: 'north', label: '北站店', status: 'queued' },
  { id: 'online', label: '线上商城', status: 'failed' },
  { id: 'omitted:5:1', label: '', status: 'running' },
]

export interface Wish {
  requester: string
  triggerSeq?: number
  /** Its owner has to allow it first. */
  needsApproval?: boolean
  /** Its owner wants nothing to be done for this person. */
  isRefused?: boolean
  /** What it asks on the way, one after the other. */
  asks?: readonly Omit<Ask, 'questionId'>[]
  /** It doesn't get to the end. */
  fails?: boolean
  /** Goes on in the background until somebody stops it. */
  background?: boolean
  /** What it writes in the end. */
  reply?: string
}

/** Lets a colleague work for a group, step by step. */
export function startTask(world: World, chat: Chat, agent: GroupAgent, wish: Wish): Task {
  const { colleagueId, name, owner } = agent
  const task: Task = {
    taskId: randomUUID(),
    colleagueId,
    name,
    owner,
    requester: wish.requester,
    triggerSeq: wish.triggerSeq,
    status: wish.needsApproval ? 'awaiting' : 'queued',
    stage: 'queued',
    detail: '',
    background: false,
    madeAt: world.clock.now(),
    steps: [],
    subTasks: [],
  }
  tasksOf(chat).rows.push(task)
  tell(world, chat)
  if (wish.isRefused) finish(world, chat, task, 'denied')
  else if (wish.needsApproval) {
    task.goOn = () => void work(world, chat, task, wish)
    // After the status, which withdraws an earlier notice.
    chatsOf(world).tell(chat, 'agent-approval', {}, [owner])
  } else void work(world, chat, task, wish)
  return task
}

async function work(world: World, chat: Chat, task: Task, wish: Wish) {
  const change = (changes: Partial<Task>) => {
    if (isOver(task)) return
    Object.assign(task, changes)
    tell(world, chat)
  }
  change({ status: 'queued' })
  if (!(await isTakenUp(world, task))) return finish(world, chat, task, 'cancelled')
  change({ status: 'running', startedAt: world.clock.now() })
  for (const step of steps) {
    const { detail, stage } = step
    change({ stage, detail, steps: [...task.steps, { ...step, t: world.clock.now() }] })
    await world.clock.wait(stepMs)
    if (!isReachable(world, task) && !isOver(task)) return finish(world, chat, task, 'failed')
  }
  for (const ask of wish.asks ?? []) {
    if (isOver(task)) return
    const answer = await new Promise<string>((resolve) =>
      change({ ask: { ...ask, questionId: randomUUID() }, goOn: resolve }),
    )
    change({ detail: answer })
    await world.clock.wait(stepMs)
  }
  if (wish.background)
    return change({ background: true, subTasks, backgroundWork: { backgroundTasks: 2, activeAgents: 1 } })
  if (isOver(task)) return
  finish(world, chat, task, wish.fails ? 'failed' : 'done')
  const { colleagueId } = task
  if (wish.reply && !wish.fails)
    chatsOf(world).post(chat, {
      sender: `agent:${colleagueId}`,
      agent: true,
      agentId: colleagueId,
      body: wish.reply,
    })
}

async function isTakenUp(world: World, task: Task) {
  for (let waited = 0; waited < patienceMs; waited += stepMs) {
    await world.clock.wait(stepMs)
    if (isOver(task) || isReachable(world, task)) return true
  }
  return false
}

export function finish(world: World, chat: Chat, task: Task, status: Task['status']) {
  Object.assign(task, { status, stage: status, endedAt: world.clock.now() })
  delete task.ask
  tell(world, chat)
}

const tell = (world: World, chat: Chat) => chatsOf(world).tell(chat, 'agent-status')
