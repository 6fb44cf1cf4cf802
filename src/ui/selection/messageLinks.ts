import { elementOfNode, rangeBetween, rangeOfAllText, referenceLinkSelector } from './quotable.ts'

const inlineLinkSelector = 'a.im-inline-link[href]'

const isWebLink = (link: HTMLAnchorElement) => /^https?:$/.test(link.protocol)

/** The web link of a message that holds a node. One of the list under the text stands for its twin in the text. */
export function findMessageLinkAt(container: Element, node: Node | null): HTMLAnchorElement | undefined {
  const selector = `${inlineLinkSelector}, ${referenceLinkSelector}`
  const link = elementOfNode(node)?.closest<HTMLAnchorElement>(selector)
  if (!link || !container.contains(link) || !isWebLink(link)) return undefined
  if (!link.matches(referenceLinkSelector)) return link
  const twins = container.querySelectorAll<HTMLAnchorElement>(inlineLinkSelector)
  return [...twins].find(({ href }) => href === link.href) ?? link
}

/** The text of a range as it is read, with the addresses of links in place of what is written on them. */
export function selectionTextWithLinks(body: Element, range: Range): string {
  const selection = document.getSelection()
  if (!selection) return range.toString()
  /** Only a selection knows the breaks between blocks. */
  const read = (part: Range) => {
    selection.removeAllRanges()
    selection.addRange(part)
    return selection.toString()
  }
  try {
    let text = read(range)
    for (const link of [...body.querySelectorAll<HTMLAnchorElement>('a[href]')].reverse()) {
      const caption =
        range.intersectsNode(link) && findMessageLinkAt(body, link) === link && rangeOfAllText(link)
      if (!caption || !holds(range, caption)) continue
      const end = read(
        rangeBetween(range.startContainer, range.startOffset, caption.endContainer, caption.endOffset),
      ).length
      const written = read(caption)
      const start = end - written.length
      if (written && text.slice(start, end) === written)
        text = text.slice(0, start) + link.href + text.slice(end)
    }
    return text
  } finally {
    selection.removeAllRanges()
  }
}

const holds = (range: Range, part: Range) =>
  range.compareBoundaryPoints(Range.START_TO_START, part) <= 0 &&
  range.compareBoundaryPoints(Range.END_TO_END, part) >= 0
