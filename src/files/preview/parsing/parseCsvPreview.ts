import { parse } from 'papaparse'
import { clipPreviewGrid, mostPreviewRows } from './clipPreviewGrid.ts'
import { decodePreviewText } from './decodePreviewText.ts'
import type { TablePreview } from './messages.ts'

const sampleLength = 8192

const guessCsvDelimiter = (sample: string) => parse(sample, { preview: 20 }).meta.delimiter

export async function parseCsvPreview(file: Blob): Promise<TablePreview> {
  const { text } = decodePreviewText(new Uint8Array(await file.arrayBuffer()))
  const first: unknown[][] = []
  const total = { rows: 0, cols: 0 }
  parse<unknown>(text, {
    delimiter: guessCsvDelimiter(text.slice(0, sampleLength)),
    skipEmptyLines: 'greedy',
    // Row by row: a long file as a table of its own would take ten times its size.
    step({ data }) {
      if (!Array.isArray(data)) return
      if (total.rows < mostPreviewRows) first.push(data)
      total.rows++
      total.cols = Math.max(total.cols, data.length)
    },
  })
  const { rows, cols, clipped } = clipPreviewGrid(total)
  const row = (cells: readonly unknown[]) =>
    Array.from({ length: cols }, (_, column) => String(cells[column] ?? ''))
  return { kind: 'csv', sheetNames: [], sheet: 0, rows: first.slice(0, rows).map(row), clipped, total }
}
