import { parse } from 'papaparse'
import { clipPreviewGrid, mostPreviewRows } from './clipPreviewGrid.ts'
import { decodePreviewText } from './decodePreviewText.ts'
import type { TablePreview } from './messages.ts'

const sampleLength = 8192

const guessCsvDelimiter = (sample: string) =>
  parse(sample, { preview: 20, skipEmptyLines: 'greedy' }).meta.delimiter

/** Excel's own way to name what stands between the cells. It doesn't count as a row. */
const namedDelimiter = /^sep=(.)\n/i

export async function parseCsvPreview(file: Blob): Promise<TablePreview> {
  const decoded = decodePreviewText(new Uint8Array(await file.arrayBuffer()))
  // Some programs end the head in another way than the rows, which would become a single one.
  const text = decoded.text.replace(/\r{1,2}\n|\r/g, '\n')
  const [naming = '', named] = namedDelimiter.exec(text) ?? []
  const first: unknown[][] = []
  const numbers: number[] = []
  let line = 0
  const total = { rows: 0, cols: 0 }
  parse<unknown>(text.slice(naming.length), {
    delimiter: named ?? guessCsvDelimiter(text.slice(0, sampleLength)),
    // Row by row: a long file as a table of its own would take ten times its size.
    step({ data }) {
      line++
      if (!Array.isArray(data) || !data.join('').trim()) return
      if (total.rows < mostPreviewRows) {
        first.push(data)
        numbers.push(line)
      }
      total.rows++
      total.cols = Math.max(total.cols, data.length)
    },
  })
  const { rows, cols, clipped } = clipPreviewGrid(total)
  const row = (cells: readonly unknown[]) =>
    Array.from({ length: cols }, (_, column) => String(cells[column] ?? ''))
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
