import type { TranscriptWindow } from '#agent/mirror/transcriptWindow.ts'
import type { LiveRun, LiveToolCall } from '#shared/transcript/liveRun.ts'
import { readTodos } from '#shared/transcript/readMessage.ts'
import type { SessionMessage, TodoItem, ToolResultDetails } from '#shared/transcript/sessionMessages.ts'

type Plan = readonly TodoItem[]

const resultingPlan = (details?: ToolResultDetails): Plan[] =>
  details?.kind === 'todos' ? [details.todos] : []

const planOfCall = ({ input, details }: LiveToolCall) =>
  Array.isArray(input.todos) ? [readTodos(input.todos)] : resultingPlan(details)

const planOfMessage = ({ content }: SessionMessage) =>
  content.flatMap((part) => (part.type === 'tool_result' ? resultingPlan(part.details) : [])).at(-1)

/** What the assistant has set out to do in the present turn, as it last said; it counts before the stored plan. */
export const livePlan = (live: LiveRun | undefined): Plan | undefined =>
  live?.blocks.flatMap((block) => (block.kind === 'tool' ? planOfCall(block.tool) : [])).at(-1)

/** The plan that the session has; a computer that doesn't tell it has it in its messages. */
export function storedPlan(record: TranscriptWindow | undefined, messages: readonly SessionMessage[]) {
  const last = record?.todos ? undefined : messages.findLast(planOfMessage)
  return record?.todos ?? (last && planOfMessage(last))
}

export const isDone = ({ status }: TodoItem) => status === 'completed'
