import { filledText } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { sharedItems } from '../shared/sharedItems.ts'
import type { SharedKind } from '../shared/sharedKind.ts'
import type { SeenSigns } from '../shared/WrittenOps.ts'
import { type CloudDoc, type CloudDocOp, readCloudDoc, readDocOp } from './cloudDoc.ts'
import { isList } from './listText.ts'
import { isDeletion, mergedBlock, wholeText } from './mergedBlock.ts'
import { newBlockId } from './newBlockId.ts'
import { type RichTextNode, richTextPlain } from './richText.ts'
import { writingEffort } from './writingEffort.ts'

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
  lost,
  sent: (op) => (op.t === 'block.add' ? op : { ...op, from: undefined }),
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

/** What the block held before somebody wrote there; nothing when nobody knows any more. */
const fromOf = (op: CloudDocOp) =>
  op.t === 'block.add' ? { type: op.kind } : op.t === 'block.set' ? op.from : undefined

function remaining(
  op: CloudDocOp,
  doc: CloudDoc,
  shown: CloudDoc,
  mayBeThere: boolean,
): CloudDocOp | undefined {
  const block = doc.blocks.get(blockOf(op))
  // What was deleted there was something else than what somebody has written since.
  if (op.t === 'block.del')
    return block && sameContent(op.from ?? block.content, block.content) ? op : undefined
  const { content, kind } = op
  if (block) {
    const from = fromOf(op)
    const isAsBefore = from !== undefined && sameContent(from, block.content)
    const both = from && !isAsBefore ? mergedBlock(from, content, block, 'mine', mayBeThere) : undefined
    const next = both?.content ?? content
    if (sameContent(next, block.content)) return
    if (isAsBefore && op.t === 'block.set') return op
    return { t: 'block.set', block: block.id, kind, content: next, from: block.content }
  }
  if (op.t === 'block.set') {
    // Somebody has deleted the paragraph meanwhile; what was written there comes back as one of its own.
    if (!richTextPlain(content)) return
    return { t: 'block.add', id: newBlockId(), ...nextTo(op.block, doc, shown), kind, content }
  }
  if (!op.after || doc.blocks.has(op.after)) return op
  const { after: _, ...rest } = op
  return { ...rest, ...nextTo(op.after, doc, shown) }
}

/** Two people who write at the same moment don't see each other's words, and the later text has only its writer's. */
function lost(
  op: CloudDocOp,
  doc: CloudDoc,
  later: readonly CloudDocOp[],
  { cameBack, hadTime }: SeenSigns,
): CloudDocOp | undefined {
  const block = doc.blocks.get(blockOf(op))
  const from = fromOf(op)
  // What was deleted may have been written anew.
  if (op.t === 'block.del' || !from || !block) return
  // Who puts it back as it was means to, and so does who only takes something away.
  if ((hadTime || cameBack) && sameContent(block.content, from)) return
  if (hadTime && isDeletion(op.content, block.content)) return
  const newer = later.flatMap((next) =>
    next.t === 'block.set' && next.block === block.id ? next.content : [],
  )
  // They had before them what takes the least to make theirs of. At first that has to be far less, in a list above all,
  // for two people often write much the same; who had the time to see its lines may replace them all.
  const text = wholeText(block.content)
  const removal = isList(from) && hadTime ? 0 : 1
  const effortFrom = (before: RichTextNode) => writingEffort(wholeText(before), text, removal)
  const seen = Math.min(...[op.content, ...newer].map(effortFrom))
  const likeness = hadTime ? 1 : isList(from) ? 3 : 2
  if (seen * likeness <= effortFrom(from)) return
  const lacking = (content: RichTextNode) => {
    const both = mergedBlock(from, op.content, { ...block, content }, 'theirs')?.content
    return both && !sameContent(both, content) ? both : undefined
  }
  const both = newer.some(lacking) ? undefined : lacking(block.content)
  return both && { t: 'block.set', block: block.id, kind: block.kind, content: both, from: block.content }
}

/** Nothing in a block is the same as an empty list. */
const sameContent = (one: RichTextNode, other: RichTextNode) =>
  sameJson({ ...one, content: one.content ?? [] }, { ...other, content: other.content ?? [] })

/** What is still there of all that came before a block. */
function nextTo(id: string, doc: CloudDoc, { order }: CloudDoc) {
  const earlier = order.slice(0, Math.max(0, order.indexOf(id)))
  const after = earlier.findLast((other) => doc.blocks.has(other))
  return after ? { after } : {}
}

/** The documents of whoever is signed in. */
export const cloudDocs = sharedItems(docKind)
