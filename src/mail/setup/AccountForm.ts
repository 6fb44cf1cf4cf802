import { tr } from '#i18n/locale.ts'
import { visitPage } from '#platform/inAppBrowser.ts'
import { definedFields } from '#shared/definedFields.ts'
import { Store } from '#shared/Store.ts'
import type {
  MailAccountDirectory,
  MailOAuthProvider,
  ManualProfileSnapshot,
} from '../accounts/MailAccountDirectory.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { MailDirectError } from '../engine/MailDirectError.ts'
import { mailErrorText } from '../engine/mailErrorText.ts'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import { defaultMailIconFor, mailOAuthProviderOf } from '../icons/mailProviderOf.ts'
import type { MailAccountIcon } from '../records/accountIcon.ts'
import { BrowserSignIn, type SignInParts } from './BrowserSignIn.ts'
import { pickMailIcon } from './pickMailIcon.ts'

interface AccountFields {
  email: string
  label: string
  providerHint: string
  /** The password for mail programs. */
  credential: string
  icon: MailAccountIcon | undefined
}

interface AccountFormView extends AccountFields {
  /** Unknown until it was learned of an account that exists. */
  authMethod: 'password' | 'oauth2' | undefined
  /** With whom the account signs in in the browser. */
  provider: MailOAuthProvider | undefined
  /** What opened the mailbox can't be read any more. */
  isLost: boolean
  /** The account's servers were entered by hand. */
  hasServers: boolean
  canRestore: boolean
  /** Until then nobody knows on which version of the servers a change builds. */
  areServersKnown: boolean
  /** Something is being saved, and the form stays until that has ended. */
  isBusy: boolean
  isPicking: boolean
  /** The user is signing in on a page over the app. */
  isWaiting: boolean
  error: string
  info: string
}

export interface FormParts extends SignInParts {
  backend: Pick<
    MailBackend,
    'oauthStart' | 'oauthComplete' | 'oauthRevoke' | 'configureManual' | 'restoreDiscovery' | 'cancel'
  >
  directory():
    | Pick<MailAccountDirectory, 'upsert' | 'edit' | 'authInfo' | 'readManualProfileSnapshot'>
    | undefined
  /** This phone can keep servers entered by hand. */
  canEnterServers: boolean
  isListed(id: string): boolean
  /** The account is there as it was entered, but for what is told; its servers may still wait for the relay. */
  onSaved(id: string, isPending?: boolean, trouble?: string): void
  /** Something else has changed about the accounts. */
  onChanged(): void
  pickIcon?: typeof pickMailIcon
}

const isAddress = (email: string) => /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(email)

/** Whether the servers are entered by hand, and the password with them. */
export function isForServers(
  { account, canEnterServers }: { account?: MailAccountRow | undefined; canEnterServers: boolean },
  { authMethod, hasServers, providerHint }: AccountFormView,
) {
  if (!canEnterServers) return false
  if (account && hasServers) return true
  return authMethod === 'password' && (account ? Boolean(account.manual) : providerHint === 'custom')
}

/** An account that is being added, or changed, from the opening of its sheet to the closing. */
export class AccountForm extends Store<AccountFormView> {
  #isLeft = false
  #signIn: BrowserSignIn | undefined
  #picking: object | undefined
  #servers: Promise<ManualProfileSnapshot> | undefined
  /** Why something of the account isn't known yet. */
  #gap = ''

  constructor(
    private readonly parts: FormParts,
    /** The account that is changed. */
    readonly account?: MailAccountRow,
  ) {
    const { email = '', label = '', icon, manual, directoryManual, localOnly } = account ?? {}
    super({
      ...{ email, label, icon, credential: '', error: '', info: '' },
      providerHint: account?.providerHint ?? 'auto',
      authMethod: account && !localOnly ? undefined : 'password',
      hasServers: Boolean(directoryManual || manual),
      areServersKnown: !account || Boolean(localOnly),
      ...{ provider: undefined, isLost: false, canRestore: false },
      ...{ isBusy: false, isPicking: false, isWaiting: false },
    })
  }

