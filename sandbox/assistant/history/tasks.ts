/*
 * Makes two background tasks that are already over: one that succeeded with two members and one
 * that failed with a long error. All times count back from a single reading of the clock. The
 * failed task carries a shortened error for display next to the whole one.
 */
import type { Computer } from '../../computer/computer.ts'
import type { BackgroundTask } from '../backgroundTasks.ts'

const minute = 60_000

/**
 * Puts the cause in the first two lines, so it survives when the text is cut to 400 characters.
 */
const backupError = (password: string) => {
  // The month runs round from 01 to 12: entry 13 is 01 again, and entry 120 is 12.
  const lines = Array.from(
    { length: 120 },
    (_, i) => `copy ${i + 1}/240  album/2026-${String((i % 12) + 1).padStart(2, '0')}.zip  retrying`,
  )
  return [
    'rsync: connection to nas.local refused',
    `mount -o username=backup,password=${password}`,
    ...lines,
    'gave up after 120 retries',
  ].join('\n')
}

/** What ran in the background before the phone came. */
export function startingTasks({ clock }: Computer): (BackgroundTask & { wholeError?: string })[] {
  const now = clock.now()
  // Its size is reported in code points, by spreading the string, and not in bytes.
  const wholeError = backupError('[credential omitted]')
  const team = { sessionId: 'notes-search', world: 'code' }
  // The totals of the first task are typed in and match its members: 2 × 24,100 tokens make
  // 48,200, and 15 + 16 tool calls make 31. Change them together.
  return [
    {
      ...team,
      id: 'bg-index',
      status: 'done',
      kind: 'team',
      label: '给笔记建搜索索引',
      agentCount: 2,
      createdAt: now - 190 * minute,
      startedAt: now - 190 * minute,
      updatedAt: now - 184 * minute,
      finishedAt: now - 184 * minute,
      tokens: 48_200,
      toolCalls: 31,
      log: '[reader] 读了 214 篇笔记\n[writer] 写入 search.idx\n',
      members: ['reader', 'writer'].map((label, memberIndex) => ({
        label,
        memberIndex,
        agentType: memberIndex === 0 ? 'explore' : 'general',
        tokens: 24_100,
        toolCalls: 15 + memberIndex,
        startedAt: now - 190 * minute,
        updatedAt: now - 184 * minute,
        done: true,
        log: memberIndex === 0 ? '读了 214 篇笔记\n' : '写入 search.idx\n',
      })),
    },
    {
      id: 'bg-backup',
      status: 'error',
      kind: 'command',
      label: '备份相册到 NAS',
      createdAt: now - 75 * minute,
      startedAt: now - 75 * minute,
      updatedAt: now - 71 * minute,
      finishedAt: now - 71 * minute,
      log: 'copy 120/240\n',
      sessionId: 'workspace-main',
      world: 'workspace',
      error: backupError('not-a-real-one').slice(0, 400),
      userErrorTruncated: true,
      userErrorChars: [...wholeError].length,
      wholeError,
    },
  ]
}
