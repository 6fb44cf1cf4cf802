import { randomUUID } from 'node:crypto'
import type { World } from '../../core/world.ts'
import { type Chat, chatsOf, type GroupAgent } from '../messaging/Chats.ts'
import { type Ask, isOver, type Task, tasksOf } from './state.ts'

const stepMs = 1200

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
  { id: 'omitted:5:1', label: '', status: 'running' },
]

export interface Wish {
  requester: string
  triggerSeq?: number
  /** Its owner has to allow it first. */
  needsApproval?: boolean
  /** What it asks on the way. */
  ask?: Omit<Ask, 'questionId'>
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
  if (wish.needsApproval) task.goOn = () => void work(world, chat, task, wish)
  else void work(world, chat, task, wish)
  return task
}

async function work(world: World, chat: Chat, task: Task, wish: Wish) {
  const change = (changes: Partial<Task>) => {
    if (isOver(task)) return
    Object.assign(task, changes)
    tell(world, chat)
  }
  change({ status: 'queued' })
  await world.clock.wait(stepMs)
  change({ status: 'running', startedAt: world.clock.now() })
  for (const step of steps) {
    const { detail, stage } = step
    change({ stage, detail, steps: [...task.steps, { ...step, t: world.clock.now() }] })
    await world.clock.wait(stepMs)
  }
  if (wish.ask && !isOver(task)) {
    const answer = await new Promise<string>((resolve) =>
      change({ ask: { ...wish.ask!, questionId: randomUUID() }, goOn: resolve }),
    )
    change({ detail: answer })
    await world.clock.wait(stepMs)
  }
  if (wish.background)
    return change({ background: true, subTasks, backgroundWork: { backgroundTasks: 2, activeAgents: 1 } })
  if (isOver(task)) return
  finish(world, chat, task, 'done')
  const { colleagueId } = task
  if (wish.reply)
    chatsOf(world).post(chat, {
      sender: `agent:${colleagueId}`,
      agent: true,
      agentId: colleagueId,
      body: wish.reply,
    })
}

export function finish(world: World, chat: Chat, task: Task, status: Task['status']) {
  Object.assign(task, { status, stage: status, endedAt: world.clock.now() })
  delete task.ask
  tell(world, chat)
}

const tell = (world: World, chat: Chat) => chatsOf(world).tell(chat, 'agent-status')
