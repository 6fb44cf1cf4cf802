import { type Answer, askRelay } from '#relay/http/askRelay.ts'
import { clientHintsLoginOptions } from '#relay/http/clientHints.ts'
import { endSignIn } from '#relay/http/login.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'
import { withCause } from '../authReplies.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'login' | 'username'>

const path = '/account/password'
const timeoutMs = 30_000

/** Gives an account a new password. Whether one whose answer got lost has arrived shows in that it opens the account. */
class NewPassword {
  /** What the relay has turned out to have, with the sign-in that has shown it. */
  #proven: { password: string; token: string } | undefined
  readonly #sending = new LostAnswer<string>({
    find: ({ what }) => this.#prove(what),
    // A reply that was cut off says yes all the same. When the line broke browsers ask once more, with a token that has
    // ended with the old password.
    isOpen: (reply) => isUncertain(reply) || reply.status === 200 || reply.status === 401,
  })

  constructor(private readonly signIn: SignedIn<Ctl>) {}

  /** Nothing once somebody has signed out. It fails when nobody can tell what came of the last try. */
  send = async (password: string, current: string | undefined): Promise<Answer | undefined> => {
    const { ctl, isCurrent } = this.signIn
    if ((await this.#sending.arrived()) === password) return this.#outcome({ ok: {} })
    const auth = ctl.httpAuth()
    const proven = this.#proven
    const httpAuth = () => auth && { ...auth, ...(proven && { token: proven.token }) }
    const currentPassword = proven?.password ?? current
    const body = { intent: 'change', password, ...(currentPassword !== undefined && { currentPassword }) }
    const ask = () => askRelay({ httpAuth }, 'POST', path, { as: 'account', body, timeoutMs })
    const reply = isCurrent() && (await this.#sending.send({ what: password, earlier: [] }, ask))
    return reply ? this.#outcome(reply) : undefined
  }

  #outcome(reply: Answer) {
    if (!this.signIn.isCurrent()) return undefined
    if (!reply.ok) return reply
    const token = this.#proven?.token
    this.#proven = undefined
    return { ok: { ...(token && { token }), ...reply.ok } }
  }

  async #prove(password: string) {
    const { ctl, isCurrent } = this.signIn
    const { base = '' } = ctl.httpAuth() ?? {}
    const options = clientHintsLoginOptions(base)
    const { token, error = '', status } = await ctl.login(base, accountKeyOf(ctl), password, false, options)
    if (!token && isUncertain({ status })) throw new Error(withCause('连不上服务器：{cause}', error))
    if (token && isCurrent()) this.#proven = { password, token }
    else if (token) endSignIn(base, token)
    return token ? [password] : []
  }
}

export const newPasswordFor = perSignIn((_: Ctl, _account, signIn) => new NewPassword(signIn))
