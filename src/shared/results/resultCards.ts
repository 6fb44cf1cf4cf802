import { parseResultShareLink, type ResultShare, resultShareLinkStart } from './resultShare.ts'

export type MessagePart = { type: 'text'; text: string } | { type: 'result'; share: ResultShare }

const mostCards = 8

const markdownLink = /^\[(?:\\[\\[\]()]|[^\]\\\r\n]){1,260}\]\((pemberlo:\/\/result\/[^\s()]{1,16000})\)$/

/** Cuts a message into text and result cards. A card stands alone in its line, outside code. */
export function splitResultShares(text: string): MessagePart[] {
  if (!text.includes(resultShareLinkStart)) return [{ type: 'text', text }]
  const parts: MessagePart[] = []
  let pending = ''
  let fence: string | undefined
  let cards = 0
  for (const line of text.match(/[^\n]*\n|[^\n]+/g) ?? []) {
    const [, marker = '', info = ''] = /^ {0,3}(`{3,}|~{3,})(.*)$/s.exec(line.trimEnd()) ?? []
    if (fence) {
      if (marker.startsWith(fence) && !info) fence = undefined
    } else if (marker) {
      if (marker.startsWith('~') || !info.includes('`')) fence = marker
    } else {
      const share = cards < mostCards && !/^(?: {4}|\t)/.test(line) && cardOf(line.trim())
      if (share) {
        if (pending) parts.push({ type: 'text', text: pending })
        parts.push({ type: 'result', share })
        pending = ''
        cards++
        continue
      }
    }
    pending += line
  }
  if (pending || parts.length === 0) parts.push({ type: 'text', text: pending })
  return parts
}

const cardOf = (line: string) =>
  line.includes(resultShareLinkStart) && parseResultShareLink(markdownLink.exec(line)?.[1] ?? line)

/** Whether a message is nothing but result cards. */
export function isResultSharesOnly(text: string): boolean {
  if (!text.includes(resultShareLinkStart)) return false
  const parts = splitResultShares(text)
  return (
    parts.some(({ type }) => type === 'result') &&
    parts.every((part) => part.type === 'result' || !part.text.trim())
  )
}

export const resultShareSummary = ({ title }: Pick<ResultShare, 'title'>, english: boolean) =>
  `${english ? '[Result]' : '[成果]'} ${title}`
