import { errorMessage } from '#relay/errors.ts'
import { type AccountController, sameSignIn } from '#relay/http/signIn.ts'
import { Store } from '#shared/Store.ts'

interface Steered<Value> {
  value: Value
  /** An action is under way. */
  isBusy: boolean
  /** Why the last read failed. */
  readError: string
  /** Why the last action failed, until the next one or until things have gone on by themselves. */
  actionError: string
}

type Update<Value> = (value: Value) => Value

/**
 * Follows something that computers carry out by themselves, and steers it: one read and one action at a time. What a
 * read brings counts only while nothing newer has begun and the same person is signed in.
 */
export abstract class Steering<Value> extends Store<Steered<Value>> {
  #newest = 0
  #reading: number | undefined
  readonly #isSame: () => boolean

  constructor(ctl: AccountController, value: Value) {
    super({ value, isBusy: false, readError: '', actionError: '' })
    this.#isSame = sameSignIn(ctl)
  }

  /** Reads how things stand; the answer takes it over. */
  protected abstract read(): Promise<Update<Value>>

  /** Whether things have gone on between two moments. */
  protected abstract hasMovedOn(before: Value, after: Value): boolean

  /** Called when they have. */
  protected movedOn?(): void

  refresh = async () => {
    if (this.snapshot().isBusy || this.#reading === this.#newest || !this.#isSame()) return
    const run = ++this.#newest
    const isWanted = () => run === this.#newest && this.#isSame()
    this.#reading = run
    try {
      const update = await this.read()
      if (isWanted()) this.#take(update, { readError: '' })
    } catch (error) {
      if (isWanted()) this.change({ readError: errorMessage(error) })
    } finally {
      if (this.#reading === run) this.#reading = undefined
    }
  }

  /** Answers whether the action was confirmed; then and otherwise a read tells how things stand. */
  protected async act(action: () => Promise<Update<Value>>): Promise<boolean> {
    if (this.snapshot().isBusy || !this.#isSame()) return false
    this.#newest++
    this.change({ isBusy: true, actionError: '' })
    try {
      const update = await action()
      if (!this.#isSame()) return false
      this.#take(update)
      return true
    } catch (error) {
      if (this.#isSame()) this.change({ actionError: errorMessage(error) })
      return false
    } finally {
      this.change({ isBusy: false })
      void this.refresh()
    }
  }

  #take(update: Update<Value>, more: { readError?: string } = {}) {
    const before = this.snapshot().value
    const value = update(before)
    const hasMovedOn = this.hasMovedOn(before, value)
    this.change({ value, ...more, ...(hasMovedOn && { actionError: '' }) })
    if (hasMovedOn) this.movedOn?.()
  }
}
