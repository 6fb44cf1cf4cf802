/*
 * Serves reports and their comments: filtered lists, single reports, filing, editing, deleting,
 * and each person's usual recipients. Addresses below an organisation look only among its own
 * reports, while those with a bare report id search all organisations through findPaper and then
 * pass the one found to inOffice. New reports enter through fileReport, and every row is built for
 * one viewer, since it says what that viewer may do. An organisation marked isOld gets answers
 * without the newer fields and a 404 for the newer addresses.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import { anyText, digits, listOf, object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { nextCommentId } from '../approvals/Approvals.ts'
import { type Organisation, organisationsIn, tellOffice } from '../state.ts'
import { inOffice, officeOf, refuse } from '../visit.ts'
import { within } from './announcements.ts'
import { findPaper, nextPaperId, papersOf, type Report, type ReportComment } from './Papers.ts'

/**
 * A report's row carries at most its first 100 comments; the rest come page by page from the
 * comments endpoint.
 */
const listedComments = 100
const mostRecipients = 20

const kinds = { daily: '日报', weekly: '周报', free: '汇报' }

/**
 * Needs a viewer who is among the organisation's people, as member() finds nobody else.
 */
function commentRow(organisation: Organisation, username: string, comment: ReportComment) {
  const isAdmin = organisation.member(username)!.role !== 'member'
  return {
    ...comment,
    author: organisation.person(comment.author),
    canDelete: isAdmin || comment.author === username,
  }
}

/**
 * Recipients go out as real names, or as user names where there is none, so toMe has to be worked
 * out from the stored user names.
 */
function reportRow(organisation: Organisation, username: string, report: Report) {
  const { author, comments, to, ...rest } = report
  return {
    ...rest,
    author: organisation.person(author),
    to: to.map((name) => organisation.person(name).realName || name),
    toMe: to.includes(username),
    comments: comments.slice(0, listedComments).map((one) => commentRow(organisation, username, one)),
    ...(!organisation.isOld && { commentsCount: comments.length }),
    canManage: author === username || organisation.member(username)!.role !== 'member',
  }
}

/**
 * The declared never lets TypeScript treat what was looked up as found after the call, so callers
 * need no return of their own.
 */
function missing({ say }: Pick<SignedInVisit, 'say'>): never {
  throw new Decline(404, say('汇报不存在', 'No such report'))
}

function openedBy<Body>(visit: SignedInVisit<Body, unknown>) {
  const found = findPaper(visit.world, 'reports', visit.path.id!)
  if (!found) missing(visit)
  return { ...inOffice(visit, found.organisation), report: found.paper }
}

/** The same below an organisation's own address, which an older relay doesn't have. */
function listedIn<Query>(visit: SignedInVisit<unknown, Query>) {
  // A report of another organisation ends in the same 404 as an unknown id, because only this
  // one's reports are searched.
  const { organisation } = officeOf(visit)
  const report = papersOf(visit.world, organisation).reports.find(({ id }) => id === visit.path.id)
  if (!report || organisation.isOld) missing(visit)
  return { organisation, report }
}

/**
 * Hands the list back unchanged or throws. An empty list passes, 20 names pass and 21 don't;
 * ['zhou', 'zhou'] fails because its set has one entry and the list two. The message spells out
 * the 20, so it must change along with mostRecipients.
 */
function recipientsIn(organisation: Organisation, to: readonly string[]) {
  const isKnown = to.every((name) => organisation.member(name))
  if (!isKnown || new Set(to).size !== to.length || to.length > mostRecipients)
    throw new ShapeError('body.to must have up to 20 members, each once')
  return to
}

