import { Store } from '#shared/Store.ts'

/** Answers whether a page may be left; a promise while the user is being asked. */
export type LeaveQuestion = () => boolean | Promise<boolean>

/** The pages that lie over a list, the deepest last. Only they know what is open; `PageStack` draws them. */
export class OpenPages<Page> extends Store<{ open: readonly Page[] }> {
  readonly #questions = new Map<string, LeaveQuestion>()

  constructor(
    /** Two pages with the same name are one: opened again it comes to light and hears what is wanted now. */
    readonly nameOf: (page: Page) => string,
  ) {
    super({ open: [] })
  }

  /** Opens a page over all others; what lies over one that is open already makes room. */
  open = (page: Page) => {
    const { open } = this.snapshot()
    const at = this.#placeOf(page)
    this.change({ open: [...(at < 0 ? open : open.slice(0, at)), page] })
  }

  /** Opens a page from a row of another one, or of the list. Whatever lay over that place makes room, or asks first. */
  openFrom = (from: Page | undefined, page: Page) => {
    const { open } = this.snapshot()
    const below = from === undefined ? [] : open.slice(0, this.#placeOf(from) + 1)
    const next = [...below, page]
    const go = () => this.change({ open: next })
    const top = open.at(-1)
    const stays = top === undefined || next.some((other) => this.nameOf(other) === this.nameOf(top))
    if (stays) go()
    else this.leave(top, go)
  }

  /** Closes a page with all that lies over it. */
  close = (page: Page) => {
    const at = this.#placeOf(page)
    if (at >= 0) this.change({ open: this.snapshot().open.slice(0, at) })
  }

  /** Leaves exactly these open, in this order, without asking; one that stays is as it was. */
  arrange = (open: readonly Page[]) => this.change({ open })

  closeAll = () => {
    if (this.snapshot().open.length > 0) this.change({ open: [] })
  }

  /** Closes a page for somebody who goes elsewhere: it may ask first. `go` does it, by closing the page in the end. */
  leave(page: Page, go = () => this.close(page)) {
    const answer = this.#questions.get(this.nameOf(page))?.() ?? true
    if (answer === true) return go()
    if (answer) void answer.then((yes) => yes && this.snapshot().open.at(-1) === page && go())
  }

  asksFirst = (page: Page) => this.#questions.has(this.nameOf(page))

  /** Has a page ask before it is left; the answer ends that. */
  ask(name: string, question: LeaveQuestion) {
    this.#questions.set(name, question)
    return () => {
      if (this.#questions.get(name) === question) this.#questions.delete(name)
    }
  }

  #placeOf(page: Page) {
    const name = this.nameOf(page)
    return this.snapshot().open.findIndex((other) => this.nameOf(other) === name)
  }
}
