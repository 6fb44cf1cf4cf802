import { RemoteDesktopRefusal } from '../protocol/remoteDesktop.ts'
import type { Viewing } from './Viewing.ts'

/** Closes the sessions that were left, one after another, so that the computer never has two of one viewing. */
export class SessionClosings {
  /** The session that the computer may still hold open. */
  #open: string | undefined
  /** Fails when the computer did not close what was left. */
  done: Promise<void> = Promise.resolve()

  constructor(private readonly viewing: Viewing) {}

  add(sessionId: string) {
    this.#open = sessionId
    this.#follow(this.done.then(() => this.#close(sessionId)))
  }

  /** Asks once more for what was not confirmed. */
  retry() {
    if (this.#open) this.#follow(this.#close(this.#open))
  }

  #follow(closing: Promise<void>) {
    this.done = closing
    closing.catch(() => {})
  }

  async #close(sessionId: string) {
    try {
      await this.viewing.ask('remote.desktop.close', { sessionId })
    } catch (error) {
      if (!(error instanceof RemoteDesktopRefusal && error.code === 'SESSION_CLOSED')) throw error
    }
    if (this.#open === sessionId) this.#open = undefined
  }
}
