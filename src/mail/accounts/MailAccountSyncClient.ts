/*
 * Exchanges the account list, single account changes and servers entered by hand with the relay.
 * Requests pass through #ask, which looks at the sign-in before and after the wait, turns a
 * refused status into an error and gives the body to a parser. The profiles held in memory are
 * filled by manualProfile, which falls back on them when a plain read gets no reply, and pruned by
 * list. A change of servers reads them first, so it builds on the version that the relay has just
 * told.
 */
import type { HttpAuth } from '#relay/link.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import {
  type MailAccountMutation,
  parseMailAccountAck,
  parseMailAccountList,
  parseMailAccountMutation,
} from '../records/accountRecords.ts'
import type { CredentialEnvelope } from '../records/credentialEnvelope.ts'
import { type ManualProfileEntry, parseManualProfileEntry } from '../records/manualProfile.ts'
import { isCount, isUuid, MailAccountSyncProtocolError } from '../records/syncChecks.ts'
import { invalidResponse, isNoReply, MailAccountSyncClientError, noReply } from './errors.ts'
import {
  addressProblem,
  type Line,
  type Reply,
  repeatedOnce,
  replyTo,
  withoutSlashes,
} from './relayRequest.ts'

/** Gives the servers' new envelope, or null to remove them, knowing what there is. */
type ProfileUpdate = (entry: ManualProfileEntry) => Promise<CredentialEnvelope | null>

const accountsPath = '/account/mail-accounts'
const profilePath = (id: string) => `${accountsPath}/${id}/manual-profile`

/** The list of mail accounts as the relay keeps it; every secret in it is sealed. */
export class MailAccountSyncClient {
  /** The servers that were read or written last, for when there is no network. */
  readonly #profiles = new Map<string, ManualProfileEntry>()

  constructor(
    private readonly auth: () => HttpAuth | null,
    private readonly line: Line,
  ) {}

