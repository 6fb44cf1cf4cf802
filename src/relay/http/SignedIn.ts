import { Listeners } from '#shared/Listeners.ts'
import { nextTask } from '#shared/nextTask.ts'
import { type Answer, askRelay, type Question } from './askRelay.ts'
import { accountKeyOf } from './requests.ts'
import { type AccountController, serviceOf, signOutGeneration } from './signIn.ts'

/** A controller that may find its relay only after the start of the app. */
export interface LateController extends AccountController {
  onImStatus?(listener: () => void): () => void
}

/**
 * One account at one relay, until somebody signs out. Neither the token, which is renewed when the line comes up, at most
 * hourly, nor the region makes another one of it.
 */
export class SignedIn<Ctl extends LateController = LateController> {
  readonly #generation = signOutGeneration()
  readonly #relayKnown = new Listeners()
  #service: string | undefined

  constructor(
    readonly ctl: Ctl,
    /** The account, as the relay writes senders. */
    readonly me = accountKeyOf(ctl),
  ) {
    this.#service = serviceOf(ctl)
    this.#followRelay()
  }

  /** Calls back when a relay is found that wasn't known until then; at the start of the app that can take seconds. */
  readonly onRelayKnown = this.#relayKnown.add

  /** The one question after every wait: whether what was begun is still wanted. */
  isCurrent = (): boolean => {
    const service = serviceOf(this.ctl)
    const isSameRelay = service === undefined || this.#service === undefined || service === this.#service
    return isSameRelay && this.#generation === signOutGeneration() && accountKeyOf(this.ctl) === this.me
  }

  /** Asks the relay's HTTP API with the token of this moment; nothing when the sign-in has ended meanwhile. */
  ask = async (method: string, path: string, question?: Question): Promise<Answer | undefined> => {
    // A screen that opens, and an app that is back online, read many things at once.
    if (method === 'GET') await nextTask()
    if (!this.isCurrent()) return undefined
    const answer = await askRelay(this.ctl, method, path, question)
    return this.isCurrent() ? answer : undefined
  }

  /** The relay also goes and returns, when the same person signs out and in again. */
  #followRelay() {
    let isKnown = this.#service !== undefined
    const stop = this.ctl.onImStatus?.(() => {
      if (this.#generation !== signOutGeneration()) return stop?.()
      const service = serviceOf(this.ctl)
      const isFound = !isKnown && service !== undefined
      isKnown = service !== undefined
      if (!isFound || !this.isCurrent()) return
      this.#service = service
      this.#relayKnown.tell()
    })
  }
}

/** What most stores need of it. */
export type Asker = Pick<SignedIn, 'ask' | 'isCurrent' | 'me'>

const latest = new WeakMap<object, SignedIn>()

/** The sign-in of now: one object for all who ask, however often. */
export function signedInTo<Ctl extends LateController>(ctl: Ctl): SignedIn<Ctl> {
  const known = latest.get(ctl) as SignedIn<Ctl> | undefined
  if (known?.isCurrent()) return known
  const signIn = new SignedIn(ctl)
  latest.set(ctl, signIn)
  return signIn
}
