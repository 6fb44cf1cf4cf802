import { hasOnlyKeys, isRecord } from '#shared/records.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { type MailAccountIcon, parseMailAccountIcon } from './accountIcon.ts'
import { type CredentialEnvelope, parseCredentialEnvelope } from './credentialEnvelope.ts'
import { exactRecord, isCount, isUuid, MailAccountSyncProtocolError, normalizeEmail } from './syncChecks.ts'

/** What everyone with access to the account list may see of an account. */
export interface MailAccountConfig {
  email: string
  label?: string
  providerHint?: string
  icon?: MailAccountIcon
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

function readProviderHint(value: unknown): string {
  const hint = typeof value === 'string' ? value.trim().toLowerCase() : ''
  return /^[a-z\d][a-z\d._-]{0,79}$/.test(hint) ? hint : refuse()
}

function readVersioned({ id, version, revision }: Record<keyof Versioned, unknown>): Versioned {
  return isUuid(id) && isCount(version, 1) && isCount(revision) ? { id, version, revision } : refuse()
}

const stateKeys = ['config', 'credentialEnvelope', 'deleted'] as const

function readState({
  config,
  credentialEnvelope,
  deleted,
}: Record<(typeof stateKeys)[number], unknown>): AccountState {
  if (deleted === true) {
    return config === null && credentialEnvelope === null ? { deleted, config, credentialEnvelope } : refuse()
  }
  if (deleted !== false) return refuse()
  return {
    deleted,
    config: parseMailAccountConfig(config),
    credentialEnvelope: parseCredentialEnvelope(credentialEnvelope),
  }
}

function parseMailAccountRecord(value: unknown): MailAccountRecord {
  const record = exactRecord(value, ['id', 'version', 'revision', ...stateKeys])
  return { ...readVersioned(record), ...readState(record) }
}

export function parseMailAccountMutation(value: unknown): MailAccountMutation {
  const mutation = exactRecord(value, ['baseVersion', 'mutationId', ...stateKeys])
  const { baseVersion, mutationId } = mutation
  if (!isCount(baseVersion) || !isUuid(mutationId)) return refuse()
  return { baseVersion, mutationId, ...readState(mutation) }
}

export function parseMailAccountList(value: unknown): MailAccountList {
  const { revision, accounts, reset } = exactRecord(value, ['revision', 'accounts', 'reset'])
  if (!isCount(revision) || !Array.isArray(accounts) || typeof reset !== 'boolean') return refuse()
  return { revision, accounts: accounts.map(parseMailAccountRecord), reset }
}

/** What the server answers to a change of an account. */
export function parseMailAccountAck(value: unknown): MailAccountAck {
  const ack = exactRecord(value, ['ok', 'id', 'version', 'revision'])
  return ack.ok === true ? { ok: true, ...readVersioned(ack) } : refuse()
}
