import { randomUUID } from 'node:crypto'
import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import { digits, ShapeError } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { type Chat, chatsOf } from '../messaging/Chats.ts'
import { chatOf } from '../messaging/endpoints.ts'
import type { GroupChat, Result, Space, Task, Work } from './records.ts'

/** What a group works on together. */
export const workbenchOf = stateOf((_: Chat) => ({
  results: [] as Result[],
  tasks: [] as Task[],
  spaces: [{ id: '', name: '默认工作台', icon: 'briefcase', createdAt: 0, updatedAt: 0 }] as Space[],
  /** What colleagues and bots do, the oldest first. */
  works: [] as Work[],
  /** Whether they stop half way until an order lets them go on. */
  isHeld: false,
  /** What was answered to each order: one that comes again is carried out once. */
  answered: new Map<string, unknown>(),
}))

export function groupOf(visit: SignedInVisit, conv: string): GroupChat {
  const chat = chatOf(visit, conv)
  if (!chat.group) throw new ShapeError(`${conv} is no group`)
  return chat as GroupChat
}

/** Carries an order out, unless it was already: then the answer is the same as before. */
export function once(chat: Chat, requestId: string, run: () => unknown) {
  const { answered } = workbenchOf(chat)
  if (!answered.has(requestId)) answered.set(requestId, run())
  return answered.get(requestId)
}

/** A result or a task, which is what colleagues work on and people talk about. */
export function cardOf(chat: Chat, id: string): Result | Task | undefined {
  const { results, tasks } = workbenchOf(chat)
  return [...results, ...tasks].find((card) => card.id === id)
}

export const isTask = (card: Pick<Result | Task, 'id'>): card is Task => card.id.startsWith('wb-')

export function resultOf({ say }: SignedInVisit, chat: GroupChat, id: string) {
  const result = workbenchOf(chat).results.find((candidate) => candidate.id === id)
  if (!result) throw new Decline(404, say('成果不存在', 'No such result'))
  return result
}

export function taskOf({ say }: SignedInVisit, chat: GroupChat, id: string) {
  const task = workbenchOf(chat).tasks.find((candidate) => candidate.id === id)
  if (!task) throw new Decline(404, say('任务不存在', 'No such task'))
  return task
}

export const newId = (prefix: 'c' | 'r' | 'wb' | 'work' | 'ws') => `${prefix}-${randomUUID()}`

/** A part of a list, and where the next one begins. */
export function pageOf<Row>(rows: readonly Row[], cursor = 0, limit = 30) {
  const end = cursor + limit
  return { rows: rows.slice(cursor, end), nextCursor: end < rows.length ? String(end) : null }
}

export const page = { cursor: digits, limit: digits }

type Event = 'agent-status' | 'workbench-tasks' | 'workbenches'

export const tell = (world: World, chat: Chat, event: Event) => chatsOf(world).tell(chat, event)
