import { charDisplayWidth } from '#shared/text/fileNameWidth.ts'

export interface TableColumn {
  /** In the width of a small letter. */
  letters: number
  /** Its digits stand under each other. */
  isNumeric: boolean
}

const number = /^[-+(]?\s*(?:[¥$€£]\s*)?[-+]?[\d,]*(?:\d|\.\d+)(?:e[-+]?\d+)?\s*(?:[%)]|万|亿)?$/i
const broadest = /[mw]/i
/** A longer text is broken into lines. */
const mostLetters = 48
/** What stands alone in its row is the title of the whole table: beside it the figures must be in sight. */
const mostLettersOfTitle = 16

function lettersOf(text: string) {
  let letters = 0
  for (const char of text) {
    letters += broadest.test(char) ? 1.7 : charDisplayWidth(char)
    if (letters >= mostLetters) return mostLetters
  }
  return letters
}

/** How broad the columns of a table are. A browser that has to find out by itself looks at every cell first. */
export function tableColumns(rows: readonly (readonly string[])[]): TableColumn[] {
  const isTitle = rows.map((cells) => cells.length > 1 && cells.filter((text) => text.trim()).length === 1)
  return (rows[0] ?? []).map((_, column) => {
    let letters = 0
    let numbers = 0
    let texts = 0
    for (const [row, cells] of rows.entries()) {
      const text = cells[column]!.trim()
      letters = Math.max(letters, Math.min(lettersOf(text), isTitle[row] ? mostLettersOfTitle : mostLetters))
      // A sum that isn't calculated yet stands below numbers.
      if (!row || !text || text.startsWith('=')) continue
      if (number.test(text)) numbers++
      else texts++
    }
    return { letters, isNumeric: numbers > 0 && texts === 0 }
  })
}
