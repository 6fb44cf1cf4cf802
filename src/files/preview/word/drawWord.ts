import { type HElement, parseAsync, renderDocument } from 'docx-preview'
import { tr } from '#i18n/locale.ts'
import { textPieces } from '#shared/text/textPieces.ts'
import { foreignFormatText } from '../PreviewError.ts'
import { harmlessStyles, tameDeclarations } from './harmlessStyles.ts'
import type { ListNumbers, WordText } from './ListNumbers.ts'
import { splitReadings } from './readings.ts'

const options = {
  inWrapper: false,
  ignoreWidth: true,
  ignoreHeight: true,
  ignoreFonts: true,
  breakPages: false,
  renderChanges: false,
  renderComments: false,
  // They are a part of the text already.
  renderFootnotes: false,
  renderEndnotes: false,
  renderAltChunks: false,
  useBase64URL: true,
}

const addresses = ['src', 'href', 'xlink:href']
const pageParts = new Set(['section', 'header', 'footer'])
const ownPicture = /^(?:data:image\/|blob:)/i

/** Makes the elements in a page that is never shown, so that nothing is fetched while they are put together. */
function elementMaker() {
  const page = document.implementation.createHTMLDocument('')
  return function make(given: HElement | Node | string): Node {
    if (typeof given === 'string') {
      const text = page.createDocumentFragment()
      const parts = splitReadings(given)
      for (let at = 0; at < parts.length; at += 3) {
        text.append(...textPieces(parts[at]!))
        const [letters, reading = ''] = parts.slice(at + 1, at + 3)
        if (letters !== undefined)
          text.append(make({ tagName: 'ruby', children: [letters, { tagName: 'rt', children: [reading] }] }))
      }
      return text
    }
    if (given instanceof Node) return given
    const { ns, tagName = 'span', className, style, children = [], ...properties } = given
    if (tagName === '#comment') return page.createComment('')
    const element =
      tagName === '#fragment'
        ? page.createDocumentFragment()
        : (page.createElementNS(ns ?? 'http://www.w3.org/1999/xhtml', tagName) as HTMLElement)
    if ('style' in element) {
      if (className) element.setAttribute('class', className)
      if (typeof style === 'string') element.setAttribute('style', style)
      else Object.assign(element.style, style)
      for (const [name, value] of Object.entries(properties))
        if (value !== undefined) Object.assign(element, { [name]: value })
    }
    for (const child of children) element.appendChild(make(child))
    return element
  }
}

interface Piece {
  isFirst: boolean
  isLast: boolean
  /** The same for all pieces of a text. */
  numbers: ListNumbers
}

/**
 * What a piece of a Word file holds, ready to be put into a shadow root. Nothing in it runs, fetches or leads anywhere.
 * The styles come with the first piece, and hold for all.
 */
export async function drawWord(file: Blob, { isFirst, isLast, numbers }: Piece): Promise<DocumentFragment> {
  const all = { ...options, renderHeaders: isFirst, renderFooters: isLast, h: elementMaker() }
  const text = await parseAsync(file, all)
  nameEmbeddedPages(text)
  numbers.write(text)
  const nodes = await renderDocument(text, all)
  const drawn = document.implementation.createHTMLDocument('').createDocumentFragment()
  drawn.append(...nodes.filter((node) => isFirst || node.nodeName !== 'STYLE'))
  for (const style of drawn.querySelectorAll('style')) style.textContent = harmlessStyles(style.textContent)
  for (const element of drawn.querySelectorAll<HTMLElement>('*')) tame(element)
  return drawn
}

/** A page of the web amid the text isn't drawn: a line in its place says so. */
function nameEmbeddedPages({ documentPart }: WordText) {
  for (const element of documentPart.body.children ?? []) {
    if (element.type !== 'altChunk') continue
    Object.assign(element, {
      type: 'paragraph',
      children: [{ type: 'text', text: tr(foreignFormatText) }],
    })
  }
}

function tame(element: HTMLElement) {
  if (element.localName === 'a') {
    element.removeAttribute('href')
    element.removeAttribute('target')
  }
  for (const name of addresses) {
    const address = element.getAttribute(name)
    if (address !== null && !ownPicture.test(address)) element.removeAttribute(name)
  }
  // A colour of a drawn shape may name a place too.
  for (const name of ['fill', 'stroke'])
    if (/url/i.test(element.getAttribute(name) ?? '')) element.removeAttribute(name)
  // The margins of a sheet of paper would leave no room for the text on a phone.
  if (pageParts.has(element.localName)) element.removeAttribute('style')
  // Drawn shapes lie where the sheet of paper had room for them: here, behind the words.
  if (element.localName === 'svg') {
    element.style.zIndex = '-1'
    // Beside the text of a phone, the stamp of a contract would be out of sight. A watermark in a header stays behind.
    if (element.querySelector('image') && !element.closest('header'))
      element.style.position = element.style.margin = ''
  }
  if (element.localName === 'img') fitWidth(element)
  if (element.hasAttribute('style')) tameDeclarations(element.style)
}

/**
 * A picture that is broader than the screen becomes lower as it becomes narrower, and so does the box around it. One that
 * lay over words or behind them, in a box without any size, gets a place of its own.
 */
function fitWidth(picture: HTMLElement) {
  picture.style.height = ''
  const box = picture.parentElement
  if (box?.localName !== 'div') return
  box.style.height = ''
  if (Number.parseFloat(box.style.width) === 0) box.style.width = box.style.left = box.style.top = ''
}
