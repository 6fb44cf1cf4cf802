import { SaxesParser } from 'saxes'

type Kind = 'footnote' | 'endnote'

const reference = /<(?:[\w.-]+:)?(footnote|endnote)Reference\b([^<>]*?)(?:\/>|>\s*<\/[^<>]*>)/g
const ownNumber = /<(?:[\w.-]+:)?(?:footnote|endnote)Ref\b[^<>]*?(?:\/>|>\s*<\/[^<>]*>)/g
const idOf = (attributes: string) => /\bid=["']([^"']*)/.exec(attributes)?.[1] ?? ''
/** The text brings a sign of its own. */
const isMarked = (attributes: string) => /\bcustomMarkFollows=["'](?:1|true|on)/.test(attributes)

/** Whoever draws it doesn't look at prefixes. */
const raised = (text: string) => `<rPr><vertAlign val="superscript"/></rPr><t>${text}</t>`
const line = '<p><pPr><pBdr><top val="single" sz="4" color="808080"/></pBdr></pPr></p>'

/** The texts of notes by their ids, and what stands for the prefixes in them. */
function readNotes(xml: string, kind: Kind) {
  const texts = new Map<string, string>()
  const prefixes = new Map<string, string>()
  const parser = new SaxesParser()
  let depth = 0
  let start = 0
  let id = ''
  parser.on('opentag', ({ attributes }) => {
    depth++
    if (depth === 1) {
      for (const [name, value] of Object.entries(attributes))
        if (name.startsWith('xmlns:')) prefixes.set(name, value)
    } else if (depth === 2) {
      start = parser.position
      id = Object.entries(attributes).find(([name]) => /(?:^|:)id$/.test(name))?.[1] ?? ''
    }
  })
  parser.on('closetag', ({ isSelfClosing }) => {
    if (depth === 2 && !isSelfClosing)
      texts.set(`${kind} ${id}`, xml.slice(start, xml.lastIndexOf('</', parser.position - 1)))
    depth--
  })
  if (xml) parser.write(xml).close()
  return { texts, prefixes }
}

/**
 * Writes the numbers of notes into a Word text, counted from its beginning to its end, for each of its pieces is drawn
 * by itself. The notes come back as blocks of the same text, in their order.
 */
export function numberNotes(xml: string, parts: Readonly<Record<Kind, string>>) {
  const known = [readNotes(parts.footnote, 'footnote'), readNotes(parts.endnote, 'endnote')]
  const texts = new Map(known.flatMap(({ texts }) => [...texts]))
  const numbers = new Map<string, string>()
  const blocks: string[] = []
  let count = 0
  const numbered = xml.replace(reference, (_, kind: string, attributes: string) => {
    const name = `${kind} ${idOf(attributes)}`
    const text = texts.get(name)
    if (text === undefined) return ''
    if (!numbers.has(name)) {
      const number = isMarked(attributes) ? '' : String(++count)
      numbers.set(name, number)
      blocks.push(text.replace(ownNumber, raised(number)))
    }
    return raised(numbers.get(name)!)
  })
  const root = /<(?![?!])[^<>]*/.exec(numbered)?.[0] ?? ''
  const missing = known
    .flatMap(({ prefixes }) => [...prefixes])
    .filter(
      ([name], index, all) =>
        !root.includes(`${name}=`) && all.findIndex(([other]) => other === name) === index,
    )
    .map(([name, value]) => ` ${name}="${value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"`)
  return {
    xml: numbered.replace(root, () => root + missing.join('')),
    notes: blocks.length ? line + blocks.join('') : '',
  }
}
