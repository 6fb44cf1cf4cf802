/*
 * Serves a phone's notes: changes go up one at a time, and come down in pages of changes or of one
 * note's revisions. The readers check the shape of a request first, the handlers then apply the
 * size limits, and the account's Notes does the rest. Pictures lie in the same Notes, under random
 * ids.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { count, digits, object, oneOf, orNull, ShapeError, text } from '../../core/shape.ts'
import { changeNote, noteContent, notesOf } from './notes.ts'

const longestNote = 2_000_000
const longestPicture = 8_000_000

export const notebookEndpoints: Endpoints = {
  'POST /app/notebook': signedIn(
    { body: object({ id: text, baseRevision: count, mutationId: text, content: orNull(noteContent) }) },
    ({ account, body, world, say }) => {
      // A deletion has null as its content, so title and body fall back to empty texts and the
      // length check passes.
      const { title = '', body: written = '' } = body.content ?? {}
      // Titles in refused get the same answer as a body over 2,000,000 characters, so a test can
      // provoke it with a short note.
      if (written.length > longestNote || notesOf(account).refused.has(title))
        throw new Decline(413, say('内容太长', 'This note is too long'))
      return changeNote(world, account, body)
    },
  ),

  'GET /app/notebook': signedIn(
    { query: object({ since: digits, limit: oneOf('50') }) },
    ({ account, query }) => notesOf(account).since(query.since, Number(query.limit)),
  ),

  'GET /app/notebook/:id/revisions': signedIn(
    { query: object({ before: digits, limit: oneOf('30') }) },
    ({ account, path, query }) => notesOf(account).revisions(path.id!, query.before, Number(query.limit)),
  ),

  'POST /app/notebook/attachments': signedIn(
    { body: object({ name: text, type: text, data: text }) },
    ({ account, body, say }) => {
      if (body.data.length > longestPicture)
        throw new Decline(413, say('图片太大', 'This picture is too large'))
      // Parameters are not accepted: image/svg+xml passes, image/png;q=1 does not.
      if (!/^image\/[\w.+-]+$/.test(body.type)) throw new ShapeError('type must be that of a picture')
      const id = randomUUID()
      notesOf(account).attachments.set(id, { type: body.type, data: body.data })
      return { id }
    },
  ),

  'GET /app/notebook/attachments/:id': signedIn({}, ({ account, path, say }) => {
    const picture = notesOf(account).attachments.get(path.id!)
    if (!picture) throw new Decline(404, say('图片不存在', 'There is no such picture'))
    return picture
  }),
}
