import { isRecord } from '#shared/records.ts'
import { partsOf, partText, type TranscriptMessage } from '#shared/transcript/messages.ts'

/** What a computer tells of a turn while it works on it. Only the type is certain. */
export interface RunEvent {
  type: string
  [field: string]: unknown
}

export const isRunEvent = (value: unknown): value is RunEvent =>
  isRecord(value) && typeof value.type === 'string'

const output = [
  'message-start',
  'reasoning-delta',
  'text-delta',
  'tool-call-start',
  'tool-call',
  'message-stop',
]
const activity = [
  ...output,
  'run-start',
  'memory-recall',
  'image-read-progress',
  'compaction-start',
  'compaction',
  'turn-retry',
]

/** Whether the event shows that the assistant has begun to work. */
export const isRunActivity = ({ type }: RunEvent) => activity.includes(type)

/** Whether the event comes from the model itself. */
export const isModelOutput = ({ type }: RunEvent) => output.includes(type)

/** What the assistant wrote in the message that the event ends, and whether it goes on with a tool. */
export function finishedReply({ type, message }: RunEvent) {
  if (type !== 'message-stop' || !isRecord(message) || message.role !== 'assistant') return undefined
  const parts = partsOf(message as unknown as TranscriptMessage)
  return {
    isDisplayOnly: message.displayOnly === true,
    usesTool: parts.some((part) => part.type === 'tool_use'),
    texts: parts.flatMap((part) => (part.type === 'text' && !part.hidden && partText(part).trim()) || []),
  }
}
