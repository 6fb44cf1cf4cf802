import { createContext } from 'react'
import { nextTask } from '#shared/nextTask.ts'
import { Store } from '#shared/Store.ts'

type Subscribe = (listener: () => void) => () => void

/** Whether a pane is the one on screen, for whoever follows that without being drawn for it. */
export class PaneSight extends Store<{ isShown: boolean; isFollowing: boolean }> {
  /** React begins anew with each `subscribe` that it hasn't seen. */
  readonly #whileShown = new WeakMap<Subscribe, Subscribe>()

  constructor(isShown: boolean) {
    super({ isShown, isFollowing: isShown })
  }

  /** A pane that returns is drawn first: stores may ask the relay as soon as somebody listens. */
  async show(isShown: boolean) {
    if (isShown === this.snapshot().isShown) return
    this.change({ isShown, isFollowing: false })
    if (!isShown) return
    await nextTask()
    if (this.snapshot().isShown) this.change({ isFollowing: true })
  }

  /** Draws a pane out of sight, and follows it until its return: somebody has to know how things stand there. */
  async catchUp() {
    this.change({ isFollowing: true })
    await nextTask()
  }

  /** The same `subscribe`, but out of sight nobody listens. What has changed meanwhile is told on the return. */
  whileShown(subscribe: Subscribe) {
    const known = this.#whileShown.get(subscribe)
    if (known) return known
    const hear: Subscribe = (listener) => {
      let stop = this.snapshot().isFollowing ? subscribe(listener) : undefined
      const unfollow = this.subscribe(() => {
        const { isShown, isFollowing } = this.snapshot()
        if (isFollowing) stop ??= subscribe(listener)
        else {
          stop?.()
          stop = undefined
        }
        if (isShown || isFollowing) listener()
      })
      return () => {
        unfollow()
        stop?.()
      }
    }
    this.#whileShown.set(subscribe, hear)
    return hear
  }
}

export const PaneSightContext = createContext(new PaneSight(true))
