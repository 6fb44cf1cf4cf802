import { mayBeDeleted } from '#account/security/askedDeletion.ts'
import { type StoredSession, storedSession } from '#account/storedSession.ts'
import { tr } from '#i18n/locale.ts'
import { sleep } from '#platform/clock.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Listeners } from '#shared/Listeners.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'
import type { SessionServices, SignInResult } from './sessionServices.ts'

const refreshSpacing = 3_600_000
const longestPauseMs = 10_000
const passwordChangedText = '密码已在其他设备修改，请重新登录'
const deletedText = '注销的答复没有收到，但这个账号已经无法登录，应该已注销'

/** What the session shell needs to know beside the controller's status. */
interface SessionRequest {
  /** Only the user can sign in again: the form takes the place of the app. */
  showSignIn: boolean
  notice: string | undefined
  /** The relay has ended the session, and the keeper signs in again, however long that takes. */
  isRenewing: boolean
}

/**
 * Brings back the stored sign-in at the start, signs in again when the relay drops it, refreshes the token
 * and notices a password that was changed elsewhere. After every wait it looks whether the user has moved on.
 */
export class SessionKeeper {
  #request: SessionRequest = { showSignIn: false, notice: undefined, isRenewing: false }
  readonly #listeners = new Listeners()
  #autoSignInTried = false
  #refreshedAt = Number.NEGATIVE_INFINITY
  #signedInAgain = false
  #passwordChangeHandled = false
  /** Whether the renewal under way is still wanted; whoever signs in meanwhile gets one of their own. */
  #isRenewalWanted: (() => boolean) | undefined

  constructor(
    private readonly services: SessionServices,
    private readonly stored: StoredSession = storedSession,
  ) {}

  snapshot = () => this.#request

  subscribe = this.#listeners.add

  /** Restores the stored sign-in; once for each start of the app, unless it failed for want of a network. */
  async restore() {
    const { ctl } = this.services
    if (this.#autoSignInTried) return
    this.#autoSignInTried = true
    if (!this.stored.remember || ctl.status !== 'disconnected') return

    const before = { ...this.#entries(), generation: signOutGeneration() }
    const wanted = () => {
      const now = this.#entries()
      return (
        signOutGeneration() === before.generation &&
        ctl.status === 'disconnected' &&
        this.stored.remember &&
        now.user === before.user &&
        now.password === before.password &&
        (before.password !== undefined || (now.key === before.key && now.token === before.token))
      )
    }
    try {
      if (before.user && before.password)
        await this.#restoreByPassword({ ...before, user: before.user, password: before.password }, wanted)
      else if (before.user && before.key && before.token)
        await this.#restoreByToken(before.user, before.key, before.token, wanted)
      else this.#askToSignIn(undefined)
    } catch (error) {
      if (!wanted()) return
      // A key that can't be read never will be.
      if (!before.password) return this.#askToSignIn(undefined)
      this.#autoSignInTried = false
      this.#askToSignIn(String(error))
    }
  }

  /** Takes the controller's status, each time it is reported. */
  async statusChanged(status: string) {
    const { ctl } = this.services
    if (ctl.authProblem === 'password_changed') return this.#passwordChanged()
    this.#passwordChangeHandled = false
    if (isLinked(status)) {
      this.#signedInAgain = false
      this.#show({ showSignIn: false, notice: undefined })
      await this.#refreshToken()
    } else if (status === 'disconnected' && !this.#signedInAgain) {
      this.#signedInAgain = true
      await this.#signInAgain()
    }
  }

  #entries() {
    const { user, password, e2eKey: key, token } = this.stored
    return { user, password, key, token }
  }

  async #restoreByToken(user: string, key: string, token: string, wanted: () => boolean) {
    const imported = await this.services.importE2eKey(base64ToBytes(key))
    if (wanted()) this.#connect(this.#url(), token, user, imported, key)
  }

