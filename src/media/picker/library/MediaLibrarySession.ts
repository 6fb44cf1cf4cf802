import { type Clock, systemClock } from '#platform/clock.ts'
import type { LibraryItem, MediaLibraryPlugin, OpenedSession } from '#platform/plugins/mediaLibrary.ts'
import { errorMessage } from '#relay/errors.ts'
import { Listeners } from '#shared/Listeners.ts'
import { type LibraryDifference, seedFrom } from './seedFrom.ts'

const largestPage = 500
const sessionPageSize = 240

/** How long to wait after so many pages in a row that failed. */
const pageRetryDelay = (failures: number) => Math.min(8000, 1000 * 2 ** Math.max(0, failures - 1))

interface Range {
  start: number
  end: number
}

interface SessionParts {
  pageSize?: number
  /** The listing that this one replaces, and what has changed since. */
  seed?: LibraryDifference & { from: MediaLibrarySession }
  clock?: Clock
}

const isGone = (error: unknown) => {
  const { code } = (error ?? {}) as { code?: unknown }
  return code === 'SESSION_GONE' || code === 'SESSION_CLOSED'
}

/** One listing of the library. Its items arrive page by page, wherever somebody looks. */
export class MediaLibrarySession {
  readonly sessionId: string
  readonly total: number
  readonly mediaBase: string
  /** The phone has dropped the listing: what is here can be read, nothing more will come. */
  expired = false
  /** What the last page failed with; undefined after a success. */
  lastError: string | undefined
  readonly #items: (LibraryItem | undefined)[]
  readonly #pageSize: number
  readonly #clock: Clock
  readonly #listeners = new Listeners()
  #inflight: readonly Range[] = []
  #closed = false
  #failures = 0
  #endWait: (() => void) | undefined
  #version = 0

  readonly subscribe = this.#listeners.add
  readonly snapshot = () => this.#version

  constructor(
    private readonly plugin: Pick<MediaLibraryPlugin, 'page' | 'closeSession'>,
    { total, mediaBase, items, sessionId = '' }: OpenedSession,
    { pageSize = sessionPageSize, seed, clock = systemClock }: SessionParts = {},
  ) {
    this.sessionId = sessionId
    this.total = Math.max(0, Math.floor(total) || 0)
    this.mediaBase = mediaBase
    this.#items = Array.from({ length: this.total })
    this.#pageSize = pageSize
    this.#clock = clock
    this.#fill(0, items)
    if (!seed) return
    for (const [index, item] of seedFrom(seed.from.#items, this.#items, seed)) this.#items[index] = item
  }

  get isClosed() {
    return this.#closed
  }

  itemAt = (index: number) => this.#items[index]

  indexOf = (id: string) => this.#items.findIndex((item) => item?.id === id)

  /** Fetches the first missing page of the range; tells whether it had to. Asked again after each change, it fills all. */
  ensure(from: number, to: number): boolean {
    if (this.#closed || this.expired || this.#endWait) return false
    const end = Math.min(this.total, Math.ceil(to))
    for (let index = Math.max(0, Math.floor(from)); index < end; index++) {
      if (this.#items[index] || this.#inflight.some((range) => index >= range.start && index < range.end))
        continue
      void this.#load(index, Math.min(this.#pageSize, largestPage, this.total - index))
      return true
    }
    return false
  }

  /** Doesn't wait any longer after a failure. */
  retryNow = () => {
    if (!this.#closed) this.#tryAgain()
  }

  close = () => {
    if (this.#closed) return
    this.#closed = true
    this.#stopWaiting()
    this.plugin.closeSession({ sessionId: this.sessionId }).catch(() => {})
  }

  async #load(offset: number, limit: number) {
    const range = { start: offset, end: offset + limit }
    this.#inflight = [...this.#inflight, range]
    try {
      const { items } = await this.plugin.page({ sessionId: this.sessionId, offset, limit })
      if (this.#closed) return
      // Asking for it again at once would never end.
      if (!items.length) throw new Error('empty page')
      this.#failures = 0
      this.lastError = undefined
      this.#stopWaiting()
      this.#fill(offset, items)
    } catch (error) {
      if (this.#closed) return
      this.lastError = errorMessage(error)
      if (isGone(error)) this.expired = true
      else this.#waitAfterFailure()
    }
    this.#inflight = this.#inflight.filter((other) => other !== range)
    this.#tell()
  }

  #waitAfterFailure() {
    this.#failures++
    this.#stopWaiting()
    this.#endWait = this.#clock.after(pageRetryDelay(this.#failures), () => this.#tryAgain())
  }

  #tryAgain() {
    this.#stopWaiting()
    this.#tell()
  }

  #stopWaiting() {
    this.#endWait?.()
    this.#endWait = undefined
  }

  #fill(start: number, items: readonly LibraryItem[]) {
    for (const [at, item] of items.entries()) {
      if (start + at < this.total) this.#items[start + at] = item
    }
  }

  #tell() {
    this.#version++
    if (!this.#closed) this.#listeners.tell()
  }
}
