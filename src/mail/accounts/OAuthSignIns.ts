import type { Clock } from '#platform/clock.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { CredentialEnvelope } from '../records/credentialEnvelope.ts'
import type { AccountCipher } from '../records/manualProfile.ts'
import type { MailOAuthCredential, MailOAuthStatus } from '../records/oauthRecords.ts'
import {
  type AccountSecret,
  oauthEnvelope,
  openOAuthEnvelope,
  openSecret,
  type SignInSecret,
} from './AccountSecrets.ts'
import type { AccountWrites } from './AccountWrites.ts'
import { sealAccountCredential } from './credentialSeal.ts'
import {
  accountDeleted,
  codeOf,
  invalidResponse,
  isRelayAway,
  MailAccountSyncClientError,
  noReply,
} from './errors.ts'
import type { LiveRecord, MailAccountRecords } from './MailAccountRecords.ts'
import type { MailOAuthClient } from './MailOAuthClient.ts'
import { type RenewedSignIn, type RenewedSignIns, renewedSignIns } from './renewedSignIns.ts'

/** A token that ends sooner is renewed before it is used. */
const reserveMs = 60_000

/** Mailboxes that are opened by a sign-in with their provider instead of a password. */
export class OAuthSignIns {
  readonly #unstored = new Map<string, SignInSecret & RenewedSignIn>()
  readonly #recalls = new Map<string, Promise<void>>()
  readonly #storing = new Map<string, Promise<void>>()
  readonly #refreshes = new Map<string, Promise<string>>()

  constructor(
    private readonly client: MailOAuthClient,
    private readonly records: MailAccountRecords,
    private readonly writes: AccountWrites,
    private readonly cipher: AccountCipher,
    private readonly clock: Clock,
    private readonly kept: RenewedSignIns = renewedSignIns,
  ) {}

  /** The secret of an account as it is now, be it stored or not. */
  async read(record: LiveRecord): Promise<AccountSecret> {
    const { id, credentialEnvelope } = record
    const recall = this.#recalls.get(id) ?? this.#recall(record)
    this.#recalls.set(id, recall)
    await recall
    const renewed = this.#unstored.get(id)
    if (renewed && sameJson(renewed.former, credentialEnvelope)) return renewed
    if (renewed) this.#forget(id)
    return openSecret(this.cipher, record, credentialEnvelope)
  }

