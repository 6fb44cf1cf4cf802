import { isRecord } from './records.ts'

/** Whether two values say the same as JSON, whatever the order of their fields. */
export function sameJson(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (Array.isArray(one)) return Array.isArray(other) && sameList(one, other)
  if (!isRecord(one) || !isRecord(other)) return false
  // Long lists are compared with it, so it makes no lists of its own.
  let left = 0
  for (const name in one) {
    if (!sameJson(one[name], other[name])) return false
    if (one[name] !== undefined) left++
  }
  for (const name in other) if (other[name] !== undefined) left--
  return left === 0
}

function sameList(one: readonly unknown[], other: readonly unknown[]) {
  if (one.length !== other.length) return false
  for (let at = 0; at < one.length; at++) if (!sameJson(one[at], other[at])) return false
  return true
}
