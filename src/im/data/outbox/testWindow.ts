/*
 * Simulates several app windows in one process: instances find each other by id through one shared
 * map, which an instance leaves on closing.
 */
import { randomId } from '#platform/randomId.ts'
import type { Windows } from '#platform/windows.ts'

const open = new Map<string, TestWindow>()

/** One of several windows in which a test has the app open. */
export class TestWindow implements Windows {
  readonly own = randomId()
  private readonly closed: Promise<void>
  isAsleep = false
  #hear = () => {}
  close = () => {}

  constructor() {
    open.set(this.own, this)
    this.closed = new Promise((resolve) => {
      this.close = () => {
        open.delete(this.own)
        resolve()
      }
    })
  }

  /**
   * An id that is unknown or already closed settles at once.
   */
  whenClosed = async (id: string) => open.get(id)?.closed

  isAwake = async (id: string) => open.get(id)?.isAsleep === false

  announce = () => {
    // The timeout keeps listeners from running inside the announcer's own call.
    for (const window of open.values()) if (window !== this) setTimeout(window.#hear)
  }

  onAnnounced = (listener: () => void) => {
    this.#hear = listener
  }
}
