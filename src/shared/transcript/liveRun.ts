import type { TaskReport } from '../tasks/taskReports.ts'
import type { NoOutputReason } from './emptyOutput.ts'
import type {
  ImagePart,
  SessionMessage,
  TokenUsage,
  ToolResult,
  ToolResultDetails,
} from './sessionMessages.ts'

export interface LiveToolCall {
  id: string
  name: string
  input: Record<string, unknown>
  /** Its arguments are still being written. */
  pending?: boolean
  output?: string
  isError?: boolean
  images?: ImagePart[]
  details?: ToolResultDetails
  done?: boolean
}

export interface FusionTurn {
  speaker: number
  /** 0 is a proposal; beyond the last round comes the synthesis. */
  round: number
  text: string
  verdict?: string
}

/** Several models that deliberate about one answer. */
export interface FusionRun {
  status: string
  models: { label: string; model: string; role?: string }[]
  maxRounds: number
  round: number
  turns: FusionTurn[]
  consults?: { round: number; question: string }[]
  consultActive?: number | null
  consensus?: string
  dissent?: string
  rounds?: number
}

export type LiveRunBlock =
  | { kind: 'text' | 'reasoning'; text: string; messageId?: string }
  | { kind: 'tool'; tool: LiveToolCall; messageId?: string }
  | { kind: 'user'; id: string; text: string; unread: boolean; withdrawn?: true; images?: ImagePart[] }
  | { kind: 'note'; id: string; text: string; consumed: boolean; unread: boolean }
  | { kind: 'compaction'; text: string }
  | { kind: 'fusion'; fusion: FusionRun }

/** What the assistant's present turn has produced so far. */
export interface LiveRun {
  blocks: LiveRunBlock[]
  /** The stored messages that this turn has shown or written. */
  messageIds?: string[]
  /** The message being written: where its first block goes, and how much text stood there before. */
  currentMessageStart?: { id: string; block: number; textOffset: number }
  noOutputReason?: NoOutputReason
  /** The line under the turn, translated. */
  phase?: string | null
  /** Another process holds the conversation: its line, and the one to come back to. */
  leaseWait?: { line: string; prev: string | null }
  phoneTaskResult?: TaskReport
  /** An automatic continuation that gave up. */
  pausedMessage?: SessionMessage
  notices?: string[]
  lastUsage?: TokenUsage
}

interface Fields {
  'message-start': { messageId: string; noOutputReason?: string; startedAt?: number }
  'text-delta': { text: string }
  'reasoning-delta': { text: string }
  'tool-call-start': { id: string; name: string }
  'tool-call': { block: { id: string; name: string; input: Record<string, unknown> } }
  'tool-output': { toolUseId: string; chunk: string }
  'tool-result': { result: ToolResult }
  'compaction-start': { tokensBefore: number }
  compaction: { tokensBefore: number; tokensAfter: number }
  'delivery-prepared': { message: SessionMessage }
  'user-inserted': { message: SessionMessage; before?: string }
  'delivery-consumed': { message: { id: string } }
  'delivery-withdrawn': { id: string }
  'lease-wait': { wait?: { holder?: string; running?: boolean } }
  'phone-task-result': { result: unknown }
  'image-read-progress': { phase: string; indices?: number[]; total?: number; error?: string }
  'turn-retry': {
    kind?: string
    attempt?: number
    discardedMessageId?: string
    noOutputReason?: string
    reason?: string
  }
  'gateway-notice': { notice?: { message?: string } }
  usage: { message: SessionMessage }
  error: { message: string }
  done: object
  aborted: object
  'message-stop': { message: SessionMessage }
  'fusion-start': Pick<FusionRun, 'models' | 'maxRounds'>
  'fusion-delta': { speaker: number; round: number; text: string; reasoning?: boolean }
  'fusion-turn': { speaker: number; round: number; verdict?: string }
  'fusion-round': { round: number }
  'fusion-consult': { round: number; question: string }
  'fusion-consult-end': object
  'fusion-end': Pick<FusionRun, 'status' | 'consensus' | 'dissent' | 'rounds'>
}

export type StreamEventType = keyof Fields
export type StreamEventOf<Type extends StreamEventType> = { type: Type } & Fields[Type]

/** What a computer tells of a turn while it works on it. */
export type AgentStreamEvent = { [Type in StreamEventType]: StreamEventOf<Type> }[StreamEventType]