  /** Looks once for a sign-in that was renewed before the app was closed. */
  async #recall(record: LiveRecord) {
    const kept = await this.kept.get(record.id)
    if (!kept) return
    try {
      const { secret, bundle } = await openSecret(this.cipher, record, kept.sealed)
      if (bundle) this.#unstored.set(record.id, { secret, bundle, ...kept })
    } catch {
      // The account has another key by now.
    }
  }

  #forget(id: string) {
    this.#unstored.delete(id)
    void this.kept.delete(id)
  }

  #isFresh = ({ expiresAt }: MailOAuthCredential) => expiresAt - this.clock.now() > reserveMs

  /** A usable access token: not the one that was refused, whatever the phone's clock says of it. */
  async oauthCredential(id: string, bundle: MailOAuthCredential, refused?: string): Promise<string> {
    this.#store(id)
    if (bundle.accessToken !== refused && this.#isFresh(bundle)) return bundle.accessToken
    const running = this.#refreshes.get(id)
    if (running) return running
    const refresh = this.#renew(id).finally(() => this.#refreshes.delete(id))
    this.#refreshes.set(id, refresh)
    return refresh
  }

  async #renew(id: string): Promise<string> {
    // One that is on its way to the relay would arrive there as the newer of the two.
    await this.#storing.get(id)
    const record = this.records.find(id)
    const { config, credentialEnvelope: former } = record
    const { secret } = await this.read(record)
    try {
      const given = await oauthEnvelope(this.cipher, id, config.email, secret)
      const { credentialEnvelope } = await this.client.refresh(given)
      const renewed = await openOAuthEnvelope(this.cipher, credentialEnvelope)
      // From now on the former sign-in may have ended, so this one is kept until the relay has it.
      const sealed = await sealAccountCredential(this.cipher, { id, email: config.email }, renewed.secret)
      this.#unstored.set(id, { ...renewed, former, sealed })
      await this.kept.set(id, { former, sealed })
      this.#store(id)
      return renewed.bundle.accessToken
    } catch (error) {
      const other = await this.#renewedElsewhere(id, former).catch(() => undefined)
      if (other) return other
      throw isRelayAway(error) ? noReply() : error
    }
  }

  /** Nobody waits for it: the sign-in is good already, and what fails is tried again with its next use. */
  #store(id: string) {
    if (!this.#unstored.has(id) || this.#storing.has(id)) return
    const storing = this.#storeRenewed(id)
      .catch(async (error) => {
        if (codeOf(error) !== 'mail_account_conflict') return
        await this.records.refresh()
        await this.#storeRenewed(id)
      })
      .catch(() => {})
      .finally(() => this.#storing.delete(id))
    this.#storing.set(id, storing)
  }

  /** Puts a renewed sign-in in the place of the one that it was made from; whatever came there meanwhile stays. */
  async #storeRenewed(id: string) {
    const renewed = this.#unstored.get(id)
    const record = this.records.get(id)
    if (renewed && record && !record.deleted && sameJson(record.credentialEnvelope, renewed.former)) {
      await this.writes.write(id, record.version, record.config, renewed.sealed)
    }
    if (this.#unstored.get(id) === renewed) this.#forget(id)
  }

  async #renewedElsewhere(id: string, former: CredentialEnvelope) {
    await this.records.refresh().catch(() => {})
    const record = this.records.find(id)
    if (sameJson(record.credentialEnvelope, former)) return undefined
    const { bundle } = await openSecret(this.cipher, record, record.credentialEnvelope)
    return bundle && this.#isFresh(bundle) ? bundle.accessToken : undefined
  }

  /** Brings a sign-in to its end once the user has agreed; the answer is the account's id. */
  async complete(sessionId: string): Promise<string> {
    const status = await this.#statusOf(sessionId)
    if (status === 'consumed') return this.#readBack(sessionId)
    if (status.status === 'error') throw new MailAccountSyncClientError(status.code, status.error, 400)
    if (status.status === 'pending')
      throw new MailAccountSyncClientError('mail_oauth_pending', '网页授权尚未完成', 409)
    const { accountId: id, credentialEnvelope } = status
    const { refreshToken } = (await openOAuthEnvelope(this.cipher, credentialEnvelope)).bundle
    await this.records.refresh()
    const record = this.records.get(id)
    if (record?.deleted) throw accountDeleted()
    try {
      const completed = await this.#complete(sessionId, record?.version ?? 0)
      if (!completed) throw invalidResponse('OAuth 账号同步后读回校验失败')
      if ((await this.#signInOf(completed))?.refreshToken !== refreshToken)
        throw invalidResponse('OAuth 凭据读回校验失败，请重试')
      return completed.id
    } catch (error) {
      // The answer got lost, or another one came first: what counts is whether the account is there.
      if (codeOf(error) !== 'mail_oauth_consumed' && !isRelayAway(error)) throw error
      await this.records.refresh()
      const stored = this.records.live().find((one) => one.id === id)
      if ((await this.#signInOf(stored))?.refreshToken === refreshToken) return id
      throw error
    }
  }

  async #statusOf(sessionId: string): Promise<MailOAuthStatus | 'consumed'> {
    try {
      return await this.client.status(sessionId)
    } catch (error) {
      if (codeOf(error) === 'mail_oauth_consumed') return 'consumed'
      throw error
    }
  }

  /** The account that an earlier completion has made. */
  async #readBack(sessionId: string) {
    const completed = await this.#complete(sessionId, 0)
    if (completed && (await this.#signInOf(completed))) return completed.id
    throw new MailAccountSyncClientError('mail_oauth_consumed', 'OAuth 完成结果无法读回，请刷新后重试')
  }

  async #complete(sessionId: string, baseVersion: number): Promise<LiveRecord | undefined> {
    const mutationId = crypto.randomUUID()
    const { id, revision } = await this.client.complete({ sessionId, baseVersion, mutationId })
    await this.records.refreshUntil(revision)
    return this.records.live().find((record) => record.id === id)
  }

  /** The stored sign-in of an account; nothing when it has none that can be opened. */
  async #signInOf(record: LiveRecord | undefined) {
    const opened = record && openSecret(this.cipher, record, record.credentialEnvelope)
    return (await opened?.catch(() => undefined))?.bundle
  }

  revoke = async ({ id, config }: LiveRecord, secret: string) =>
    this.client.revoke(await oauthEnvelope(this.cipher, id, config.email, secret))
}
