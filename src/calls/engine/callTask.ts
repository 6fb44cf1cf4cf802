export type CallTaskOutcome = 'done' | 'failed'

/** One task of a call, as its ledger keeps it. */
export interface CallTaskEntry {
  /** Its number within the call, from 1. */
  task: number
  summary: string
  status: 'running' | 'withdrawn' | CallTaskOutcome
  /** The speech service's own id of the request that became this task. */
  callId?: string
  /** What names a background result that matched no task. */
  key?: string
  /** The message that carries the task into the session on the computer. */
  deliveryId?: string
  about?: number
  withdraws?: number
  delivery?: 'queued' | 'folded' | 'read'
  into?: number
  coveredBy?: number
  result?: string
  step?: string
  started: boolean
  announced: boolean
  withdrawTold?: 'unread' | 'read'
  ranAfterWithdraw?: true
}
