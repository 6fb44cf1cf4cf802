import { Store } from '#shared/Store.ts'
import { findMessageLinkAt, selectionTextWithLinks } from './messageLinks.ts'
import { type BarPlace, barLeft, barWidth } from './placement.ts'
import { isQuotableRange, rangeBetween, rangeOfAllText, textNodesOf } from './quotable.ts'
import { caretAt } from './wordRanges.ts'

/** A word of a message, as it was when the finger lay on it. */
export interface WordSelectionSource {
  body: HTMLElement
  range: Range
  text: string
  /** The message's. */
  seq: number
  /** Names the conversation whose composer takes the quote. */
  scope: string
  /** The address of a link that begins the range. */
  href?: string
}

export function wordSelectionSource(
  body: HTMLElement,
  range: Range,
  seq: number,
  scope: string,
): WordSelectionSource {
  const href = findMessageLinkAt(body, range.startContainer)?.href
  return { body, range, text: range.toString(), seq, scope, ...(href && { href }) }
}

export type End = 'start' | 'end'

interface PickedBox {
  left: number
  top: number
  width: number
  height: number
}

/** The place of an end: the foot of its line. */
export interface Handle {
  end: End
  x: number
  y: number
  line: number
  /** For a slider: characters from the beginning of the text. */
  min: number
  max: number
  value: number
}

interface View {
  /** What would be copied: links give their addresses. */
  text: string
  boxes: readonly PickedBox[]
  handles: readonly Handle[]
  place?: BarPlace
}

interface Line {
  left: number
  right: number
  top: number
  bottom: number
}

/** The range line by line. A link and its text have a box each, though they are seen as one. */
function linesOf(range: Range): Line[] {
  const lines: Line[] = []
  for (const { bottom, height, left, right, top, width } of range.getClientRects()) {
    if (!width || !height) continue
    const middle = top + height / 2
    const same = lines.find((line) => middle > line.top && middle < line.bottom)
    if (same) {
      same.left = Math.min(same.left, left)
      same.right = Math.max(same.right, right)
    } else {
      lines.push({ left, right, top, bottom })
    }
  }
  return lines
}

/** A part of one message whose ends can be moved. Whatever happens to the message ends it. */
export class WordSelection extends Store<View> {
  #range: Range

  constructor(
    private readonly source: WordSelectionSource,
    private readonly thread: HTMLElement,
    private readonly hasResults: boolean,
    private readonly close: () => void,
  ) {
    super({ text: '', boxes: [], handles: [] })
    this.#range = source.range.cloneRange()
  }

