import { isBlank } from '#shared/text/whitespace.ts'

type WidgetSegment = { kind: 'md'; text: string } | { kind: 'widget'; html: string }

/** Cuts a reply into words and the small pages that the model writes into it; the last page may still grow. */
export function splitWidgetSegments(text: string): WidgetSegment[] {
  const opening = /<show_widget/gi
  const closing = /<\/show_widget>/gi
  const segments: WidgetSegment[] = []
  let end = 0
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    const content = text.indexOf('>', found.index) + 1
    if (!content) break
    closing.lastIndex = content
    const closed = closing.exec(text)
    const words = text.slice(end, found.index)
    if (closed ? words : !isBlank(words)) segments.push({ kind: 'md', text: words })
    segments.push({ kind: 'widget', html: text.slice(content, closed?.index).trim() })
    end = closed ? closing.lastIndex : text.length
    opening.lastIndex = end
  }
  if (end < text.length) segments.push({ kind: 'md', text: text.slice(end) })
  return segments
}

const tag = '<show_widget'

/** A reply that still grows, without the beginning of such a page's tag at its end. */
export function withoutOpenTag(text: string): string {
  const at = text.lastIndexOf('<')
  const end = at < 0 ? '' : text.slice(at).toLowerCase()
  const isOpening = end !== '' && !end.includes('>') && (tag.startsWith(end) || end.startsWith(tag))
  return isOpening ? text.slice(0, at) : text
}
