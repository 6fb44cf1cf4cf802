import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'

const deepest = 12

/** What a message holds: itself, what it quotes, its media, and everything in a record that it forwards. */
function* nodesOf(node: unknown, depth = 0): Generator<Record<string, unknown>> {
  if (!isRecord(node) || depth > deepest) return
  yield node
  const { body, items, media, quote, record, type } = node
  const parts = [quote, media, record, ...(Array.isArray(items) ? items : [])]
  if (type === 'record' && typeof body === 'string') parts.push(parseJson(body))
  for (const part of parts) yield* nodesOf(part, depth + 1)
}

/** The relay keeps media for a limited time; this looks at one message and nothing in it. */
export function isMediaExpired(node: unknown, now: number): boolean {
  if (!isRecord(node)) return false
  const { mediaExpired, mediaExpiresAt } = node
  return mediaExpired === true || (Number.isFinite(mediaExpiresAt) && now >= Number(mediaExpiresAt))
}

/** Whether media of a message, or of anything in it, are gone. */
export function hasExpiredMedia(message: unknown, now = Date.now()): boolean {
  for (const node of nodesOf(message)) if (isMediaExpired(node, now)) return true
  return false
}

/** When the next of them go. */
export function nextMediaExpiry(message: unknown, now = Date.now()): number | undefined {
  let next = Number.POSITIVE_INFINITY
  for (const { mediaExpiresAt } of nodesOf(message))
    if (typeof mediaExpiresAt === 'number' && mediaExpiresAt > now) next = Math.min(next, mediaExpiresAt)
  return Number.isFinite(next) ? next : undefined
}
