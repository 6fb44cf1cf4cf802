import { fieldsOf, hasOnlyKeys, isRecord, readRows } from '#shared/records.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { type MailAccountIcon, parseMailAccountIcon } from './accountIcon.ts'
import { type CredentialEnvelope, parseCredentialEnvelope } from './credentialEnvelope.ts'
import { isCount, isUuid, MailAccountSyncProtocolError, normalizeEmail } from './syncChecks.ts'

/** What everyone with access to the account list may see of an account. */
export interface MailAccountConfig {
  email: string
  label?: string
  providerHint?: string
  icon?: MailAccountIcon
  /** What this app can't read, such as an icon of another kind: it is saved as it came. */
  more?: Readonly<Record<string, unknown>>
}

interface Versioned {
  id: string
  version: number
  /** That of the list when the account last changed. */
  revision: number
}

type AccountState =
  | { deleted: false; config: MailAccountConfig; credentialEnvelope: CredentialEnvelope }
  | { deleted: true; config: null; credentialEnvelope: null }

export type MailAccountRecord = Versioned & AccountState

/** A change of an account: the version that it builds on, and an id by which the server knows it again. */
export type MailAccountMutation = { baseVersion: number; mutationId: string } & AccountState

export interface MailAccountList {
  revision: number
  accounts: MailAccountRecord[]
  /** The list is whole and not just what changed. */
  reset: boolean
}

export type MailAccountAck = Versioned & { ok: true }

const refuse = (message?: string): never => {
  throw new MailAccountSyncProtocolError(message)
}

export function parseMailAccountConfig(value: unknown): MailAccountConfig {
  if (!isRecord(value) || !hasOnlyKeys(value, ['email', 'label', 'providerHint', 'icon'])) return refuse()
  const email = normalizeEmail(value.email) ?? refuse()
  const { label = '', providerHint } = value
  if (typeof label !== 'string' || countCodePoints(label) > 200) return refuse()
  const icon = value.icon === undefined ? undefined : parseMailAccountIcon(value.icon)
  if (value.icon !== undefined && !icon) return refuse('邮箱图标格式不正确')
  return {
    email,
    ...(label.trim() && { label: label.trim() }),
    ...(providerHint !== undefined && { providerHint: readProviderHint(providerHint) }),
    ...(icon && { icon }),
  }
}

/** The same as another device has written it, which may be newer: only the address has to be right. */
function readConfig(value: unknown): MailAccountConfig {
  const { email, ...members } = fieldsOf(value)
  let config = parseMailAccountConfig({ email })
  const later: [string, unknown][] = []
  for (const [name, member] of Object.entries(members)) {
    try {
      config = parseMailAccountConfig({ ...config, [name]: member ?? undefined })
    } catch {
      later.push([name, member])
    }
  }
  return { ...config, ...(later.length > 0 && { more: Object.fromEntries(later) }) }
}

function readProviderHint(value: unknown): string {
  const hint = typeof value === 'string' ? value.trim().toLowerCase() : ''
  return /^[a-z\d][a-z\d._-]{0,79}$/.test(hint) ? hint : refuse()
}

function readVersioned({ id, version, revision }: Record<keyof Versioned, unknown>): Versioned {
  return isUuid(id) && isCount(version, 1) && isCount(revision) ? { id, version, revision } : refuse()
}

const gone = { deleted: true, config: null, credentialEnvelope: null } as const

function readRecord(value: unknown): MailAccountRecord | undefined {
  const { config, credentialEnvelope, deleted, id, revision, version } = fieldsOf(value)
  try {
    const versioned = readVersioned({ id, version, revision })
    if (deleted === true) return { ...versioned, ...gone }
    if (deleted !== false || !isRecord(credentialEnvelope)) return
    // The secret is checked when it is opened or saved: one that only newer apps can open takes no account away.
    const sealed = credentialEnvelope as unknown as CredentialEnvelope
    return { ...versioned, deleted, config: readConfig(config), credentialEnvelope: sealed }
  } catch {
    return
  }
}

/** A change as it is sent. */
export function parseMailAccountMutation(value: MailAccountMutation): MailAccountMutation {
  const { baseVersion, mutationId } = value
  if (!isCount(baseVersion) || !isUuid(mutationId)) return refuse()
  if (value.deleted) return { baseVersion, mutationId, ...gone }
  const { more, ...config } = value.config
  return {
    ...{ baseVersion, mutationId, deleted: false },
    config: { ...more, ...parseMailAccountConfig(config) },
    credentialEnvelope: parseCredentialEnvelope(value.credentialEnvelope),
  }
}

export function parseMailAccountList(value: unknown): MailAccountList {
  const { revision, accounts, reset } = fieldsOf(value)
  if (!isCount(revision) || !Array.isArray(accounts) || typeof reset !== 'boolean') return refuse()
  return { revision, accounts: readRows(accounts, readRecord), reset }
}

/** What the server answers to a change of an account. */
export function parseMailAccountAck(value: unknown): MailAccountAck {
  const { ok, id, version, revision } = fieldsOf(value)
  return ok === true ? { ok, ...readVersioned({ id, version, revision }) } : refuse()
}
