/*
 * Checks the records that pass between the app and the server when a user signs in with a mail
 * provider: the tokens, the encrypted secret of an account, and the start, progress, completion
 * and revocation of a sign-in. The parsers answer undefined for a bad value instead of throwing;
 * only the serializer throws. Accepted values are rebuilt from their checked members. The tokens,
 * the secret and the completion request refuse members they don't know, while the other records
 * just leave them out.
 */
import { fieldsOf, hasOnlyKeys, isRecord } from '#shared/records.ts'
import { looksEncrypted } from '#shared/text/cipherText.ts'
import {
  isBoundedText,
  isCount,
  isSafeAuthUrl,
  isUuid,
  normalizeEmail,
  parseJsonObjectText,
} from './syncChecks.ts'

export interface MailOAuthCredential {
  kind: 'tovra.mail.oauth.v1'
  provider: 'gmail' | 'outlook'
  accessToken: string
  refreshToken: string
  expiresAt: number
  clientId: string
  /** Of Outlook accounts only. */
  tenant?: string
  updatedAt: number
  scope?: string
}

/** The secret of an account on its way to the server's sign-in service and back. */
interface MailAccountCredential {
  kind: 'tovra.mail.account-credential.v1'
  accountId: string
  email: string
  ciphertext: string
}

export interface MailCredentialBundle {
  accountId: string
  email: string
  /** A `MailAccountCredential` as JSON. */
  credentialEnvelope: string
}

export interface MailOAuthStart {
  id: string
  accountId: string
  authorizeUrl: string
  expiresAt: number
}

/** How far a sign-in with a provider has come. */
export type MailOAuthStatus =
  | { status: 'pending'; expiresAt: number }
  | { status: 'error'; code: string; error: string }
  | ({ status: 'ready' } & MailCredentialBundle)

export type MailOAuthRevokeResult =
  | { revoked: true }
  /** The user has to end it on that page of the provider. */
  | { revoked: false; code: 'mail_oauth_revoke_online_required'; revokeUrl: string }

/**
 * The version and the mutation id play the same part as in a change of an account: what it builds
 * on, and how it is known again.
 */
export interface MailOAuthCompletion {
  sessionId: string
  baseVersion: number
  mutationId: string
}

export const isOAuthMailProvider = (value: unknown): value is MailOAuthCredential['provider'] =>
  value === 'gmail' || value === 'outlook'

/**
 * The pattern alone would let "a..b" through, since dots may stand anywhere but at the ends, so
 * two dots in a row are refused separately.
 */
const isMailTenant = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length <= 256 &&
  /^[a-z\d](?:[a-z\d.-]*[a-z\d])?$/i.test(value) &&
  !value.includes('..')

const isMailOAuthErrorCode = (value: unknown): value is string =>
  typeof value === 'string' && /^mail_oauth_[a-z\d_]{1,80}$/.test(value)

/** Tells a sign-in from a password, which is any other text. */
export function parseMailOAuthCredential(text: unknown): MailOAuthCredential | undefined {
  const record = parseJsonObjectText(text, 131_072)
  const keys = [
    ...['kind', 'provider', 'accessToken', 'refreshToken', 'expiresAt'],
    ...['clientId', 'tenant', 'updatedAt', 'scope'],
  ]
  if (!record || !hasOnlyKeys(record, keys)) return undefined
  const { kind, provider, accessToken, refreshToken, expiresAt, clientId, tenant, updatedAt, scope } = record
  const isSound =
    kind === 'tovra.mail.oauth.v1' &&
    isOAuthMailProvider(provider) &&
    isBoundedText(accessToken, 32_768) &&
    isBoundedText(refreshToken, 32_768) &&
    isBoundedText(clientId, 4096) &&
    isCount(expiresAt) &&
    isCount(updatedAt)
  if (!isSound) return undefined
  // The test is for the key and not its value: a tenant of null is refused too, and a Gmail
  // credential may not have the key at all.
  if ('tenant' in record && !(provider === 'outlook' && isMailTenant(tenant))) return undefined
  if ('scope' in record && !isBoundedText(scope, 16_384)) return undefined
  // Optional members are added only when they are there, so that a missing one doesn't turn into a
  // key with the value undefined.
  return {
    ...{ kind, provider, accessToken, refreshToken, expiresAt, clientId },
    ...(isMailTenant(tenant) && { tenant }),
    updatedAt,
    ...(typeof scope === 'string' && { scope }),
  }
}

