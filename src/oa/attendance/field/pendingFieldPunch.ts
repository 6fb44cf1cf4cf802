import { tr } from '#i18n/locale.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import { sha256Hex } from '#shared/sha256.ts'
import type { PunchKind } from '../rules/receipt.ts'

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

/** Beside each request lies whose it is, since its own name doesn't tell. */
const ownerKeyOf = (key: string) => key.replace(prefix, 'tovra.oa.field-owner.')

/** Answers whether it is really there. */
export function keepFieldPunch(key: string, text: string, owner: string, store: KeyValueStore) {
  return store.set(ownerKeyOf(key), owner) && store.set(key, text) && store.get(key) === text
}

export function dropFieldPunch(key: string, store: KeyValueStore) {
  store.remove(key)
  store.remove(ownerKeyOf(key))
}

/** The account is gone, and nobody will ever confirm what it has left open. */
export function forgetFieldPunches({ username }: { username: string }, store: KeyValueStore = keyValue) {
  for (const key of store.keys())
    if (key.startsWith(prefix) && store.get(ownerKeyOf(key)) === username) dropFieldPunch(key, store)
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
