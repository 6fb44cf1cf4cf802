import { isCount, isRecord } from '../records.ts'

/** The point at which the transcript of a run was cut, as computers send it in `historyReset`. */
export interface RunCut {
  revision: number
  runId: string
  cutIndex: number
  messageId?: string
}

export function parseRunCut(value: unknown): RunCut | undefined {
  if (!isRecord(value)) return
  const { revision, runId, cutIndex, messageId } = value
  if (!isCount(revision) || !isCount(cutIndex) || !isName(runId)) return
  if (messageId === undefined) return { revision, runId, cutIndex }
  return isName(messageId) ? { revision, runId, cutIndex, messageId } : undefined
}

const isName = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
