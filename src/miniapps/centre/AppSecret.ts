import { Store } from '#shared/Store.ts'
import type { MiniAppClient, MiniAppCredentials } from '../server/MiniAppClient.ts'

interface View {
  /** Nothing while it is asked for, or when nobody can tell it. */
  secret: string | undefined
  isBusy: boolean
  hasFailed: boolean
}

/** What the server of an app's author signs in with at the relay. */
export class AppSecret extends Store<View> {
  constructor(
    private readonly client: Pick<MiniAppClient, 'credentials' | 'rotateCredentials'>,
    private readonly appId: string,
  ) {
    super({ secret: undefined, isBusy: false, hasFailed: false })
  }

  read = () =>
    this.#ask(async () => {
      const secret = await this.#answerOf(this.client.credentials)
      return { secret, hasFailed: secret === undefined }
    })

  /** Without an answer the old secret may be dead all the same: then it is read again, and never shown unread. */
  rotate = () => {
    const { secret: old } = this.snapshot()
    return this.#ask(async () => {
      const fresh = await this.#answerOf(this.client.rotateCredentials)
      const secret = fresh ?? (await this.#answerOf(this.client.credentials))
      const isNew = fresh !== undefined || (old !== undefined && secret !== undefined && secret !== old)
      return { secret, hasFailed: !isNew }
    })
  }

  /** One thing at a time: what is read while the secret changes would be dead a moment later. */
  async #ask(answer: () => Promise<Omit<View, 'isBusy'>>) {
    if (this.snapshot().isBusy) return
    this.change({ secret: undefined, isBusy: true, hasFailed: false })
    this.change({ ...(await answer()), isBusy: false })
  }

  #answerOf = async (ask: (appId: string) => Promise<MiniAppCredentials>) => {
    try {
      return (await ask(this.appId)).appSecret
    } catch {
      return undefined
    }
  }
}
