/*
 * Keeps shared documents as lists of blocks, and checks and carries out the changes that people
 * send. docOp reads an untrusted value into one of three operations and checks its tree of nodes;
 * carryOutDocOp then applies it to a document and relies on that check. The place of a block is
 * given by its ord, not by its position in the array. The small builders at the end make blocks
 * for new documents.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Visit } from '../../core/endpoint.ts'
import { listOf, object, oneOf, optional, type Reader, record, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { type CloudItem, CloudItems } from '../tables/CloudItems.ts'

const kinds = [
  'paragraph',
  'heading',
  'bulletList',
  'orderedList',
  'taskList',
  'blockquote',
  'codeBlock',
  'horizontalRule',
] as const

export interface Node {
  type: string
  text?: string | undefined
  attrs?: Record<string, unknown> | undefined
  marks?: Record<string, unknown>[] | undefined
  content?: Node[] | undefined
}

export interface Block {
  id: string
  /**
   * Blocks are read in ascending order of this number. It may be a fraction, so that a block fits
   * between two others without renumbering them.
   */
  ord: number
  kind: string
  content: Node
}

export interface Doc extends CloudItem {
  blocks: Block[]
}

export const documentsOf = stateOf(
  (world: World) => new CloudItems<Doc>(world, { frame: { t: 'docs', id: 'doc' }, row: () => ({}) }),
)

/**
 * A function around object(), because the reader refers to itself for the children and can do so
 * only once node exists.
 */
const node: Reader<Node> = (value, name) =>
  object({
    type: text,
    text: optional(text),
    attrs: optional(record),
    marks: optional(listOf(record)),
    content: optional(listOf(node)),
  })(value, name)

/** Which children a block of each kind may have; a text lies in a line, never beside one. */
const lines = ['text', 'hardBreak', 'image']
const children: Record<string, readonly string[]> = {
  paragraph: lines,
  heading: lines,
  codeBlock: ['text'],
  bulletList: ['listItem'],
  orderedList: ['listItem'],
  taskList: ['taskItem'],
  blockquote: kinds,
  listItem: kinds,
  taskItem: kinds,
  text: [],
  hardBreak: [],
  image: [],
  horizontalRule: [],
}

/**
 * Goes down the whole tree. A list item holds blocks and not bare text, so a bulletList with a
 * text directly in it is refused, while listItem, paragraph, text passes.
 */
function checkNode({ content = [], text, type }: Node, name: string) {
  const allowed = children[type]
  if (!allowed) throw new ShapeError(`${name} has an unknown type ${type}`)
  // A text belongs to nodes of type text and to no others; this fails in both directions.
  if ((type === 'text') !== (text !== undefined)) throw new ShapeError(`${name} must have a text, or mustn't`)
  for (const child of content) {
    if (!allowed.includes(child.type)) throw new ShapeError(`${name}: a ${type} can't hold a ${child.type}`)
    checkNode(child, name)
  }
}

const readers = {
  'block.set': object({ t: oneOf('block.set'), block: text, kind: oneOf(...kinds), content: node }),
  'block.add': object({
    t: oneOf('block.add'),
    id: text,
    after: optional(text),
    kind: oneOf(...kinds),
    content: node,
  }),
  'block.del': object({ t: oneOf('block.del'), block: text }),
}

/**
 * Follows from the readers, so another reader widens the union. carryOutDocOp treats whatever
 * isn't block.set or block.del as an addition and would need a branch for it.
 */
type DocOp = {
  [Name in keyof typeof readers]: ReturnType<(typeof readers)[Name]>
}[keyof typeof readers]

export const docOp: Reader<DocOp> = (value, name) => {
  const { t } = record(value, name)
  // hasOwn keeps inherited names such as "toString" from passing as an operation.
  if (typeof t !== 'string' || !Object.hasOwn(readers, t)) throw new ShapeError(`${name}.t is unknown`)
  const op = readers[t as keyof typeof readers](value, name)
  if (op.t === 'block.del') return op
  // The kind stands both beside the content and in it, and the two must agree, as later code reads
  // either.
  if (op.content.type !== op.kind) throw new ShapeError(`${name}.content must be a ${op.kind}`)
  checkNode(op.content, `${name}.content`)
  return op
}

const uuid = /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/

export function carryOutDocOp(doc: Doc, op: DocOp, say: Visit['say']) {
  const blockOf = (id: string) => {
    const block = doc.blocks.find((one) => one.id === id)
    if (!block) throw new Decline(404, say('段落不存在', 'No such paragraph'))
    return block
  }
  if (op.t === 'block.set') {
    const block = blockOf(op.block)
    // A block keeps its kind for life; to change it, one deletes the block and adds another.
    if (block.kind !== op.kind) throw new ShapeError(`a ${block.kind} can't become a ${op.kind}`)
    // Replaces the node instead of changing it, since blocksOf doesn't copy the nodes it is given.
    block.content = op.content
  } else if (op.t === 'block.del') {
    const block = blockOf(op.block)
    doc.blocks = doc.blocks.filter((one) => one !== block)
  } else {
    // The sender chooses the id, so its form is checked here, lower case included, and a second
    // use is refused below.
    if (!uuid.test(op.id)) throw new ShapeError(`${op.id} is no UUID`)
    if (doc.blocks.some(({ id }) => id === op.id))
      throw new Decline(409, say('段落已存在', 'It is there already'))
    const { id, kind, content } = op
    doc.blocks.push({ id, kind, content, ord: ordAfter(doc, op.after && blockOf(op.after)) })
  }
}

/** Between a block and the next one, or at the end. */
function ordAfter({ blocks }: Doc, before: Block | undefined | '') {
  // Sorted first, because added blocks are pushed to the end of the array wherever they belong.
  const ords = blocks.map(({ ord }) => ord).toSorted((a, b) => a - b)
  if (!before) return (ords.at(-1) ?? 0) + 1
  const next = ords.find((ord) => ord > before.ord)
  // With ords 1, 2 and 3, a block after 1 gets 1.5, and another after 1 then gets 1.25. After 3 it
  // gets 4.
  return next === undefined ? before.ord + 1 : (before.ord + next) / 2
}

/**
 * No words give no node at all, instead of a text node that is empty.
 */
export const line = (words: string): Node[] => (words ? [{ type: 'text', text: words }] : [])

export const blocksOf = (contents: readonly Node[]): Block[] =>
  contents.map((content, at) => ({ id: randomUUID(), ord: at + 1, kind: content.type, content }))

export const emptyDoc = () => ({ blocks: blocksOf([{ type: 'paragraph' }]) })
