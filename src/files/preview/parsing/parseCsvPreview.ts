import { clipPreviewGrid, mostPreviewRows } from './clipPreviewGrid.ts'
import { csvRows, guessDelimiter } from './csvRows.ts'
import { decodePreviewText } from './decodePreviewText.ts'
import type { TablePreview } from './messages.ts'

/** Excel's own way to name what stands between the cells. It doesn't count as a row. */
const namedDelimiter = /^sep=(.)\n/i
/** `="00123"` keeps Excel from taking it for a number. */
const forcedText = /^="([^"]*)"$/

export async function parseCsvPreview(file: Blob): Promise<TablePreview> {
  const decoded = decodePreviewText(new Uint8Array(await file.arrayBuffer()))
  // Some programs end the head in another way than the rows, which would become a single one.
  const text = decoded.text.replace(/\r{1,2}\n|\r/g, '\n')
  const [naming = '', named] = namedDelimiter.exec(text) ?? []
  const first: string[][] = []
  const numbers: number[] = []
  let line = 0
  const total = { rows: 0, cols: 0 }
  const written = text.slice(naming.length)
  // Row by row: a long file as a table of its own would take ten times its size.
  for (const cells of csvRows(written, named ?? guessDelimiter(written))) {
    line++
    if (!cells.join('').trim()) continue
    if (total.rows < mostPreviewRows) {
      first.push(cells)
      numbers.push(line)
    }
    total.rows++
    total.cols = Math.max(total.cols, cells.length)
  }
  const { rows, cols, clipped } = clipPreviewGrid(total)
  const row = (cells: readonly string[]) =>
    Array.from({ length: cols }, (_, column) => (cells[column] ?? '').replace(forcedText, '$1'))
  return {
    kind: 'csv',
    sheetNames: [],
    sheet: 0,
    rows: first.slice(0, rows).map(row),
    numbers: numbers.slice(0, rows),
    clipped,
    total,
  }
}
