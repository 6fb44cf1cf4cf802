import { SaxesParser } from 'saxes'
import { localName } from '../archive/xmlEventStream.ts'

/** What holds a drawing, often in two ways, for old programs and new ones. */
const drawings = new Set(['AlternateContent', 'drawing', 'pict', 'object'])

/** A picture by itself; its place was one in a group. Whoever draws it doesn't look at prefixes. */
const alone = (picture: string) =>
  `<p><r><drawing><inline><graphic><graphicData>${picture.replace(/<\/?(?:\w+:)?off\b[^<>]*>/g, '')}</graphicData></graphic></inline></drawing></r></p>`

/**
 * Puts the words of boxes, and the pictures of groups, behind the paragraph that these hang on. Whoever draws the text
 * leaves most of them out and lays the others over words: on a phone nothing stands where the sheet of paper had it.
 */
export function withOpenBoxes(xml: string): string {
  const parser = new SaxesParser()
  let written = ''
  /** How much of the part has been written. */
  let done = 0
  let [paragraphs, drawn, boxes, groups] = [0, 0, 0, 0]
  let [drawingStart, boxStart, pictureStart] = [0, 0, 0]
  /** What the present drawing holds, and what waits for the end of its paragraph. */
  let [words, waiting] = ['', '']
  let isSecondWay = false
  let rootEnd = 0
  /** What stands for prefixes that only a drawing knows. */
  const prefixes = new Map<string, string>()
  let known: Readonly<Record<string, string>> = {}

  const tagStart = () => xml.lastIndexOf('<', parser.position - 1)
  const write = (until: number, more = '') => {
    written += xml.slice(done, until) + more
    done = parser.position
  }

  parser.on('opentag', ({ name: fullName, attributes }) => {
    const name = localName(fullName)
    if (!rootEnd) [rootEnd, known] = [parser.position, attributes]
    for (const [key, value] of Object.entries(attributes))
      if (key.startsWith('xmlns:') && !(key in known)) prefixes.set(key, value)
    if (name === 'txbxContent' && !boxes++) boxStart = parser.position
    if (boxes) return
    if (name === 'p') paragraphs++
    else if (name === 'Fallback') isSecondWay = words !== ''
    else if (name === 'wgp') groups++
    else if (name === 'pic') pictureStart = tagStart()
    else if (drawings.has(name) && !drawn++) [drawingStart, words] = [tagStart(), '']
  })
  parser.on('closetag', ({ name: fullName }) => {
    const name = localName(fullName)
    if (name === 'txbxContent' && !--boxes && !isSecondWay) words += xml.slice(boxStart, tagStart())
    if (boxes) return
    if (name === 'Fallback') isSecondWay = false
    else if (name === 'wgp') groups--
    else if (name === 'pic' && groups) words += alone(xml.slice(pictureStart, parser.position))
    else if (drawings.has(name) && !--drawn && words && paragraphs) {
      write(drawingStart)
      waiting += words
    } else if (name === 'p' && !--paragraphs && waiting) {
      write(parser.position, waiting)
      waiting = ''
    }
  })
  if (xml) parser.write(xml).close()
  if (!written) return xml
  const missing = [...prefixes].map(
    ([name, value]) => ` ${name}="${value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"`,
  )
  return written.slice(0, rootEnd - 1) + missing.join('') + written.slice(rootEnd - 1) + xml.slice(done)
}
