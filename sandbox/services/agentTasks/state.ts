import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import type { Chat, GroupAgent } from '../messaging/Chats.ts'

export interface Ask {
  kind: 'permission' | 'question'
  questionId: string
  question: string
  options: readonly string[]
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

/** The computer on which a colleague lives. A bot has none that the sandbox plays. */
export const homeOf = (world: World, { colleagueId, owner }: Pick<GroupAgent, 'colleagueId' | 'owner'>) =>
  world.accounts
    .get(owner)
    ?.computers.find((computer) => colleaguesOf(computer).some(({ id }) => id === colleagueId))

export const isReachable = (world: World, task: Task) => homeOf(world, task)?.online ?? true

interface Grant {
  policy: 'always' | 'ask' | 'never' | 'quota'
  quota?: number
}

/** What the owners of a group's colleagues have set, by the colleague and the member. */
export const grantsOf = stateOf((_: Chat) => new Map<string, Grant>())

export const grantKey = (colleagueId: string, member: string) => JSON.stringify([colleagueId, member])

/** What becomes of somebody's wish: "ask" waits for the owner of the colleague. Uses up one of their times. */
export function admit(
  chat: Chat,
  { colleagueId, owner }: GroupAgent,
  by: string,
): 'always' | 'ask' | 'never' {
  const grants = grantsOf(chat)
  const key = grantKey(colleagueId, by)
  const { policy, quota = 0 } = grants.get(key) ?? { policy: 'ask' }
  if (by === owner) return 'always'
  if (policy !== 'quota') return policy
  grants.set(key, quota > 1 ? { policy, quota: quota - 1 } : { policy: 'ask' })
  return 'always'
}
