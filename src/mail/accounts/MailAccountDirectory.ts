import { sameJson } from '#shared/sameJson.ts'
import type { MailAccountConfig } from '../records/accountRecords.ts'
import {
  type AccountCipher,
  isManualProfileOnlyId,
  type ManualMailServers,
  openManualProfile,
  parseManualMailServers,
  sealManualProfile,
} from '../records/manualProfile.ts'
import {
  type MailOAuthCredential,
  type MailOAuthRevokeResult,
  type MailOAuthStart,
  parseMailOAuthCredential,
} from '../records/oauthRecords.ts'
import { isUuid, normalizeEmail } from '../records/syncChecks.ts'
import type { AccountSecret } from './AccountSecrets.ts'
import type { AccountWrites } from './AccountWrites.ts'
import { sealAccountCredential } from './credentialSeal.ts'
import { accountDeleted, codeOf, invalidResponse, isRelayAway, MailAccountSyncClientError } from './errors.ts'
import type { LiveRecord, MailAccountRecords } from './MailAccountRecords.ts'
import type { MailAccountSyncClient } from './MailAccountSyncClient.ts'
import type { MailOAuthClient } from './MailOAuthClient.ts'
import type { OAuthSignIns } from './OAuthSignIns.ts'

export type MailOAuthProvider = MailOAuthCredential['provider']

export interface MailAccountView extends Omit<MailAccountConfig, 'more'> {
  id: string
}

/** How an account signs in. */
export type MailAuthInfo =
  | {
      authMethod: 'password'
      /** Missing unless there is nothing but servers entered by hand. */
      canRestoreAutomatic?: false
      /** Its secret can't be opened any more: it takes a new password or a new sign-in. */
      isLost?: true
    }
  | { authMethod: 'oauth2'; provider: MailOAuthProvider }

type MailCredentialEntry =
  | { secret: string; authMethod: 'password' }
  | { secret: string; authMethod: 'oauth2'; provider: MailOAuthProvider; accessToken: string }

/** Servers entered by hand, and the version on which a change of them builds. */
export interface ManualProfileSnapshot {
  version: number
  profile: ManualMailServers | null
}

interface NewMailAccount extends MailAccountConfig {
  /** Of an account that is written anew. */
  id?: string
  /** A password, or a sign-in as JSON. */
  credential: string
}

interface MailAccountChanges extends Partial<Omit<MailAccountConfig, 'email'>> {
  password?: string
}

interface Parts {
  client: MailAccountSyncClient
  oauth: MailOAuthClient
  records: MailAccountRecords
  writes: AccountWrites
  signIns: OAuthSignIns
  cipher: AccountCipher
}

const invalidRequest = (message: string) =>
  new MailAccountSyncClientError('mail_account_invalid_request', message)

const noSignIn = (message: string, status?: number) =>
  new MailAccountSyncClientError('mail_oauth_credential_invalid', message, status)

/** Servers with passwords are sealed in an envelope of their own. */
function rejectManualMailFields(request: object) {
  if (['manual', 'imapPassword', 'smtpPassword'].some((key) => key in request))
    throw invalidRequest('请通过手动服务器配置接口保存收发设置')
}

/** What only other devices can read of it is no concern of those who open the mailbox. */
const viewOf = ({ id, config: { more: _, ...config } }: LiveRecord): MailAccountView => ({ id, ...config })

/** The mail accounts of a user, the same on all their devices. Its failures carry a `code`. */
export class MailAccountDirectory {
  /** Ids of new accounts by address, until it is certain that they were made. */
  readonly #pendingIds = new Map<string, string>()

  constructor(private readonly parts: Parts) {}

  /** Hears when an account has come, changed or gone. */
  subscribe = (listener: () => void) => this.parts.records.subscribe(listener)

  /** Reads what has changed on other devices. */
  refresh = () => this.parts.records.refresh()

  async list(): Promise<MailAccountView[]> {
    await this.parts.records.ensure()
    const byName = (one: MailAccountView, other: MailAccountView) =>
      one.email.localeCompare(other.email) || one.id.localeCompare(other.id)
    return this.parts.records.live().map(viewOf).sort(byName)
  }

  async readCredential(id: string): Promise<AccountSecret & { record: LiveRecord }> {
    await this.parts.records.ensure()
    const record = this.parts.records.find(id)
    return { record, ...(await this.parts.signIns.read(record)) }
  }

  async authInfo(id: string): Promise<MailAuthInfo> {
    try {
      const { secret, bundle } = await this.readCredential(id)
      if (bundle) return { authMethod: 'oauth2', provider: bundle.provider }
      return { authMethod: 'password', ...(isManualProfileOnlyId(secret) && { canRestoreAutomatic: false }) }
    } catch (error) {
      if (codeOf(error) !== 'mail_account_credential_unavailable') throw error
      return { authMethod: 'password', isLost: true }
    }
  }

  authMethod = async (id: string) => (await this.authInfo(id)).authMethod

  async credentialEntry(id: string): Promise<MailCredentialEntry> {
    const { secret, bundle } = await this.readCredential(id)
    if (!bundle) return { secret, authMethod: 'password' }
    const accessToken = await this.parts.signIns.oauthCredential(id, bundle)
    const { secret: current } = await this.readCredential(id)
    return { secret: current, authMethod: 'oauth2', provider: bundle.provider, accessToken }
  }

  /** What to sign in with: an access token or the password. */
  async credential(id: string) {
    const entry = await this.credentialEntry(id)
    return entry.authMethod === 'oauth2' ? entry.accessToken : entry.secret
  }

