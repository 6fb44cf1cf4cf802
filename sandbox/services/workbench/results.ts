/*
 * Answers what a phone asks about a group's results: the list, the versions of one, its comments
 * and their files, and who takes part. The view named in the query picks a reader from views,
 * while posted orders go to resultOrders by their op. The readers find the group first and leave
 * its results as they are. Lists are filtered before pageOf cuts them, so a cursor has to be used
 * with the same filters that it came from.
 */
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, digits, object, oneOf, optional, record, ShapeError, text } from '../../core/shape.ts'
import { ticketFor } from './attachments.ts'
import { choice, choose } from './choices.ts'
import { commentRow } from './discussion.ts'
import { participantsOf } from './participants.ts'
import { resultOrders } from './resultOrders.ts'
import { prefixOf, resultRow, tagOf } from './resultRows.ts'
import { groupOf, page, pageOf, resultOf, workbenchOf } from './state.ts'
import { approvalsOf } from './work.ts'

const where = { conv: text }
const one = { ...where, id: text }
const pages = { cursor: optional(page.cursor), limit: optional(page.limit) }
const mostWatched = 100

export const resultEndpoints: Endpoints = {
  'GET /app/im/results': signedIn({ query: record }, (visit) => choose(visit, visit.query, 'view', views)),
  'POST /app/im/results': signedIn({ body: record }, (visit) =>
    choose(visit, visit.body, 'op', resultOrders),
  ),
}

const views = {
  capabilities: choice(object(where), (visit, { conv }) => {
    // Called only for its refusal of a group that can't be had; the answer is the same for each
    // group.
    groupOf(visit, conv)
    return { sharedDiscussion: true, commentAttachments: true }
  }),

  participants: choice(object(where), (visit, { conv }) => ({
    participants: participantsOf(visit.world, groupOf(visit, conv)),
  })),

  '': choice(
    object({
      ...where,
      ...pages,
      q: optional(anyText),
      withTags: optional(oneOf('true')),
      verifyCount: optional(digits),
      workbenchId: optional(anyText),
    }),
    (visit, { conv, cursor, limit, q = '', verifyCount, withTags, workbenchId }) => {
      const chat = groupOf(visit, conv)
      const wanted = q.trim().toLowerCase()
      const all = workbenchOf(chat).results.filter(({ versions: [newest], workbenchId: space }) => {
        // The line break keeps a search from matching the end of the title joined to the start of
        // the text.
        const words = `${newest!.title}\n${newest!.text}`.toLowerCase()
        // A search of blanks is trimmed to nothing, which every text includes. Without a
        // workbenchId the results of all spaces count.
        return words.includes(wanted) && (workbenchId === undefined || workbenchId === space)
      })
      // The tags cover just the rows of this page. The prefix is taken from the front of all that
      // match, whatever the cursor says.
      const { nextCursor, rows } = pageOf(all, cursor, limit)
      return {
        results: rows.map((result) => resultRow(chat, result)),
        nextCursor,
        ...(withTags && { tags: rows.map(tagOf) }),
        ...(verifyCount !== undefined && { prefix: prefixOf(all, verifyCount) }),
      }
    },
  ),

  versions: choice(object({ ...one, ...pages }), (visit, { conv, cursor, id, limit }) => {
    const chat = groupOf(visit, conv)
    const result = resultOf(visit, chat, id)
    const { nextCursor, rows } = pageOf(result.versions, cursor, limit)
    return { versions: rows.map((version) => resultRow(chat, result, version)), nextCursor }
  }),

  version: choice(object({ ...one, revision: digits }), (visit, { conv, id, revision }) => {
    const chat = groupOf(visit, conv)
    const result = resultOf(visit, chat, id)
    const version = result.versions.find((candidate) => candidate.revision === revision)
    if (!version) throw new Decline(404, visit.say('没有这个版本', 'No such version'))
    return { version: resultRow(chat, result, version) }
  }),

  comments: choice(
    object({
      ...one,
      ...pages,
      sync: optional(oneOf('1')),
      q: optional(anyText),
      after: optional(digits),
      watch: optional(text),
    }),
    (visit, { after = 0, conv, cursor, id, limit, q = '', watch }) => {
      const { account, world } = visit
      const chat = groupOf(visit, conv)
      const { comments, versions } = resultOf(visit, chat, id)
      // The limit counts the names as sent, before unknown ones are dropped: 100 pass, 101 are
      // refused.
      const watched = watch?.split(',') ?? []
      if (watched.length > mostWatched)
        throw new ShapeError(`query.watch names more than ${mostWatched} comments`)
      const wanted = q.trim().toLowerCase()
      // Comments are stored oldest first, so after is the number of comments to skip: with after
      // at 12, the search starts at the thirteenth. An answer's watermark is the count of all
      // comments, found or not, and so serves as the next after.
      const found = comments.slice(after).filter((comment) => comment.text.toLowerCase().includes(wanted))
      // Newest first for the page. Reversing works in place, which is harmless here since slice
      // and filter have made a new array.
      const { nextCursor, rows } = pageOf(found.reverse(), cursor, limit)
      // Names that aren't comments on this result are left out of approvalUpdates without an
      // error.
      const known = watched.filter((name) => comments.some((comment) => comment.id === name))
      return {
        comments: rows.map((comment) => commentRow(world, chat, account.name, comment)),
        nextCursor,
        watermark: String(comments.length),
        revision: versions[0]!.revision,
        ...(watch && {
          approvalUpdates: Object.fromEntries(
            known.map((name) => [name, approvalsOf(chat, name, account.name)]),
          ),
        }),
      }
    },
  ),

  commentFile: choice(
    object({ ...one, commentId: text, fileId: text }),
    (visit, { commentId, conv, fileId, id }) => {
      const { comments } = resultOf(visit, groupOf(visit, conv), id)
      // Gets undefined in place of attachments when the comment isn't there or has none.
      return ticketFor(visit, comments.find((comment) => comment.id === commentId)?.attachments, fileId)
    },
  ),
}
