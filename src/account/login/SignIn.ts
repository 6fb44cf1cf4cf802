import { currentLocale } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { openExternal } from '#platform/openExternal.ts'
import { recordClientHintsDecision } from '#relay/http/clientHints.ts'
import type { LoginConfigResult } from '#relay/http/loginConfig.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { loginPageUrl } from '#shared/account/loginPages.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { Store } from '#shared/Store.ts'
import type { Confirm } from '#ui/layers/useConfirm.ts'
import { type AuthenticatedResult, wasUnanswered } from '../authReplies.ts'
import { resetPassword } from '../authRequests.ts'
import { finishTokenSignIn } from '../finishTokenSignIn.ts'
import { Interest } from '../Interest.ts'
import { keptSignInCode } from '../phone/KeptCode.ts'
import { type StoredSession, storedSession } from '../storedSession.ts'
import { ConsentAgreement } from './ConsentAgreement.ts'
import type { LoginConfigLoader } from './LoginConfigLoader.ts'
import type { Provider } from './links/signInProviders.ts'
import { type AccountDraft, draftOf, isConfirmed, isReplaced } from './password/accountDraft.ts'
import { passwordSignIn } from './password/passwordSignIn.ts'
import type { Credentials, SmsIntent, SmsSignInHost } from './sms/SmsSignIn.ts'

type SignInTab = 'phone' | 'password'

export type SignInPage =
  | { kind: 'main' }
  | { kind: 'phone'; intent: SmsIntent; notice?: string; prefill?: Credentials }
  /** An Apple ID that has no account yet. */
  | { kind: 'complete'; ticket: string; needsPhone: boolean; consentVersion?: string }
  | { kind: 'reset-password'; token: string; username: string }

interface SignInState {
  page: SignInPage
  tab: SignInTab
  draft: AccountDraft
  newPassword: string
  remember: boolean
  registering: boolean
  busy: boolean
  /** Whose sign-in is under way. */
  provider?: Provider
  error: string
  /** The account was recognised, but only its password opens what is encrypted. */
  needsPassword: boolean
  /** On the main page: why the phone number comes first, and what was typed before that turned out. */
  phoneNotice: string
  prefill?: Credentials
}

interface Surroundings {
  controller: () => Promise<MultiNodeController>
  relayUrl: string
  confirm: Confirm
  options: Pick<LoginConfigLoader, 'snapshot' | 'reload'>
  stored?: StoredSession
}

const shortestPassword = 8

/** Everything that the sign-in screen does. Success shows in the controller, which starts to connect. */
export class SignIn extends Store<SignInState> {
  readonly relayUrl: string
  readonly agreement: ConsentAgreement
  readonly #controller: () => Promise<MultiNodeController>
  readonly #options: Pick<LoginConfigLoader, 'snapshot' | 'reload'>
  readonly #stored: StoredSession
  readonly #rememberedPassword: string | undefined
  #reloaded: Promise<LoginConfigResult> | undefined
  readonly #interest = new Interest()
  #isResetUncertain = false
  /** Name and password of an account that the relay may have made, though nobody knows. */
  #openRegistration: string | undefined

  constructor({ controller, relayUrl, confirm, options, stored = storedSession }: Surroundings) {
    const { user, rememberPasswordChecked: remember } = stored
    const password = remember ? stored.password : undefined
    super({
      page: { kind: 'main' },
      tab: user && !keptSignInCode.get(systemClock) ? 'password' : 'phone',
      draft: {
        ...draftOf({ username: user, password }),
        confirmation: '',
        isRemembered: password !== undefined,
      },
      newPassword: '',
      remember,
      registering: false,
      busy: false,
      error: '',
      needsPassword: false,
      phoneNotice: '',
    })
    this.relayUrl = relayUrl
    this.#controller = controller
    this.#options = options
    this.#stored = stored
    this.#rememberedPassword = password
    this.agreement = new ConsentAgreement((page) => openExternal(this.legalPageUrl(page)), confirm)
  }

  /** For the forms that go through a phone number or another service. */
  host = (): SmsSignInHost => ({
    base: this.relayUrl,
    agreement: this.agreement,
    consentVersion: this.consentVersion,
    consentOutdated: this.consentOutdated,
    signedIn: this.signedIn,
    completed: this.completed,
    reset: this.mayReset,
  })

  open = () => () => this.#interest.end()

