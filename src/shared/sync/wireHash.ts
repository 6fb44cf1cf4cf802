/**
 * The hash by which phone and computer see that they hold the same value. It covers the JSON text with the
 * fields in the order in which they were received, so a value that is kept for comparison must not be touched.
 */
export function wireHash(value: unknown): string {
  const text = JSON.stringify(value) ?? 'null'
  let a = 0xdeadbeef
  let b = 0x41c6ce57
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    a = Math.imul(a ^ unit, 2654435761)
    b = Math.imul(b ^ unit, 1597334677)
  }
  a = Math.imul(a ^ (a >>> 16), 2246822507) ^ Math.imul(b ^ (b >>> 13), 3266489909)
  b = Math.imul(b ^ (b >>> 16), 2246822507) ^ Math.imul(a ^ (a >>> 13), 3266489909)
  return ((b & 0x1fffff) * 0x100000000 + (a >>> 0)).toString(36).padStart(11, '0')
}

export const isWireHash = (text: unknown): text is string =>
  typeof text === 'string' && /^[0-9a-z]{11}$/.test(text)
