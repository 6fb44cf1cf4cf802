/**
 * Choices of a model for the AI colleagues of a group that are still being saved: whoever writes to them next means
 * the new one.
 */
export class PendingSaves {
  readonly #byGroup = new Map<string, Map<unknown, Promise<unknown>>>()

  /** A later choice under the same key takes the place of the earlier one. */
  track(group: string, save: Promise<unknown>, key: unknown = save) {
    const saves = this.#byGroup.get(group) ?? new Map<unknown, Promise<unknown>>()
    this.#byGroup.set(group, saves)
    saves.set(key, save)
    const forget = () => {
      if (saves.get(key) === save) saves.delete(key)
    }
    save.then(forget, forget)
  }

  /** Fails with a save that fails, unless another choice was made meanwhile. */
  async awaitGroupModelSaves(group: string) {
    const saves = this.#byGroup.get(group)
    while (saves?.size) {
      const waiting = [...saves]
      const results = await Promise.allSettled(waiting.map(([, save]) => save))
      for (const [at, result] of results.entries()) {
        const [key, save] = waiting[at]!
        const isReplaced = saves.has(key) && saves.get(key) !== save
        if (result.status === 'rejected' && !isReplaced) throw result.reason
      }
    }
  }
}
