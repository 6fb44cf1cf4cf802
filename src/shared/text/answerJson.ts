import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'

const doneMarker = '<CPA_DONE>'

/** Some models wrap their whole reply in {"answer": …}; people see the answer. */
export function unwrapAnswerJson(text: string): string {
  const trimmed = text.trim()
  if (!trimmed.startsWith('{"answer"') || !trimmed.endsWith('}')) return text
  const reply = parseJson(trimmed)
  if (!isRecord(reply) || typeof reply.answer !== 'string' || Object.keys(reply).length !== 1) return text
  const answer = reply.answer.trimEnd()
  return answer.endsWith(doneMarker) ? answer.slice(0, -doneMarker.length).trimEnd() : text
}