  /** An access token in place of one that the mailbox has refused. */
  async renewedToken(id: string, refused: string) {
    const { bundle } = await this.readCredential(id)
    if (!bundle) throw noSignIn('邮箱账号已更改')
    return this.parts.signIns.oauthCredential(id, bundle, refused)
  }

  /** Adds an account, or writes one anew. */
  async upsert({ id: requestedId, credential, ...given }: NewMailAccount): Promise<MailAccountView> {
    rejectManualMailFields(given)
    const { records, writes, cipher } = this.parts
    await records.refresh()
    const email = normalizeEmail(given.email) ?? given.email
    const id = requestedId ?? this.#pendingIds.get(email) ?? crypto.randomUUID()
    if (!isUuid(id)) throw invalidRequest('邮件账号 ID 不正确')
    if (records.live().some((other) => other.config.email === email && other.id !== id))
      throw new MailAccountSyncClientError('mail_account_duplicate', '这个邮箱已经在账号里', 409)
    const former = records.get(id)
    if (former?.deleted) {
      this.#pendingIds.delete(email)
      throw accountDeleted()
    }
    const sealed = await sealAccountCredential(cipher, { id, email }, credential)
    if (requestedId === undefined) this.#pendingIds.set(email, id)
    try {
      await writes.write(id, former?.version ?? 0, changed(former?.config, { ...given, email }), sealed)
    } catch (error) {
      // The account may be there all the same: the next try has to mean the same one.
      const isUnclear = isRelayAway(error) || codeOf(error) === 'mail_account_invalid_response'
      if (isUnclear) this.#pendingIds.set(email, id)
      else this.#pendingIds.delete(email)
      throw error
    }
    this.#pendingIds.delete(email)
    return this.#readBack(id)
  }

  async edit(id: string, { password, ...changes }: MailAccountChanges): Promise<MailAccountView> {
    rejectManualMailFields(changes)
    const { records, writes } = this.parts
    await records.refresh()
    const record = records.find(id)
    const envelope =
      password === undefined ? record.credentialEnvelope : await this.#withPassword(record, password)
    await writes.write(id, record.version, changed(record.config, changes), envelope)
    return viewOf(records.find(id))
  }

  /** A password in the place of another, or of a secret that can't be opened any more. */
  async #withPassword(record: LiveRecord, password: string) {
    const { id, config } = record
    const isSignIn = (await this.authInfo(id)).authMethod === 'oauth2'
    if (isSignIn || parseMailOAuthCredential(password)) throw noSignIn('网页授权账号请使用重新授权')
    return sealAccountCredential(this.parts.cipher, { id, email: config.email }, password)
  }

  #readBack(id: string) {
    const record = this.parts.records.get(id)
    if (record && !record.deleted) return viewOf(record)
    throw invalidResponse('邮件账号同步后读回校验失败')
  }

  async remove(id: string) {
    const { records, writes } = this.parts
    await records.refresh()
    const record = records.get(id)
    if (!record || record.deleted) return
    await writes.remove(id, record.version)
    this.#pendingIds.delete(record.config.email)
  }

  /** Begins a sign-in with a provider, for a new account or for one whose sign-in has ended. */
  async oauthStart(provider: MailOAuthProvider, accountId?: string): Promise<MailOAuthStart> {
    if (accountId !== undefined) {
      const info = await this.authInfo(accountId)
      if (info.authMethod !== 'oauth2' && !info.isLost)
        throw noSignIn('该账号使用授权码，不能通过重新授权覆盖为 OAuth', 400)
    }
    return this.parts.oauth.start({ provider, ...(accountId !== undefined && { accountId }) })
  }

  /** Fails with `mail_oauth_pending` until the user has agreed in the browser. */
  completeOAuth = async (sessionId: string): Promise<MailAccountView> =>
    this.#readBack(await this.parts.signIns.complete(sessionId))

  async revokeOAuth(id: string): Promise<MailOAuthRevokeResult> {
    const { record, secret, bundle } = await this.readCredential(id)
    if (!bundle) throw noSignIn('该账号不是 OAuth 邮箱', 400)
    return this.parts.signIns.revoke(record, secret)
  }

  async readManualProfileSnapshot(id: string): Promise<ManualProfileSnapshot> {
    const { email, version, envelope } = await this.parts.client.manualProfile(id)
    return { version, profile: envelope && (await openManualProfile(this.parts.cipher, id, email, envelope)) }
  }

  readManualProfile = async (id: string) => (await this.readManualProfileSnapshot(id)).profile

  /** Writes the servers of an account, or removes them. */
  async writeManualProfile(id: string, servers: ManualMailServers | null, expectedVersion?: number) {
    const { client, cipher } = this.parts
    await client.manualProfile(
      id,
      async ({ email, envelope }) => {
        if (!servers) return null
        const profile = parseManualMailServers(servers)
        const isSame = envelope && sameJson(await openManualProfile(cipher, id, email, envelope), profile)
        return isSame ? envelope : sealManualProfile(cipher, id, email, profile)
      },
      expectedVersion,
    )
  }
}

/** What is shared of an account after a change; what a change leaves out stays. */
function changed(
  former: MailAccountConfig | undefined,
  changes: Partial<MailAccountConfig>,
): MailAccountConfig {
  const given = Object.entries(changes).filter(([, value]) => value !== undefined)
  const { label, providerHint, ...rest } = { ...former, ...Object.fromEntries(given) } as MailAccountConfig
  // Forms say "auto" of a provider that this app can't read.
  const hasHint = providerHint?.trim() && !(providerHint === 'auto' && former?.more?.providerHint)
  return { ...rest, ...(label?.trim() && { label }), ...(hasHint && { providerHint }) }
}
