import { SaxesParser } from 'saxes'

/** Where a text is cut. In a table, the piece before it must end the table, and the one behind it must begin it anew. */
interface Cut {
  at: number
  closing?: string
  opening?: string
}

const pieceLength = 50_000
/** A table up to here stays whole: where it is cut, its columns may change. */
const longestTable = 2 * pieceLength
const longestTableHead = 10_000

/** The blocks of a Word text in pieces of about one length; each is a body that could stand alone. */
export function cutBody(xml: string) {
  const { start, cuts, measures, closing } = outlineOf(xml)
  const chosen = choose(cuts, start)
  const pieceAt = (index: number) => {
    const before = chosen[index - 1]
    const { at, closing = '' } = chosen[index]!
    return (before?.opening ?? '') + xml.slice(before?.at ?? start, at) + closing
  }
  return {
    count: chosen.length,
    pieceAt,
    documentOf: (piece: string) => xml.slice(0, start) + piece + measures + closing,
  }
}

const isNamed = (name: string, wanted: string) => name === wanted || name.endsWith(`:${wanted}`)

/** Where the text begins, where it can be cut, and what stands behind it. */
function outlineOf(xml: string) {
  const parser = new SaxesParser()
  const cuts: Cut[] = []
  let depth = 0
  let start = 0
  let last = ''
  /** What the present block has of rows, and where the first one begins. */
  let rows: number[] = []
  let headEnd = 0
  const blockStart = () => cuts.at(-1)?.at ?? start
  parser.on('opentag', () => {
    depth++
    if (depth === 2) start = parser.position
    if (depth === 3) [rows, headEnd] = [[], parser.position]
  })
  parser.on('closetag', ({ name }) => {
    depth--
    if (depth === 3 && isNamed(name, 'tr')) rows.push(parser.position)
    else if (depth === 3 && !rows.length) headEnd = parser.position
    if (depth !== 2) return
    const from = blockStart()
    const isCut =
      isNamed(name, 'tbl') && parser.position - from > longestTable && headEnd - from <= longestTableHead
    if (isCut) {
      const [closing, opening] = [`</${name}>`, xml.slice(from, headEnd)]
      cuts.push(...rows.slice(0, -1).map((at) => ({ at, closing, opening })))
    }
    cuts.push({ at: parser.position })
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
  const last = cuts.at(-1) ?? { at: start }
  return chosen.at(-1) === last ? chosen : [...chosen, last]
}
