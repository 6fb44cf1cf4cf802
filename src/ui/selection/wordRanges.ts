/*
 * Finds the word of a message body under a point of the window, or the one nearest to it, and can
 * make it the browser's selection. Both searches cut text nodes with segmentWords and measure live
 * ranges, so points are in viewport coordinates and a result holds for the layout of that moment.
 * The exact search starts from the browser's caret; the nearest one ranks boxes by line first,
 * then by distance.
 */
import { clamp } from '#shared/clamp.ts'
import { findMessageLinkAt } from './messageLinks.ts'
import {
  elementOfNode,
  quoteBodyOf,
  rangeAvoidsControls,
  rangeBetween,
  rangeOfAllText,
  textNodesOf,
} from './quotable.ts'
import { segmentWords } from './words.ts'

interface Caret {
  node: Node
  offset: number
}

/** The place in the text at a point of the window. */
export function caretAt(x: number, y: number): Caret | undefined {
  if ('caretRangeFromPoint' in document) {
    const range = document.caretRangeFromPoint(x, y)
    return range ? { node: range.startContainer, offset: range.startOffset } : undefined
  }
  const position = (document as Document).caretPositionFromPoint?.(x, y)
  return position ? { node: position.offsetNode, offset: position.offset } : undefined
}

const includes = ({ bottom, left, right, top }: DOMRect, x: number, y: number) =>
  x >= left && x <= right && y >= top && y <= bottom

/** The word under a point; none in the gaps beside the text. */
export function wordRangeAt(body: Element, x: number, y: number): Range | undefined {
  const caret = body.isConnected && body.matches('[data-quote-body]') ? caretAt(x, y) : undefined
  const node = caret?.node
  if (!(node instanceof Text) || quoteBodyOf(elementOfNode(node)) !== body) return undefined
  // A caret sits between characters: right of the middle of the a in "cab" it is 2, so the b fails
  // the box test and 1 is tried. Past either end of the node the character reads as a blank, so no
  // range outside the text is built.
  const at = [caret!.offset, caret!.offset - 1].find((offset) => {
    const isCharacter = (node.data[offset] ?? ' ').trim() !== ''
    return isCharacter && includes(rangeBetween(node, offset, node, offset + 1).getBoundingClientRect(), x, y)
  })
  if (at === undefined) return undefined
  const word = segmentWords(node.data).findLast(({ index }) => index <= at)
  if (!word) return undefined
  const range = rangeBetween(node, word.index, node, word.index + word.text.length)
  return rangeAvoidsControls(body, range) ? range : undefined
}

export function selectWordAt(body: Element, x: number, y: number) {
  const word = wordRangeAt(body, x, y)
  const selection = document.getSelection()
  if (!word || !selection) return
  // addRange does nothing while another range is selected, so the old one has to go first.
  selection.removeAllRanges()
  selection.addRange(word)
}

interface Found {
  range: Range
  /** How far its line is, then how far it is itself. */
  line: number
  distance: number
}

const isNearer = (one: Pick<Found, 'distance' | 'line'>, other: Found | undefined) =>
  !other || one.line < other.line || (one.line === other.line && one.distance < other.distance)

/** The word nearest to a point, on the nearest line. A link is taken whole. */
export function nearestWordRange(body: Element, x: number, y: number): Range | undefined {
  let best: Found | undefined
  for (const node of textNodesOf(body)) {
    if (!node.data.trim()) continue
    const link = findMessageLinkAt(body, node)
    if (!link && quoteBodyOf(elementOfNode(node)) !== body) continue
    const whole = rangeBetween(node, 0, node, node.length).getBoundingClientRect()
    // The box of the whole node encloses all its lines, so no word in it can be on a nearer line
    // than this. An equal distance goes on, as a word may still be nearer sideways.
    if (best && lineDistance(whole, y) > best.line) continue
    for (const range of wordsAround(node, y)) {
      for (const box of range.getClientRects()) {
        if (!box.width || !box.height) continue
        const found = { range: (link && rangeOfAllText(link)) ?? range, ...distanceTo(box, x, y) }
        if (isNearer(found, best)) best = found
      }
    }
  }
  return best?.range
}

/** The words of the line at a height and of the one above it: to measure all of a long text would take its time. */
function wordsAround(node: Text, y: number): Range[] {
  const words = segmentWords(node.data).filter(({ isWord }) => isWord)
  const rangeOf = (at: number) => {
    const { index, text } = words[at]!
    return rangeBetween(node, index, node, index + text.length)
  }
  const boxOf = (at: number) => rangeOf(at).getBoundingClientRect()
  // The search by halves relies on words running down the page in text order. Below all the text
  // it gives words.length, and only the last line is taken.
  const here = firstWhere(words.length, (at) => boxOf(at).bottom >= y)
  let [from, to] = [here, here]
  if (from > 0) {
    const { top } = boxOf(--from)
    while (from > 0 && boxOf(from - 1).bottom > top) from--
  }
  if (to < words.length) {
    const { bottom } = boxOf(to++)
    while (to < words.length && boxOf(to).top < bottom) to++
  }
  return Array.from({ length: to - from }, (_, at) => rangeOf(from + at))
}

/** The first place from which on something holds. */
function firstWhere(count: number, holds: (at: number) => boolean) {
  // Every place before low fails and every one from high on holds; if none holds, the result is
  // count.
  let [low, high] = [0, count]
  while (low < high) {
    const middle = (low + high) >> 1
    if (holds(middle)) high = middle
    else low = middle + 1
  }
  return low
}

const inset = 0.1
const lineDistance = ({ bottom, top }: DOMRect, y: number) =>
  Math.abs(clamp(y, top + inset, bottom - inset) - y)

function distanceTo(box: DOMRect, x: number, y: number) {
  const line = lineDistance(box, y)
  return { line, distance: Math.hypot(clamp(x, box.left + inset, box.right - inset) - x, line) }
}
