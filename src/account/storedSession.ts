import { credentialStore } from '#platform/credentialStore.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomBase36 } from '#platform/randomId.ts'
import { sameAccount } from '#shared/account/names.ts'

type Credentials = Pick<typeof credentialStore, 'get' | 'set' | 'remove'>

const remembered = {
  url: 'tovra.url',
  user: 'tovra.user',
  node: 'tovra.node',
  device: 'tovra.device',
} as const
const secret = { password: 'tovra.pw', token: 'tovra.token', e2eKey: 'tovra.e2ekey' } as const
const flags = { remember: 'tovra.remember', rememberPassword: 'tovra.rememberPw' } as const

/**
 * The sign-in kept on this phone. Password, token and account key rest in the credential store; an empty
 * entry counts as none.
 */
export class StoredSession {
  /** Whom this window's credentials are of; another window may have stored somebody else since. */
  #owner: string | undefined

  constructor(
    private readonly store: KeyValueStore = keyValue,
    private readonly credentials: Credentials = credentialStore,
  ) {
    this.#owner = this.user
  }

  get url() {
    return this.store.get(remembered.url) || undefined
  }
  get user() {
    return this.store.get(remembered.user) || undefined
  }
  /** The relay region that the user chose. */
  get node() {
    return this.store.get(remembered.node) || undefined
  }
  get password() {
    return this.#open(secret.password)
  }
  get token() {
    return this.#open(secret.token)
  }
  /** The account's key in base64; it belongs to the token stored beside it. */
  get e2eKey() {
    return this.#open(secret.e2eKey)
  }
  /** The next start restores this sign-in. */
  get remember() {
    return this.store.get(flags.remember) === '1'
  }

  set url(url: string | undefined) {
    this.#put(remembered.url, url)
  }
  set user(user: string | undefined) {
    this.#put(remembered.user, user)
    this.#owner = this.user
  }
  set password(password: string | undefined) {
    this.#seal(secret.password, password)
  }
  set token(token: string | undefined) {
    this.#seal(secret.token, token)
  }
  set e2eKey(key: string | undefined) {
    this.#seal(secret.e2eKey, key)
  }
  set remember(on: boolean) {
    this.#put(flags.remember, on ? '1' : undefined)
  }
  set rememberPassword(on: boolean) {
    this.#put(flags.rememberPassword, on ? '1' : undefined)
  }

  get rememberPasswordChecked() {
    return this.remember || this.store.get(flags.rememberPassword) === '1'
  }

  get rememberedSignInExists() {
    return this.remember && this.user !== undefined && !this.#isOthers
  }

  /** What signing out does: the name stays, the password only when the user wanted it remembered. */
  forgetRememberedLogin() {
    if (this.#isOthers) return
    const keep = this.rememberPasswordChecked && this.password !== undefined
    this.rememberPassword = keep
    if (!keep) this.password = undefined
    this.remember = false
    this.token = undefined
    this.e2eKey = undefined
  }

  /** For a password that was changed on another device: nothing stored can sign in any more. */
  forgetStoredCredentials() {
    if (this.#isOthers) return
    this.password = undefined
    this.remember = false
    this.token = undefined
    this.e2eKey = undefined
  }

  /** For an account that is gone: not even its name stays. */
  forgetEverything() {
    if (this.#isOthers) return
    this.forgetStoredCredentials()
    this.rememberPassword = false
    this.user = undefined
  }

  /** This phone's name on every relay connection; made once and never changed. */
  loadDeviceId(now = Date.now()): string {
    const stored = this.store.get(remembered.device)
    if (stored) return stored
    const made = `m-${randomBase36(8)}-${now.toString(36)}`
    this.store.set(remembered.device, made)
    return made
  }

  #put(key: string, value: string | undefined) {
    if (value) this.store.set(key, value)
    else this.store.remove(key)
  }

  get #isOthers() {
    const { user } = this
    return user !== undefined && this.#owner !== undefined && !sameAccount(user, this.#owner)
  }

  #open(name: string) {
    return this.#isOthers ? undefined : this.credentials.get(name) || undefined
  }

  #seal(name: string, value: string | undefined) {
    if (value) this.credentials.set(name, value)
    else this.credentials.remove(name)
  }
}

export const storedSession = new StoredSession()
