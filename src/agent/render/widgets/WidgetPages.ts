import { type Clock, systemClock } from '#platform/clock.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'

const firstHeight = 180
const lowest = 70
const highest = 1400
/** At most twice a second a growing page is loaded anew. */
const restMs = 500
/** A page that hasn't told its height by then is shown as it is. */
const patienceMs = 1500

export interface WidgetPage {
  id: number
  html: string
}

interface WidgetView {
  shown: WidgetPage
  /** Loads out of sight and takes the place of the shown one when it is drawn. */
  next?: WidgetPage
  height: number
  /** It led itself elsewhere, so it was taken away. */
  hasLeft: boolean
}

/** The pages of one widget: while a model writes it, each is followed by a longer one. */
export class WidgetPages extends Store<WidgetView> {
  #wanted: string
  #lastStart: number
  #cancel = () => {}

  constructor(
    html: string,
    private readonly clock: Clock = systemClock,
  ) {
    super({ shown: { id: 0, html }, height: firstHeight, hasLeft: false })
    this.#wanted = html
    this.#lastStart = clock.now()
  }

  get #newest() {
    const { shown, next } = this.snapshot()
    return next ?? shown
  }

  /** `growing`: more is to come, so that this page can wait its turn. */
  write(html: string, growing: boolean) {
    this.#wanted = html
    if (growing) this.#waitForTurn()
    else this.#load()
  }

  /** What a page posted to the app. */
  told(id: number, data: unknown) {
    const told = isRecord(data) ? data.__tovraWidgetHeight : undefined
    const { shown, next } = this.snapshot()
    if (typeof told !== 'number' || !Number.isFinite(told) || id < shown.id) return
    if (next && id !== next.id) return
    this.change({ height: Math.min(highest, Math.max(lowest, Math.round(told))) })
    if (next) this.#show(next)
  }

  left(id: number) {
    if (id === this.#newest.id) this.change({ hasLeft: true })
  }

  dispose = () => this.#cancel()

  #show(next: WidgetPage) {
    this.change({ shown: next, next: undefined })
    this.#waitForTurn()
  }

  #waitForTurn() {
    if (this.snapshot().next) return
    this.#cancel()
    if (this.#wanted === this.#newest.html) return
    const wait = Math.max(0, this.#lastStart + restMs - this.clock.now())
    this.#cancel = this.clock.after(wait, () => this.#load())
  }

  #load() {
    const { id, html } = this.#newest
    if (html === this.#wanted) return
    this.#cancel()
    this.#lastStart = this.clock.now()
    const next = { id: id + 1, html: this.#wanted }
    this.change({ next, hasLeft: false })
    this.#cancel = this.clock.after(patienceMs, () => this.#show(next))
  }
}
