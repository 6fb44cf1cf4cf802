/**
 * Marks a text that can be selected and quoted, with its source as the value: "im" in chats, "user" and "assistant" in
 * conversations with an assistant.
 */
const bodySelector = '[data-quote-body]'

/** What is no text of the message, though it stands in it. Cards and lists mark themselves with `data-unquoted`. */
const quoteExcludedParts = [
  'button',
  'input',
  'textarea',
  'select',
  'iframe',
  'figcaption',
  '[role="button"]',
  '[role="toolbar"]',
  '[contenteditable]:not([contenteditable="false"])',
  '[hidden]',
  // All that lies beneath a dialog is hidden from readers of the screen, and stays a text.
  `${bodySelector} [aria-hidden="true"]:not(svg)`,
  '[data-unquoted]',
].join()

/** A link in a list under the text, which may be quoted by itself. */
export const referenceLinkSelector = '[data-reference-links] a[href]'

export const elementOfNode = (node: Node | null): Element | null =>
  node instanceof Element ? node : (node?.parentElement ?? null)

/** The innermost quotable text around an element, if the element belongs to it. */
export function quoteBodyOf(element: EventTarget | null): HTMLElement | null {
  if (!(element instanceof Element) || element.closest(quoteExcludedParts)) return null
  return element.closest<HTMLElement>(bodySelector)
}

/** Whether a range stays inside a text and touches nothing but text. */
export const rangeAvoidsControls = (body: Element, range: Range) =>
  body.contains(range.commonAncestorContainer) &&
  ![...body.querySelectorAll(quoteExcludedParts)].some((part) => range.intersectsNode(part))

/** Whether a range can be quoted: it touches nothing but text, or is one entry of a list of links. */
export function isQuotableRange(body: Element, range: Range) {
  const entry = elementOfNode(range.commonAncestorContainer)?.closest(referenceLinkSelector)
  return (entry && body.contains(entry)) || rangeAvoidsControls(body, range)
}

export interface QuoteSelection {
  body: HTMLElement
  text: string
  range: Range
}

/** What the user has selected in a container, if it can be quoted. */
export function quoteSelectionIn(container: Element): QuoteSelection | undefined {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed || selection.rangeCount !== 1) return undefined
  const range = selection.getRangeAt(0)
  const body = quoteBodyOf(elementOfNode(range.startContainer))
  if (!body || !container.contains(body)) return undefined
  if (quoteBodyOf(elementOfNode(range.endContainer)) !== body || !rangeAvoidsControls(body, range))
    return undefined
  const text = withWholeAddresses(selection.toString(), body, range)
  return text.trim() ? { body, text, range } : undefined
}

/** What was read from a range, with each address as it was written: only its host is drawn. */
function withWholeAddresses(text: string, body: Element, range: Range): string {
  const { endContainer, endOffset, startContainer, startOffset } = range
  const links = [...body.querySelectorAll<HTMLElement>('a[data-written]')]
  const selected = links.filter((link) => range.intersectsNode(link))
  if (selected.length === 0) return text
  // Only a selection knows the breaks between blocks, so blanks don't count.
  const letters = [...text.matchAll(/\S/g)]
  let passed = 0
  let last = range
  let whole = ''
  let read = 0
  for (const link of selected) {
    const drawn = rangeOfAllText(link)
    if (!drawn) continue
    if (drawn.comparePoint(startContainer, startOffset) === 0) drawn.setStart(startContainer, startOffset)
    if (drawn.comparePoint(endContainer, endOffset) === 0) drawn.setEnd(endContainer, endOffset)
    const between = rangeBetween(
      last.startContainer,
      last.startOffset,
      drawn.startContainer,
      drawn.startOffset,
    )
    passed += String(between).replace(/\s+/g, '').length
    last = drawn
    const at = letters[passed]?.index
    const part = String(drawn)
    if (at === undefined || !part || !text.startsWith(part, at)) continue
    whole += text.slice(read, at) + link.dataset.written
    read = at + part.length
  }
  return whole + text.slice(read)
}

export function textNodesOf(element: Element): Text[] {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const nodes: Text[] = []
  while (walker.nextNode()) nodes.push(walker.currentNode as Text)
  return nodes
}

export function rangeOfAllText(element: Element): Range | undefined {
  const nodes = textNodesOf(element)
  const [first, last] = [nodes[0], nodes.at(-1)]
  return first && last && rangeBetween(first, 0, last, last.length)
}

export function rangeBetween(start: Node, startOffset: number, end: Node, endOffset: number) {
  const range = document.createRange()
  range.setStart(start, startOffset)
  range.setEnd(end, endOffset)
  return range
}

/** Whether a point lies on what is selected in a text; without a point the whole text counts. */
export function pointInSelection(selected: QuoteSelection | undefined, body: Element, x = 0, y = 0) {
  if (selected?.body !== body) return false
  if (x === 0 && y === 0) return true
  return [...selected.range.getClientRects()].some(
    ({ bottom, left, right, top }) => x >= left - 1 && x <= right + 1 && y >= top - 1 && y <= bottom + 1,
  )
}
