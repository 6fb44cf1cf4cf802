import type { RunStopReason } from './runStops.ts'

/** What the computer left out of a part to keep the transcript light; it is fetched when someone looks. */
export interface LeanStub {
  bytes: number
  /** The size of the whole diff of an edit. */
  diffBytes?: number
}

export interface TextPart {
  type: 'text'
  text: string
  hidden?: boolean
}

export interface ImagePart {
  type: 'image'
  mediaType: string
  /** Empty when the bytes have to be read from `source`. */
  dataBase64: string
  source?: string
  name?: string
  hidden?: boolean
}

export interface AudioPart {
  type: 'audio'
  mediaType: string
  source: string
  durationMs?: number
  waveform?: number[]
  name?: string
  transcription?: { status: 'pending' | 'running' | 'completed' | 'failed'; text?: string; error?: string }
}

export interface ReasoningPart {
  type: 'reasoning'
  text: string
  native?: string
  signature?: string
  redactedData?: string
  lean?: LeanStub
}

export interface ToolUsePart {
  type: 'tool_use'
  id: string
  name: string
  input: Record<string, unknown>
}

export interface ToolResult {
  toolUseId: string
  toolName?: string
  content: string
  /** Shown in place of `content`. */
  displayContent?: string
  isError?: boolean
  images?: ImagePart[]
  details?: ToolResultDetails
  lean?: LeanStub
}

export interface ToolResultPart extends ToolResult {
  type: 'tool_result'
}

export interface TodoItem {
  id: string
  content: string
  status: 'pending' | 'in_progress' | 'completed'
}

/** What a tool tells about its result beside the text. */
export type ToolResultDetails =
  | {
      kind: 'diff'
      path: string
      oldText?: string
      newText?: string
      additions?: number
      deletions?: number
    }
  | { kind: 'widget'; html: string; title?: string }
  | { kind: 'todos'; todos: TodoItem[] }
  | { kind: 'media'; mediaType: string; path?: string; url?: string; name?: string }
  | {
      kind:
        | 'file'
        | 'miniapp'
        | 'delegation'
        | 'colleague-message'
        | 'interrupted'
        | 'outbound-call'
        | 'outbound-call-action'
      [field: string]: unknown
    }

export type SessionMessagePart =
  TextPart | ImagePart | AudioPart | ReasoningPart | ToolUsePart | ToolResultPart

export interface TokenUsage {
  inputTokens?: number
  outputTokens?: number
  [count: string]: unknown
}

/** One stored message of a conversation with an assistant. The phone reads it and never writes it back. */
export interface SessionMessage {
  id: string
  role: 'user' | 'assistant' | 'tool'
  content: SessionMessagePart[]
  createdAt?: number
  /** The run that it belongs to, where the computer tells it. */
  runId?: string
  model?: string
  usage?: TokenUsage
  /** When the first and the last token came, and how many were not shown. */
  outputTiming?: { firstAt: number; lastAt: number; hiddenTokens?: number }
  runStop?: { reason: RunStopReason }
  runOutcome?: { error?: string; aborted?: boolean }
  noOutputReason?: string
  continuationRetry?: string
  phoneTaskResult?: unknown
  compaction?: { tokensBefore: number; tokensAfter: number }
  /** Only on the phone that sent it, and never stored: the computer hasn't said anything of it. */
  isLeaving?: boolean
  /** Never stored either: it was held back on the phone. */
  isUnsent?: boolean
  /** Delivered into a running turn that hasn't read it yet. */
  deliveryUnread?: boolean
  deliveryConsumed?: boolean
  deliveryWithdrawn?: boolean
  insertedMidRun?: boolean
  /** Taken over from an earlier transcript: never a row of its own. */
  carried?: boolean
  wireOnly?: boolean
  hidden?: boolean
  displayOnly?: boolean
  unattended?: boolean
  groupTaskEnded?: boolean
  callDelivery?: boolean
  callDigest?: unknown
  wireHash?: string
  /** Only while a run writes it, and never stored: whether its last part grows right now. */
  live?: { growing: boolean }
}

/** The text that people see of a message, one part below the other. */
export const visibleText = ({ content }: Pick<SessionMessage, 'content'>) =>
  content.flatMap((part) => (part.type === 'text' && !part.hidden ? [part.text] : [])).join('\n')

export const imagesOf = ({ content }: Pick<SessionMessage, 'content'>) =>
  content.filter((part): part is ImagePart => part.type === 'image')
