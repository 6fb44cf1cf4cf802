import { type Clock, systemClock } from '#platform/clock.ts'
import { isUnconfirmed } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import type { AskAssistant } from './AssistantAnswer.ts'
import { type MemoryEntry, type MemoryListing, readMemories, readMemoryListing } from './assistantRecords.ts'

const searchDelayMs = 250
const mostListed = 200

interface MemoryView {
  /** Nothing until it has come, null when the computer can't give it. */
  listing?: MemoryListing | null
  /** What the newest search has found, null when the computer couldn't say. */
  found?: readonly MemoryEntry[] | null
  isSearching: boolean
  isDeleting: boolean
}

/** What an assistant remembers for good. */
export class AssistantMemory extends Store<MemoryView> {
  #loads = 0
  #searches = 0
  #query = ''
  #cancelSearch = () => {}

  constructor(
    private readonly ask: AskAssistant,
    private readonly clock: Clock = systemClock,
  ) {
    super({ isSearching: false, isDeleting: false })
  }

  /** Answers with the computer's list, if it has come; a later reading may be the one that is shown. */
  load = async () => {
    if (this.snapshot().found === null) void this.searchAgain()
    const load = ++this.#loads
    const listing = await this.ask('memory.list', { limit: mostListed }).then(readMemoryListing, () => null)
    if (load === this.#loads) this.change({ listing: listing ?? this.snapshot().listing ?? null })
    return listing
  }

  /** Looks for it soon, unless more is typed; an empty text ends the search. */
  search = (text: string) => {
    const query = text.trim()
    if (query === this.#query) return
    this.#query = query
    this.#searches++
    this.#cancelSearch()
    if (query) this.#cancelSearch = this.clock.after(searchDelayMs, this.searchAgain)
    else this.change({ found: undefined, isSearching: false })
  }

  searchAgain = async () => {
    const search = ++this.#searches
    this.change({ isSearching: true })
    const found = await this.ask('memory.search', { query: this.#query }).then(readMemories, () => null)
    if (search === this.#searches) this.change({ found, isSearching: false })
  }

  leave = () => this.#cancelSearch()

  /** Throws what the computer has against it. */
  delete = async (id: string) => {
    this.change({ isDeleting: true })
    try {
      await this.ask('memory.delete', { id }).catch(async (error) => {
        if (!isUnconfirmed(error) || !(await this.#hasGone(id))) throw error
      })
      const { found, listing } = this.snapshot()
      const without = (entries: readonly MemoryEntry[]) => entries.filter((entry) => entry.id !== id)
      this.change({
        found: found && without(found),
        listing: listing && { ...listing, entries: without(listing.entries), total: listing.total - 1 },
      })
      // What is being searched for may still have it.
      if (this.snapshot().isSearching) void this.searchAgain()
      await this.load()
    } finally {
      this.change({ isDeleting: false })
    }
  }

  /** What the computer has done without a word shows in its list, unless that is only a part. */
  async #hasGone(id: string) {
    const listing = await this.load()
    if (!listing) return false
    const { entries, total } = listing
    return total <= entries.length && entries.every((entry) => entry.id !== id)
  }
}
