import { cutToUnits } from '#shared/text/codePoints.ts'

/** Some seconds of scrolling; the page lays them out within a moment. */
const mostLetters = 1_000_000
const longestCell = 32_768
const mostSheets = 300
const longestName = 100

/** How long a cell may be, so that all together keep to the budget and as few as possible are cut. */
function lengthToKeep(rows: readonly (readonly string[])[]) {
  const lengths = rows.flatMap((cells) => cells.map(({ length }) => length)).sort((a, b) => a - b)
  let left = mostLetters
  for (const [index, length] of lengths.entries()) {
    const share = left / (lengths.length - index)
    if (length > share) return Math.min(longestCell, Math.floor(share))
    left -= length
  }
  return longestCell
}

/** A small file can say one long text in thousands of cells, and have any number of sheets. */
export function fitTable<Table extends { rows: string[][]; sheetNames: string[] }>(table: Table): Table {
  const longest = lengthToKeep(table.rows)
  const fit = (text: string) => (text.length > longest ? `${cutToUnits(text, longest)}…` : text)
  return {
    ...table,
    rows: table.rows.map((cells) => cells.map(fit)),
    sheetNames: table.sheetNames.slice(0, mostSheets).map((name) => cutToUnits(name, longestName)),
  }
}
