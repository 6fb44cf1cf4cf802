import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { filledText } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { withCause } from '../authReplies.ts'
import { newPasswordFor } from './newPassword.ts'

/** In UTF-16 units, as the relay counts. */
const minPasswordLength = 8

export interface NewCredentials {
  username: string
  password: string
  /** The relay may answer a new password with a new token. */
  token?: string
}

interface Typed {
  current: string
  password: string
  repetition: string
}

interface State extends Typed {
  busy: boolean
  /** Translated. */
  error: string
}

interface Surroundings {
  ctl: Pick<MultiNodeController, 'account' | 'httpAuth' | 'login' | 'username'>
  /** The account has a password already. */
  requireCurrent: boolean
  /** Goes on with the new password; fails when it can't connect with it. */
  onDone: (credentials: NewCredentials) => Promise<void>
}

/** Gives the signed-in account a new password, or its first. */
export class PasswordChange extends Store<State> {
  constructor(private readonly parts: Surroundings) {
    super({ current: '', password: '', repetition: '', busy: false, error: '' })
  }

  type = (typed: Partial<Typed>) => this.change(typed)

  /** What is wrong before the relay is asked. */
  #mistake() {
    const { current, password, repetition } = this.snapshot()
    if (this.parts.requireCurrent && !current) return '请输入当前密码'
    if (password.length < minPasswordLength) return '新密码至少 8 位'
    return password === repetition ? '' : '两次输入的新密码不一样'
  }

  /** Whoever leaves the form meanwhile has the new password all the same. */
  submit = async () => {
    const { ctl, requireCurrent } = this.parts
    const { busy, current, password } = this.snapshot()
    if (busy) return
    const mistake = this.#mistake()
    if (mistake) return this.change({ error: tr(mistake) })

    this.change({ busy: true, error: '' })
    const username = (ctl.username || ctl.account).trim()
    const reply = await newPasswordFor(ctl)
      .send(password, requireCurrent ? current : undefined)
      .catch((error: unknown) => ({ error: errorMessage(error) }))
    if (!reply) return
    this.change({ busy: false, error: await this.#outcome(reply, { username, password }) })
  }

  /** What the user has to know of it; empty when all went well. */
  async #outcome(reply: Answer, credentials: NewCredentials) {
    const { requireCurrent, onDone } = this.parts
    if (!reply.ok) {
      const needsSignIn = reply.code === 'reauth_required' && !requireCurrent
      return needsSignIn ? `${reply.error} ${tr('请先用 Google 重新登录一次。')}` : reply.error
    }
    const token = filledText(reply.ok.token)
    try {
      await onDone({ ...credentials, ...(token && { token }) })
      return ''
    } catch (error) {
      return withCause('密码已更新，但用新密码重新连接失败：{cause}', errorMessage(error))
    }
  }
}
