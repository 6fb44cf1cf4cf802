import { isUnconfirmed } from '#relay/errors.ts'
import { hostDrafts } from '../hostDrafts.ts'

interface List<Row> {
  /** As far as the phone knows it. */
  known: () => readonly Row[]
  read: () => Promise<readonly Row[]>
  /** Where the phone keeps an addition of that name for as long as its answer is uncertain. */
  draftId: (name: string) => string
}

/** What is being added, be it by a page that was left since. */
const underWay = new Map<string, Promise<void>>()

/**
 * Adds things to a list on a computer. After a lost answer the list is read before the same is added again, also when
 * the page was left or the app started anew meanwhile. The same addition waits for the one that is under way.
 */
export class SureAdditions<Row extends { id: string }> {
  constructor(private readonly list: List<Row>) {}

  /** Fails unless it is there. The name tells it from other additions. */
  add(name: string, isIt: (row: Row) => boolean, ask: () => Promise<unknown>) {
    const place = this.list.draftId(name)
    const adding = underWay.get(place) ?? this.#add(place, isIt, ask).finally(() => underWay.delete(place))
    underWay.set(place, adding)
    return adding
  }

  async #add(place: string, isIt: (row: Row) => boolean, ask: () => Promise<unknown>) {
    const { known, read } = this.list
    const open = hostDrafts.get(place)?.before?.split('\n')
    const before = open ?? known().map(({ id }) => id)
    const isThere = async () => (await read()).some((row) => !before.includes(row.id) && isIt(row))
    if (!open || !(await isThere())) {
      hostDrafts.keep(place, { before: before.join('\n') })
      try {
        await ask()
      } catch (error) {
        const isUncertain = isUnconfirmed(error)
        if (!isUncertain) hostDrafts.drop(place)
        if (!isUncertain || !(await isThere().catch(() => false))) throw error
      }
    }
    hostDrafts.drop(place)
  }
}
