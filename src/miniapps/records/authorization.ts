/*
 * Checks the relay's reply that lets a launch go on, and builds a new record from the fields it
 * knows, so that others don't get through. The checks run from the form to ids, lifetime and
 * permissions, and the first that fails gives the answer. The permissions then choose between two
 * readers: with "network" the origins and protection lists are required, without it they must be
 * empty or absent. Refusals are returned, not thrown.
 */
import { accepted, type Checked, isRelayId, refused } from '#shared/miniapps/checked.ts'
import { isCount, isRecord } from '#shared/records.ts'
import { parseUrl } from '#shared/text/links.ts'
import { isDnsName, validateNetworkOrigins } from './networkOrigins.ts'

const miniAppPermissions = ['storage', 'network', 'login', 'multiplayer'] as const
export type MiniAppPermission = (typeof miniAppPermissions)[number]

const isMiniAppPermission = (value: unknown): value is MiniAppPermission =>
  miniAppPermissions.some((known) => known === value)

/** The relay's word that one launch may go on, for a minute at most. */
export interface RuntimeAuthorization {
  schemaVersion: 1
  mode: 'client-direct'
  appId: string
  versionId: string
  launchId: string
  revision: number
  permissions: MiniAppPermission[]
  networkOrigins: string[]
  issuedAt: number
  expiresAt: number
  /** What the phone's network must never reach, with "network" only. */
  protectedHosts?: string[]
  protectedAddresses?: string[]
}

export const longestAuthorizationMs = 60_000
const mostHosts = 64
const mostAddresses = 8192

export function validateRuntimeAuthorization(value: unknown): Checked<RuntimeAuthorization> {
  if (!isRecord(value) || value.schemaVersion !== 1 || value.mode !== 'client-direct')
    return refused('Invalid runtime authorization.')
  const { appId, versionId, launchId, revision, issuedAt, expiresAt } = value
  if (!isRelayId(appId) || !isRelayId(versionId) || !isRelayId(launchId))
    return refused('Invalid authorization scope.')
  // The end must come after the start, so a lifetime of zero is refused. From 0 to 60000 passes
  // and to 60001 doesn't. Only the span is judged here, not whether it is over by now.
  const isLifetime = isCount(issuedAt) && isCount(expiresAt) && expiresAt > issuedAt
  if (!isCount(revision) || revision < 1 || !isLifetime || expiresAt - issuedAt > longestAuthorizationMs)
    return refused('Invalid authorization lifetime.')
  const permissions = readPermissions(value.permissions)
  if (!permissions) return refused('Invalid authorization permissions.')
  const network = permissions.includes('network') ? readNetwork(value) : readNoNetwork(value)
  if (!network.ok) return network
  return accepted({
    schemaVersion: 1,
    mode: 'client-direct',
    ...{ appId, versionId, launchId, revision, permissions },
    ...{ issuedAt, expiresAt },
    ...network.value,
  })
}

function readPermissions(list: unknown) {
  // A set drops repeats: `['login', 'login']` leaves 1 of 2 and is refused. An empty list passes,
  // as an app may need no permission.
  if (!Array.isArray(list) || new Set(list).size < list.length) return undefined
  return list.every(isMiniAppPermission) ? [...list] : undefined
}

type Network = Pick<RuntimeAuthorization, 'networkOrigins' | 'protectedHosts' | 'protectedAddresses'>

function readNetwork({ networkOrigins, protectedHosts, protectedAddresses }: Record<string, unknown>) {
  const origins = validateNetworkOrigins(networkOrigins)
  if (!origins.ok) return origins
  // An empty list is refused like a missing one; otherwise an app would get the network without
  // word of what it must not reach.
  if (!isFilledList(protectedHosts, mostHosts, isDnsName))
    return refused('Invalid platform protection hosts.')
  if (!isFilledList(protectedAddresses, mostAddresses, isIpAddress))
    return refused('Invalid platform protection addresses.')
  return accepted<Network>({
    networkOrigins: origins.value,
    protectedHosts: [...protectedHosts],
    protectedAddresses: [...protectedAddresses],
  })
}

function readNoNetwork({ networkOrigins, protectedHosts, protectedAddresses }: Record<string, unknown>) {
  // The list must be there even though it is empty; a reply that leaves it out is refused.
  if (!Array.isArray(networkOrigins) || networkOrigins.length > 0)
    return refused('Unexpected authorization origins.')
  if (protectedHosts !== undefined || protectedAddresses !== undefined)
    return refused('Unexpected platform protection fields.')
  return accepted<Network>({ networkOrigins: [] })
}

/**
 * The length is tested before the entries, so a list that is too long is refused without parsing
 * any of them.
 */
const isFilledList = (
  list: unknown,
  most: number,
  isEntry: (text: string) => boolean,
): list is readonly string[] =>
  Array.isArray(list) &&
  list.length > 0 &&
  list.length <= most &&
  list.every((entry) => typeof entry === 'string' && isEntry(entry))

const ipv4 = /^(?:(?:25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)(?:\.(?!$)|$)){4}$/

const isIpAddress = (text: string) =>
  ipv4.test(text) ||
  (text.length <= 45 && /^[\da-f]*:[\da-f:]*$/i.test(text) && parseUrl(`http://[${text}]/`) !== undefined)
