import { isUnconfirmed } from '#relay/errors.ts'

interface List<Row> {
  /** As far as the phone knows it. */
  known: () => readonly Row[]
  read: () => Promise<readonly Row[]>
}

/** Adds things to a list on a computer. After a lost answer the list is read before the same is added again. */
export class SureAdditions<Row extends { id: string }> {
  /** What got no answer, with the rows that were there before it. */
  #open: { name: string; before: ReadonlySet<string> } | undefined

  constructor(private readonly list: List<Row>) {}

  /** Fails unless it is there. The name tells it from other additions. */
  async add(name: string, isIt: (row: Row) => boolean, ask: () => Promise<unknown>) {
    const open = this.#open?.name === name ? this.#open : undefined
    const before = open?.before ?? new Set(this.list.known().map(({ id }) => id))
    const isThere = async () => (await this.list.read()).some((row) => !before.has(row.id) && isIt(row))
    if (!open || !(await isThere())) {
      try {
        await ask()
      } catch (error) {
        this.#open = isUnconfirmed(error) ? { name, before } : undefined
        if (!this.#open || !(await isThere().catch(() => false))) throw error
      }
    }
    this.#open = undefined
  }
}
