/*
 * Builds and reads the routes that lead to a day of an organisation, and checks incoming
 * attendance notices against them. The same rules for names and days apply in both directions, so
 * a route that was built can be parsed again. Building throws on bad input, while the parsers
 * return undefined, as they read frames of unknown shape.
 */
import { isRecord } from '../records.ts'
import { parseDateTime } from './fieldDates.ts'

export const attendanceNoticeKinds = ['pre_in', 'post_out', 'flex_done', 'missed', 'digest'] as const
export type AttendanceNoticeKind = (typeof attendanceNoticeKinds)[number]

/** Reminds of a punch, or sums up a day; its route opens that day of the organisation. */
export interface AttendanceNotice {
  t: 'oa'
  event: 'att-notice'
  org: string
  day: string
  kind: AttendanceNoticeKind
  title: string
  body: string
  route: string
}

const orgMaxLength = 200
/**
 * With the u flag a proper pair counts as one character, so an emoji passes and only a lone
 * surrogate is caught.
 */
const unclean = /\p{Cc}|\p{Surrogate}/u

/** A text with something to read in it, no control characters and no broken ones. */
export const isCleanNoticeText = (text: unknown, max: number): text is string =>
  typeof text === 'string' && text.trim() !== '' && text.length <= max && !unclean.test(text)

/** A real calendar date as YYYY-MM-DD. */
const isAttendanceDay = (day: unknown): day is string =>
  typeof day === 'string' && /^\d{4}-\d\d-\d\d$/.test(day) && parseDateTime(day) !== undefined

/**
 * Encoding turns a colon in the name into %3A, so the colons of the route remain its separators:
 * a:b becomes a%3Ab.
 */
export function attendanceRoute(org: string, day: string) {
  if (!isCleanNoticeText(org, orgMaxLength) || !isAttendanceDay(day)) {
    throw new RangeError('Invalid attendance destination')
  }
  return `oa-att:${encodeURIComponent(org)}:${day}`
}

export function parseAttendanceRoute(route: unknown) {
  const [, encoded, day] =
    (typeof route === 'string' && /^oa-att:([^:]+):(\d{4}-\d\d-\d\d)$/.exec(route)) || []
  if (!encoded || !isAttendanceDay(day)) return undefined
  // Decoding throws on broken escapes, and the limits are checked again because they apply to the
  // decoded name.
  try {
    const org = decodeURIComponent(encoded)
    return isCleanNoticeText(org, orgMaxLength) ? { org, day } : undefined
  } catch {
    return undefined
  }
}

export function parseAttendanceNotice(frame: unknown): AttendanceNotice | undefined {
  if (!isRecord(frame) || frame.t !== 'oa' || frame.event !== 'att-notice') return undefined
  const { title, body } = frame
  const kind = attendanceNoticeKinds.find((known) => known === frame.kind)
  const target = parseAttendanceRoute(frame.route)
  // The route has to name the same organisation and day as the frame, or the notice would open
  // something other than what it tells of.
  if (!kind || !target || target.org !== frame.org || target.day !== frame.day) return undefined
  if (!isCleanNoticeText(title, 200) || !isCleanNoticeText(body, 2000)) return undefined
  const { org, day } = target
  // Made anew from checked values, so further fields of the frame are dropped and the route has
  // the usual encoding.
  return { t: 'oa', event: 'att-notice', org, day, kind, title, body, route: attendanceRoute(org, day) }
}
