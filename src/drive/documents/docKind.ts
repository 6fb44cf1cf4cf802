import { filledText } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { sharedItems } from '../shared/sharedItems.ts'
import type { SharedKind } from '../shared/sharedKind.ts'
import { blockText, isWritable, withBlockText } from './blockText.ts'
import { type CloudDoc, type CloudDocBlock, type CloudDocOp, readCloudDoc, readDocOp } from './cloudDoc.ts'
import { newBlockId } from './newBlockId.ts'
import { type RichTextNode, richTextPlain } from './richText.ts'
import { merged } from './textChange.ts'

/** Documents, for `SharedItem`: the place of somebody is the id of the block that they write in. */
export const docKind: SharedKind<CloudDoc, CloudDocOp, string> = {
  path: '/app/docs',
  readItem: readCloudDoc,
  readOp: readDocOp,
  texts: {
    unknown: '文档不存在',
    missing: '文档不存在或已被删除/取消分享',
    deleted: '文档已被创建者删除',
  },
  hear: (ctl, listener) =>
    ctl.onDocs(({ block, doc, event, username }) =>
      listener({ id: doc, event, username, place: filledText(block) }),
    ),
  presence: {
    body: (block) => ({ block }),
    slotOf: ({ username }) => username,
    lastsMs: 12_000,
    lookMs: 4_000,
    renewMs: 5_000,
  },
  apply,
  merge,
  remaining,
}

function apply(doc: CloudDoc, op: CloudDocOp): CloudDoc {
  const blocks = new Map(doc.blocks)
  if (op.t === 'block.set') {
    const { block: id, content, kind } = op
    return blocks.has(id) ? { ...doc, blocks: blocks.set(id, { id, kind, content }) } : doc
  }
  if (op.t === 'block.del') {
    blocks.delete(op.block)
    return { ...doc, blocks, order: doc.order.filter((id) => id !== op.block) }
  }
  const { after, content, id, kind } = op
  if (blocks.has(id)) return doc
  const place = after && blocks.has(after) ? doc.order.indexOf(after) + 1 : doc.order.length
  const order = [...doc.order.slice(0, place), id, ...doc.order.slice(place)]
  return { ...doc, blocks: blocks.set(id, { id, kind, content }), order }
}

const blockOf = (op: CloudDocOp) => (op.t === 'block.add' ? op.id : op.block)

function merge(older: CloudDocOp, newer: CloudDocOp): CloudDocOp | undefined {
  if (newer.t !== 'block.set' || older.t === 'block.del' || blockOf(older) !== newer.block) return
  return { ...older, kind: newer.kind, content: newer.content }
}

function remaining(op: CloudDocOp, doc: CloudDoc, before: CloudDoc | undefined): CloudDocOp | undefined {
  const block = doc.blocks.get(blockOf(op))
  if (op.t === 'block.del') return block && op
  const { content, kind } = op
  if (block) {
    if (sameJson(filled(block.content), filled(content))) return
    return op.t === 'block.set'
      ? withTheirs(op, block, before)
      : { t: 'block.set', block: op.id, kind, content }
  }
  if (op.t === 'block.set') {
    // Somebody has deleted the paragraph meanwhile; what was written there comes back as one of its own.
    if (!richTextPlain(content)) return
    return { t: 'block.add', id: newBlockId(), ...nextTo(op.block, doc, before), kind, content }
  }
  if (!op.after || doc.blocks.has(op.after)) return op
  const { after: _, ...rest } = op
  return { ...rest, ...nextTo(op.after, doc, before) }
}

/** Nothing in it is the same as an empty list. */
const filled = (node: RichTextNode) => ({ ...node, content: node.content ?? [] })

/** Somebody else wrote in the same paragraph meanwhile: both stay, unless it was at the very same words. */
function withTheirs(
  op: CloudDocOp & { t: 'block.set' },
  theirs: CloudDocBlock,
  before: CloudDoc | undefined,
) {
  const known = before?.blocks.get(op.block)
  if (!known || sameJson(known.content, theirs.content) || !isWritable(theirs)) return op
  const text = merged(blockText(known), blockText({ ...theirs, content: op.content }), blockText(theirs))
  return text === undefined ? op : { ...op, content: withBlockText(theirs, text).content }
}

/** What is still there of all that came before a block. */
function nextTo(id: string, doc: CloudDoc, before: CloudDoc | undefined) {
  const earlier = before?.order.slice(0, Math.max(0, before.order.indexOf(id))) ?? []
  const after = earlier.findLast((other) => doc.blocks.has(other))
  return after ? { after } : {}
}

/** The documents of whoever is signed in. */
export const cloudDocs = sharedItems(docKind)
