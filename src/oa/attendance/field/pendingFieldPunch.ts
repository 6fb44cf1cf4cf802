import { tr } from '#i18n/locale.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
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

/** Where the request of an account at a relay and organisation lies: it outlives a sign-out. */
export async function pendingKeyOf(relay: string, username: string, org: string) {
  const bytes = new TextEncoder().encode(JSON.stringify([relay, username, org]))
  return `tovra.oa.field-pending.${await sha256Hex(bytes.buffer)}`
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
