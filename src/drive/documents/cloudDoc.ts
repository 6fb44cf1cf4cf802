import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { readSharedRole, type SharedRole } from '../shared/role.ts'
import { type RichTextNode, readRichText } from './richText.ts'

export interface CloudDocBlock {
  readonly id: string
  readonly kind: string
  readonly content: RichTextNode
}

export interface CloudDoc {
  readonly title: string
  readonly role: SharedRole
  /** The ids of the blocks from top to bottom. */
  readonly order: readonly string[]
  readonly blocks: ReadonlyMap<string, CloudDocBlock>
}

/** What the relay is asked to do with a document. */
export type CloudDocOp =
  | {
      t: 'block.set'
      block: string
      kind: string
      content: RichTextNode
      /** What the block held before. Only the phone knows it. */
      from?: RichTextNode | undefined
    }
  /** Without `after` it comes at the end. */
  | { t: 'block.add'; id: string; after?: string; kind: string; content: RichTextNode }
  | {
      t: 'block.del'
      block: string
      /** What the block held then. Only the phone knows it. */
      from?: RichTextNode | undefined
    }

function readBlock(value: unknown) {
  if (!isRecord(value)) return
  const id = filledText(value.id)
  const content = readRichText(value.content)
  const kind = filledText(value.kind) ?? content?.type
  return id && kind && { id, ord: finiteNumber(value.ord) ?? 0, kind, content: content ?? { type: kind } }
}

/** Reads the relay's reply. What is as it was `before` stays the same object, so that nobody draws it again. */
export function readCloudDoc(reply: Record<string, unknown>, before?: CloudDoc): CloudDoc | undefined {
  if (!Array.isArray(reply.blocks)) return
  const rows = readRows(reply.blocks, (row) => readBlock(row) || undefined).sort((a, b) => a.ord - b.ord)
  const blocks = new Map(
    rows.map(({ ord: _, ...block }) => {
      const known = before?.blocks.get(block.id)
      return [block.id, known && sameJson(known, block) ? known : block]
    }),
  )
  const order = [...blocks.keys()]
  return {
    title: givenName(reply.title) ?? '',
    role: readSharedRole(reply.role),
    order: before && sameJson(before.order, order) ? before.order : order,
    blocks,
  }
}

/** Reads a change that was kept on the phone. */
export function readDocOp(value: unknown): CloudDocOp | undefined {
  if (!isRecord(value)) return
  const block = filledText(value.block)
  if (value.t === 'block.del')
    return block ? { t: value.t, block, from: readRichText(value.from) } : undefined
  const [id, kind, after] = [value.id, value.kind, value.after].map(filledText)
  const content = readRichText(value.content)
  if (!kind || !content) return
  if (value.t === 'block.set' && block)
    return { t: value.t, block, kind, content, from: readRichText(value.from) }
  if (value.t === 'block.add' && id) return { t: value.t, id, ...(after && { after }), kind, content }
}