export function parseMailAccountCredential(text: unknown): MailAccountCredential | undefined {
  const record = parseJsonObjectText(text, 400_000)
  if (!record || !hasOnlyKeys(record, ['kind', 'accountId', 'email', 'ciphertext'])) return undefined
  const { kind, accountId, ciphertext } = record
  const email = normalizeEmail(record.email)
  const isSound = kind === 'tovra.mail.account-credential.v1' && isBoundedText(accountId, 128) && email
  // The ciphertext has a lower limit than the whole JSON text, 390,000 against 400,000 characters,
  // which leaves room for the other members and the quoting.
  if (!isSound || !looksEncrypted(ciphertext) || ciphertext.length > 390_000) return undefined
  return { kind, accountId, email, ciphertext }
}

export function serializeAccountCredential(credential: MailAccountCredential): string {
  // Going through JSON and the parser applies the same rules as reading does, and what is written
  // has the normalized address, not the one passed in.
  const checked = parseMailAccountCredential(JSON.stringify(credential))
  if (!checked) throw new Error('Invalid mail account credential envelope')
  return JSON.stringify(checked)
}

/** The body of a request to renew or revoke a sign-in, and the answer to the first. */
export function parseMailCredentialBundle(value: unknown): MailCredentialBundle | undefined {
  const { accountId, credentialEnvelope, email: given } = fieldsOf(value)
  const email = normalizeEmail(given)
  const credential = parseMailAccountCredential(credentialEnvelope)
  // The account is named twice, outside and inside the envelope, and both have to agree. Addresses
  // are compared after normalizing, ids exactly as they came.
  if (!email || !credential || credential.accountId !== accountId || credential.email !== email)
    return undefined
  // The envelope text is handed on unchanged, so the address within may still have capitals. The
  // cast holds because the parser above accepts nothing but a string.
  return { accountId: credential.accountId, email, credentialEnvelope: credentialEnvelope as string }
}

/** Where the user signs in with the provider. */
export function parseMailOAuthStart(value: unknown): MailOAuthStart | undefined {
  const { id, accountId, authorizeUrl, expiresAt } = fieldsOf(value)
  const isSound =
    isBoundedText(id, 256) &&
    isBoundedText(accountId, 128) &&
    isSafeAuthUrl(authorizeUrl) &&
    isCount(expiresAt, 1)
  return isSound ? { id, accountId, authorizeUrl, expiresAt } : undefined
}

/**
 * Version 0 is allowed here, as for any change of an account.
 */
export function mailOAuthCompleteRequest(value: unknown): MailOAuthCompletion | undefined {
  if (!isRecord(value) || !hasOnlyKeys(value, ['sessionId', 'baseVersion', 'mutationId'])) return undefined
  const { sessionId, baseVersion, mutationId } = value
  const isSound = isBoundedText(sessionId, 256) && isCount(baseVersion) && isUuid(mutationId)
  return isSound ? { sessionId, baseVersion, mutationId } : undefined
}

export function parseMailOAuthStatus(value: unknown): MailOAuthStatus | undefined {
  if (!isRecord(value)) return undefined
  const { status, ...rest } = value
  if (status === 'pending') {
    const { expiresAt } = rest
    return isCount(expiresAt) ? { status, expiresAt } : undefined
  }
  if (status === 'error') {
    const { code, error } = rest
    return isMailOAuthErrorCode(code) && isBoundedText(error, 500) ? { status, code, error } : undefined
  }
  // The bundle is checked without the status, and any other status ends here as undefined.
  const bundle = status === 'ready' ? parseMailCredentialBundle(rest) : undefined
  return bundle && { status: 'ready', ...bundle }
}

export function parseMailOAuthRevokeResult(value: unknown): MailOAuthRevokeResult | undefined {
  if (!isRecord(value)) return undefined
  const { revoked, code, revokeUrl } = value
  if (revoked === true) return { revoked }
  // The general check would also take plain http on this machine; a revocation page has to be
  // https.
  const isSound =
    revoked === false &&
    code === 'mail_oauth_revoke_online_required' &&
    isSafeAuthUrl(revokeUrl, 4096) &&
    /^https:/i.test(revokeUrl)
  return isSound ? { revoked, code, revokeUrl } : undefined
}
