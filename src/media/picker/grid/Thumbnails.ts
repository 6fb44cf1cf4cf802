import type { Clock } from '#platform/clock.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { RowSpan } from './GridRows.ts'

/** A cell of the grid that wants its picture. */
interface Waiting {
  row: number
  /** Missing while the item itself isn't known. */
  id?: string
  /** Fetches and shows it. */
  show: () => void
}

const longestHoldMs = 1200
const frameMs = 16
const othersPerFrame = 8

/**
 * Decides when each thumbnail is fetched: none while the grid flies past, then those on screen, and last those around
 * them.
 */
export class Thumbnails {
  readonly #loaded = new Set<string>()
  readonly #broken = new Set<string>()
  readonly #retries = new Map<string, number>()
  readonly #cells = new Map<Waiting, boolean>()
  readonly #listeners = new Listeners()
  readonly #finished = new Listeners()
  #version = 0
  #seen: RowSpan = { first: 0, last: 0 }
  #flying = false
  #endHold: (() => void) | undefined
  #afterHold: (() => void) | undefined
  #stopOffering: (() => void) | undefined

  /** Hears when one breaks or is tried again. */
  readonly subscribe = this.#listeners.add
  readonly snapshot = () => this.#version
  /** Hears when one has loaded or failed. */
  readonly onFinished = this.#finished.add

  constructor(private readonly clock: Clock) {
    this.#hold()
  }

  isLoaded = (id: string) => this.#loaded.has(id)
  isDone = (id: string) => this.#loaded.has(id) || this.#broken.has(id)
  isBroken = (id: string) => this.#broken.has(id)
  retriesOf = (id: string) => this.#retries.get(id) ?? 0

  /** The answer takes the cell away. */
  add(cell: Waiting) {
    this.#cells.set(cell, false)
    if (cell.id && this.#loaded.has(cell.id)) this.#show(cell)
    else this.#offerSoon()
    return () => {
      this.#cells.delete(cell)
    }
  }

  /** These rows are on screen, or fly past there. */
  look(seen: RowSpan, flying: boolean) {
    this.#seen = seen
    const landed = this.#flying && !flying
    this.#flying = flying
    if (landed) this.#hold()
    if (!flying) this.#offerSoon()
    this.#mayRelease()
  }

  finish(id: string, ok: boolean) {
    if (ok) this.#loaded.add(id)
    else {
      this.#broken.add(id)
      this.#tell()
    }
    this.#finished.tell()
    this.#mayRelease()
  }

  /** Runs the action once those on screen are there: now, or when that is so. */
  afterHold(action: () => void) {
    if (this.#endHold) this.#afterHold = action
    else action()
  }

  retry(id: string) {
    this.#broken.delete(id)
    this.#retries.set(id, this.retriesOf(id) + 1)
    this.#tell()
  }

  #isSeen = ({ row }: Waiting) => row >= this.#seen.first && row < this.#seen.last

  #mayShow(cell: Waiting) {
    const { id } = cell
    if (!id || this.#cells.get(cell)) return false
    return this.#loaded.has(id) || (!this.#flying && (!this.#endHold || this.#isSeen(cell)))
  }

  #show(cell: Waiting) {
    this.#cells.set(cell, true)
    cell.show()
  }

  /** In a frame of its own, after the one that has made the cells. */
  #offerSoon() {
    this.#stopOffering ??= this.clock.after(frameMs, () => {
      this.#stopOffering = undefined
      this.#offer()
    })
  }

  /** All on screen, and a few of the others: more at once would hold up the grid. */
  #offer() {
    const ready = [...this.#cells.keys()].filter((cell) => this.#mayShow(cell))
    const seen = ready.filter(this.#isSeen)
    const others = ready.filter((cell) => !this.#isSeen(cell))
    for (const cell of [...seen, ...others.slice(0, othersPerFrame)]) this.#show(cell)
    if (others.length > othersPerFrame) this.#offerSoon()
  }

  #hold() {
    this.#endHold?.()
    this.#endHold = this.clock.after(longestHoldMs, () => this.#release())
  }

  /** What is around the screen needn't wait once all on it are there. */
  #mayRelease() {
    if (!this.#endHold || this.#flying) return
    const seen = [...this.#cells.keys()].filter(this.#isSeen)
    if (seen.length && seen.every(({ id }) => id && this.isDone(id))) this.#release()
  }

  #release() {
    this.#endHold?.()
    this.#endHold = undefined
    this.#offerSoon()
    this.#afterHold?.()
    this.#afterHold = undefined
  }

  #tell() {
    this.#version++
    this.#listeners.tell()
  }
}
