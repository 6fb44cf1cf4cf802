import { isBlank } from '../text/whitespace.ts'

type WidgetSegment = { kind: 'md'; text: string } | { kind: 'widget'; title: string; html: string }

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
    const [, title = ''] = /\stitle="([^"]*)"/i.exec(text.slice(found.index, content)) ?? []
    segments.push({ kind: 'widget', title, html: text.slice(content, closed?.index).trim() })
    end = closed ? closing.lastIndex : text.length
    opening.lastIndex = end
  }
  if (end < text.length) segments.push({ kind: 'md', text: text.slice(end) })
  return segments
}

/** The text with the titles of such pages in their place, for where they can't be drawn. */
export const widgetsByTitle = (text: string): string =>
  splitWidgetSegments(text)
    .map((segment) => (segment.kind === 'md' ? segment.text : segment.title))
    .join('')

const tag = '<show_widget'

/** A reply that still grows, without the beginning of such a page's tag at its end. */
export function withoutOpenTag(text: string): string {
  const at = text.lastIndexOf('<')
  const end = at < 0 ? '' : text.slice(at).toLowerCase()
  const isOpening = end !== '' && !end.includes('>') && (tag.startsWith(end) || end.startsWith(tag))
  return isOpening ? text.slice(0, at) : text
}
