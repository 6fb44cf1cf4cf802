import { secretAddresses } from './secretAddresses.ts'

/** The text with nothing but the host of each address that would let whoever reads it in. */
export function redactUrls(text: string): string {
  let shown = ''
  let from = 0
  for (const { end, host, start } of secretAddresses(text)) {
    shown += text.slice(from, start) + host
    from = end
  }
  return shown + text.slice(from)
}

/** A result as it may leave the group. */
export const redactResult = <Result extends { title: string; text: string; url?: string }>(
  result: Result,
): Result => ({
  ...result,
  title: redactUrls(result.title),
  text: redactUrls(result.text),
  ...(result.url && { url: redactUrls(result.url) }),
})

/**
 * What somebody has made of a text that `redactUrls` has shown them, with its addresses whole again. Those whose host
 * they have taken away are gone.
 */
export function restoreUrls(edited: string, original: string): string {
  const shown = redactUrls(original)
  const { head, tail } = unchangedParts(edited, shown)
  const moved = edited.length - shown.length
  let restored = ''
  let from = 0
  let hidden = 0
  for (const { end, host, start } of secretAddresses(original)) {
    const place = start - hidden
    hidden += end - start - host.length
    const isBefore = place + host.length <= head
    const isAfter = place >= shown.length - tail
    const between = edited.slice(0, edited.length - tail + host.length - 1)
    const at = isBefore
      ? place
      : isAfter
        ? place + moved
        : placeOf(host, between, Math.max(from, head - host.length))
    if (at < from) continue
    restored += edited.slice(from, at) + original.slice(start, end)
    from = at + host.length
  }
  return restored + edited.slice(from)
}

/** How much of the beginning and of the end is the same in both. */
function unchangedParts(one: string, other: string) {
  const shorter = Math.min(one.length, other.length)
  let head = 0
  while (head < shorter && one[head] === other[head]) head++
  let tail = 0
  while (tail < shorter - head && one.at(-1 - tail) === other.at(-1 - tail)) tail++
  return { head, tail }
}

/** Where a host stands for itself, not in an address or a longer name; -1 when it doesn't. */
function placeOf(host: string, text: string, from: number) {
  for (let at = text.indexOf(host, from); at >= 0; at = text.indexOf(host, at + 1))
    if (!/[\w./@:-]/.test(text.charAt(at - 1)) && !/[\w/:-]/.test(text.charAt(at + host.length))) return at
  return -1
}