  get canEnterServers() {
    return this.parts.canEnterServers
  }

  /** Learns what the form has to know of the account; nothing comes any more after the answer was called. */
  readonly open = () => {
    this.#isLeft = false
    if (this.account && !this.account.localOnly) void this.#learn(this.account)
    return () => {
      this.#isLeft = true
      this.#signIn?.stop()
      this.change({ credential: '', isPicking: false, isWaiting: false })
    }
  }

  readonly write = (fields: Partial<AccountFields>) => this.change(fields)

  readonly dropIcon = () => this.change({ icon: defaultMailIconFor(this.snapshot()) })

  async #learn(account: MailAccountRow) {
    const tell = (error: unknown) => {
      this.#gap = mailErrorText(error)
      if (!this.#isLeft) this.change({ error: this.#gap })
    }
    try {
      const directory = this.#directory()
      this.#servers = directory.readManualProfileSnapshot(account.id)
      const servers = this.#servers.then(({ profile, version }) => {
        const hasServers = profile !== null || (version === 0 && Boolean(account.manual))
        const error = this.snapshot().error === this.#gap ? '' : this.snapshot().error
        if (!this.#isLeft) this.change({ hasServers, areServersKnown: true, error })
      })
      void servers.catch(tell)
      const info = await directory.authInfo(account.id)
      if (this.#isLeft) return
      const { authMethod } = info
      if (info.authMethod === 'oauth2')
        return this.change({ authMethod, provider: info.provider, canRestore: true })
      const canRestore = info.canRestoreAutomatic !== false
      if (!info.isLost) return this.change({ authMethod, canRestore })
      const provider = mailOAuthProviderOf(account)
      const lost = provider
        ? 'OAuth 凭据无法恢复，请重新授权'
        : '邮箱授权码无法恢复，请确认账号密钥或重新添加授权码'
      this.change({ authMethod, canRestore, provider, isLost: true, info: tr(lost) })
    } catch (error) {
      tell(error)
    }
  }

