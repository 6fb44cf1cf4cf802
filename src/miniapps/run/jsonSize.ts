import { utf8Length } from '#shared/miniapps/checked.ts'
import { isRecord } from '#shared/records.ts'

/** What a value leaves of so many bytes when it is written as JSON. It looks no further once nothing is left. */
function leftAfter(value: unknown, bytes: number): number {
  if (typeof value === 'string' && value.length > bytes) return -1
  // Each letter of a wrapped text and each byte is a field, and all are listed before the first is looked at.
  if (value instanceof String || ArrayBuffer.isView(value)) return -1
  let left = bytes - 2
  let comma = 0
  if (Array.isArray(value)) {
    for (let at = 0; at < value.length && left >= 0; at++) {
      left = leftAfter(value[at] ?? null, left - comma)
      comma = 1
    }
    return left
  }
  if (!isRecord(value)) return bytes - utf8Length(JSON.stringify(value))
  for (const name in value) {
    if (left < 0) return left
    const field = value[name]
    if (field === undefined) continue
    left = leftAfter(field, leftAfter(name, left - comma - 1))
    comma = 1
  }
  return left
}

/**
 * Whether a foreign message has at most so many bytes as JSON. It may be tiny on its way and endless when written out:
 * ten lists can refer to each other a million times.
 */
export function fitsAsJson(message: unknown, bytes: number) {
  try {
    return leftAfter(message, bytes) >= 0
  } catch {
    return false
  }
}
