import { tr } from '#i18n/locale.ts'
import {
  attributeOf,
  blockedImageClass,
  blockedImageTag,
  cleanForeignHtml,
  cleanMailHtml,
  imageMark,
} from './cleanMailHtml.ts'

const imagesAtMost = 100
const addressMaxLength = 2048

export interface MailHtmlBody {
  html: string
  /** Pictures that the mail would load; a placeholder names its own by place in this list. */
  remoteUrls: string[]
  blockedRemote: number
  /** The placeholders are in place already. */
  phoneImages: boolean
}

/** Cleans a mail and puts numbered placeholders where it would load pictures. */
export function prepareMailHtml(raw: string): MailHtmlBody {
  const remoteUrls: string[] = []
  const numberOf = (url: string) => {
    const known = remoteUrls.indexOf(url)
    if (known >= 0 || remoteUrls.length >= imagesAtMost || url.length > addressMaxLength) return known
    return remoteUrls.push(url) - 1
  }
  const html = cleanForeignHtml(raw, (attributes) => {
    const url = attributeOf(attributes, 'src')?.value.trim() ?? ''
    if (!/^https?:\/\//i.test(url)) return blockedImageTag(attributes)
    const number = numberOf(url)
    const mark = number < 0 ? '' : ` ${imageMark}="${number}"`
    const alt = attributeOf(attributes, 'alt')?.written.replaceAll('<', '&lt;').trim()
    return `<span class="${blockedImageClass}"${mark}>${alt || tr('图片已拦截')}</span>`
  })
  return { html, remoteUrls, blockedRemote: remoteUrls.length, phoneImages: true }
}

const readingPolicy =
  "default-src 'none'; img-src data:; style-src 'unsafe-inline'; font-src 'none'; media-src 'none'; form-action 'none'; base-uri 'none'"

const readingStyle = `
html { margin: 0; background: transparent }
body { margin: 0; padding: 14px 14px 18px; background: Canvas; color: CanvasText;
  font: 14px/1.68 system-ui, -apple-system, "PingFang SC", "Hiragino Sans GB", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif;
  overflow-wrap: anywhere }
img { max-width: 100%; height: auto }
table { max-width: 100%; border-collapse: collapse }
td, th { padding: 2px 4px }
a { color: LinkText; text-decoration: underline }
pre, code { font-family: ui-monospace, Menlo, Consolas, monospace; white-space: pre-wrap }
blockquote { margin: 0 0 0 8px; padding-left: 10px; border-left: 2px solid; color: GrayText }
.${blockedImageClass} { display: inline-block; margin: 4px 0; padding: 3px 10px; border: 1px dashed GrayText;
  border-radius: 6px; background: Canvas; color: GrayText; font-size: 12px }
`

const readingDocument = (body: string) =>
  `<!doctype html><html><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${readingPolicy}"><style>${readingStyle}</style></head><body>${body}</body></html>`

const placeholder = new RegExp(`<span(?: [a-z-]+="[^"]*")*? ${imageMark}="(\\d+)"[^<>]*>([^<]*)</span>`, 'g')

/** A mail to read, with those pictures in their places that the user had loaded, by address. */
export function injectLoadedImages(
  html: string,
  remoteUrls: readonly string[],
  loaded: ReadonlyMap<string, string>,
) {
  // The pictures can be large, so they come in when the rest is clean.
  const body = cleanMailHtml(html).replace(placeholder, (whole, number, alt) => {
    const image = loaded.get(remoteUrls[number] ?? '')
    return image ? `<img src="${image}" alt="${alt.replaceAll('"', '&quot;')}">` : whole
  })
  return readingDocument(body)
}