  #directory() {
    const directory = this.parts.directory()
    if (directory) return directory
    throw new MailDirectError('MAIL_DIRECTORY_UNAVAILABLE', 'Mail account directory is unavailable')
  }

  get #isTaken() {
    const { isBusy, isPicking, isWaiting } = this.snapshot()
    return isBusy || isPicking || isWaiting
  }

  /** Does one thing at a time, and tells why it has failed. */
  async #alone<Result>(act: () => Promise<Result>) {
    this.change({ isBusy: true, error: '', info: '' })
    try {
      return await act()
    } catch (error) {
      if (!this.#isLeft) this.change({ error: mailErrorText(error) })
      return undefined
    } finally {
      this.change({ isBusy: false })
    }
  }

  /** Saves an account that signs in with a password, and whatever is shown of any other. */
  readonly save = async () => {
    if (this.#isTaken) return
    const { account } = this
    const { label, providerHint, icon, credential } = this.snapshot()
    const email = this.snapshot().email.trim()
    if (account && !this.parts.isListed(account.id))
      return this.change({ error: tr('这个邮箱账号已被移除，请关闭后刷新。') })
    if (!isAddress(email)) return this.change({ error: tr('请输入有效的邮箱地址。') })
    if (!account && !credential) return this.change({ error: tr('请输入邮箱授权码。') })
    await this.#alone(async () => {
      const shown = { label: label.trim(), providerHint, ...(icon && { icon }) }
      const saved = account
        ? await this.#directory().edit(account.id, { ...shown, ...(credential && { password: credential }) })
        : await this.#directory().upsert({ ...shown, email, credential })
      this.parts.onSaved(saved.id)
    })
    this.change({ credential: '' })
  }

  /** Has the user enter the mail servers in the phone's own form. */
  readonly enterServers = () =>
    this.#changeServers(async (email, version) => {
      const { label, icon } = this.snapshot()
      const request = { ...definedFields({ id: this.account?.id, icon }), email, label: label.trim() }
      const answer = await this.parts.backend.configureManual(request, version)
      return 'id' in answer ? answer : undefined
    })

  /** Lets the phone find the servers by itself again. */
  readonly restoreServers = async () => {
    const { account } = this
    if (!account) return
    await this.#changeServers(async (_, version) => {
      await this.parts.backend.restoreDiscovery(account.id, version)
      return { id: account.id, trouble: await this.#keepLook(account.id) }
    })
  }

  async #changeServers(
    change: (
      email: string,
      version: number | undefined,
    ) => Promise<{ id: string; pending?: true; trouble?: string | undefined } | undefined>,
  ) {
    if (this.#isTaken) return
    const email = this.snapshot().email.trim()
    if (!isAddress(email)) return this.change({ error: tr('请输入有效的邮箱地址。') })
    await this.#alone(async () => {
      const servers = await this.#servers
      if (this.#isLeft) return
      const saved = await change(email, servers?.version)
      if (!saved || this.#isLeft) return
      this.parts.backend.cancel(saved.id)
      this.parts.onSaved(saved.id, saved.pending, saved.trouble)
    })
  }

  /** Has the user sign in with the provider on a page over the app, and waits for that. */
  readonly authorize = async (provider: MailOAuthProvider) => {
    if (this.#isTaken) return
    const signIn = new BrowserSignIn(this.parts)
    this.#signIn = signIn
    const wait = await this.#alone(() => signIn.start(provider, this.account?.id))
    if (!wait || this.#isLeft) return signIn.stop()
    this.change({ isWaiting: true })
    try {
      const account = await wait()
      if (account) this.parts.onSaved(account.id, false, await this.#keepLook(account.id))
    } catch (error) {
      if (!this.#isLeft) this.change({ error: mailErrorText(error) })
    } finally {
      signIn.stop()
      this.change({ isWaiting: false })
    }
  }

  /** Gives an account that came about in another way the name and icon that stand here; answers what went wrong. */
  async #keepLook(id: string) {
    const { icon, label } = this.snapshot()
    const former = this.account
    const name = label.trim()
    const changes = {
      ...(name !== (former?.label ?? '') && { label: name }),
      ...(icon && icon !== former?.icon && { icon }),
    }
    if (Object.keys(changes).length === 0) return undefined
    try {
      await this.#directory().edit(id, changes)
      return undefined
    } catch {
      return tr('邮箱已经可以使用，但名称和图标没有保存，请在邮箱设置里再保存一次。')
    }
  }

  /** Takes back what the user has allowed the app in the browser. */
  readonly revoke = async (confirm: () => Promise<boolean>) => {
    const { account } = this
    if (!account || this.#isTaken || !(await confirm()) || this.#isTaken) return
    await this.#alone(async () => {
      const result = await this.parts.backend.oauthRevoke(account.id)
      if (!result.revoked) await this.#showPage(result.revokeUrl)
      const done = result.revoked
        ? '授权已撤销；如需继续收发邮件，请重新授权。'
        : '请在打开的官方页面完成撤销，然后回到这里重新授权。'
      this.change({ info: tr(done) })
      this.parts.onChanged()
    })
  }

  async #showPage(url: string) {
    const { visit = visitPage } = this.parts
    const leave = await visit(url, { onLink: () => {}, onClosed: () => leave() })
  }

  /** Lets the user choose a picture for the account. */
  readonly chooseIcon = async () => {
    if (this.#isTaken) return
    const { pickIcon = pickMailIcon } = this.parts
    const picking = {}
    this.#picking = picking
    const isWanted = () => !this.#isLeft && this.#picking === picking
    this.change({ isPicking: true, error: '', info: '' })
    try {
      const icon = await pickIcon()
      if (icon && isWanted()) this.change({ icon })
    } catch (error) {
      const reason = (error instanceof Error && error.message) || '图标处理失败，请换一张图片后重试。'
      if (isWanted()) this.change({ error: tr(reason) })
    } finally {
      if (isWanted()) this.change({ isPicking: false })
    }
  }
}
