/** From where to where something reaches below the beginning of the list. */
export interface Stretch {
  top: number
  bottom: number
}

export interface Part<Row> {
  key: string
  title?: string
  rows: readonly Row[]
}

interface DrawnPart<Row> {
  part: Part<Row>
  /** Its rows from this place to the other are drawn. */
  from: number
  to: number
  /** The room that the others take up before and behind them. */
  before: number
  after: number
}

const partHeadHeight = 28
const partGap = 20

/** Which rows of a list on cards lie in the stretch. All its cards are drawn, for there are few. */
export function drawnRows<Row>(
  parts: readonly Part<Row>[],
  heightOf: (row: Row) => number,
  { top, bottom }: Stretch,
): DrawnPart<Row>[] {
  let end = 0
  return parts.map((part) => {
    if (part.title !== undefined) end += partHeadHeight
    let [from, to, before, after] = [0, 0, 0, 0]
    part.rows.forEach((row, at) => {
      const height = heightOf(row)
      const start = end
      end += height
      if (end <= top) {
        before += height
        from = to = at + 1
      } else if (start < bottom) to = at + 1
      else after += height
    })
    end += partGap
    return { part, from, to, before, after }
  })
}
