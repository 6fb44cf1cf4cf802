import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import { percentOf, readWarnings } from './handoverRecord.ts'

/** Where a colleague is to live, and what the user has agreed to. */
export interface MoveOrder {
  targetHostId: string
  cwd: string
  includeWorkspace: boolean
  /** Their knowledge bases stay behind. */
  acknowledgeKbDetach: boolean
}

interface MoveResult {
  targetHostId: string
  sessionId: string
  warnings: readonly string[]
}

/** How a computer says that a move stands. */
export interface MigrationStatus extends MoveOrder {
  /** There is one that hasn't ended. */
  pending: boolean
  /** It is being worked on right now. */
  running: boolean
  phase: string
  message: string
  percent?: number
  error: string
  /** What came of the last one that was finished, which may be an earlier one. */
  result?: MoveResult
}

export function readMigrationStatus(reply: Record<string, unknown>): MigrationStatus {
  const { error, pending, running } = reply
  if (typeof pending !== 'boolean' || typeof running !== 'boolean')
    throw new Error('当前电脑版本不支持远程迁移，请更新后重试。')
  const progress = isRecord(reply.progress) ? reply.progress : {}
  const [total, completed] = [finiteNumber(progress.total), finiteNumber(progress.completed)]
  return {
    pending,
    running,
    targetHostId: filledText(reply.targetHostId) ?? '',
    cwd: filledText(reply.cwd) ?? '',
    includeWorkspace: reply.includeWorkspace === true,
    acknowledgeKbDetach: reply.acknowledgeKbDetach === true,
    phase: filledText(progress.phase) ?? '',
    message: filledText(progress.message) ?? '',
    percent: total && completed !== undefined ? percentOf(completed, total) : undefined,
    error: filledText(error) ?? '',
    result: readResult(reply.result),
  }
}

function readResult(result: unknown): MoveResult | undefined {
  if (!isRecord(result) || result.ok !== true) return undefined
  const { sessionId, targetHostId, warnings } = result
  return {
    targetHostId: filledText(targetHostId) ?? '',
    sessionId: filledText(sessionId) ?? '',
    warnings: readWarnings(warnings),
  }
}

const committed = ['committing', 'committed', 'activating', 'activate', 'done']

/** The new computer is taking over: there is no way back. */
export const isCommitted = ({ phase }: MigrationStatus) => committed.includes(phase)

export const isUnderWay = ({ pending, running }: MigrationStatus) => pending || running
