import { expect, test } from 'vitest'
import type { BackgroundTask, TeamMember } from './backgroundTask.ts'
import { groupMembersByRole, memberProgress, sessionJobStates, teamProgress } from './teamProgress.ts'

const now = 1_000_000
const member = (idleMs: number, fields: Partial<TeamMember> = {}): TeamMember => ({
  label: 'a',
  tokens: 1,
  toolCalls: 2,
  updatedAt: now - idleMs,
  ...fields,
})
const task = (fields: Partial<BackgroundTask>): BackgroundTask => ({
  status: 'running',
  createdAt: now - 5000,
  updatedAt: now,
  ...fields,
})

test.each([
  [member(7999), false, { status: 'active', stalled: false, elapsedMs: 7999 }],
  [member(8000), false, { status: 'idle', stalled: false }],
  [member(120_000), false, { status: 'idle', stalled: false }],
  [member(121_000), false, { status: 'idle', stalled: true }],
  [member(121_000, { startedAt: now - 122_000 }), true, { status: 'done', stalled: false, elapsedMs: 1000 }],
  [member(0, { done: true, startedAt: now + 5 }), false, { status: 'done', elapsedMs: 0 }],
])('%j, finished %s', (given, finished, progress) =>
  expect(memberProgress(given, now, finished)).toMatchObject(progress),
)

test.each([
  [task({}), { members: 0, done: 0, fraction: 0, tokens: 0, elapsedMs: 5000 }],
  [task({ members: [member(0, { done: true }), member(0)] }), { members: 2, done: 1, fraction: 0.5 }],
  [
    task({ status: 'done', archived: true, members: [], agentCount: 3, finishedAt: now - 1000 }),
    { members: 3, done: 3, fraction: 1, elapsedMs: 4000 },
  ],
  [task({ status: 'done', agentCount: 3 }), { members: 0, fraction: 1 }],
])('%j', (given, progress) => expect(teamProgress(given, now)).toMatchObject(progress))

test('members stand together by what they do', () => {
  const [a, b, c] = [member(0), member(1, { agentType: 'critic' }), member(2)] as const
  expect(groupMembersByRole([a, b, c])).toEqual([
    { role: 'agent', members: [a, c] },
    { role: 'critic', members: [b] },
  ])
})

test('a session shows the strongest state of its tasks that the user has not seen', () => {
  const states = sessionJobStates(
    [
      task({ sessionId: 'a', status: 'error' }),
      task({ sessionId: 'a', status: 'queued' }),
      task({ sessionId: 'b', status: 'done', finishedAt: now - 10 }),
      task({ sessionId: 'c', status: 'done' }),
      task({ sessionId: 'c', status: 'error' }),
      task({ sessionId: 'd', status: 'cancelled' }),
      task({ status: 'running' }),
    ],
    () => now - 10,
  )
  expect([...states]).toEqual([
    ['a', 'running'],
    ['c', 'error'],
  ])
})
