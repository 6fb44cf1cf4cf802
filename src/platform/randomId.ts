/** A UUID, or a text as good as one where the page has no secure context. */
export function randomId(now = Date.now()) {
  return globalThis.crypto?.randomUUID?.() ?? `s-${now.toString(36)}-${randomBase36(10)}`
}

export const randomBase36 = (length: number) =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('')
