import { SaxesParser } from 'saxes'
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

/** A part of a Word file with all its words in elements that are known to whoever draws it. */
export function withKnownWords(xml: string): string {
  const parser = new SaxesParser()
  let written = ''
  /** How much of the part has been written. */
  let done = 0
  /** Where the element begins that something else is written for. */
  let start = 0
  let font = ''
  let sign: string | undefined
  /** For each field around: whether its instructions are read, rather than what came of them. */
  const fields: boolean[] = []
  let order = ''
  let isOrder = false
  let drawn = ''
  /** What a field of a form shows has no words of its own. */
  let form = { isBox: false, isTicked: false, chosen: 0, entries: [] as string[] }
  let ruby: Record<string, string> | undefined
  let rubyPart = ''

  const write = (from: number, text: string) => {
    written += xml.slice(done, from) + text
    done = parser.position
  }
  const tagStart = () => xml.lastIndexOf('<', parser.position - 1)
  const since = (from: number) => xml.slice(from, parser.position)

  const opened: Readonly<Record<string, (attribute: (name: string) => string) => void>> = {
    r: () => {
      font = ''
    },
    rFonts: (attribute) => {
      font = attribute('ascii')
    },
    lvlText: () => write(tagStart(), withSymbols(since(tagStart()), '')),
    sym: (attribute) => {
      sign = symbolOf(Number.parseInt(attribute('char'), 16), attribute('font'))
    },
    fldChar: (attribute) => {
      form = { isBox: false, isTicked: false, chosen: 0, entries: [] }
      const kind = attribute('fldCharType')
      drawn = ''
      if (kind === 'begin') {
        fields.push(true)
        order = ''
      } else if (kind === 'end') {
        if (fields.pop() && !fields.includes(true)) drawn = drawnBy(order)
      } else if (fields.length) fields[fields.length - 1] = false
    },
    instrText: () => {
      isOrder = true
    },
    checkBox: () => {
      form.isBox = true
    },
    default: (attribute) => {
      form.isTicked = isOn(attribute('val'))
    },
    checked: (attribute) => {
      form.isTicked = isOn(attribute('val'))
    },
    result: (attribute) => {
      form.chosen = Number(attribute('val'))
    },
    listEntry: (attribute) => form.entries.push(attribute('val')),
    ruby: () => {
      ruby = { rt: '', rubyBase: '' }
    },
  }

  /** What is written for a whole element. */
  const instead: Readonly<Record<string, () => string>> = {
    t: () => (fields.includes(true) ? '' : withSymbols(since(start), font)),
    sym: () => (sign ? textElement(sign) : since(start)),
    cr: () => '<br/>',
    dstrike: () => since(start).replaceAll('dstrike', 'strike'),
    ptab: () => '<tab/>',
    noBreakHyphen: () => textElement('-'),
    instrText: () => {
      isOrder = false
      return ''
    },
    fldChar: () => {
      const shown = form.isBox ? (form.isTicked ? '☒' : '☐') : (form.entries[form.chosen] ?? drawn)
      return shown ? textElement(shown) : ''
    },
    ruby: () => textElement(withReading(ruby!.rubyBase!, ruby!.rt!)),
  }

  parser.on('opentag', ({ name: fullName, attributes }) => {
    const name = localName(fullName)
    if (ruby) {
      if (name in ruby) rubyPart = name
      return
    }
    if (wrappers.has(name)) write(tagStart(), '')
    if (name in instead) start = tagStart()
    opened[name]?.(
      (wanted) => Object.entries(attributes).find(([name]) => localName(name) === wanted)?.[1] ?? '',
    )
  })
  parser.on('text', (text) => {
    if (ruby && rubyPart) ruby[rubyPart] += text.trim()
    if (isOrder) order += text
  })
  parser.on('closetag', ({ name: fullName }) => {
    const name = localName(fullName)
    if (name === rubyPart) rubyPart = ''
    if (ruby && name !== 'ruby') return
    if (wrappers.has(name)) write(tagStart(), '')
    if (name in instead) write(start, instead[name]!())
    if (name === 'ruby') ruby = undefined
    // A field without an end doesn't swallow the rest of the text.
    if (name === 'p') fields.fill(false)
  })
  if (xml) parser.write(xml).close()
  return written + xml.slice(done)
}
