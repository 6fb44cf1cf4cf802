import { formatAttachmentBlocks, splitAttachmentBlocks } from './attachments/attachments.ts'
import { parseForwardedImMessage, rebuildForward } from './forwards/forwards.ts'
import { formatQuotedText, unwrapQuotes } from './quotes.ts'

/** What the user typed, without quotes, forwarded messages and attachments. */
export function userTextOf(text: string): string {
  const { body } = unwrapQuotes(text)
  return parseForwardedImMessage(body)?.note ?? splitAttachmentBlocks(body).body
}

/** Puts other words in place of those that the user typed; everything around them stays. */
export function rewriteUserText(text: string, newText: string, attachments?: readonly string[]): string {
  const { quotes, body } = unwrapQuotes(text)
  const forward = parseForwardedImMessage(body)
  const { files, videos } = splitAttachmentBlocks(body)
  const rewritten = forward
    ? rebuildForward(forward, newText, attachments)
    : formatAttachmentBlocks(newText, attachments ?? [...files, ...videos])
  return quotes.reduceRight((inner, quote) => formatQuotedText(quote, inner), rewritten)
}
