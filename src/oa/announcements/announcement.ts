/*
 * Turns what the relay sends into announcements and puts them into words. `readAnnouncement`
 * checks one unknown value field by field; the other functions work on its result and give times,
 * day headings, sections by day and the count of readers. Nothing here keeps any state.
 */
import type { Locale } from '#i18n/locale.ts'
import { calendarTime } from '#shared/beijingTime.ts'
import { type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { Translate } from '#shared/text/translate.ts'

export interface OaAnnouncement {
  id: string
  title: string
  body: string
  author: OaPerson
  createdAt: number
  updatedAt: number
  /** The relay says that the user hasn't read it. */
  isUnread: boolean
  /**
   * Undefined when the relay gave no finite number, which isn't the same as 0.
   */
  readCount?: number | undefined
  total?: number | undefined
  canManage: boolean
  /** Who hasn't read it; only admins are told. */
  unread?: readonly OaPerson[]
  unreadTotal?: number | undefined
}

/**
 * Gives undefined for a value without a usable id or creation time, since such a row could be
 * neither addressed nor put under a day. Other fields fall back to something harmless.
 */
export function readAnnouncement(value: unknown): OaAnnouncement | undefined {
  if (!isRecord(value)) return
  const { author, body, canManage, id, readByMe, readCount, title, total, unread, unreadTotal } = value
  // Ids are text from here on: 7 becomes '7', and 0 becomes '0', which still counts as known.
  const known = typeof id === 'number' ? String(id) : filledText(id)
  const createdAt = calendarTime(value.createdAt)
  if (!known || createdAt === undefined) return
  // `isUnread` and `canManage` need an exact false and true. A missing `readByMe` thus isn't shown
  // as unread, and a missing `canManage` gives no rights.
  return {
    id: known,
    title: givenName(title) ?? '',
    body: filledText(body) ?? '',
    author: readOaPerson(author) ?? { username: '' },
    createdAt,
    updatedAt: calendarTime(value.updatedAt) ?? createdAt,
    isUnread: readByMe === false,
    readCount: finiteNumber(readCount),
    total: finiteNumber(total),
    canManage: canManage === true,
    ...(Array.isArray(unread) && { unread: readRows(unread, readOaPerson) }),
    unreadTotal: finiteNumber(unreadTotal),
  }
}

export const oaLocaleTag = (locale: Locale) => (locale === 'zh' ? 'zh-CN' : 'en-US')

export const announcementTime = (time: number, locale: Locale, timeZone: string) =>
  new Intl.DateTimeFormat(oaLocaleTag(locale), { timeZone, hour: '2-digit', minute: '2-digit' }).format(time)

export function announcementDayLabel(time: number, locale: Locale, now: number) {
  // The year is named only when it differs from that of `now`, both taken in the device's time
  // zone.
  const isThisYear = new Date(time).getFullYear() === new Date(now).getFullYear()
  return new Intl.DateTimeFormat(oaLocaleTag(locale), {
    ...(!isThisYear && { year: 'numeric' }),
    month: 'long',
    day: 'numeric',
  }).format(time)
}

/**
 * A day in the device's time zone, like the heading from `announcementDayLabel`.
 */
const announcementDayKey = (time: number) => new Date(time).toDateString()

/** In the order of the list; each change of the day begins another section. */
export function announcementDays(rows: readonly OaAnnouncement[]) {
  const days: { key: string; rows: OaAnnouncement[] }[] = []
  for (const row of rows) {
    const key = announcementDayKey(row.createdAt)
    const last = days.at(-1)
    if (last?.key === key) last.rows.push(row)
    else days.push({ key, rows: [row] })
  }
  return days
}

/**
 * Needs both numbers: 1 and 3 give "已读 1/3", 0 and 3 give "已读 0/3", and a missing one gives the
 * text for no statistics.
 */
export const announcementReadSummary = (
  { readCount, total }: Pick<OaAnnouncement, 'readCount' | 'total'>,
  tr: Translate,
) =>
  readCount === undefined || total === undefined
    ? tr('阅读统计暂不可用')
    : `${tr('已读')} ${readCount}/${total}`
