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
    super({ secret: undefined, isBusy: true, hasFailed: false })
  }

  read = async () => {
    this.change({ secret: undefined, isBusy: true, hasFailed: false })
    const secret = await this.#answerOf(this.client.credentials)
    this.change({ secret, isBusy: false, hasFailed: secret === undefined })
  }

  /** Without an answer the old secret may be dead all the same: then it is read again, and never shown unread. */
  rotate = async () => {
    const { secret: old } = this.snapshot()
    this.change({ secret: undefined, isBusy: true, hasFailed: false })
    const fresh = await this.#answerOf(this.client.rotateCredentials)
    const secret = fresh ?? (await this.#answerOf(this.client.credentials))
    const isNew = fresh !== undefined || (old !== undefined && secret !== undefined && secret !== old)
    this.change({ secret, isBusy: false, hasFailed: !isNew })
  }

  #answerOf = async (ask: (appId: string) => Promise<MiniAppCredentials>) => {
    try {
      return (await ask(this.appId)).appSecret
    } catch {
      return undefined
    }
  }
}
