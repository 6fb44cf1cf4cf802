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
