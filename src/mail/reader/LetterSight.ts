import { withoutInvisible } from '#shared/text/invisible.ts'

/** With more of them each link would take too long to look around. */
const mostShown = 10_000
/** Smaller letters can't be read. */
const leastHeight = 6
/** The difference of all three colours from those behind them. */
const leastContrast = 90

/** A single gradient shows no more than a colour does. */
const painted = /(?:url|image-set|cross-fade)\(|gradient\(.*gradient\(/

/** Styles that write words of their own, which no text holds, or show them elsewhere than they stand. */
const writing = [
  'quotes',
  'hyphenate-character',
  '-webkit-hyphenate-character',
  'text-emphasis-style',
  'text-shadow',
  'filter',
  '-webkit-box-reflect',
]

/** Takes words out of a letter that stand only in its styles. */
export function dropStyledWords(page: Document) {
  for (const { style } of page.querySelectorAll<HTMLElement>('[style]')) {
    for (const name of writing) style.removeProperty(name)
    if (/["']/.test(style.listStyleType)) style.removeProperty('list-style-type')
  }
}

interface Shown {
  node: Node
  box: DOMRect
}

/** What is seen in a letter, and where. */
export class LetterSight {
  readonly #shown: Shown[] = []

  constructor(page: Document) {
    const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT)
    while (texts.nextNode() && !this.#isTooMuch) {
      const text = texts.currentNode as Text
      if (isRead(text)) this.#add(text, boxesOf(text))
    }
    for (const element of page.querySelectorAll<HTMLElement>('img, [background], [style]')) {
      if (this.#isTooMuch) break
      if (isPicture(element) || scrolls(element)) this.#add(element, element.getClientRects())
    }
  }

  get #isTooMuch() {
    return this.#shown.length > mostShown
  }

  #add(node: Node, boxes: Iterable<DOMRect>) {
    for (const box of boxes) this.#shown.push({ node, box })
  }

  /** Whether somebody who taps there sees words of this link and nothing else. */
  showsOnly(link: Element, place: DOMRect) {
    if (this.#isTooMuch) return false
    const there = this.#shown.filter(({ box }) => overlaps(box, place))
    if (!there.every(({ node }) => link.contains(node))) return false
    const words = there.findLast(({ box }) => box.height >= leastHeight && isReached(link, box))
    return words !== undefined && standsOut(words.node)
  }
}

const isRead = ({ data }: Text) => withoutInvisible(data).trim() !== ''

function boxesOf(text: Text) {
  const range = text.ownerDocument.createRange()
  range.selectNodeContents(text)
  return range.getClientRects()
}

const isPicture = (element: HTMLElement) =>
  element.matches('img, [background]') || painted.test(element.style.cssText)

/** Other words may come into its place. */
function scrolls(element: HTMLElement) {
  const { clientHeight, clientWidth, scrollHeight, scrollWidth, style } = element
  const isCut = scrollHeight > clientHeight || scrollWidth > clientWidth
  return isCut && /auto|scroll/.test(style.overflow + style.overflowX + style.overflowY)
}

/** Neighbouring lines may touch. */
function overlaps(one: DOMRect, other: DOMRect) {
  const across = Math.min(one.right, other.right) - Math.max(one.left, other.left)
  const down = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top)
  return across > 1 && down > Math.min(one.height, other.height) / 3
}

/** Not when it is out of sight, or under something else. */
export function isReached(link: Element, { left, top, width, height }: DOMRect) {
  const hit = link.ownerDocument.elementFromPoint(left + width / 2, top + height / 2)
  return width > 0 && height > 0 && hit !== null && link.contains(hit)
}

/** Red, green, blue and how much of them covers what is behind. */
const readColour = (colour: string) => {
  const [red = 0, green = 0, blue = 0, cover = 1] = colour.match(/[\d.]+/g)?.map(Number) ?? []
  return { shades: [red, green, blue], cover: /^rgba?\(/.test(colour) ? cover : 0 }
}

/** Whether letters can be told from what is behind them. */
function standsOut({ parentElement, ownerDocument }: Node) {
  const around: CSSStyleDeclaration[] = []
  for (let element = parentElement; element; element = element.parentElement)
    around.push(ownerDocument!.defaultView!.getComputedStyle(element))
  const letters = readColour(around[0]!.webkitTextFillColor)
  const behind = around.map((style) => readColour(style.backgroundColor)).find(({ cover }) => cover > 0.5)
  const contrast = letters.shades.reduce(
    (sum, shade, at) => sum + Math.abs(shade - (behind?.shades[at] ?? 255)),
    0,
  )
  const cover = around.reduce((product, { opacity }) => product * Number(opacity), letters.cover)
  return contrast * cover > leastContrast
}
