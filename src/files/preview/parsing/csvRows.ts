/** The rows of a text whose lines end with "\n", as long as somebody takes them. */
export function* csvRows(text: string, delimiter: string): Generator<string[]> {
  let row: string[] = []
  for (let at = 0; at < text.length; at++) {
    const closing = text[at] === '"' ? closingQuote(text, at, delimiter) : undefined
    const end = closing?.end ?? endOfWords(text, at, delimiter)
    row.push(closing ? text.slice(at + 1, closing.at).replaceAll('""', '"') : text.slice(at, end))
    at = end
    if (text[end] === delimiter && end < text.length - 1) continue
    yield row
    row = []
  }
}

function endOfWords(text: string, from: number, delimiter: string) {
  let end = from
  while (end < text.length && text[end] !== delimiter && text[end] !== '\n') end++
  return end
}

/**
 * Where a cell ends that stands in quotes. Those of `"超人"剃须刀` enclose only a part of it: they are letters like any
 * other, and no cell takes in the rest of the file.
 */
function closingQuote(text: string, opening: number, delimiter: string) {
  let at = text.indexOf('"', opening + 1)
  while (at >= 0 && text[at + 1] === '"') at = text.indexOf('"', at + 2)
  if (at < 0) return undefined
  let end = at + 1
  while (text[end] === ' ') end++
  return end === text.length || text[end] === delimiter || text[end] === '\n' ? { at, end } : undefined
}

const delimiters = [',', '\t', ';', '|']
const sampleRows = 20

/** What divides the first rows most evenly; the comma, if others do so as well. */
export function guessDelimiter(text: string): string {
  let best = { delimiter: ',', unevenness: Number.POSITIVE_INFINITY }
  for (const delimiter of delimiters) {
    const lengths: number[] = []
    for (const row of csvRows(text, delimiter)) {
      if (row.some((cell) => cell.trim())) lengths.push(row.length)
      if (lengths.length === sampleRows) break
    }
    const cells = lengths.reduce((sum, length) => sum + length, 0)
    const unevenness = lengths.reduce(
      (sum, length, at) => sum + Math.abs(length - (lengths[at - 1] ?? length)),
      0,
    )
    if (cells >= 2 * lengths.length && unevenness < best.unevenness) best = { delimiter, unevenness }
  }
  return best.delimiter
}