  /** What has changed after a revision; all of it after 0. */
  async list(after = 0) {
    if (!isCount(after))
      throw new MailAccountSyncClientError('mail_account_invalid_request', '邮件账号同步游标不正确')
    const list = await this.#ask(`${accountsPath}?after=${after}`, parseMailAccountList)
    // A profile is kept only while its address matches the listed account. A deleted account with
    // a null config matches none, so its profile goes too.
    if (list.reset) this.#profiles.clear()
    for (const { id, config } of list.accounts)
      if (config?.email !== this.#profiles.get(id)?.email) this.#profiles.delete(id)
    return list
  }

  async put(id: string, mutation: MailAccountMutation) {
    if (!isUuid(id))
      throw new MailAccountSyncClientError('mail_account_invalid_request', '邮件账号 ID 不正确')
    // This check runs outside #ask, so a malformed mutation fails with the parser's own error and
    // not as an invalid response.
    const body = parseMailAccountMutation(mutation)
    return this.#ask(`${accountsPath}/${id}`, parseMailAccountAck, { method: 'PUT', body })
  }

  /** The servers that the user entered for an account; with an update they are changed. */
  async manualProfile(id: string, update?: ProfileUpdate, expectedVersion?: number) {
    if (!isUuid(id) || (expectedVersion !== undefined && !isCount(expectedVersion)))
      throw new MailAccountSyncClientError('mail_account_invalid_request', '邮箱账号或版本不正确', 400)
    // Only a plain read may be answered from memory. With an update the read has to reach the
    // relay, or the change would build on an old version.
    const entry = await this.#readProfile(id, update === undefined)
    const next = update ? await this.#writeProfile(id, entry, update, expectedVersion) : entry
    // Overlapping calls can end out of order. If version 5 is held and a slower read brings 4, its
    // caller gets 4 but 5 stays in memory.
    if (next.version >= (this.#profiles.get(id)?.version ?? 0)) this.#profiles.set(id, next)
    return next
  }

  async #readProfile(id: string, mayBeOld: boolean): Promise<ManualProfileEntry> {
    try {
      return await this.#ask(profilePath(id), parseManualProfileEntry)
    } catch (error) {
      const { status } = error as MailAccountSyncClientError
      // These answers say that the profile is no longer readable for this user, so a later read
      // without network must not bring it back.
      if (status && [401, 403, 404].includes(status)) this.#profiles.delete(id)
      const known = mayBeOld && isNoReply(error) && this.#profiles.get(id)
      if (known) return known
      throw error
    }
  }

  async #writeProfile(
    id: string,
    entry: ManualProfileEntry,
    update: ProfileUpdate,
    expectedVersion: number | undefined,
  ) {
    const { email, version } = entry
    // Fails before update is called, so nothing is sealed or sent. If the caller expected 3 and
    // the relay has 4, the error carries 4.
    if (expectedVersion !== undefined && expectedVersion !== version)
      throw new MailAccountSyncClientError(
        'mail_account_conflict',
        '手动邮箱设置已更新，请重新打开后再保存',
        409,
        version,
      )
    // Built once, outside the repeated callback: update runs a single time, and a repeat carries
    // the same envelope and idempotency key.
    const request = {
      method: 'PUT',
      body: { email, version, envelope: await update(entry) },
      headers: { 'idempotency-key': crypto.randomUUID() },
    } as const
    // The update may have taken a while. Asking here gives the message for a sign-in that has
    // changed, where #ask would ask the user to sign in first.
    this.#signedIn(true)
    return repeatedOnce(this.line.clock, () => this.#ask(profilePath(id), parseManualProfileEntry, request))
  }

  async #ask<Answer>(
    path: string,
    read: (value: unknown) => Answer,
    { method = 'GET', body, headers }: { method?: 'GET' | 'PUT'; body?: object; headers?: object } = {},
  ): Promise<Answer> {
    const { base, token } = this.#signedIn()
    let reply: Reply
    try {
      reply = await replyTo(this.line, base + path, {
        method,
        headers: {
          authorization: `Bearer ${token}`,
          ...(body && { 'content-type': 'application/json' }),
          ...headers,
        },
        ...(body && { body: JSON.stringify(body) }),
      })
    } catch {
      // Throws in place of noReply when the user has signed out during the wait, so that this
      // isn't taken for a missing network and answered from memory.
      this.#signedIn(true)
      throw noReply()
    }
    this.#signedIn(true)
    const value = parseJson(reply.text)
    if (!reply.ok) throw refusal(reply.status, value)
    try {
      return read(value)
    } catch (error) {
      // Only the parsers' own complaint about the format becomes an invalid response; other errors
      // pass unchanged.
      if (!(error instanceof MailAccountSyncProtocolError)) throw error
      throw invalidResponse('邮件账号同步回包格式不正确')
    }
  }

  /** `isStill`: somebody was signed in before the wait. */
  #signedIn(isStill = false): HttpAuth {
    const auth = this.auth()
    if (!auth?.base || !auth.token)
      throw new MailAccountSyncClientError(
        'unauthorized',
        isStill ? '邮箱账号登录状态已改变' : '请先登录 Pemberlo 账号',
        401,
      )
    const problem = addressProblem(auth.base)
    if (problem === 'insecure')
      throw new MailAccountSyncClientError(
        'mail_account_insecure_transport',
        '邮件账号与凭据同步只使用 TLS 安全连接',
      )
    if (problem)
      throw new MailAccountSyncClientError('mail_account_sync_unavailable', '邮件账号同步地址不可用')
    return { base: withoutSlashes(auth.base), token: auth.token }
  }
}

function refusal(status: number, value: unknown) {
  const { code, error, currentVersion } = isRecord(value) ? value : {}
  // The first string wins, in the order code, error.code, error. A body of {"error": {"code":
  // "x"}} gives "x", and {"error": "y"} gives "y".
  const given = [code, isRecord(error) ? error.code : undefined, error].find((one) => typeof one === 'string')
  const reason = given ?? 'mail_account_sync_failed'
  const isConflict = status === 409 && reason === 'mail_account_conflict'
  return new MailAccountSyncClientError(
    reason,
    isConflict ? '邮箱设置已更新，请重新打开后再保存' : '邮件账号同步请求未完成',
    status,
    isCount(currentVersion) ? currentVersion : undefined,
  )
}
