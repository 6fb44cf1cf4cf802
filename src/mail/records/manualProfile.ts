/*
 * Checks mail servers that a user entered, seals them with their passwords into an encrypted
 * envelope and opens that envelope again. Sealing stores the account id and the normalized address
 * beside the servers, and opening compares both with what the caller expects. The servers go
 * through the same check on the way in and on the way out, so a decrypted profile is held to the
 * same rules as a new one.
 */
import { fieldsOf, isRecord } from '#shared/records.ts'
import { parseMailAccountConfig } from './accountRecords.ts'
import {
  type CredentialEnvelope,
  cipherTextOf,
  parseCredentialEnvelope,
  toCredentialEnvelope,
} from './credentialEnvelope.ts'
import { parseMailOAuthCredential } from './oauthRecords.ts'
import { isBoundedText, isCount, isUuid, MailAccountSyncProtocolError } from './syncChecks.ts'

interface MailServer {
  host: string
  port: number
  encryption: 'tls' | 'starttls' | 'none'
  username: string
}

/** Servers that the user entered, with their passwords. */
export interface ManualMailServers {
  imap: MailServer
  smtp: MailServer
  imapPassword: string
  smtpPassword: string
}

/** What the server keeps of them. */
export interface ManualProfileEntry {
  email: string
  version: number
  envelope: CredentialEnvelope | null
}

/** Encrypts and decrypts with the key of the account. */
export interface AccountCipher {
  encrypt(text: string): Promise<string>
  decrypt(cipherText: string): Promise<string>
}

const manualProfileKind = 'tovra.mail.manual-profile.v1'
const manualOnlyOpening = 'manual-profile-only:'

/** The id of an account that has nothing but such servers. */
export const isManualProfileOnlyId = (id: string) =>
  id.startsWith(manualOnlyOpening) && isUuid(id.slice(manualOnlyOpening.length))

export function parseManualProfileEntry(value: unknown): ManualProfileEntry {
  const { email, version, envelope } = fieldsOf(value)
  if (!isCount(version)) throw new MailAccountSyncProtocolError()
  // Null means that no envelope is stored and is kept as such; anything else has to be a sound
  // envelope or the whole entry fails.
  return {
    email: parseMailAccountConfig({ email }).email,
    version,
    envelope: envelope === null ? null : parseCredentialEnvelope(envelope),
  }
}

export function parseManualMailServers(value: unknown): ManualMailServers {
  if (!isRecord(value)) throw new MailAccountSyncProtocolError()
  const { imapPassword, smtpPassword } = value
  const [imap, smtp] = [readServer(value.imap), readServer(value.smtp)]
  if (!isPassword(imapPassword) || !isPassword(smtpPassword)) {
    throw new MailAccountSyncProtocolError('收件和发件密码均须有效')
  }
  return { imap, smtp, imapPassword, smtpPassword }
}

function readServer(value: unknown): MailServer {
  // A value that is no record leaves all four members undefined, so it fails the same check as a
  // bad server and gives the same message.
  const { host, port, encryption, username } = isRecord(value) ? value : {}
  const server = {
    host: typeof host === 'string' ? host.trim().toLowerCase() : '',
    username: typeof username === 'string' ? username.trim() : '',
  }
  const isSound =
    isPublicHost(server.host) &&
    (encryption === 'tls' || encryption === 'starttls' || encryption === 'none') &&
    isCount(port, 1) &&
    port <= 65_535 &&
    isBoundedText(server.username, 320)
  if (!isSound) throw new MailAccountSyncProtocolError('手动邮箱服务器设置不正确')
  return { host: server.host, port, encryption, username: server.username }
}

/** A name in the public network; neither an address nor a name reserved for tests. */
const isPublicHost = (host: string) =>
  host.length <= 253 &&
  /^(?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?\.)+[a-z]{2,63}$/.test(host) &&
  !/\.(?:local|localhost|test|invalid|example|internal)$/.test(host) &&
  !/(?:^|\.)example\.(?:com|net|org)$/.test(host)

/**
 * Blanks count and are kept, unlike in the user name. A text that reads as an OAuth credential is
 * refused, because that is how a sign-in is told from a password.
 */
const isPassword = (value: unknown): value is string =>
  typeof value === 'string' &&
  /^[^\r\n\0]{1,4096}$/.test(value) &&
  parseMailOAuthCredential(value) === undefined

export async function sealManualProfile(
  cipher: AccountCipher,
  id: string,
  email: string,
  servers: ManualMailServers,
): Promise<CredentialEnvelope> {
  // The id and the address become part of the encrypted text, so both are checked before it is
  // made.
  if (!isUuid(id)) throw new MailAccountSyncProtocolError()
  const plain = {
    kind: manualProfileKind,
    id,
    email: parseMailAccountConfig({ email }).email,
    profile: parseManualMailServers(servers),
  }
  return toCredentialEnvelope(await cipher.encrypt(JSON.stringify(plain)))
}

/** Whatever is wrong, a foreign key or another account's profile, looks the same from outside. */
export async function openManualProfile(
  cipher: AccountCipher,
  id: string,
  email: string,
  envelope: unknown,
): Promise<ManualMailServers> {
  try {
    const text = await cipher.decrypt(cipherTextOf(parseCredentialEnvelope(envelope)))
    const plain: unknown = JSON.parse(text)
    // The sealed address is in small letters, and this comparison is exact: the caller has to pass
    // the address in its normalized form. A mismatch throws nothing here but falls through to the
    // common error at the end.
    const isOwn =
      isRecord(plain) && plain.kind === manualProfileKind && plain.id === id && plain.email === email
    if (isOwn) return parseManualMailServers(plain.profile)
  } catch {
    // Told below.
  }
  throw new MailAccountSyncProtocolError('手动邮箱配置无法解密或账号不匹配')
}
