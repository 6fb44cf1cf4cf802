/** What a phone is told of a part whose body it may ask for: `diffBytes` is the size of a whole diff. */
interface Stub {
  bytes: number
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
  /** Empty when phones have to read the file `source`. */
  dataBase64: string
  source?: string
  name?: string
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
  lean?: Stub
}

export interface ToolUsePart {
  type: 'tool_use'
  id: string
  name: string
  input: Record<string, unknown>
}

export interface TodoItem {
  id: string
  content: string
  status: 'pending' | 'in_progress' | 'completed'
}

/** What a tool tells beside its text, for a card of its own. */
type ToolDetails =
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
  | { kind: 'background-task'; taskId: string }
  | { kind: 'media'; mediaType: string; path?: string; url?: string; name?: string }
  | {
      kind:
        | 'file'
        | 'miniapp'
        | 'outbound-call'
        | 'outbound-call-action'
        | 'delegation'
        | 'colleague-message'
        | 'interrupted'
        | 'phone-steps'
      [field: string]: unknown
    }

export interface ToolResult {
  toolUseId: string
  toolName?: string
  content: string
  /** Shown in place of `content`. */
  displayContent?: string
  isError?: boolean
  images?: ImagePart[]
  details?: ToolDetails
  lean?: Stub
}

export interface ToolResultPart extends ToolResult {
  type: 'tool_result'
}

export type SessionMessagePart =
  TextPart | ImagePart | AudioPart | ReasoningPart | ToolUsePart | ToolResultPart

/** One stored message of a conversation, as it goes over the wire. */
export interface SessionMessage {
  id: string
  role: 'user' | 'assistant' | 'tool'
  content: SessionMessagePart[]
  createdAt?: number
  model?: string
  usage?: { inputTokens?: number; outputTokens?: number }
  /** When the first and the last token came. */
  outputTiming?: { firstAt: number; lastAt: number }
  runStop?: { reason: string }
  runOutcome?: { error?: string; aborted?: boolean }
  compaction?: { tokensBefore: number; tokensAfter: number }
  deliveryConsumed?: boolean
  insertedMidRun?: boolean
  /** Sums up a call's record. */
  callDigest?: unknown
  /** A call's message that was taken back before anybody read it. */
  deliveryWithdrawn?: boolean
  /** Taken over from an earlier transcript. */
  carried?: boolean
}