  async #restoreByPassword(
    before: { user: string; password: string; key: string | undefined; token: string | undefined },
    wanted: () => boolean,
  ) {
    const storedUrl = this.#url()
    const url = this.stored.node
      ? storedUrl
      : await this.services.pickFastestRelay(storedUrl).catch(() => storedUrl)
    if (!wanted()) return
    if (url !== this.stored.url) this.stored.url = url

    const { token } = this.stored
    if (token && (await this.#connectWithStoredToken(url, token, before, wanted))) return

    await this.services.ensureStorefrontForHints(url)
    if (!wanted()) return
    const result = await this.#login(url, before.user, before.password, wanted)
    if (!wanted()) return
    if (!result.token) {
      if (result.status === 401) this.#askToSignIn(this.#authFailureNotice(result))
      else this.#autoSignInTried = false
      return
    }
    const bytes = await this.services.fetchAccountKey(url, result.token)
    const key = await this.services.importE2eKey(bytes)
    if (!wanted() || this.stored.token) return
    this.#keep(result.token, bytesToBase64(bytes))
    this.#connect(url, result.token, before.user, key, bytesToBase64(bytes))
  }

  /** True when nothing is left to do: connected, given up or told the user; false when a sign-in must follow. */
  async #connectWithStoredToken(
    url: string,
    token: string,
    before: { user: string; key: string | undefined; token: string | undefined },
    wanted: () => boolean,
  ): Promise<boolean> {
    const storedKey = token === before.token ? before.key : undefined
    const current = () => wanted() && this.stored.token === token
    try {
      const bytes = storedKey ? base64ToBytes(storedKey) : await this.services.fetchAccountKey(url, token)
      if (bytes.length !== 32) throw new Error(tr('无效的账号通道密钥'))
      const key = await this.services.importE2eKey(bytes)
      if (!current()) return true
      const text = storedKey ?? bytesToBase64(bytes)
      if (!before.key) this.stored.e2eKey = text
      this.#connect(url, token, before.user, key, text)
      return true
    } catch (error) {
      if (!current()) return true
      const refused = this.services.refusedKey(error)
      if (!refused) throw error
      if (refused.passwordChanged) {
        this.services.logout(true)
        this.#askToSignIn(this.#authFailureNotice({ status: 401 }))
        return true
      }
      this.stored.token = undefined
      return false
    }
  }

  async #signInAgain() {
    const { user, password } = this.stored
    if (!this.stored.remember || this.#isRenewalWanted?.()) return
    if (!user || !password) return this.#askToSignIn(undefined)
    const generation = signOutGeneration()
    const wanted = () =>
      signOutGeneration() === generation &&
      this.stored.remember &&
      this.stored.user === user &&
      this.stored.password === password
    this.#isRenewalWanted = wanted
    this.#show({ isRenewing: true })
    for (let failures = 0; !(await this.#renew(user, password, wanted)); failures++) {
      await sleep(Math.min(1000 * 2 ** failures, longestPauseMs), this.services.clock)
    }
    if (this.#isRenewalWanted !== wanted) return
    this.#isRenewalWanted = undefined
    this.#show({ isRenewing: false })
  }

  /** False when the relay couldn't be asked: that says nothing about the sign-in, and is tried again. */
  async #renew(user: string, password: string, wanted: () => boolean): Promise<boolean> {
    if (!wanted()) return true
    // The region in use may be another one than that of the first sign-in.
    const url = this.services.ctl.relayUrl ?? this.#url()
    try {
      const result = await this.#login(url, user, password, wanted)
      if (!wanted()) return true
      if (!result.token) {
        if (isUncertain(result) || result.status === 429) return false
        this.#askToSignIn(this.#authFailureNotice(result))
        return true
      }
      const bytes = await this.services.fetchAccountKey(url, result.token)
      const key = await this.services.importE2eKey(bytes)
      if (!wanted()) return true
      this.#keep(result.token, bytesToBase64(bytes))
      this.#connect(url, result.token, user, key, bytesToBase64(bytes))
    } catch (error) {
      if (!wanted()) return true
      if (this.services.isOutage(error)) return false
      this.#askToSignIn(String(error))
    }
    return true
  }

  async #refreshToken() {
    const { ctl, clock } = this.services
    if (clock.now() - this.#refreshedAt < refreshSpacing) return
    this.#refreshedAt = clock.now()
    const auth = ctl.httpAuth()
    if (!auth) return
    const reply = await this.services.refreshToken(auth).catch(() => undefined)
    if (!reply || ctl.httpAuth()?.token !== auth.token) return
    if (reply.status === 401 && reply.code === 'password_changed') {
      ctl.authProblem = 'password_changed'
      this.#passwordChanged()
    } else if (reply.token) {
      ctl.setToken(reply.token)
      // Another window may have somebody else's sign-in remembered.
      if (this.stored.token) this.stored.token = reply.token
    }
  }

  #passwordChanged() {
    if (this.#passwordChangeHandled) return
    this.#passwordChangeHandled = true
    this.#signedInAgain = true
    this.#askToSignIn(this.#authFailureNotice({ code: 'password_changed' }))
    this.services.logout(true)
  }

  /** The sentence for a refused sign-in; a refused password is forgotten. */
  #authFailureNotice({ code, status, error }: SignInResult) {
    const changed = this.services.ctl.authProblem === 'password_changed' || code === 'password_changed'
    if (!changed && status !== 401) return error
    this.stored.forgetStoredCredentials()
    return !changed && mayBeDeleted(this.stored.user) ? deletedText : passwordChangedText
  }

  async #login(url: string, user: string, password: string, wanted: () => boolean) {
    const { ctl, loginRequestHints, endSignIn } = this.services
    const result = await ctl.login(url, user, password, false, loginRequestHints(url))
    if (result.token && !wanted()) endSignIn(url, result.token)
    return result
  }

  #connect(url: string, token: string, user: string, key: CryptoKey, keyText: string) {
    this.services.ctl.connectWithKey(url, token, user, key, this.stored.loadDeviceId(), keyText)
  }

  #keep(token: string, key: string) {
    this.stored.e2eKey = key
    this.stored.token = token
  }

  #url() {
    return this.stored.url ?? this.services.defaultRelayUrl()
  }

  #askToSignIn(notice: string | undefined) {
    this.#show({ showSignIn: true, notice })
  }

  #show(change: Partial<SessionRequest>) {
    const request = { ...this.#request, ...change }
    if (JSON.stringify(request) === JSON.stringify(this.#request)) return
    this.#request = request
    this.#listeners.tell()
  }
}
