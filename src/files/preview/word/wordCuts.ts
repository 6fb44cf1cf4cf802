import { SaxesParser } from 'saxes'
import { isNamed, WordScale } from './WordScale.ts'

/** Where a text is cut. In a table, the piece before it must end the table, and the one behind it must begin it anew. */
interface Cut {
  at: number
  /** How much there is to draw up to here. */
  weight: number
  closing?: string
  opening?: string
}

const pieceLength = 50_000
/** A table up to here stays whole: where it is cut, its columns may change. */
const longestTable = 2 * pieceLength
const longestTableHead = 10_000

/** The blocks of a Word text in pieces of about one length; each is a text that could stand alone. */
export function cutBody(xml: string) {
  const { start, cuts, measures, closing } = outlineOf(xml)
  const around = (blocks: string) => xml.slice(0, start) + blocks + measures + closing
  const chosen = choose(cuts, start)
  const pieces = chosen.map(({ at, weight, closing = '' }, index) => {
    const before = chosen[index - 1]
    return {
      xml: () => around((before?.opening ?? '') + xml.slice(before?.at ?? start, at) + closing),
      weight: weight - (before?.weight ?? 0),
    }
  })
  return { pieces, around }
}

/** Where the text begins, where it can be cut, and what stands behind it. */
function outlineOf(xml: string) {
  const parser = new SaxesParser()
  const scale = new WordScale()
  const cuts: Cut[] = []
  let depth = 0
  let start = 0
  let last = ''
  /** What the present block has of rows, and where the first one begins. */
  let rows: Pick<Cut, 'at' | 'weight'>[] = []
  let headEnd = 0
  const blockStart = () => cuts.at(-1)?.at ?? start
  parser.on('text', (text) => scale.text(text))
  parser.on('opentag', ({ name }) => {
    scale.open(name)
    depth++
    if (depth === 2) start = parser.position
    if (depth === 3) [rows, headEnd] = [[], parser.position]
  })
  parser.on('closetag', ({ name }) => {
    scale.close(name)
    depth--
    const here = { at: parser.position, weight: scale.weight }
    if (depth === 3 && isNamed(name, 'tr')) rows.push(here)
    else if (depth === 3 && !rows.length) headEnd = parser.position
    if (depth !== 2) return
    const from = blockStart()
    const isCut =
      isNamed(name, 'tbl') && parser.position - from > longestTable && headEnd - from <= longestTableHead
    if (isCut) {
      const [closing, opening] = [`</${name}>`, xml.slice(from, headEnd)]
      cuts.push(...rows.slice(0, -1).map((row) => ({ ...row, closing, opening })))
    }
    cuts.push(here)
    last = name
  })
  parser.write(xml).close()
  const end = blockStart()
  // The measures of the page come last, and hold for every piece.
  if (isNamed(last, 'sectPr')) cuts.pop()
  return { start, cuts, measures: xml.slice(blockStart(), end), closing: xml.slice(end) }
}

function choose(cuts: readonly Cut[], start: number) {
  const chosen: Cut[] = []
  for (const cut of cuts) if (cut.at - (chosen.at(-1)?.at ?? start) >= pieceLength) chosen.push(cut)
  const last = cuts.at(-1) ?? { at: start, weight: 0 }
  return chosen.at(-1) === last ? chosen : [...chosen, last]
}
