import { createParser } from 'eventsource-parser'
import { parseJson } from '#shared/json.ts'
import { finiteNumber, isRecord } from '#shared/records.ts'
import { ChatApiError } from './hostedChatRequest.ts'

export interface TopChatStreamEvent {
  /** Its place among all events of the chat. */
  seq?: number
  event: { type?: unknown; [field: string]: unknown }
}

/** Reads what a relay tells of a reply while it is being written, until the line ends or breaks. */
export async function readChatStream(
  { body }: Pick<Response, 'body'>,
  onEvent: (event: TopChatStreamEvent) => void,
) {
  if (!body) throw new ChatApiError(0, 'no response body')
  const parser = createParser({
    onEvent({ data, event: name }) {
      const payload = parseJson(data)
      if (!isRecord(payload)) return
      const seq = finiteNumber(payload.seq)
      const event = isRecord(payload.event) ? payload.event : payload
      onEvent({
        ...(seq !== undefined && { seq }),
        event: !event.type && name ? { ...event, type: name } : event,
      })
    },
  })
  const reader = body.getReader()
  const decoder = new TextDecoder()
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read())
    parser.feed(decoder.decode(chunk.value, { stream: true }))
  // The last event may come without the empty line that ends it.
  parser.feed('\n\n')
}
