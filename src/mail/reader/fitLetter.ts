import { withoutInvisible } from '#shared/text/invisible.ts'
import { parseUrl } from '#shared/text/links.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { namesOtherHost } from '#ui/links/linkClaim.ts'
import { isReached, LetterSight } from './LetterSight.ts'

interface LetterLink {
  href: string
  /** What it says, for those who can't see it. */
  label: string
  /** It may look like another place: whoever taps it is told its host first. */
  host?: string
  left: number
  top: number
  width: number
  height: number
}

export interface LetterFit {
  width: number
  height: number
  links: readonly LetterLink[]
}

/** Past this a letter scrolls inside its frame. */
const mostHeight = 400_000
const mostLinks = 500
/** A link can lie on several lines, or around pictures. */
const mostPieces = 12

/** What may be opened outside the app; anything else, such as an address within it, isn't meant for a mail. */
const openable = /^(?:https?:\/\/|mailto:|tel:)/i

/** Links that say where they lead. */
const told = new WeakSet<Element>()

/** Puts the true host behind each link whose words name another one. */
export function tellHosts(page: Document) {
  for (const link of page.querySelectorAll<HTMLElement>('a[href]')) {
    const host = parseUrl(link.getAttribute('href')!.trim())?.host
    if (!host || !namesOtherHost(link.textContent, host)) continue
    const note = page.createElement('bdi')
    // The sender has chosen how the link looks, and may want to hide it.
    note.style.cssText = 'all: initial; background: Canvas; color: CanvasText; font: 12px system-ui'
    note.textContent = ` (${host})`
    link.append(note)
    told.add(link)
    for (let around: HTMLElement | null = link; around; around = around.parentElement) {
      around.style.cssText += '; overflow: visible; height: auto; max-height: none'
    }
  }
}

/**
 * Makes a frame as large as the letter in it, whose lines stay as wide as the place around it. There the letter scrolls,
 * and its links are found: in a frame without scripts WebKit tells nobody of a tap.
 */
export function fitLetter(frame: HTMLIFrameElement, place: { width: number; height: number }): LetterFit {
  const root = frame.contentDocument?.documentElement
  if (!root) return { ...place, links: [] }
  const resize = ({ width, height }: typeof place) => {
    frame.style.width = `${width}px`
    frame.style.height = `${height}px`
  }
  resize(place)
  root.style.width = `${place.width}px`
  const { scrollWidth: width, scrollHeight } = root
  const height = Math.min(scrollHeight, mostHeight)
  resize({ width, height })
  const isStill = height === scrollHeight
  root.style.overflow = isStill ? 'hidden' : ''
  return { width, height, links: linksOf(root.ownerDocument, isStill) }
}

function linksOf(page: Document, isStill: boolean): LetterLink[] {
  const links = [...page.querySelectorAll('a[href]')].slice(0, mostLinks)
  const sight = isStill && links.length > 0 ? new LetterSight(page) : undefined
  return links.flatMap((link) => {
    const href = link.getAttribute('href')!.trim()
    if (!openable.test(href)) return []
    const label = link.textContent.trim().slice(0, 200) || href
    const host = /^http/i.test(href) ? parseUrl(href)?.host : undefined
    const isHonest = host === undefined || told.has(link) || isPlain(link, host)
    return piecesOf(link).map((piece) => {
      const { left, top, width, height } = piece
      const isSure = host === undefined || (isHonest && sight?.showsOnly(link, piece))
      return { href, label, left, top, width, height, ...(!isSure && { host }) }
    })
  })
}

/** Whether a link is one run of visible letters that, however they are set, name no other place. */
function isPlain(link: Element, host: string) {
  const text = oneLine(link.textContent)
  const isSeen = text !== '' && withoutInvisible(text) === text && isOneRun(link)
  return isSeen && !namesOtherHost(text.replaceAll(' ', ''), host)
}

function isOneRun(element: Element): boolean {
  const { backgroundImage, letterSpacing } = styleOf(element)
  const parts = [...element.childNodes].filter((node) => isElement(node) || node.textContent?.trim())
  const [only] = parts
  if (!only || parts.length > 1 || backgroundImage !== 'none') return false
  return isElement(only) ? isOneRun(only) : !(Number.parseFloat(letterSpacing) < -1) && !isTurned(element)
}

const isElement = (node: Node): node is Element => node.nodeType === Node.ELEMENT_NODE
const styleOf = (element: Element) => element.ownerDocument.defaultView!.getComputedStyle(element)

/** Its letters stand in another order than they were written in. */
const isTurned = (element: Element): boolean =>
  styleOf(element).unicodeBidi.includes('override') ||
  (element.parentElement !== null && isTurned(element.parentElement))

/** Where a tap would reach the link. */
function piecesOf(link: Element) {
  const inside = link.ownerDocument.createRange()
  inside.selectNodeContents(link)
  const pieces = [...link.getClientRects(), ...[...inside.getClientRects()].slice(0, mostPieces)]
  return pieces
    .slice(0, mostPieces)
    .filter((piece, at) => !pieces.some((other, index) => index !== at && covers(other, piece, index < at)))
    .filter((piece) => isReached(link, piece))
}

/** Of two that are the same the earlier one counts. */
function covers(other: DOMRect, piece: DOMRect, isEarlier: boolean) {
  const isAround =
    other.left <= piece.left &&
    other.top <= piece.top &&
    other.right >= piece.right &&
    other.bottom >= piece.bottom
  const isSame = isAround && other.width === piece.width && other.height === piece.height
  return isSame ? isEarlier : isAround
}
