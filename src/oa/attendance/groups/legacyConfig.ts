import { filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { writtenDigits } from '#shared/text/numbers.ts'

/** A network from which people may clock in. */
export interface LegacyNetwork {
  ip: string
  label: string
}

/** The one rule that older relays have for a whole organisation, as it is edited. */
export interface LegacyRule {
  workStart: string
  workEnd: string
  workdays: readonly number[]
  require: string
  mobileOnly: boolean
  ips: readonly LegacyNetwork[]
  lat: string
  lng: string
  radius: string
  /** What the office was called when it was loaded, and where it was. */
  office: { lat: string; lng: string; label: string }
}

const usualRadius = 300
const numberText = (value: unknown) => String(finiteNumber(value) ?? '')

const readNetwork = (value: unknown): LegacyNetwork | undefined =>
  isRecord(value) ? { ip: textOf(value.ip), label: textOf(value.label) } : undefined

export function readLegacyRule(config: Readonly<Record<string, unknown>>): LegacyRule {
  const workdays = typeof config.workdays === 'string' ? config.workdays : '1,2,3,4,5'
  const geo = isRecord(config.geo) ? config.geo : {}
  const [lat, lng] = [numberText(geo.lat), numberText(geo.lng)]
  return {
    workStart: filledText(config.workStart) ?? '09:00',
    workEnd: filledText(config.workEnd) ?? '18:00',
    workdays: workdays.split(',').filter(Boolean).map(Number),
    require: filledText(config.require) ?? 'none',
    mobileOnly: config.mobileOnly !== false,
    ips: readRows(config.ips, readNetwork),
    lat,
    lng,
    radius: String(finiteNumber(geo.radius) ?? usualRadius),
    office: { lat, lng, label: textOf(geo.label) },
  }
}

/** What is saved; nothing when the office is no place. */
export function legacyRuleBody(rule: LegacyRule): object | undefined {
  const { ips, lat, lng, mobileOnly, office, radius, require, workdays, workEnd, workStart } = rule
  const body = { workStart, workEnd, workdays, require, mobileOnly, ips: ips.filter(({ ip }) => ip.trim()) }
  if (!lat.trim() || !lng.trim()) return body
  const [latitude, longitude] = [Number(lat), Number(lng)]
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180)) return undefined
  const label = lat === office.lat && lng === office.lng ? office.label : ''
  const metres = Number(writtenDigits(radius)) || usualRadius
  return { ...body, geo: { lat: latitude, lng: longitude, radius: metres, label } }
}
