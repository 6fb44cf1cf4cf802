import { SaxesParser, type SaxesTagPlain } from 'saxes'
import { localName } from '../archive/xmlEventStream.ts'
import { withReading } from './readings.ts'
import { symbolOf, withSymbols } from './wordSymbols.ts'

/** Whoever draws the text passes over these, with all the words in them. */
const wrappers = new Set([
  'moveTo',
  'ins',
  'fldSimple',
  'sdt',
  'sdtContent',
  'customXml',
  'smartTag',
  'dir',
  'bdo',
])

const isOn = (value: string) => /^(?:1|true|on)?$/.test(value)

const textElement = (text: string) =>
  `<t xml:space="preserve">${text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</t>`

/** Circled letters and fractions are orders to draw something, and have no words of their own: "eq \\o\\ac(○,1)". */
const drawnBy = (order: string) =>
  /^\s*eq\s/i.test(order)
    ? order
        .trim()
        .slice(2)
        .replace(/\\o\s*\\ac\s*\(([^(),]*),([^(),]*)\)/gi, '$1$2')
        .replace(/\\f\s*\(([^(),]*),([^(),]*)\)/gi, '$1/$2')
        .trim()
    : ''

/** An element that is read whole, for something else is written in its place. */
interface SmallElement {
  tag: SaxesTagPlain
  start: number
  text: string
  /** What is told of it by elements within, in their `val` or in words. */
  parts: { name: string; says: string }[]
}

/** Elements that tell something of a small one around them. */
const telling = new Set(['rt', 'rubyBase', 'checkBox', 'default', 'checked', 'result', 'listEntry'])

const attributeOf = ({ attributes }: SaxesTagPlain, wanted: string) =>
  Object.entries(attributes).find(([name]) => localName(name) === wanted)?.[1] ?? ''

const toldIn = ({ parts }: SmallElement, wanted: string) =>
  parts.flatMap(({ name, says }) => (name === wanted ? says : []))

/** What a field of a form shows has no words of its own. */
function shownInForm(field: SmallElement) {
  const [ticked = '0'] = [...toldIn(field, 'checked'), ...toldIn(field, 'default')]
  if (toldIn(field, 'checkBox').length > 0) return isOn(ticked) ? '☒' : '☐'
  const [chosen = 0] = toldIn(field, 'result')
  return toldIn(field, 'listEntry')[Number(chosen)]
}

/** A part of a Word file with all its words in elements that are known to whoever draws it. */
export function withKnownWords(xml: string): string {
  const parser = new SaxesParser()
  let written = ''
  /** How much of the part has been written. */
  let done = 0
  let small: SmallElement | undefined
  let font = ''
  let isCrossedOut = false
  /** For each field around: whether its instructions are read, rather than what came of them. */
  const fields: boolean[] = []
  let order = ''

  const write = (from: number, text: string) => {
    written += xml.slice(done, from) + text
    done = parser.position
  }
  const tagStart = () => xml.lastIndexOf('<', parser.position - 1)

  /** Of all lines through and under words, only the last that is told of is drawn, be it none. */
  const crossOut = ({ tag }: SmallElement, whole: string) => {
    if (isCrossedOut) return ''
    isCrossedOut = isOn(attributeOf(tag, 'val'))
    return whole.replaceAll('dstrike', 'strike')
  }

  /** What is written for each small element, which is handed over as it stands in the part too. */
  const instead: Readonly<Record<string, (element: SmallElement, whole: string) => string>> = {
    t: (_, whole) => (fields.includes(true) ? '' : withSymbols(whole, font)),
    lvlText: (_, whole) => withSymbols(whole, ''),
    strike: crossOut,
    dstrike: crossOut,
    u: (_, whole) => (isCrossedOut ? '' : whole),
    cr: () => '<br/>',
    ptab: () => '<tab/>',
    noBreakHyphen: () => textElement('-'),
    ruby: (ruby) => textElement(withReading(toldIn(ruby, 'rubyBase').join(''), toldIn(ruby, 'rt').join(''))),
    sym: ({ tag }, whole) => {
      const sign = symbolOf(Number.parseInt(attributeOf(tag, 'char'), 16), attributeOf(tag, 'font'))
      return sign ? textElement(sign) : whole
    },
    rFonts: ({ tag }, whole) => {
      font = attributeOf(tag, 'ascii')
      return whole
    },
    instrText: ({ text }) => {
      order += text
      return ''
    },
    fldChar: (field) => {
      const kind = attributeOf(field.tag, 'fldCharType')
      let drawn = ''
      if (kind === 'begin') {
        fields.push(true)
        order = ''
      } else if (kind === 'end') {
        if (fields.pop() && !fields.includes(true)) drawn = drawnBy(order)
      } else if (fields.length) fields[fields.length - 1] = false
      const shown = shownInForm(field) ?? drawn
      return shown && textElement(shown)
    },
  }

  parser.on('opentag', (tag) => {
    const name = localName(tag.name)
    if (small) {
      if (telling.has(name)) small.parts.push({ name, says: attributeOf(tag, 'val') })
    } else if (name in instead) small = { tag, start: tagStart(), text: '', parts: [] }
    else if (wrappers.has(name)) write(tagStart(), '')
    else if (name === 'r') font = ''
    else if (name === 'rPr') isCrossedOut = false
  })
  parser.on('text', (text) => {
    const part = small?.parts.at(-1)
    if (part) part.says += text.trim()
    else if (small) small.text += text
  })
  parser.on('closetag', (tag) => {
    const name = localName(tag.name)
    if (small) {
      if (tag !== small.tag) return
      write(small.start, instead[name]!(small, xml.slice(small.start, parser.position)))
      small = undefined
    } else if (wrappers.has(name)) write(tagStart(), '')
    // A field without an end doesn't swallow the rest of the text.
    else if (name === 'p') fields.fill(false)
  })
  if (xml) parser.write(xml).close()
  return written + xml.slice(done)
}