  /** Whoever turns to something else isn't signed in by what was under way. */
  #turnTo(change: Partial<SignInState>) {
    this.#interest.end()
    this.agreement.reset()
    this.change({ busy: false, provider: undefined, error: '', ...change })
  }

  legalPageUrl(page: 'terms' | 'privacy') {
    const { ready, config } = this.#options.snapshot()
    const legalRegion = config.presentation === 'overseas' ? 'other' : 'mainland'
    return loginPageUrl(this.relayUrl, page, currentLocale(), ready ? legalRegion : undefined)
  }

  isPhoneFirst = ({ presentation, methods } = this.#options.snapshot().config) =>
    presentation !== 'overseas' && methods.phone

  // What the user enters and chooses

  edit = (change: Partial<AccountDraft>) => {
    const before = this.snapshot().draft
    const draft = { ...before, ...change }
    const isOfOther = change.username !== undefined && draft.username !== this.#stored.user
    if (isOfOther && draft.isRemembered && draft.password === this.#rememberedPassword) draft.password = ''
    if (isReplaced(before.password, draft.password)) draft.isRemembered = false
    this.change({ draft })
  }

  editNewPassword = (newPassword: string) => this.change({ newPassword, error: '' })

  /** What was remembered goes at once, not with the next sign-in. */
  setRemember = (remember: boolean) => {
    this.change({ remember })
    if (remember) return
    this.#stored.password = undefined
    this.#stored.remember = false
    this.#stored.rememberPassword = false
  }

  show = (page: SignInPage) => this.#turnTo({ page })

  showTab = (tab: SignInTab, phoneNotice = '', prefill?: Credentials) =>
    this.#turnTo({ tab, phoneNotice, prefill })

  setRegistering = (registering: boolean) =>
    this.#turnTo({ registering, draft: { ...this.snapshot().draft, confirmation: '' } })

  // The terms

  /** A relay that has answered shows that the network is there: the controller is fetched ahead. */
  optionsArrived(options: LoginConfigResult) {
    if (options.source === 'unavailable') return
    this.#controller()
      .then((ctl) => recordClientHintsDecision(ctl, this.relayUrl, options))
      .catch(() => {})
  }

  /** The version that the user agrees to; none where the relay asks for none. */
  consentVersion = async (): Promise<string | undefined> => {
    const { config, ready } = this.#options.snapshot()
    const options = this.#reloaded ? await this.#reloaded : ready ? config : undefined
    if (options && (options.consentVersion || options.source !== 'unavailable')) return options.consentVersion
    this.#reloaded = this.#options.reload()
    return (await this.#reloaded).consentVersion
  }

  consentOutdated = () => {
    this.agreement.reset()
    this.#reloaded = this.#options.reload()
  }

  // Ways in

  submit = async () => {
    const { draft, registering } = this.snapshot()
    if (this.#isBusy() || !canSubmit(this.snapshot()) || !(await this.agreement.ensure())) return
    await this.#signIn(draft, { register: registering, agreed: true })
  }

  /** Takes a sign-in without password: by SMS, Apple or Google. */
  signedIn = async (result: Pick<AuthenticatedResult, 'token' | 'username' | 'escrow'>) => {
    const { user, password } = this.#stored
    const username = normalizeAccount(result.username)
    const wanted = this.#interest.take()
    this.edit({ username })
    this.change({ busy: true, error: '', registering: false })
    const controller = await this.#controller().catch(() => undefined)
    if (!wanted()) return
    const finished = controller && (await this.#finish(result, controller, wanted))
    if (finished?.ok) keptSignInCode.forget()
    if (!wanted()) return
    this.change({ busy: false })
    if (finished?.ok) return
    if (!finished?.needPassword) return this.change({ error: finished?.error || '登录失败' })
    if (user === username && password && (await this.#signIn({ username, password }))) return
    if (wanted()) this.#backToPassword({ username, password: '' }, { needsPassword: true })
  }

  #finish(identity: Partial<AuthenticatedResult>, controller: MultiNodeController, wanted: () => boolean) {
    const deviceId = this.#stored.loadDeviceId()
    return finishTokenSignIn({
      identity,
      url: this.relayUrl,
      controller,
      deviceId,
      storage: this.#stored,
      wanted,
    })
  }

  /** Signs in to an account that was just made or linked, or whose password is new. It lasts, as with a code. */
  completed = async (_: AuthenticatedResult | undefined, credentials: Credentials) => {
    const username = normalizeAccount(credentials.username)
    const { password } = credentials
    const wanted = this.#interest.take()
    if ((await this.#signIn({ username, password }, { lasts: true })) || !wanted()) return
    const { error } = this.snapshot()
    this.#backToPassword({ username, password }, { error })
  }

  /** The number of a forgotten password was proven. */
  mayReset = ({ token, username }: AuthenticatedResult) => {
    this.#isResetUncertain = false
    this.show({ kind: 'reset-password', token, username })
    this.change({ newPassword: '' })
  }

  setNewPassword = async () => {
    const { page, newPassword: password } = this.snapshot()
    if (this.#isBusy() || page.kind !== 'reset-password') return
    if (password.length < shortestPassword) return this.change({ error: '密码至少 8 位' })
    this.change({ busy: true, error: '' })
    const wanted = this.#interest.take()
    const reply = await resetPassword(this.relayUrl, page.token, password)
    if (!wanted()) return
    this.change({ busy: false })
    const credentials = { username: page.username, password }
    if (reply.ok) return this.completed(undefined, credentials)
    // When an answer got lost, the password may be the new one already. Browsers ask once more by themselves when the
    // line broke, with a token that has ended with the old one.
    const mayBeSet = (this.#isResetUncertain || reply.status === 401) && !wasUnanswered(reply)
    if (mayBeSet && ((await this.#signIn(credentials, { lasts: true })) || !wanted())) return
    this.#isResetUncertain ||= wasUnanswered(reply)
    this.change({ error: reply.error })
  }

  signInWith = async (provider: Provider) => {
    if (this.#isBusy() || !(await this.agreement.ensure()) || this.#isBusy()) return
    this.change({ provider, error: '', needsPassword: false })
    const wanted = this.#interest.take()
    try {
      await (provider === 'apple' ? this.#signInWithApple(wanted) : this.#signInWithGoogle(wanted))
    } catch {
      if (wanted()) this.change({ error: '登录失败' })
    }
    if (wanted()) this.change({ provider: undefined })
  }

  async #signInWithApple(wanted: () => boolean) {
    const consentVersion = await this.consentVersion()
    const { signInWithApple } = await import('../providers/apple.ts')
    const result = await signInWithApple(this.relayUrl, { consentVersion, lang: currentLocale() })
    if (!wanted() || result.kind === 'cancelled') return
    if (result.kind === 'authenticated') return this.signedIn(result)
    if (result.kind === 'link-required') {
      const { ticket, needsPhone } = result
      return this.show({ kind: 'complete', ticket, needsPhone, consentVersion })
    }
    if (result.code === 'consent_outdated') this.consentOutdated()
    this.change({ error: result.message })
  }

  async #signInWithGoogle(wanted: () => boolean) {
    const consent = await this.consentVersion()
    const { signInWithGoogle } = await import('../providers/google.ts')
    const result = await signInWithGoogle(this.relayUrl, {
      consent,
      locale: currentLocale(),
      requireAttempt: this.#options.snapshot().config.consentVersion !== undefined,
    })
    if (!wanted() || result.cancelled) return
    const { token, username, error } = result
    if (token && username) return this.signedIn({ token, username })
    this.change({ error: error || '登录失败' })
  }

  /** True when the controller is connecting. With `agreed` the terms of this screen go along. */
  async #signIn(
    { username, password }: Credentials,
    { register = false, agreed = false, lasts = false } = {},
  ): Promise<boolean> {
    this.change({ busy: true, error: '' })
    const wanted = this.#interest.take()
    const { relayUrl } = this
    const keeps = () => (this.snapshot().remember ? 'password' : lasts ? 'sign-in' : 'nothing')
    const consent = agreed ? { version: await this.consentVersion() } : undefined
    const outcome = await passwordSignIn(
      { relayUrl, username, password, register, keeps, consent },
      { controller: this.#controller, stored: this.#stored, wanted },
    )
    if (outcome?.ok) keptSignInCode.forget()
    if (!outcome || !wanted()) return outcome?.ok === true
    this.change({ busy: false })
    if (outcome.ok) return true
    // An account whose answer got lost is the user's own by now, and so its name is taken. Browsers ask once more by
    // themselves when the line broke.
    const account = JSON.stringify([username, password])
    const mayExist =
      register && !outcome.isOpen && (outcome.isTaken === true || this.#openRegistration === account)
    if (register) this.#openRegistration = outcome.isOpen ? account : undefined
    if (mayExist) {
      const isSignedIn = await this.#signIn({ username, password }, { agreed, lasts })
      if (isSignedIn || !wanted()) return isSignedIn
    }
    if (register && outcome.code === 'phone_required_for_signup') {
      this.#provePhoneFirst(outcome.error, { username, password })
      return false
    }
    if (outcome.code === 'consent_outdated') this.consentOutdated()
    this.change({ error: outcome.error || '登录失败' })
    return false
  }

  #provePhoneFirst(notice: string, credentials: Credentials) {
    if (this.isPhoneFirst()) this.showTab('phone', notice, credentials)
    else this.show({ kind: 'phone', intent: 'signin', notice, prefill: credentials })
  }

  #backToPassword(credentials: Credentials, told: Partial<SignInState>) {
    this.show({ kind: 'main' })
    this.showTab('password')
    this.change({ draft: { ...credentials, confirmation: '' }, registering: false, ...told })
  }

  #isBusy = () => this.snapshot().busy || this.snapshot().provider !== undefined
}

/** The form is filled in so far that the relay can be asked. */
export const canSubmit = ({ draft, registering }: Pick<SignInState, 'draft' | 'registering'>) =>
  draft.username !== '' && draft.password !== '' && (!registering || isConfirmed(draft))