  isValid = (): boolean => {
    const { body, href, range, seq, text } = this.source
    return (
      this.thread.contains(body) &&
      body.dataset.quoteBody === 'im' &&
      body.closest<HTMLElement>('[data-seq]')?.dataset.seq === String(seq) &&
      body.contains(range.commonAncestorContainer) &&
      range.toString() === text &&
      (!href || findMessageLinkAt(body, range.startContainer)?.href === href) &&
      isQuotableRange(body, this.#range)
    )
  }

  read = () => selectionTextWithLinks(this.source.body, this.#range)

  /** Draws it where the text is now. */
  update = () => {
    if (!this.isValid()) return this.close()
    const thread = this.#sight()
    const lines = linesOf(this.#range)
    const seen = lines.filter(({ bottom, top }) => bottom > thread.top && top < thread.bottom)
    const [first] = seen
    const isAbove = first !== undefined && first.top >= 56
    this.change({
      boxes: seen.map(({ bottom, left, right, top }) => {
        const from = Math.max(top, thread.top)
        return { left, top: from, width: right - left, height: Math.min(bottom, thread.bottom) - from }
      }),
      handles: this.#handles(lines).filter(({ y }) => y >= thread.top && y <= thread.bottom),
      place: first && {
        x: barLeft(first, window.innerWidth, barWidth(this.hasResults)),
        y: isAbove ? first.top - 52 : first.bottom + 44,
        isAbove,
      },
    })
  }

  /** The part of the thread with the message. A folded text goes on below it, out of sight. */
  #sight() {
    const [thread, body] = [this.thread, this.source.body].map((element) => element.getBoundingClientRect())
    return { top: Math.max(thread!.top, body!.top), bottom: Math.min(thread!.bottom, body!.bottom) }
  }

  #handles(lines: readonly Line[]): Handle[] {
    const [first, last] = [lines[0], lines.at(-1)]
    if (!first || !last) return []
    const { body } = this.source
    const isRtl = getComputedStyle(body).direction === 'rtl'
    const all = rangeOfAllText(body)!
    const before = rangeBetween(all.startContainer, 0, this.#range.startContainer, this.#range.startOffset)
    const start = before.toString().length
    const end = start + this.#range.toString().length
    const atFoot = ({ bottom: y, top }: Line) => ({ y, line: y - top })
    return [
      {
        end: 'start',
        x: isRtl ? first.right : first.left,
        ...atFoot(first),
        min: 0,
        max: end - 1,
        value: start,
      },
      {
        end: 'end',
        x: isRtl ? last.left : last.right,
        ...atFoot(last),
        min: start + 1,
        max: all.toString().length,
        value: end,
      },
    ]
  }

  /** Moves an end to a point of the window. */
  dragTo(end: End, x: number, y: number) {
    const caret = this.isValid() ? caretAt(x, y) : undefined
    if (!(caret?.node instanceof Text) || !this.source.body.contains(caret.node)) return
    const link = this.#linkAt(caret.node)
    if (!link) this.#move(end, caret.node, caret.offset)
    else if (end === 'start') this.#move(end, link.startContainer, link.startOffset)
    else this.#move(end, link.endContainer, link.endOffset)
  }

  /** Moves an end to a character of the text, counted from its beginning. */
  slideTo(end: End, value: number) {
    if (!this.isValid()) return
    let left = value
    const node = textNodesOf(this.source.body).find(({ length }) => {
      if (left <= length) return true
      left -= length
      return false
    })
    if (!node) return
    const link = this.#linkAt(node)
    if (!link) return this.#move(end, node, left)
    const { startContainer, startOffset, endContainer, endOffset } = this.#range
    const isAtLinkStart = startContainer === link.startContainer && startOffset === link.startOffset
    const isAtLinkEnd = endContainer === link.endContainer && endOffset === link.endOffset
    // A link is taken whole, so the end jumps over it.
    const toEnd = end === 'start' ? isAtLinkStart : !isAtLinkEnd
    if (toEnd) this.#move(end, link.endContainer, link.endOffset)
    else this.#move(end, link.startContainer, link.startOffset)
  }

  #linkAt(node: Node) {
    const link = findMessageLinkAt(this.source.body, node)
    return link && rangeOfAllText(link)
  }

  #move(end: End, node: Node, offset: number) {
    const range = this.#range.cloneRange()
    if (end === 'start') range.setStart(node, offset)
    else range.setEnd(node, offset)
    if (range.collapsed || !isQuotableRange(this.source.body, range)) return
    this.#range = range
    this.change({ text: this.read() })
    this.update()
  }

  protected override whileHeard() {
    const ended = new AbortController()
    const { signal } = ended
    const { body } = this.source
    const changes = new MutationObserver(this.update)
    const attributeFilter = ['data-quote-body', 'data-seq', 'href']
    changes.observe(this.thread, { subtree: true, childList: true, characterData: true, attributeFilter })
    const sizes = new ResizeObserver(this.update)
    sizes.observe(body)
    sizes.observe(this.thread)
    window.addEventListener('scroll', this.update, { capture: true, passive: true, signal })
    window.addEventListener('resize', this.update, { signal })
    window.visualViewport?.addEventListener('resize', this.update, { signal })
    if (this.isValid()) this.change({ text: this.read() })
    this.update()
    return () => {
      ended.abort()
      changes.disconnect()
      sizes.disconnect()
    }
  }
}
