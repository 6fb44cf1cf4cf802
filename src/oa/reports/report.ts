/*
 * Reads reports, comments and capabilities out of the relay's untyped answers, and turns them into
 * the labels, times and counts on show. The readers check field by field: a row without an id is
 * dropped, while most other gaps get a harmless default. The views can therefore use the results
 * without checking them again.
 */
import type { Locale } from '#i18n/locale.ts'
import { sameAccount } from '#shared/account/names.ts'
import { calendarTime } from '#shared/beijingTime.ts'
import { type OaMember, type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, idOf, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { Translate } from '#shared/text/translate.ts'
import { activePeople } from '../people/memberRules.ts'

export type ReportKind = 'daily' | 'free' | 'weekly'
export type ReportScope = 'all' | 'mine' | 'toMe'

export interface OaReportComment {
  id: string
  body: string
  author: OaPerson
  createdAt: number
  canDelete: boolean
}

export interface OaReport {
  id: string
  /**
   * Wider than `ReportKind`, since the reader lets through whatever text the relay sends.
   */
  kind: string
  title: string
  body: string
  author: OaPerson
  createdAt: number
  updatedAt: number
  /** Names as they are shown. */
  to: readonly string[]
  toMe: boolean
  /** Perhaps only the first ones. */
  comments: readonly OaReportComment[]
  /**
   * Undefined when the relay doesn't count. `commentCountText` then goes by the length of
   * `comments`.
   */
  commentsCount?: number | undefined
  canManage: boolean
}

/** What the relay can do; an older one lacks it. */
export interface OaReportCapabilities {
  toMeFilter: boolean
  reportDetail: boolean
  commentsPagination: boolean
}

/**
 * An id is enough. A missing or impossible time becomes 0 and costs nothing else, whereas
 * `readReport` drops a report for it.
 */
export function readReportComment(value: unknown): OaReportComment | undefined {
  if (!isRecord(value)) return
  const id = idOf(value.id)
  if (!id) return
  return {
    id,
    body: filledText(value.body) ?? '',
    author: readOaPerson(value.author) ?? { username: '' },
    createdAt: calendarTime(value.createdAt) ?? 0,
    canDelete: value.canDelete === true,
  }
}

export function readReport(value: unknown): OaReport | undefined {
  if (!isRecord(value)) return
  const id = idOf(value.id)
  const createdAt = calendarTime(value.createdAt)
  // Compared with undefined, so that a time of 0 isn't taken for a missing one. With `createdAt`
  // 1e18 the report is dropped; with `createdAt` 1 and `updatedAt` 1e18 it stays, and `updatedAt`
  // becomes 1.
  if (!id || createdAt === undefined) return
  return {
    id,
    kind: filledText(value.kind) ?? '',
    title: givenName(value.title) ?? '',
    body: filledText(value.body) ?? '',
    author: readOaPerson(value.author) ?? { username: '' },
    createdAt,
    updatedAt: calendarTime(value.updatedAt) ?? createdAt,
    to: readRows(value.to, filledText),
    toMe: value.toMe === true,
    comments: readRows(value.comments, readReportComment),
    commentsCount: finiteNumber(value.commentsCount),
    canManage: value.canManage === true,
  }
}

/**
 * An ability counts only when it is exactly true. An answer that has none, or is no record at all,
 * reads as a relay without these abilities.
 */
export function readReportCapabilities(value: unknown): OaReportCapabilities {
  const { commentsPagination, reportDetail, toMeFilter } = isRecord(value) ? value : {}
  return {
    toMeFilter: toMeFilter === true,
    reportDetail: reportDetail === true,
    commentsPagination: commentsPagination === true,
  }
}

export const reportKinds = ['daily', 'weekly', 'free'] as const
/**
 * The empty text stands for no filter. It isn't in `kindLabels`, so its label falls back to '全部'.
 */
export const reportKindFilters = ['', ...reportKinds] as const
export const reportScopes = ['all', 'toMe', 'mine'] as const

const kindLabels = new Map([
  ['daily', '日报'],
  ['weekly', '周报'],
  ['free', '自由汇报'],
])

export const reportKindLabel = (kind: string, tr: Translate) => tr(kindLabels.get(kind) ?? '全部')

const scopeLabels = { all: '全部汇报', toMe: '提交给我', mine: '我提交的' }

export const reportScopeLabel = (scope: ReportScope, tr: Translate) => tr(scopeLabels[scope])

export const formatReportTime = (time: number, locale: Locale, timeZone: string) =>
  new Intl.DateTimeFormat(locale === 'zh' ? 'zh-CN' : 'en-US', {
    timeZone,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  }).format(time)

/** Who can get a report from somebody. */
export const reportRecipientCandidates = (members: readonly OaMember[], me: string) =>
  activePeople(members).filter(({ username }) => !sameAccount(username, me))

/**
 * Rows already there keep their place and their content, even if `more` has a newer row with the
 * same id: ids 1, 2 and then 2, 3 give 1, 2, 3 with the old 2. This matters when entries shift
 * between two pages and one comes twice.
 */
export function appendNewById<Row extends { id: string }>(rows: readonly Row[], more: readonly Row[]) {
  const known = new Set(rows.map(({ id }) => id))
  return [...rows, ...more.filter(({ id }) => !known.has(id))]
}

/** How many comments a row tells of; an older relay sends no more than a hundred, and doesn't count. */
export const commentCountText = ({ comments, commentsCount }: OaReport) =>
  String(commentsCount ?? (comments.length >= 100 ? '≥100' : comments.length))
