interface Gap {
  from: number
  to: number
  /** How many are hidden up to its end. */
  hidden: number
}

/** The rows or columns of a sheet without those that its sender has hidden. All are counted from 0. */
export class ShownLines {
  readonly #gaps: Gap[] = []

  /** To be told in the sheet's order. */
  hide(line: number, count = 1) {
    const last = this.#gaps.at(-1)
    const hidden = (last?.hidden ?? 0) + count
    if (last?.to === line) Object.assign(last, { to: line + count, hidden })
    else this.#gaps.push({ from: line, to: line + count, hidden })
  }

  /** How many are shown before a line: that is its own place, unless it is hidden. */
  countBefore(line: number): number {
    const gap = this.#gaps.findLast(({ from }) => from < line)
    return gap ? Math.max(line, gap.to) - gap.hidden : line
  }

  /** The place of a line among those that are shown. */
  placeOf(line: number): number | undefined {
    const place = this.countBefore(line)
    return this.countBefore(line + 1) > place ? place : undefined
  }

  /** The lines that stand at some places. */
  linesFrom(start: number, count: number): number[] {
    let next = 0
    return Array.from({ length: count }, (_, index) => {
      const place = start + index
      while (next < this.#gaps.length && this.#gaps[next]!.to - this.#gaps[next]!.hidden <= place) next++
      return place + (this.#gaps[next - 1]?.hidden ?? 0)
    })
  }
}
