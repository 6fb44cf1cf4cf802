import { Store } from '#shared/Store.ts'
import { nextOpening } from '../layers/laterPages.ts'
import { askBefore, type LeaveQuestion, LeaveQuestions } from '../layers/leaving.ts'

/** A page that stands open, from when it came until it goes. */
export class Visit {
  readonly number = nextOpening()
  /** When it was opened last, which may have been more than once. */
  openedAt = this.number
  /** What would be lost with the page, or with anything that stands in it. */
  readonly questions = new LeaveQuestions()
  /** What Back has to ask. */
  readonly onBack = new LeaveQuestions()

  /** Asks whoever leaves it, by Back or for elsewhere; the answer withdraws the question. */
  ask(question: LeaveQuestion) {
    const stops = [this.onBack.add(question), this.questions.add(question)]
    return () => {
      for (const stop of stops) stop()
    }
  }
}

/** The pages that lie over a list, the deepest last. Only they know what is open; `PageStack` draws them. */
export class OpenPages<Page> extends Store<{ open: readonly Page[] }> {
  readonly #visits = new Map<string, Visit>()

  constructor(
    /** Two pages with the same name are one: opened again it comes to light and hears what is wanted now. */
    readonly nameOf: (page: Page) => string,
  ) {
    super({ open: [] })
  }

  /** Opens a page over all others; what lies over one that is open already makes room, or asks first. */
  open = (page: Page, hear?: (isDone: boolean) => void) => {
    const { open } = this.snapshot()
    const at = this.#placeOf(page)
    this.arrange([...(at < 0 ? open : open.slice(0, at)), page], hear)
  }

  /** Opens a page from a row of another one, or of the list. Whatever lay over that place makes room, or asks first. */
  openFrom = (from: Page | undefined, page: Page) => {
    const below = from === undefined ? [] : this.snapshot().open.slice(0, this.#placeOf(from) + 1)
    this.arrange([...below, page])
  }

  /** Leaves exactly these open, in this order. One that stays is as it was; one that goes may ask first. */
  arrange = (open: readonly Page[], hear = (_isDone: boolean) => {}) => {
    const now = this.snapshot()
    const stays = new Set(open.map(this.nameOf))
    const gone = now.open.filter((page) => !stays.has(this.nameOf(page)))
    askBefore(this.#questionsOf(gone), (isFree) => {
      const isDone = isFree && this.snapshot() === now
      if (isDone) {
        const top = open.at(-1)
        const known = top !== undefined && this.#visits.get(this.nameOf(top))
        if (known) known.openedAt = nextOpening()
        this.change({ open })
      }
      hear(isDone)
    })
  }

  /** What would be lost if all pages closed. */
  get questions() {
    return this.#questionsOf(this.snapshot().open)
  }

  /** Closes all other pages without asking, for what they were about is gone. */
  keep = (isKept: (page: Page) => boolean) => {
    const { open } = this.snapshot()
    const kept = open.filter(isKept)
    if (kept.length < open.length) this.change({ open: kept })
  }

  /** Closes a page with all that lies over it, without asking. */
  close = (page: Page) => {
    const at = this.#placeOf(page)
    if (at >= 0) this.change({ open: this.snapshot().open.slice(0, at) })
  }

  closeAll = () => this.keep(() => false)

  /** Leaves the page on top for somebody who goes back: it may ask first. `go` does it, by closing the page in the end. */
  leave = (visit: Visit, go = () => this.#end(visit)) =>
    askBefore(visit.onBack.all, (isFree) => {
      if (isFree && this.isOnTop(visit)) go()
    })

  isOnTop(visit: Visit) {
    const top = this.snapshot().open.at(-1)
    return top !== undefined && this.visitOf(top) === visit
  }

  /** The same page opened once more is another visit. */
  visitOf = (page: Page) => this.#visits.get(this.nameOf(page))!

  protected override change({ open }: { open: readonly Page[] }) {
    const names = new Set(open.map(this.nameOf))
    for (const [name, visit] of this.#visits) {
      if (names.has(name)) continue
      visit.questions.isOver = true
      this.#visits.delete(name)
    }
    for (const name of names) {
      if (!this.#visits.has(name)) this.#visits.set(name, new Visit())
    }
    super.change({ open })
  }

  #end = (visit: Visit) => this.keep((page) => this.visitOf(page) !== visit)

  #placeOf(page: Page) {
    const name = this.nameOf(page)
    return this.snapshot().open.findIndex((other) => this.nameOf(other) === name)
  }

  #questionsOf = (pages: readonly Page[]) =>
    [...pages].reverse().flatMap((page) => this.visitOf(page).questions.all)
}
