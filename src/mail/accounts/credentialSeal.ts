import {
  type CredentialEnvelope,
  cipherTextOf,
  parseCredentialEnvelope,
  toCredentialEnvelope,
} from '../records/credentialEnvelope.ts'
import type { AccountCipher } from '../records/manualProfile.ts'
import { parseMailOAuthCredential } from '../records/oauthRecords.ts'
import { exactRecord, isUuid } from '../records/syncChecks.ts'
import { MailAccountSyncClientError } from './errors.ts'

interface Mailbox {
  id: string
  email: string
}

const sameEmail = (email: string) => email.trim().toLowerCase()

/** Encrypts the password or sign-in of a mailbox for the user's devices. */
export async function sealAccountCredential(
  cipher: AccountCipher,
  { id, email }: Mailbox,
  credential: string,
): Promise<CredentialEnvelope> {
  const isSignIn = parseMailOAuthCredential(credential) !== undefined
  if (!isUuid(id) || !credential || credential.length > (isSignIn ? 131_072 : 4096))
    throw new MailAccountSyncClientError(
      'mail_account_invalid_request',
      isSignIn ? 'OAuth 凭据格式不正确' : '邮箱授权码不正确',
    )
  const payload = { v: 1, id, email: sameEmail(email), credential }
  const sealed = await cipher.encrypt(JSON.stringify(payload))
  try {
    return toCredentialEnvelope(sealed)
  } catch {
    throw new MailAccountSyncClientError('mail_account_credential_unavailable', '邮箱凭据加密失败')
  }
}

/** The secret again. Whatever is wrong, a foreign key or another account's secret, looks the same from outside. */
export async function openAccountCredential(
  cipher: AccountCipher,
  { id, email }: Mailbox,
  envelope: CredentialEnvelope,
): Promise<string> {
  try {
    const text = await cipher.decrypt(cipherTextOf(parseCredentialEnvelope(envelope)))
    const payload = exactRecord(JSON.parse(text), ['v', 'id', 'email', 'credential'])
    const isOwn = payload.v === 1 && payload.id === id && payload.email === sameEmail(email)
    if (isOwn && typeof payload.credential === 'string' && payload.credential) return payload.credential
  } catch {
    // Told below.
  }
  throw new MailAccountSyncClientError(
    'mail_account_credential_unavailable',
    '邮箱授权码无法恢复，请确认账号密钥或重新添加授权码',
  )
}
