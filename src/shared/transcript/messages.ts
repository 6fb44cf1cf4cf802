/** The fields of a message part that the classification reads; parts of other kinds come too. */
export interface TranscriptPart {
  type: string
  text?: string
  hidden?: boolean
  id?: string
  name?: string
  toolName?: string
  /** How the provider names its reasoning. */
  native?: string
  signature?: unknown
  redactedData?: unknown
  /** Stands in for what the computer left out. */
  lean?: unknown
}

/** The fields of a stored message that the classification reads. */
export interface TranscriptMessage {
  id?: string
  role: string
  content?: readonly TranscriptPart[] | string
  runStop?: { reason?: string }
  runOutcome?: { error?: unknown; aborted?: boolean }
  carried?: boolean
  deliveryUnread?: boolean
  unattended?: boolean
  callDigest?: unknown
  callDelivery?: unknown
  phoneTaskResult?: unknown
  continuationRetry?: string
  noOutputReason?: string
}

/** The parts of a message; a plain text counts as one. */
export function partsOf({ content }: TranscriptMessage): readonly TranscriptPart[] {
  if (typeof content === 'string') return content ? [{ type: 'text', text: content }] : []
  return Array.isArray(content) ? content.filter(Boolean) : []
}

export const partText = ({ text }: TranscriptPart) => (typeof text === 'string' ? text : '')
