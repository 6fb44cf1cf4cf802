import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'

/** The listings that are open. A listing has to stay for as long as somebody holds one of its items. */
export class SessionShelf {
  readonly #holds = new Map<MediaLibrarySession, number>()

  add(session: MediaLibrarySession) {
    this.#holds.set(session, 0)
  }

  /** The answer lets go of it. */
  hold(session: MediaLibrarySession) {
    this.#change(session, 1)
    return () => this.#change(session, -1)
  }

  closeUnused(used: ReadonlySet<MediaLibrarySession | undefined>) {
    for (const [session, holds] of this.#holds) {
      if (holds > 0 || used.has(session)) continue
      this.#holds.delete(session)
      session.close()
    }
  }

  #change(session: MediaLibrarySession, step: number) {
    this.#holds.set(session, (this.#holds.get(session) ?? 0) + step)
  }
}
