import type { CallHistoryItem } from './callHistory.ts'
import type { CallTaskEntry, CallTaskOutcome } from './callTask.ts'
import type { CallTaskProgress } from './callTaskProgress.ts'

export type CallToolResultStatus = CallTaskOutcome | 'withdrawn' | 'covered'
export type CallVideoCodec = 'vp8' | 'vp9' | 'h264' | 'jpeg'

/** Opens the call, as the first message. */
interface CallStartMessage {
  t: 'start'
  voice: string
  video?: { source: 'camera'; codecs: readonly CallVideoCodec[] }
  instructions: string
  history?: readonly CallHistoryItem[]
  hotwords?: readonly string[]
  progress: true
  withdraw: true
  role?: 'code'
}

/** Carries all that it says in its type. */
export interface CallDiagMessage {
  t: `diag.${string}`
}

type CallSpeechMessages =
  /** 20 ms of the microphone in base64: 16 kHz, 16 bits, one channel. */
  | { t: 'audio'; d: string }
  /** All that the service has sent is played. */
  | { t: 'sinkIdle' }
  | { t: 'stop' }

/** A request has become a task. */
interface CallTaskAcceptedMessage {
  t: 'taskAccepted'
  callId: string
  task: number
  summary: string
  /** Other tasks of this call are still running. */
  queued?: true
}

/** Where the message of a task stands in the session on the computer. */
interface CallTaskDeliveryMessage {
  t: 'taskDelivery'
  callId: string
  task: number
  state: 'folded' | 'queued' | 'started'
  /** The task whose turn took it in. */
  into?: number
  /** How many turns come before it. */
  ahead?: number
}

interface CallTaskWaitingMessage {
  t: 'taskWaiting'
  callId: string
}

/** A task as the speech service gets to know it. */
export type CallLedgerEntry = Pick<CallTaskEntry, 'task' | 'summary' | 'status'> &
  Partial<Omit<CallTaskProgress, 'started'>> & { started?: true } & Pick<
    CallTaskEntry,
    'delivery' | 'into' | 'about' | 'coveredBy' | 'withdraws' | 'withdrawTold'
  >

interface CallLedgerMessage {
  t: 'ledger'
  entries: readonly CallLedgerEntry[]
}

interface CallToolResultMessage {
  t: 'toolResult'
  callId: string
  text: string
  status: CallToolResultStatus
}

/** A result that no request of the speech service waits for. */
interface CallAnnounceMessage {
  t: 'announce'
  task: number
  text: string
  summary: string
  outcome: CallTaskOutcome
}

export type CallVideoMessages =
  | { t: 'videoState'; source: 'camera'; enabled: boolean }
  | { t: 'videoFrame'; source: 'camera'; codec?: 'jpeg'; key: boolean; d: string }

/** What the coordinator of a call's tasks tells by itself. */
export type CallTaskMessage =
  | CallTaskAcceptedMessage
  | CallTaskDeliveryMessage
  | CallTaskWaitingMessage
  | CallLedgerMessage
  | CallAnnounceMessage

/** Everything that the phone sends over a call's socket. */
export type CallSocketProtocol =
  | CallStartMessage
  | CallDiagMessage
  | CallSpeechMessages
  | CallTaskMessage
  | CallToolResultMessage
  | CallVideoMessages

const diagValueLimit = 48

export function callDiagMessage(event: string, value?: string | number): CallDiagMessage {
  const name = event.replace(/[^\w.-]+/g, '_')
  if (value === undefined) return { t: `diag.${name}` }
  return {
    t: `diag.${name}.${String(value)
      .replace(/[^\w-]+/g, '_')
      .slice(0, diagValueLimit)}`,
  }
}

/** Words that the speech recognition should favour: who is called, and what they do. */
export function callHotwords(name: string, title = ''): { hotwords?: string[] } {
  const words = [name, ...title.split(/[\s,，、/]+/)].filter((word) => word.trim().length >= 2)
  return words.length ? { hotwords: words } : {}
}
