import { blobToBase64 } from '#shared/text/base64.ts'
import { defaultTheme } from '#ui/theme/themeTable.ts'

/** WebKit draws no larger canvas. */
const maxPixels = 16_777_216
const maxSide = 16_384
const sharpest = 2.5

/** WebKit has the pictures in a drawing only a moment after the drawing itself. */
const pictureDelayMs = 100

const notXml = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu

/** Draws an element of the page as a PNG, in the look of the default theme. Pictures in it must be data URLs. */
export async function elementToPng(element: HTMLElement): Promise<Blob> {
  const width = element.scrollWidth
  const height = element.scrollHeight
  const scale = Math.min(sharpest, maxSide / height, Math.sqrt(maxPixels / (width * height)))
  const picture = new Image()
  picture.src = `data:image/svg+xml,${encodeURIComponent(await drawingOf(element, width, height))}`
  await picture.decode()

  const canvas = document.createElement('canvas')
  canvas.width = Math.floor(width * scale)
  canvas.height = Math.floor(height * scale)
  const pen = canvas.getContext('2d')!
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  if (element.querySelector('img')) {
    await new Promise((resolve) => setTimeout(resolve, pictureDelayMs))
    pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  }
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  if (!png) throw new Error('The drawing is too large')
  return png
}

/** The element with all styles of the page: as a document of its own it has a theme of its own. */
async function drawingOf(element: HTMLElement, width: number, height: number) {
  const content = new XMLSerializer().serializeToString(element).replace(notXml, '')
  const styles = `${await pageStyles()} * { animation: none !important; transition: none !important }`
  return `<svg xmlns="http://www.w3.org/2000/svg" data-theme="${defaultTheme}" width="${width}" height="${height}">
<style><![CDATA[${styles}]]></style>
<foreignObject width="100%" height="100%">${content}</foreignObject></svg>`
}

/** As they were written: what the browser tells of a rule has lost some of its values. */
async function pageStyles() {
  const sheets = [...document.styleSheets].map(async (sheet) => {
    const { href, ownerNode, cssRules } = sheet
    const text = href
      ? await fetch(href, { cache: 'force-cache' }).then((reply) => reply.text())
      : ownerNode?.textContent
    const fonts = [...cssRules].filter((rule) => rule instanceof CSSFontFaceRule)
    const embedded = await Promise.all(fonts.map((rule) => fontRule(rule, href ?? document.baseURI)))
    return [text?.replace(/@font-face\s*\{[^{}]*\}/g, ''), ...embedded].join('\n')
  })
  return (await Promise.all(sheets)).join('\n')
}

/** A drawing can fetch nothing, so it carries the fonts that the page has in use. */
async function fontRule({ cssText, style }: CSSFontFaceRule, base: string) {
  const [, url] = /url\("?([^"()]+)"?\)/.exec(cssText) ?? []
  if (!url) return cssText
  const [family, weight, slant] = ['font-family', 'font-weight', 'font-style'].map((name) =>
    style.getPropertyValue(name),
  )
  const isUsed = [...document.fonts].some(
    (font) =>
      font.status === 'loaded' && font.family === family && font.weight === weight && font.style === slant,
  )
  if (!isUsed) return ''
  const font = await fetch(new URL(url, base)).then((reply) => reply.blob())
  return `@font-face { font-family: ${family}; font-weight: ${weight}; font-style: ${slant}; src: url(data:${font.type};base64,${await blobToBase64(font)}) }`
}
