import { filledText, isRecord, readRows, trimmedText } from '#shared/records.ts'
import { toolStepLine } from './toolSteps.ts'

/** The agent wants to use a tool, or to know something, and waits for the answer. */
export interface ClaudePermissionRequest {
  runId: string
  requestId: string
  /** What people call the tool; empty when nobody says it. */
  toolName: string
  rawToolName: string
  description: string
  input: Readonly<Record<string, unknown>>
}

/** What the chat takes from an event of a turn. */
interface ClaudeStreamEvent {
  /** The computer's own id of the turn. */
  runId?: string
  /** A further piece of the reply. */
  piece?: string
  /** Whole texts, and a line for each use of a tool. */
  entries?: string[]
  request?: Omit<ClaudePermissionRequest, 'runId'>
  /** The request that somebody has answered. */
  answered?: string
}

export function readClaudeEvent(value: unknown): ClaudeStreamEvent {
  if (!isRecord(value)) return {}
  return { runId: filledText(value.runId), ...readContent(value) }
}

function readContent(event: Record<string, unknown>): ClaudeStreamEvent {
  switch (event.type) {
    case 'stream_event': {
      const delta = isRecord(event.event) && event.event.delta
      return isRecord(delta) && delta.type === 'text_delta' ? { piece: filledText(delta.text) } : {}
    }
    case 'assistant':
      return { entries: readRows(isRecord(event.message) && event.message.content, readBlock) }
    case 'control_request':
      return { request: readRequest(event) }
    case 'control_answered':
      return { answered: filledText(event.request_id) }
    default:
      return {}
  }
}

function readBlock(block: unknown) {
  if (!isRecord(block)) return undefined
  if (block.type === 'text') return trimmedText(block.text) && String(block.text)
  const name = block.type === 'tool_use' && filledText(block.name)
  return name ? toolStepLine(name, isRecord(block.input) ? block.input : {}) : undefined
}

function readRequest({ request_id, request }: Record<string, unknown>): ClaudeStreamEvent['request'] {
  const requestId = filledText(request_id)
  if (!requestId || !isRecord(request) || request.subtype !== 'can_use_tool') return undefined
  const rawToolName = filledText(request.tool_name) ?? ''
  return {
    requestId,
    toolName: filledText(request.display_name) ?? rawToolName,
    rawToolName,
    description: filledText(request.description) ?? '',
    input: isRecord(request.input) ? request.input : {},
  }
}
