import { stateOf } from '../../core/stateOf.ts'
import type { Chat, GroupAgent } from '../messaging/Chats.ts'

export interface Ask {
  kind: 'permission' | 'question'
  questionId: string
  question: string
  options: string[]
  multi: boolean
}

interface Step {
  t: number
  stage: string
  detail: string
  type?: string
}

/** What an AI colleague does for a group. */
export interface Task {
  taskId: string
  colleagueId: string
  name: string
  /** Who owns the colleague, and who asked it for help. */
  owner: string
  requester: string
  triggerSeq?: number
  status: 'awaiting' | 'cancelled' | 'denied' | 'done' | 'failed' | 'queued' | 'running'
  stage: string
  detail: string
  background: boolean
  madeAt: number
  startedAt?: number
  endedAt?: number
  ask?: Ask
  steps: Step[]
  subTasks: { id: string; label: string; status: string; detail?: string }[]
  backgroundWork?: { backgroundTasks: number; activeAgents: number }
  /** Goes on with what somebody has said. */
  goOn?: (answer: string) => void
}

export const tasksOf = stateOf((_: Chat): { rows: Task[] } => ({ rows: [] }))

export const isOver = ({ endedAt }: Task) => endedAt !== undefined

interface Grant {
  policy: 'always' | 'ask' | 'never' | 'quota'
  quota?: number
}

/** What the owners of a group's colleagues have set, by the colleague and the member. */
export const grantsOf = stateOf((_: Chat) => new Map<string, Grant>())

export const grantKey = (colleagueId: string, member: string) => JSON.stringify([colleagueId, member])

/** Whether somebody's wish has to wait for the owner of the colleague. */
export const needsApproval = (chat: Chat, { colleagueId, owner }: GroupAgent, by: string) =>
  by !== owner && grantsOf(chat).get(grantKey(colleagueId, by))?.policy !== 'always'
