/** Text as it stands, or what one of its lines stands for. */
type CardPart<Card> = { text: string; card?: undefined } | { card: Card }

const mostCards = 8

/**
 * Cuts a text at the lines that stand for a card, such as a link to a result. Only a line outside code that has nothing
 * else in it can be one; after the eighth card they stay text.
 */
export function cutAtCards<Card extends object>(
  text: string,
  /** What every card has in its line. */
  mark: string,
  cardIn: (line: string) => Card | undefined,
): CardPart<Card>[] {
  if (!text.includes(mark)) return [{ text }]
  const parts: CardPart<Card>[] = []
  let pending = ''
  let fence: string | undefined
  let cards = 0
  for (const line of text.match(/[^\n]*\n|[^\n]+/g) ?? []) {
    const [, marks = '', info = ''] = /^ {0,3}(`{3,}|~{3,})(.*)$/s.exec(line.trimEnd()) ?? []
    if (fence) {
      if (marks.startsWith(fence) && !info) fence = undefined
    } else if (marks) {
      if (marks.startsWith('~') || !info.includes('`')) fence = marks
    } else if (cards < mostCards && line.includes(mark) && !/^(?: {4}|\t)/.test(line)) {
      const card = cardIn(line.trim())
      if (card) {
        if (pending) parts.push({ text: pending })
        parts.push({ card })
        pending = ''
        cards++
        continue
      }
    }
    pending += line
  }
  if (pending || parts.length === 0) parts.push({ text: pending })
  return parts
}
