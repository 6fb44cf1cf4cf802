import { tr } from '#i18n/locale.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import { sha256Hex } from '#shared/sha256.ts'
import type { PunchKind } from '../rules/receipt.ts'
import { forgetUnsentFieldPunches } from './unsentFieldPunch.ts'

/** A punch away from the office, exactly as it is stored and sent. */
export interface FieldPunchRequest {
  source: 'mobile'
  mode: 'field'
  /** The trip. */
  approvalId: string
  kind: PunchKind
  /** By which the relay knows a second try from a second punch. */
  requestId: string
  geo: { lat: number; lng: number }
  /** Files that were sent before. */
  photos: readonly string[]
}

export const mostPhotos = 5

const prefix = 'tovra.oa.field-pending.'

/** Where the request of an account at a relay and organisation lies: it outlives a sign-out. */
export async function pendingKeyOf(relay: string, username: string, org: string) {
  const bytes = new TextEncoder().encode(JSON.stringify([relay, username, org]))
  return prefix + (await sha256Hex(bytes.buffer))
}

/** Beside each request lies whose it is, since its own name doesn't tell, and its working day. */
const ownerKeyOf = (key: string) => key.replace(prefix, 'tovra.oa.field-owner.')
const dayKeyOf = (key: string) => key.replace(prefix, 'tovra.oa.field-day.')

/** Answers whether it is really there. */
export function keepFieldPunch(
  key: string,
  text: string,
  { day, owner }: { day: string | undefined; owner: string },
  store: KeyValueStore,
) {
  const isNoted = store.set(ownerKeyOf(key), owner) && (!day || store.set(dayKeyOf(key), day))
  return isNoted && store.set(key, text) && store.get(key) === text
}

export function dropFieldPunch(key: string, store: KeyValueStore) {
  for (const one of [key, ownerKeyOf(key), dayKeyOf(key)]) store.remove(one)
}

/** The working day on which the request was made. */
export const dayOfFieldPunch = (key: string, store: KeyValueStore) => store.get(dayKeyOf(key))

/** The account is gone, and nobody will ever confirm what it has left open. */
export function forgetFieldPunches({ username }: { username: string }, store: KeyValueStore = keyValue) {
  for (const key of store.keys())
    if (key.startsWith(prefix) && store.get(ownerKeyOf(key)) === username) dropFieldPunch(key, store)
  return forgetUnsentFieldPunches(username)
}

function isRequest(value: unknown): value is FieldPunchRequest {
  if (!isRecord(value) || value.source !== 'mobile' || value.mode !== 'field') return false
  const { approvalId, geo, kind, photos, requestId } = value
  return (
    (kind === 'in' || kind === 'out') &&
    typeof requestId === 'string' &&
    requestId.length >= 8 &&
    typeof approvalId === 'string' &&
    isRecord(geo) &&
    finiteNumber(geo.lat) !== undefined &&
    finiteNumber(geo.lng) !== undefined &&
    Array.isArray(photos) &&
    photos.length > 0 &&
    photos.length <= mostPhotos &&
    photos.every(filledText)
  )
}

/** The request that nobody has confirmed. One that can't be read stays where it is, and throws. */
export function readPendingFieldPunch(key: string, store: KeyValueStore): FieldPunchRequest | undefined {
  const text = store.get(key)
  if (text === undefined) return undefined
  const request = parseJson(text)
  if (isRequest(request)) return request
  throw new Error(tr('本地打卡请求无法读取，请勿重新打卡，请联系管理员核实'))
}
