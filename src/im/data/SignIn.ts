import { type ImApiResult, imApi } from '#relay/http/imApi.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** What the messaging needs of the app-wide controller. */
export type MessagingController = Pick<
  MultiNodeController,
  'account' | 'httpAuth' | 'imSend' | 'imStatus' | 'onIm' | 'onImStatus' | 'onOa' | 'username'
>

/** One account at one relay, until somebody signs out. The token has no part in it: that is renewed every hour. */
export class SignIn {
  readonly #generation = signOutGeneration()
  #base: string | undefined

  constructor(
    readonly ctl: MessagingController,
    /** Whose messages these are, as the relay writes senders. */
    readonly me = accountKeyOf(ctl),
  ) {}

  /** The one question after every wait: whether what was begun is still wanted. */
  isCurrent = (): boolean => {
    const base = this.ctl.httpAuth()?.base
    // At the start the relay isn't known yet.
    this.#base ??= base
    const isSameRelay = base === undefined || base === this.#base
    return isSameRelay && this.#generation === signOutGeneration() && accountKeyOf(this.ctl) === this.me
  }

  /** Asks the relay's messaging API; nothing when the sign-in has ended meanwhile. */
  ask = async (method: string, path: string, body?: object): Promise<ImApiResult | undefined> => {
    if (!this.isCurrent()) return undefined
    const reply = await imApi(this.ctl, method, path, body)
    return this.isCurrent() ? reply : undefined
  }
}

/** What the stores need of it. */
export type Asker = Pick<SignIn, 'ask' | 'isCurrent' | 'me'>
