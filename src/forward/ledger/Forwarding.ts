import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { MessagingSignIn } from '#im/data/MessagingSignIn.ts'
import { askRelay } from '#relay/http/askRelay.ts'
import { relayServiceOf } from '#relay/http/relayService.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { ForwardLedger } from './ForwardLedger.ts'
import { forwardTrouble } from './forwardReplies.ts'
import { missedForwards } from './missedForwards.ts'
import { noteForOthers } from './noteForOthers.ts'

interface Part {
  path: string
  body: object
  /** Names this part among everything that the account ever forwards. */
  key: readonly unknown[]
  isNote?: boolean
}

/** What one open sheet sends on. The parts that have arrived aren't sent again by another try. */
export class Forwarding {
  readonly #ledger: ForwardLedger
  readonly #answers = new Map<boolean, Promise<boolean>>()
  #note: ReturnType<typeof missedForwards.begin> | undefined
  #isCancelled = false
  /** Parts that somebody has got who doesn't have all of it yet. */
  #received = 0

  constructor(
    private readonly signIn: Pick<MessagingSignIn, 'ctl' | 'isCurrent' | 'me'>,
    /** Asks what to do about an earlier forward that isn't confirmed. */
    private readonly recover: (bodyChanged: boolean) => Promise<boolean>,
  ) {
    this.#ledger = new ForwardLedger(this.#askOnce, signIn.isCurrent)
  }

  /**
   * Another try, for these. It asks anew what to do about what an earlier forward has left, but not for every part of it.
   */
  begin(names: readonly string[]) {
    this.#answers.clear()
    this.#isCancelled = false
    this.#note = missedForwards.begin(this.signIn.me, names)
  }

  /** Nothing more leaves. What the relay is being told already may arrive. */
  cancel = () => {
    this.#isCancelled = true
  }

  /** Somebody has got all of it. */
  reached(name: string) {
    this.#received = 0
    this.#note?.reached(name)
  }

  /** Somebody doesn't get the rest: what they have, in words for the user and nobody who signs in meanwhile. */
  missed(name: string): readonly string[] {
    const n = this.#received
    this.#received = 0
    return n > 0 && this.signIn.isCurrent() ? [fillPlaceholders(tr('{name} 已收到 {n} 条'), { name, n })] : []
  }

  /** The user hears how the try went. */
  end = () => this.#note?.end()

  #askOnce = (bodyChanged: boolean) => {
    const answer = this.#answers.get(bodyChanged) ?? this.recover(bodyChanged)
    this.#answers.set(bodyChanged, answer)
    return answer
  }

  /** Throws what to tell the user when it didn't arrive, or when nobody knows. */
  async send({ body, isNote, key, path }: Part) {
    const { ctl, me } = this.signIn
    const { base } = this.checkWanted()
    // The next start may find another region of the same relay.
    const what = [me, relayServiceOf(base) ?? base, ...key] as const
    const told = isNote ? await noteForOthers(ctl, body) : body
    const reply = await this.#ledger.send(what, told, (body) => askRelay(ctl, 'POST', path, { body }))
    const trouble = forwardTrouble(reply, isNote ? tr('发送失败') : tr('转发失败'), tr)
    if (trouble !== undefined) throw new Error(trouble)
    this.#received++
  }

  /** Throws when the user has cancelled it, when somebody else has signed in since, or nobody yet. */
  checkWanted() {
    if (this.#isCancelled) throw new Error(tr('已取消'))
    if (!this.signIn.isCurrent()) throw new Error(tr('登录账号已切换，消息未发送'))
    const auth = this.signIn.ctl.httpAuth()
    if (!auth) throw new Error(tr('请先登录'))
    return auth
  }

  /** Throws unless the user agrees to the use of AI; asks whoever hasn't answered yet. */
  agreeToAi = () => aiConsentStore.ensure('first-use')

  finish = () => this.#ledger.finishConfirmed()
}
