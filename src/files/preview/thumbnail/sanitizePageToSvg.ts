import { type DefaultTreeAdapterTypes, defaultTreeAdapter, html, parse } from 'parse5'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import { pngDataUrlPixels } from './pngDataUrlPixels.ts'
import { sanitizeInlineStyle, sanitizeStylesheet } from './sanitizeStyles.ts'

type Node = DefaultTreeAdapterTypes.ChildNode
type Element = DefaultTreeAdapterTypes.Element

const names = (text: string) => new Set(text.trim().split(/\s+/))

const staticPageTags = names(`
  html head body style img main article section header footer aside nav div span p h1 h2 h3 h4 h5 h6 ul ol li
  strong em b i u small pre code blockquote table thead tbody tfoot tr th td br hr figure figcaption dl dt dd
`)
const staticPageSvgTags = names('svg g path rect circle ellipse line polyline polygon text tspan')
const staticPageSvgAttributes = names(`
  viewBox width height x y x1 x2 y1 y2 cx cy r rx ry d points fill stroke stroke-width transform
`)

const longestPage = 192 * 1024
const longestPicture = 128 * 1024
const mostElements = 20_000
const mostNodes = 900
const deepest = 30
const longestText = 1800
const mostPixels = 1024 * 1024

const harmlessName = /^[\w -]{1,180}$/
const harmlessDrawing = /^[\w\s#.,%()+-]{1,2048}$/

/** What XML has no room for, however it is written. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it is about
const unwritable = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g

const escapeMarkupText = (text: string) =>
  text
    .replace(unwritable, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')

/** Tags that were left open come again in every paragraph: of a small page they would fill the memory. */
function parsePage(text: string) {
  let elements = 0
  const createElement: typeof defaultTreeAdapter.createElement = (...about) => {
    if (++elements > mostElements) throw new Error('The page has too many elements')
    return defaultTreeAdapter.createElement(...about)
  }
  return parse(text, { treeAdapter: { ...defaultTreeAdapter, createElement } })
}

/** Writes a page anew with only what is known to be harmless. */
class StaticPage {
  showsSomething = false
  #nodes = 0
  #pixels = 0

  write(nodes: readonly Node[], depth = 0): string {
    let written = ''
    for (const node of nodes) {
      if (this.#nodes >= mostNodes) break
      this.#nodes++
      if (depth <= deepest) written += this.#node(node, depth)
    }
    return written
  }

  #node(node: Node, depth: number) {
    if ('value' in node) {
      if (node.value.trim()) this.showsSomething = true
      return escapeMarkupText(firstCodePoints(node.value, longestText))
    }
    return 'tagName' in node ? this.#element(node, depth) : ''
  }

  #element(element: Element, depth: number) {
    const { attrs, childNodes, namespaceURI, tagName } = element
    const isDrawing = namespaceURI === html.NS.SVG
    const tag = tagName === 'a' && !isDrawing ? 'span' : tagName
    const isKnown = (isDrawing ? staticPageSvgTags : staticPageTags).has(tag)
    if (!isKnown || attrs.some(({ name }) => name === 'hidden')) return ''
    if (tag === 'style') {
      const text = childNodes.map((child) => ('value' in child ? child.value : '')).join('')
      return `<style>${escapeMarkupText(sanitizeStylesheet(text))}</style>`
    }
    const source = tag === 'img' ? this.#pictureOf(element) : []
    if (!source) return ''
    const written = [...source, ...attrs.flatMap(({ name, value }) => attribute(name, value, isDrawing))]
    if (isDrawing || written.some(mentionsLook)) this.showsSomething = true
    if (tag === 'html' || tag === 'svg') written.unshift(`xmlns="${namespaceURI}"`)
    return `<${[tag, ...written].join(' ')}>${this.write(childNodes, depth + 1)}</${tag}>`
  }

  #pictureOf({ attrs }: Element) {
    const source = attrs.find(({ name }) => name === 'src')?.value ?? ''
    const pixels = pngDataUrlPixels(source)
    if (!pixels || this.#pixels + pixels > mostPixels) return undefined
    this.#pixels += pixels
    this.showsSomething = true
    return [`src="${source}"`]
  }
}

const mentionsLook = (text: string) => /background|border/.test(text)

function attribute(name: string, value: string, isDrawing: boolean): string[] {
  const write = (text: string) => (text ? [`${name}="${escapeMarkupText(text)}"`] : [])
  if (name === 'class' || name === 'id') return write(harmlessName.test(value) ? value : '')
  if (name === 'style') return write(sanitizeInlineStyle(value))
  const isKept = isDrawing && staticPageSvgAttributes.has(name) && harmlessDrawing.test(value)
  return write(isKept && !/url/i.test(value) ? value : '')
}

/** A page colours all of its window, however little stands in it. */
const wholeWindow = '<style>html,body{display:flow-root;min-height:300px}</style>'

/**
 * Elements that lie deep in others are as high as what they hold: with shares of each other's heights Safari takes twice
 * as long for each further one, and stands still.
 */
const deepHeights = `<style>@namespace "${html.NS.HTML}";${'*>'.repeat(12)}*{height:auto!important;min-height:0!important;max-height:none!important}</style>`

/**
 * A picture of a web page in which nothing runs and for which nothing is fetched; nothing when it would be empty. A
 * page that swells throws.
 */
export function sanitizePageToSvg(text: string): string | undefined {
  if (!text || text.length > longestPage) return undefined
  const page = new StaticPage()
  const written = page.write(parsePage(text).childNodes)
  if (!written || written.length > longestPicture) return undefined
  if (!page.showsSomething && !mentionsLook(written)) return undefined
  return `<svg xmlns="${html.NS.SVG}" width="480" height="300" viewBox="0 0 480 300">${wholeWindow}${deepHeights}<rect width="480" height="300" fill="#fff"/><foreignObject width="480" height="300">${written}</foreignObject></svg>`
}
