/*
 * Turns stored mail credentials into usable secrets, and seals sign-ins for the relay.
 * `accountCipher` supplies the encryption that the other functions receive as an argument.
 * `openSecret` opens an account's own envelope, while `oauthEnvelope` and `openOAuthEnvelope` are
 * a pair: the first writes the account id and address both outside and inside the ciphertext, and
 * the second accepts the secret just when the two agree.
 */
import type { AccountAccess } from '#relay/link.ts'
import { decryptText, encryptText } from '#relay/socket/cipher.ts'
import type { CredentialEnvelope } from '../records/credentialEnvelope.ts'
import type { AccountCipher } from '../records/manualProfile.ts'
import {
  type MailCredentialBundle,
  type MailOAuthCredential,
  parseMailAccountCredential,
  parseMailOAuthCredential,
  serializeAccountCredential,
} from '../records/oauthRecords.ts'
import { exactRecord, normalizeEmail } from '../records/syncChecks.ts'
import { openAccountCredential } from './credentialSeal.ts'
import { MailAccountSyncClientError } from './errors.ts'
import type { LiveRecord } from './MailAccountRecords.ts'

/** What opens a mailbox: a password, or a sign-in with its provider. */
export interface AccountSecret {
  /**
   * For a sign-in this is the whole serialized credential, from which `bundle` is parsed.
   */
  secret: string
  bundle?: MailOAuthCredential | undefined
}

/**
 * `Required` drops the question mark but may keep the written `undefined`; the intersection rules
 * that out.
 */
export type SignInSecret = Required<AccountSecret> & { bundle: MailOAuthCredential }

/** Encrypts and decrypts with the key that the account has now. */
export function accountCipher({ key }: Pick<AccountAccess, 'key'>): AccountCipher {
  // The key is asked for at each use, so a cipher made before the key was there works once it is,
  // and a replaced key takes effect at once.
  const current = () => {
    const known = key()
    if (known) return known
    throw new MailAccountSyncClientError(
      'mail_account_credential_unavailable',
      '账号通道尚未连接，无法保护邮箱授权码',
    )
  }
  // Being `async`, both turn a missing key into a rejected promise instead of a direct throw.
  return {
    encrypt: async (text) => encryptText(current(), text),
    decrypt: async (text) => decryptText(current(), text),
  }
}

export async function openSecret(
  cipher: AccountCipher,
  { id, config }: LiveRecord,
  envelope: CredentialEnvelope,
): Promise<AccountSecret> {
  const secret = await openAccountCredential(cipher, { id, email: config.email }, envelope)
  return { secret, bundle: parseMailOAuthCredential(secret) }
}

/** Seals a sign-in for the relay's service, which renews and ends it. */
export async function oauthEnvelope(
  cipher: AccountCipher,
  accountId: string,
  email: string,
  secret: string,
): Promise<MailCredentialBundle> {
  // The id and address are repeated here so that an envelope whose outer fields were swapped for
  // another account's fails on opening.
  const ciphertext = await cipher.encrypt(JSON.stringify({ accountId, email, secret }))
  const kind = 'tovra.mail.account-credential.v1'
  return {
    accountId,
    email,
    credentialEnvelope: serializeAccountCredential({ kind, accountId, email, ciphertext }),
  }
}

/** Opens a sign-in that comes from there. */
export async function openOAuthEnvelope(cipher: AccountCipher, text: string): Promise<SignInSecret> {
  const credential = parseMailAccountCredential(text)
  if (!credential)
    throw new MailAccountSyncClientError('mail_oauth_credential_invalid', 'OAuth 凭据格式不正确', 400)
  const { accountId, email, ciphertext } = credential
  // Failed decryption, broken JSON, unexpected fields and a mismatch all end in the same error
  // after the block.
  try {
    const plain = exactRecord(JSON.parse(await cipher.decrypt(ciphertext)), ['accountId', 'email', 'secret'])
    const bundle = parseMailOAuthCredential(plain.secret)
    // Only the inner address is normalized, so the outer one must already be in that form to
    // match.
    if (bundle && plain.accountId === accountId && normalizeEmail(plain.email) === email)
      return { secret: plain.secret as string, bundle }
  } catch {
    // Told below.
  }
  throw new MailAccountSyncClientError('mail_oauth_credential_invalid', 'OAuth 凭据无法恢复，请重新授权', 400)
}
