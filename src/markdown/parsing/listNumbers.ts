import type { List, ListItem } from 'mdast'
import type { Extension } from 'mdast-util-from-markdown'

declare module 'mdast' {
  interface ListItemData {
    /** The number that somebody has given it. */
    written?: number
  }
}

export const listNumbers: Extension = {
  enter: {
    listItemValue(token) {
      const [list, item] = this.stack.slice(-2) as [List, ListItem]
      const written = Number.parseInt(this.sliceSerialize(token), 10)
      list.start ??= written
      item.data = { written }
    },
  },
}

/** The numbers that are shown: "1. 1. 1." is counted, "301. 305. 310." stays, and so do two days of a tenth month. */
export function numbersOf({ children, start }: List): number[] {
  let before = (start ?? 1) - 1
  let shown = before
  return children.map(({ data }) => {
    const written = data?.written ?? before + 1
    const isNext = (written === before && written < 2) || written === before + 1
    before = written
    shown = isNext ? shown + 1 : written
    return shown
  })
}
