/*
 * Acts as another device of an account, so that a phone sees notes appear, change, get locked and
 * vanish. The orders for existing notes first find one through meant, then send its revision back
 * as the base of a change, which therefore meets no conflict. Each change goes through changeNote
 * with a new mutation id, so the phones are told as they would be of a real one. Two further
 * orders make the relay refuse a title and show what it holds.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { anyText, listOf, object, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { bodyOf, type Content, changeNote, notesOf } from './notes.ts'

/**
 * The body begins with "<!-- tovra-notebook-v1 META -->", so the third piece between spaces is the
 * metadata; its own spaces are percent-encoded and cannot split it.
 */
const metaOf = (body: string) => JSON.parse(decodeURIComponent(body.split(' ', 3)[2]!)) as object

/** The note with that title, or the one that was changed last. */
function meant(account: Account, title: string | undefined) {
  // Deleted notes are not among these, so they can be neither edited nor deleted again by an
  // order.
  const rows = notesOf(account).current()
  const row =
    title === undefined
      ? rows.reduce((last, row) => (row.updatedAt >= last.updatedAt ? row : last), rows[0]!)
      : rows.find(({ content }) => content?.title === title)
  // Without any notes, reduce hands back its starting value, rows[0], which is undefined, and the
  // order fails here too.
  if (!row?.content) throw new ShapeError(`there is no note ${title ?? ''}`)
  return { ...row, content: row.content }
}

/** As another device of the account would. */
const change = (world: World, account: Account, id: string, baseRevision: number, content: Content | null) =>
  changeNote(world, account, { id, baseRevision, mutationId: randomUUID(), content })

export const notebookOrders: Orders = {
  'write-note': order(
    object({
      ...whose,
      title: anyText,
      markdown: anyText,
      folder: optional(anyText),
      tags: optional(listOf(text)),
    }),
    ({ account: name, title, markdown, folder = '', tags = [] }, world) =>
      change(world, accountOf(world, name), randomUUID(), 0, {
        title,
        body: bodyOf({ folder, tags }, markdown),
        attachments: [],
      }),
    { 'A note from another device': { title: '另一台设备', markdown: '在那边写的' } },
  ),

  'edit-note': order(
    object({ ...whose, title: optional(text), markdown: anyText }),
    (given, world) => {
      const account = accountOf(world, given.account)
      const { id, revision, content } = meant(account, given.title)
      // Only the text is new: folder, tags and pin are read from the old body and written into the
      // new one.
      const body = bodyOf(metaOf(content.body), given.markdown)
      return change(world, account, id, revision, { ...content, body })
    },
    { 'Another device edits the last note': { markdown: '在另一台设备上改的' } },
  ),

  /** Locks it with a password that nobody knows. */
  'lock-note': order(
    object({ ...whose, title: optional(text) }),
    (given, world) => {
      const account = accountOf(world, given.account)
      const { id, revision, content } = meant(account, given.title)
      // Fixed bytes with the lengths that a locked note needs, 16 for the salt and 12 for the iv;
      // they stand for no real text.
      const [salt, iv, data] = [16, 12, 64].map((length) => Buffer.alloc(length, 7).toString('base64'))
      const body = bodyOf({ cipher: { salt, iv, data }, sourceId: id }, '')
      return change(world, account, id, revision, { ...content, title: 'Locked note', body })
    },
    { 'Another device locks the last note': {} },
  ),

  'delete-note': order(
    object({ ...whose, title: optional(text) }),
    (given, world) => {
      const account = accountOf(world, given.account)
      const { id, revision } = meant(account, given.title)
      return change(world, account, id, revision, null)
    },
    { 'Another device deletes the last note': {} },
  ),

  /** The relay finds notes with this title too long. */
  'refuse-note': order(object({ ...whose, title: text }), (given, world) => {
    // The title is checked where a phone posts a note, so write-note and the other orders here can
    // still use it.
    notesOf(accountOf(world, given.account)).refused.add(given.title)
  }),

  /** What the relay holds, for tests. */
  notes: order(object(whose), (given, world) => ({
    notes: notesOf(accountOf(world, given.account)).current(),
  })),
}
