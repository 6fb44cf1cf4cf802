/*
 * Turns background tasks into plain values to draw: the state of one member, the totals of a team,
 * its members by role, and one job state for each session. The functions keep nothing between
 * calls and don't read the clock, so callers hand in `now` and the time a session was last seen.
 */
import { type BackgroundTask, isTaskFinished, type TeamMember } from './backgroundTask.ts'

/** A member that was heard of within this time is at work. */
const memberActiveWindowMs = 8000
/** A member that was silent for longer seems to be stuck. */
const memberStallMs = 120_000

/**
 * `finished` overrides the member's own flag, so a member that never reported its end still counts
 * as done, and its elapsed time stops at its last update. Otherwise 7999 ms of silence is active,
 * 8000 is idle, and more than 120000 is stalled too.
 */
export function memberProgress(member: TeamMember, now: number, finished: boolean) {
  const { label, memberIndex, agentType, tokens, toolCalls, updatedAt, startedAt, log } = member
  const idleMs = now - updatedAt
  const isDone = member.done || finished
  const status = isDone ? 'done' : idleMs < memberActiveWindowMs ? 'active' : 'idle'
  return {
    label,
    memberIndex,
    agentType,
    tokens,
    toolCalls,
    status,
    idleMs,
    elapsedMs: Math.max(0, (isDone ? updatedAt : now) - (startedAt ?? updatedAt)),
    stalled: status === 'idle' && idleMs > memberStallMs,
    log,
  } as const
}

export function teamProgress(task: BackgroundTask, now: number) {
  const finished = isTaskFinished(task)
  const list = task.members ?? []
  // An empty list falls back to `agentCount` only for a finished, archived task. A running task
  // without members has the fraction 0, a finished one 1.
  const members = list.length || (finished && task.archived ? Math.max(0, task.agentCount ?? 0) : 0)
  const done = finished ? members : list.filter((member) => member.done === true).length
  return {
    members,
    done,
    fraction: members > 0 ? done / members : finished ? 1 : 0,
    tokens: task.tokens ?? 0,
    toolCalls: task.toolCalls ?? 0,
    elapsedMs: (task.finishedAt ?? now) - task.createdAt,
  }
}

export function groupMembersByRole<Member extends Pick<TeamMember, 'agentType'>>(members: readonly Member[]) {
  const groups = new Map<string, Member[]>()
  for (const member of members) {
    const role = member.agentType ?? 'agent'
    groups.set(role, [...(groups.get(role) ?? []), member])
  }
  return [...groups].map(([role, grouped]) => ({ role, members: grouped }))
}

export type SessionJobState = 'running' | 'error' | 'done'

/**
 * The higher number wins when a session has several tasks: one still running hides an error, and
 * an error hides a success.
 */
const strength: Record<SessionJobState, number> = { running: 3, error: 2, done: 1 }

/** What the tasks of each session come to, as far as the user hasn't seen it. */
export function sessionJobStates(
  tasks: readonly BackgroundTask[],
  lastSeen: (sessionId: string) => number,
): Map<string, SessionJobState> {
  const states = new Map<string, SessionJobState>()
  for (const task of tasks) {
    const { sessionId } = task
    // A task without a session id is skipped before `lastSeen` is asked.
    const state = sessionId && jobState(task, lastSeen(sessionId))
    if (!state) continue
    const known = states.get(sessionId)
    if (!known || strength[state] > strength[known]) states.set(sessionId, state)
  }
  return states
}

function jobState(task: BackgroundTask, seenAt: number): SessionJobState | undefined {
  const { status, finishedAt, updatedAt } = task
  if (!isTaskFinished(task)) return 'running'
  // A result from exactly the moment of the last look counts as seen. Without a finishing time the
  // last update stands in.
  const isNews = (finishedAt ?? updatedAt) > seenAt
  return isNews && (status === 'error' || status === 'done') ? status : undefined
}
