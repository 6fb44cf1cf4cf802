import { collapseEmptyLines } from '#shared/text/whitespace.ts'
import { attributeOf, blockedImageClass, imageMark } from './cleanMailHtml.ts'
import { scanHtml } from './scanHtml.ts'

const breaking = new Set(['p', 'div', 'li', 'tr', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'pre'])

/** What a cleaned mail says, for quotes and previews; placeholders of pictures say nothing. */
export function htmlToPlainText(html: string) {
  const parts: string[] = []
  let isPlaceholder = false
  scanHtml(html, {
    text: (_, value) => isPlaceholder || parts.push(value),
    open(name, attributes) {
      if (name === 'br') parts.push('\n')
      isPlaceholder =
        attributeOf(attributes, imageMark) !== undefined ||
        attributeOf(attributes, 'class')?.value === blockedImageClass
      return undefined
    },
    close(name) {
      isPlaceholder = false
      if (breaking.has(name)) parts.push('\n')
    },
  })
  return collapseEmptyLines(parts.join('').replaceAll('\u00A0', ' ')).trim()
}
