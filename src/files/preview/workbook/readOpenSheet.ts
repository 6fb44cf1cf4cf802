/*
 * Turns the XML of an open-format workbook into one page of texts, in a single pass over its
 * elements. Opening tags set how often a column, row or cell repeats, text gathers in the current
 * cell, and closing tags move the position on by those counts. Positions count hidden lines too,
 * and ShownLines turns them into places on the page. Table styles have to come before the sheets,
 * and a sheet's columns before its rows, since the later ones look up the earlier.
 */
import { xmlEventStream } from '../archive/xmlEventStream.ts'
import { PreviewError } from '../PreviewError.ts'
import { extended } from './readCells.ts'
import type { SheetPage } from './readXlsxPage.ts'
import { ShownLines } from './ShownLines.ts'

/**
 * A missing, unreadable, zero or negative count gives 1, so a position moves on at each element.
 */
const timesIn = (count: string | undefined) => Math.max(1, Number.parseInt(count ?? '', 10) || 1)
/** Scripts often leave out the words that show a value. */
const valueIn = (cell: Readonly<Record<string, string>>) =>
  cell.value ?? cell['date-value'] ?? cell['boolean-value'] ?? cell['string-value'] ?? uncalculated(cell)
/** "of:=SUM([.B2:.B3])" is "=SUM(B2:B3)". What has a type has been calculated. */
const uncalculated = ({ formula = '', 'value-type': type }: Readonly<Record<string, string>>) =>
  type ? '' : formula.replace(/^\w+:/, '').replace(/\[\.?|\]|(:)\./g, '$1')
const isCell = (name: string | undefined) => name === 'table-cell' || name === 'covered-table-cell'
/**
 * The count comes from the file, so it is capped before the string is made; extended checks the
 * length only afterwards.
 */
const mostSpaces = 100

/** What is only folded away in a group is shown: its reader can unfold it. */
const isHidden = (
  name: string,
  { visibility }: Readonly<Record<string, string>>,
  around: readonly string[],
) => visibility === 'filter' || (visibility === 'collapse' && !around.includes(`${name}-group`))

/**
 * Reads the beginning of a sheet of the open format as texts. A few letters of such a file repeat a row a billion times:
 * what isn't shown is counted, but never made.
 */
export function readOpenSheet(
  content: Uint8Array,
  wanted: number,
  page: { rows: number; cols: number },
): Omit<SheetPage, 'offset' | 'colOffset' | 'clipped'> {
  let isIllustrated = false
  const sheetNames: string[] = []
  const hiddenStyles = new Set<string>()
  let style = ''
  let isWanted = false
  let rows: string[][] = []
  let total = { rows: 0, cols: 0 }
  let shown = { rows: new ShownLines(), columns: new ShownLines() }
  let columns = 0
  let row = { at: 0, times: 1, cells: [] as string[], isBlank: true }
  let cell = { at: 0, times: 1, text: '', value: '' }
  /** The elements around what is being read. */
  const path: string[] = []
  /** How deep the cell's own words lie; its notes and drawings have some as well. */
  let paragraph = 0

  const write = (text: string) => {
    if (paragraph && isWanted) cell.text = extended(cell.text, text)
  }
  // A cell without text only moves the position, so blank cells repeated to the sheet's edge don't
  // widen the total. With column 3 hidden, a cell at 2 that repeats 3 times goes from
  // countBefore(2) = 2 to countBefore(5) = 4 and fills places 2 and 3.
  const endCell = () => {
    const next = cell.at + cell.times
    const text = cell.text || cell.value
    if (text) {
      row.isBlank = false
      const [start, end] = [shown.columns.countBefore(cell.at), shown.columns.countBefore(next)]
      if (end > start) total.cols = Math.max(total.cols, end)
      for (let at = start; at < Math.min(end, page.cols); at++) row.cells[at] = text
    }
    cell = { at: next, times: 1, text: '', value: '' }
  }
  // Blank rows count only once a filled one follows. Repeated rows share one array of cells, so it
  // must not be written to after this; the next row gets its own.
  const endRow = () => {
    const next = row.at + row.times
    const [start, end] = [shown.rows.countBefore(row.at), shown.rows.countBefore(next)]
    if (!row.isBlank && end > start) {
      total.rows = end
      for (let at = start; at < Math.min(end, page.rows); at++) rows[at] = row.cells
    }
    row = { at: next, times: 1, cells: [], isBlank: true }
    cell = { at: 0, times: 1, text: '', value: '' }
  }

  const read = xmlEventStream({
    open(name, attributes) {
      if (name === 'style') style = attributes.name ?? ''
      else if (name === 'table-properties' && attributes.display === 'false') hiddenStyles.add(style)
      else if (name === 'table') {
        const isShown = !hiddenStyles.has(attributes['style-name'] ?? '')
        // Where there are fewer sheets, the last one is read.
        isWanted = isShown && sheetNames.length <= Math.max(0, wanted)
        // Each shown sheet up to the wanted one starts afresh here, so what remains is the last of
        // them.
        if (isWanted) {
          rows = []
          total = { rows: 0, cols: 0 }
          shown = { rows: new ShownLines(), columns: new ShownLines() }
          columns = row.at = 0
          isIllustrated = false
        }
        if (isShown) sheetNames.push(attributes.name ?? '')
      } else if (name === 'table-column' && isWanted) {
        const times = timesIn(attributes['number-columns-repeated'])
        if (isHidden(name, attributes, path)) shown.columns.hide(columns, times)
        columns += times
      } else if (name === 'table-row') {
        row.times = timesIn(attributes['number-rows-repeated'])
        if (isWanted && isHidden(name, attributes, path)) shown.rows.hide(row.at, row.times)
      } else if (isCell(name)) {
        cell.times = timesIn(attributes['number-columns-repeated'])
        if (isWanted) cell.value = extended('', valueIn(attributes))
      } else if (name === 'p' && isCell(path.at(-1))) {
        // The path doesn't hold this element yet, so its length is what close finds again after
        // taking it off. It has to be set before the line break below, which write would drop
        // otherwise.
        paragraph = path.length
        cell.value = ''
        if (cell.text) write('\n')
      } else if (name === 's') write(' '.repeat(Math.min(mostSpaces, timesIn(attributes.c))))
      else if (name === 'tab') write('\t')
      else if (name === 'line-break') write('\n')
      else if (name === 'frame' && isWanted) isIllustrated = true
      path.push(name)
    },
    text: (text) => write(text.replace(/[ \t\r\n]+/g, ' ')),
    close(name) {
      path.pop()
      if (path.length === paragraph) paragraph = 0
      if (isWanted && isCell(name)) endCell()
      if (isWanted && name === 'table-row') endRow()
    },
  })
  read(content, true)

  if (!sheetNames.length) throw new PreviewError('空工作簿')
  const size = { rows: Math.min(total.rows, page.rows), cols: Math.min(total.cols, page.cols) }
  // The numbers are the sheet's own, with hidden rows counted: if only the second row is hidden,
  // they run 1, 3, 4.
  return {
    sheetNames,
    sheet: Math.min(Math.max(0, wanted), sheetNames.length - 1),
    rows: Array.from({ length: size.rows }, (_, line) =>
      Array.from({ length: size.cols }, (_, column) => rows[line]?.[column] ?? ''),
    ),
    numbers: shown.rows.linesFrom(0, size.rows).map((row) => row + 1),
    total,
    isIllustrated,
  }
}
