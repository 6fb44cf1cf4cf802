import type { Account } from '../../core/account.ts'
import { Decline } from '../../core/endpoint.ts'
import { anyText, listOf, object, oneOf, optional, type Reader, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

export interface Content {
  title: string
  body: string
  attachments: string[]
}

/** One revision of a note. */
export interface Row {
  id: string
  revision: number
  updatedAt: number
  /** Nothing for a note that was deleted. */
  content: Content | null
}

export interface Change {
  id: string
  baseRevision: number
  mutationId: string
  content: Content | null
}

interface Note {
  /** Oldest first. */
  rows: Row[]
  /** The account's counter at its last change. */
  changed: number
}

export const attachmentId: Reader<string> = (value, name) => {
  if (typeof value === 'string' && /^[\w-]{1,100}$/.test(value)) return value
  throw new ShapeError(`${name} must be the id of an attachment`)
}

const content = object({ title: anyText, body: anyText, attachments: listOf(attachmentId) })
const base64 =
  (length?: number): Reader<string> =>
  (value, name) => {
    const given = text(value, name)
    const bytes = Buffer.from(given, 'base64')
    if (bytes.toString('base64') !== given || (length && bytes.length !== length))
      throw new ShapeError(`${name} must be base64${length ? ` of ${length} bytes` : ''}`)
    return given
  }
const plainMeta = object({ folder: anyText, tags: listOf(anyText), pinned: optional(oneOf(true)) })
const lockedMeta = object({
  cipher: object({ salt: base64(16), iv: base64(12), data: base64() }),
  sourceId: text,
})

/** What a phone sends of a note: of a locked one nothing that can be read. */
export const noteContent: Reader<Content> = (value, name) => {
  const note = content(value, name)
  const [, meta = '', markdown = ''] = /^<!-- tovra-notebook-v1 ([^ ]*) -->\n(.*)$/s.exec(note.body) ?? []
  if (!meta) throw new ShapeError(`${name}.body must begin with its metadata`)
  const about: unknown = JSON.parse(decodeURIComponent(meta))
  if (typeof about !== 'object' || !about || !('cipher' in about)) plainMeta(about, `${name} metadata`)
  else {
    lockedMeta(about, `${name} metadata`)
    if (note.title !== 'Locked note' || markdown)
      throw new ShapeError(`${name} tells what a locked note says`)
  }
  return note
}

/** A note's text with what is said about it, as phones write it. */
export const bodyOf = (about: object, markdown: string) =>
  `<!-- tovra-notebook-v1 ${encodeURIComponent(JSON.stringify(about)).replaceAll('-', '%2D')} -->\n${markdown}`

/** All notes of one account. */
export class Notes {
  readonly #notes = new Map<string, Note>()
  readonly #receipts = new Map<string, { id: string; revision: number }>()
  /** Titles of notes that are too long for this relay. */
  readonly refused = new Set<string>()
  readonly attachments = new Map<string, { type: string; data: string }>()
  /** Goes on rising when the sandbox starts anew, as phones remember how far they have read. */
  version = Date.now()

  change({ id, baseRevision, mutationId, content }: Change, now: number) {
    const known = this.#receipts.get(mutationId)
    if (known) return { receipt: known, isNew: false }
    const note = this.#notes.get(id)
    const current = note?.rows.at(-1)
    if (baseRevision !== (current?.revision ?? 0))
      throw new Decline(409, 'revision_conflict', undefined, current && { current })
    if (!current && !content) throw new ShapeError(`there is no note ${id} to delete`)
    const row = { id, revision: baseRevision + 1, updatedAt: now, content }
    this.#notes.set(id, { rows: [...(note?.rows ?? []), row], changed: ++this.version })
    const receipt = { id, revision: row.revision }
    this.#receipts.set(mutationId, receipt)
    return { receipt, isNew: true }
  }

  /** Each note changed since then, as it is now. */
  since(version: number, limit: number) {
    const changed = [...this.#notes.values()]
      .filter((note) => note.changed > version)
      .sort((a, b) => a.changed - b.changed)
    const page = changed.slice(0, limit)
    const hasMore = changed.length > page.length
    return {
      changes: page.map(({ rows }) => rows.at(-1)!),
      sync_version: hasMore ? page.at(-1)!.changed : this.version,
      hasMore,
    }
  }

  revisions(id: string, before: number, limit: number) {
    const earlier = (this.#notes.get(id)?.rows ?? []).filter(({ revision }) => revision < before).reverse()
    return { revisions: earlier.slice(0, limit), hasMore: earlier.length > limit }
  }

  /** The notes that there are now. */
  current = () => [...this.#notes.values()].map(({ rows }) => rows.at(-1)!).filter(({ content }) => content)
}

export const notesOf = stateOf((_: Account) => new Notes())

/** Changes a note and tells all phones of the account. */
export function changeNote(world: World, account: Account, change: Change) {
  const { receipt, isNew } = notesOf(account).change(change, world.clock.now())
  if (isNew) world.relay.push(account, { t: 'notebook', event: 'changed' })
  return receipt
}
