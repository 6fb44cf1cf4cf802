import { tr } from '#i18n/locale.ts'
import { ClosingTags } from './ClosingTags.ts'
import { OpenElements } from './OpenElements.ts'
import { type Attribute, scanHtml } from './scanHtml.ts'

/** Left out with all that is in them. */
const removed = new Set([
  ...['script', 'style', 'iframe', 'frame', 'frameset', 'noframes', 'object', 'embed', 'applet', 'noscript'],
  ...['template', 'svg', 'math', 'head', 'title', 'base', 'link', 'meta', 'form', 'select', 'option'],
  ...['textarea', 'button', 'audio', 'video', 'source', 'input'],
])
/** Their content is read like any other: it neither moves nor opens under a link that was measured before. */
const unwrapped = new Set(['xmp', 'plaintext', 'noembed', 'marquee', 'details', 'summary'])

/** They fetch something as soon as the mail shows, or tell of a tap. */
const droppedAttributes = new Set(['srcset', 'poster', 'ping'])
const addressAttributes = new Set(['href', 'src', 'background', 'action', 'formaction', 'poster', 'data'])
const activeAddress = /^(?:javascript|vbscript|data:(?:text\/html|application\/xhtml))/i
const remoteStyle = /url\(\s*(?:["']\s*)?(?:https?:)?\/\/[^)]*\)?/gi

const imageDataUrl = /^data:image\/[a-z\d.+-]+[;,]/i

export const blockedImageClass = 'mail-blocked-image'
export const imageMark = 'data-phone-image'

/** What stands in the place of a picture. */
type DrawImage = (attributes: readonly Attribute[]) => string

export const attributeOf = (attributes: readonly Attribute[], name: string) =>
  attributes.find((attribute) => attribute.name === name)

/** Mail of anybody without all that runs, loads or leaves its place; each link asks for a window of its own. */
export const cleanMailHtml = (html: string) => rewriteMail(html, blockedImageTag)

/** Cleans a mail with other placeholders for pictures, and without those that came with it. */
export const cleanForeignHtml = (html: string, drawImage: DrawImage) =>
  rewriteMail(html, drawImage, new Set([imageMark]))

function rewriteMail(html: string, drawImage: DrawImage, refused?: ReadonlySet<string>) {
  const closing = new ClosingTags(html, removed)
  const around = new OpenElements()
  const parts: string[] = []
  scanHtml(html, {
    // A bracket that opens no tag here must open none in the browser either.
    text: (written) => parts.push(written.replaceAll('<', '&lt;')),
    open(name, attributes, end) {
      if (removed.has(name)) return closing.after(name, end)
      if (name === 'img' || name === 'image') parts.push(drawImage(attributes))
      else if (isElement(name) && around.enter(name)) parts.push(openingTag(name, attributes, refused))
      return undefined
    },
    close(name) {
      if (isElement(name) && !removed.has(name) && around.leave(name)) parts.push(`</${name}>`)
    },
  })
  return parts.join('')
}

const isElement = (name: string) => /^[a-z][a-z\d:-]*$/.test(name) && !unwrapped.has(name)

function openingTag(name: string, attributes: readonly Attribute[], refused?: ReadonlySet<string>) {
  const isLink = name === 'a' || name === 'area'
  const kept = attributes
    .filter((attribute) => isHarmless(attribute) && !refused?.has(attribute.name))
    .filter((attribute) => !isLink || attribute.name !== 'target')
    .map(({ name: key, written, value }) => ` ${key}="${key === 'style' ? cleanStyle(value) : written}"`)
  // The frame of a mail may open no windows, so a tap doesn't put another page in the mail's place.
  return `<${name}${kept.join('')}${isLink ? ' target="_blank"' : ''}>`
}

function isHarmless({ name, value }: Attribute) {
  if (!/^[a-z_][\w:.-]*$/.test(name) || /^on[a-z-]/.test(name) || droppedAttributes.has(name)) return false
  const address = addressAttributes.has(name) ? value.replace(/[\s\p{Cc}]+/gu, '') : ''
  return !activeAddress.test(address) && !(name === 'background' && /^(?:https?:)?\/\//i.test(address))
}

/** A letter, a colon or a slash can be written as its number, or behind a backslash. */
const withoutEscapes = (style: string) =>
  style.replace(/\\(?:0{0,4}([2-7][\da-f])\s?|([g-z]))/gi, (written, code, letter) => {
    const sign = letter ?? String.fromCharCode(Number.parseInt(code, 16))
    return /[a-z:/]/i.test(sign) ? sign : written
  })

const cleanStyle = (style: string) =>
  withoutEscapes(style)
    .replace(remoteStyle, 'none')
    .replace(/expression\s*\(/gi, '')
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')

/** Pictures that the mail itself holds stay; any other becomes a placeholder. */
export function blockedImageTag(attributes: readonly Attribute[]): string {
  const source = attributeOf(attributes, 'src')
  const alt = attributeOf(attributes, 'alt')?.written
  return source && imageDataUrl.test(source.value.trim())
    ? `<img src="${source.written.trim()}"${alt === undefined ? '' : ` alt="${alt}"`}>`
    : `<span class="${blockedImageClass}" title="${tr('远程图片已拦截')}">${tr('🖼 图片已拦截')}</span>`
}
