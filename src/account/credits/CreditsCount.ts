import type { Clock } from '#platform/clock.ts'
import { type CreditsGrant, creditListeners } from './creditGrants.ts'

interface CreditsCountView {
  /** Drawn in place of the balance while a grant arrives. */
  figure?: number
  /** What was granted last. */
  grant?: Pick<CreditsGrant, 'id' | 'credits'>
}

/** What counting up needs of the screen. */
export interface CountingMotion extends Clock {
  /** Runs the action with the next frame; the answer cancels it. */
  frame(action: () => void): () => void
  isReduced(): boolean
}

const isCount = (value: number | undefined): value is number => Number.isSafeInteger(value)

const holdMs = 5000
const countMs = 650

/** Counts a balance up when credits are granted: the old figure stands until the new one is known. */
export class CreditsCount {
  #balance: number | undefined
  #view: CreditsCountView = {}
  #current: CreditsGrant | undefined
  readonly #seen = new Set<string>()
  readonly #listeners = new Set<() => void>()
  #stop = () => {}

  constructor(
    private readonly scope: string,
    private readonly motion: CountingMotion,
  ) {}

  snapshot = () => this.#view

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    creditListeners.add(this.#granted)
    return () => {
      this.#listeners.delete(listener)
      creditListeners.delete(this.#granted)
      this.#stop()
      this.#current = undefined
    }
  }

  /** Takes the balance that the page has now. */
  follow(balance: number | undefined) {
    this.#balance = balance
  }

  /** Shows the real balance at once. */
  finish = () => {
    this.#stop()
    this.#show(undefined)
  }

  #granted = (grant: CreditsGrant) => {
    if (grant.scope !== this.scope || this.#seen.has(grant.id)) return
    this.#seen.add(grant.id)
    this.#current = grant
    const { figure: old = this.#balance } = this.#view
    this.#stop()
    const { id, credits } = grant
    this.#view = { grant: { id, credits } }
    if (this.motion.isReduced()) this.#show(undefined)
    else {
      this.#show(old)
      this.#stop = this.motion.after(holdMs, () => {
        this.#current = undefined
        this.#show(undefined)
      })
    }
    void grant.refreshed.then((balance) => {
      if (this.#current === grant) this.#countUp(old, balance)
    })
  }

  #countUp(from: number | undefined, to: number | undefined) {
    this.#stop()
    const canCount = isCount(to) && isCount(from) && to > from
    if (!canCount || this.motion.isReduced()) return this.#show(undefined)
    const target = to
    const start = this.motion.now()
    const step = () => {
      const elapsed = this.motion.now() - start
      const hasArrived = this.#balance === target
      if (elapsed >= countMs || (!hasArrived && this.#balance !== from)) return this.#show(undefined)
      if (hasArrived) {
        const share = 1 - (1 - elapsed / countMs) ** 3
        this.#show(Math.min(target, from + Math.round((target - from) * share)))
      }
      this.#stop = this.motion.frame(step)
    }
    this.#stop = this.motion.frame(step)
  }

  #show(figure: number | undefined) {
    const { grant } = this.#view
    this.#view = { ...(figure !== undefined && { figure }), ...(grant && { grant }) }
    for (const listener of this.#listeners) listener()
  }
}
