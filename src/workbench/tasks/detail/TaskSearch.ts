import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { SearchMatch } from './searchMatches.ts'

interface View {
  isOpen: boolean
  /** As it is typed. */
  text: string
  /** What is searched for; empty for nothing. */
  query: string
  /** What the relay has found. */
  found: readonly ResultComment[]
  isSearching: boolean
  /** The relay couldn't be asked. */
  hasFailed: boolean
  isListOpen: boolean
  /** The entry that somebody was led to last. */
  active: string | undefined
}

const longestSearch = 200
const pauseMs = 150
const nothing = { query: '', found: [], isSearching: false, hasFailed: false, active: undefined }
const closed: View = { ...nothing, isOpen: false, text: '', isListOpen: false }

/** The search in a task's discussion, which itself stays as it is meanwhile. */
export class TaskSearch extends Store<View> {
  #cancel = () => {}
  /** An answer to an older question counts no more. */
  #asked = 0

  constructor(
    private readonly clock: Clock,
    private readonly ask: (query: string) => Promise<readonly ResultComment[]>,
  ) {
    super(closed)
  }

  toggle = () => (this.snapshot().isOpen ? this.close() : this.change({ isOpen: true }))

  close = () => {
    this.#cancel()
    this.#asked++
    this.change(closed)
  }

  type = (typed: string) => {
    const text = firstCodePoints(typed, longestSearch)
    if (text !== this.snapshot().text) this.change({ text, isListOpen: true, active: undefined })
  }

  search = (typed: string) => {
    this.type(typed)
    const query = this.snapshot().text.trim()
    this.#cancel()
    if (query) this.#cancel = this.clock.after(pauseMs, () => this.#apply(query))
    else {
      this.#asked++
      this.change(nothing)
    }
  }

  openList = () => {
    if (this.snapshot().text.trim()) this.change({ isListOpen: true })
  }

  choose = (active: string) => this.change({ active, isListOpen: false })

  /** Asks again, as something may have come. */
  read = async () => {
    const { query } = this.snapshot()
    if (!query) return
    const number = ++this.#asked
    this.change({ isSearching: true })
    const found = await this.ask(query).catch(() => undefined)
    if (number !== this.#asked) return
    // What was found before is still there.
    this.change({ ...(found && { found }), hasFailed: !found, isSearching: false })
  }

  #apply(query: string) {
    if (query === this.snapshot().query) return
    this.change({ query, found: [], hasFailed: false })
    void this.read()
  }
}

/** The match after the active one, or before it; from the last one on it goes round. */
export function nextMatch(matches: readonly SearchMatch[], active: string | undefined, step: -1 | 1) {
  const at = matches.findIndex(({ id }) => id === active)
  const from = at < 0 && step < 0 ? 0 : at
  return matches.at((from + step) % matches.length)
}