export const reportEndpoints: Endpoints = {
  'GET /app/oa/orgs/:org/reports': signedIn(
    {
      query: object({
        kind: oneOf('', 'daily', 'free', 'weekly'),
        limit: digits,
        offset: digits,
        toMe: optional(oneOf('1')),
        who: optional(text),
      }),
    },
    (visit) => {
      const { organisation } = officeOf(visit)
      const { kind, limit, offset, toMe, who } = visit.query
      const me = visit.account.name
      // Filtering comes before paging, so offset and "more" count matching reports only. An empty
      // kind lets all kinds through, and an old relay ignores toMe instead of failing on it.
      const found = papersOf(visit.world, organisation).reports.filter(
        (report) =>
          (!kind || report.kind === kind) &&
          (!who || report.author === who) &&
          (!toMe || organisation.isOld || report.to.includes(me)),
      )
      // With 80 matches, a limit of 20 and an offset of 60, the last 20 go out and "more" is
      // false, as 80 is not above 80.
      return {
        reports: found.slice(offset, offset + limit).map((report) => reportRow(organisation, me, report)),
        more: found.length > offset + limit,
        ...(!organisation.isOld && {
          capabilities: { toMeFilter: true, reportDetail: true, commentsPagination: true },
        }),
      }
    },
  ),

  'GET /app/oa/orgs/:org/reports/:id': signedIn({}, (visit) => {
    const { organisation, report } = listedIn(visit)
    return { report: reportRow(organisation, visit.account.name, report) }
  }),

  'GET /app/oa/orgs/:org/reports/:id/comments': signedIn(
    { query: object({ limit: digits, offset: digits }) },
    (visit) => {
      const { organisation, report } = listedIn(visit)
      const { limit, offset } = visit.query
      // An offset beyond the end gives an empty page, not an error.
      const rows = report.comments.slice(offset, offset + limit)
      return {
        comments: rows.map((one) => commentRow(organisation, visit.account.name, one)),
        more: report.comments.length > offset + limit,
        commentsCount: report.comments.length,
      }
    },
  ),

  'POST /app/oa/orgs/:org/reports': signedIn(
    {
      body: object({
        kind: oneOf('daily', 'free', 'weekly'),
        title: within(64, anyText),
        body: within(12_000),
        to: listOf(text),
      }),
    },
    (visit) => {
      const { me, organisation } = officeOf(visit)
      const { title, to, ...rest } = visit.body
      const day = new Date(visit.world.clock.now())
      // The recipients are checked while the argument is being built, so a bad list throws before
      // anything is filed. An empty title becomes the day and the kind, such as 6月3日日报; getMonth
      // counts from zero, hence the + 1.
      fileReport(visit.world, organisation, {
        ...rest,
        title: title || `${day.getMonth() + 1}月${day.getDate()}日${kinds[rest.kind]}`,
        author: me.username,
        to: recipientsIn(organisation, to),
      })
      tellOffice(visit.world, organisation, 'report')
    },
  ),

  'PATCH /app/oa/reports/:id': signedIn(
    { body: object({ title: within(64), body: within(12_000) }) },
    (visit) => {
      const { isAdmin, me, organisation, report } = openedBy(visit)
      // Authors may edit their own reports, admins those of others too.
      if (!isAdmin && report.author !== me.username) refuse(visit)
      // The body holds only title and body, so kind, recipients and comments outlast an edit.
      Object.assign(report, visit.body, { updatedAt: visit.world.clock.now() })
      tellOffice(visit.world, organisation, 'report')
    },
  ),

  'DELETE /app/oa/reports/:id': signedIn({}, (visit) => {
    const { isAdmin, me, organisation, report } = openedBy(visit)
    if (!isAdmin && report.author !== me.username) refuse(visit)
    const papers = papersOf(visit.world, organisation)
    papers.reports = papers.reports.filter((other) => other !== report)
    tellOffice(visit.world, organisation, 'report')
  }),

  'POST /app/oa/reports/:id/comments': signedIn({ body: object({ body: within(1000) }) }, (visit) => {
    const { me, organisation, report } = openedBy(visit)
    const id = nextCommentId()
    const createdAt = visit.world.clock.now()
    // The id is stored as text because deleteReportComment compares it with the one in the path.
    // The report's updatedAt stays as it is.
    report.comments.push({ id: String(id), author: me.username, body: visit.body.body, createdAt })
    tellOffice(visit.world, organisation, 'report')
    return { id }
  }),

  'GET /app/oa/orgs/:org/report-prefs': signedIn({}, (visit) => {
    const { me, organisation } = officeOf(visit)
    // Somebody who has saved nothing gets an empty list.
    const to = papersOf(visit.world, organisation).recipients.get(me.username) ?? []
    return { to: to.map((name) => organisation.person(name)) }
  }),

  'POST /app/oa/orgs/:org/report-prefs': signedIn({ body: object({ to: listOf(text) }) }, (visit) => {
    const { me, organisation } = officeOf(visit)
    const { recipients } = papersOf(visit.world, organisation)
    // The new list replaces the whole old one, and an empty list clears it.
    recipients.set(me.username, recipientsIn(organisation, visit.body.to))
  }),
}

/** Takes a comment off whatever report it stands under; false when there is none with that id. */
export function deleteReportComment(visit: SignedInVisit<unknown, unknown>) {
  // The path names only the comment, so every organisation's reports are searched.
  const id = visit.path.comment!
  for (const organisation of organisationsIn(visit.world).values()) {
    for (const report of papersOf(visit.world, organisation).reports) {
      const comment = report.comments.find((one) => one.id === id)
      if (!comment) continue
      // Rights can be checked only after the match, which tells whose organisation it is. A
      // visitor who is neither admin nor the comment's author is refused, and nothing is removed.
      const { isAdmin, me } = inOffice(visit, organisation)
      if (!isAdmin && comment.author !== me.username) refuse(visit)
      report.comments = report.comments.filter((other) => other !== comment)
      tellOffice(visit.world, organisation, 'report')
      return true
    }
  }
  return false
}

type NewReport = Pick<Report, 'author' | 'body' | 'kind' | 'title' | 'to'> &
  Partial<Pick<Report, 'comments' | 'createdAt'>>

/**
 * The empty comments stand before the spread so that given ones win; id and times stand after it
 * so that they can't be overridden. Filing in front keeps the newest first, so callers with their
 * own createdAt must go from oldest to newest.
 */
export function fileReport(world: World, organisation: Organisation, report: NewReport) {
  const createdAt = report.createdAt ?? world.clock.now()
  const filed = { comments: [], ...report, id: nextPaperId('report'), createdAt, updatedAt: createdAt }
  papersOf(world, organisation).reports.unshift(filed)
}
