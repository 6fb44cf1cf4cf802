import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import type { DiscussionSync } from './DiscussionSync.ts'

const longestSearch = 512
const pauseMs = 180

interface View {
  isOpen: boolean
  text: string
  /** The comments found, as long as something is searched for. */
  hits: DiscussionSync | undefined
}

const closed: View = { isOpen: false, text: '', hits: undefined }

/** The search in a discussion, which itself stays as it is meanwhile. */
export class CommentSearch extends Store<View> {
  #cancel = () => {}
  #query = ''

  constructor(
    private readonly clock: Clock,
    private readonly ask: (query: string) => DiscussionSync,
  ) {
    super(closed)
  }

  toggle = () => (this.snapshot().isOpen ? this.close() : this.change({ isOpen: true }))

  close = () => {
    this.#cancel()
    this.#query = ''
    this.change(closed)
  }

  type = (typed: string) => this.change({ text: firstCodePoints(typed, longestSearch) })

  search = (typed: string) => {
    this.type(typed)
    const query = this.snapshot().text.trim()
    this.#cancel()
    this.#cancel = this.clock.after(pauseMs, () => this.#apply(query))
  }

  #apply(query: string) {
    if (query === this.#query) return
    this.#query = query
    const hits = query ? this.ask(query) : undefined
    this.change({ hits })
    void hits?.read()
  }
}
