import { setBlockType } from 'prosemirror-commands'
import { Fragment, type Node, type NodeType, type ResolvedPos, Slice } from 'prosemirror-model'
import { liftListItem, wrapInList } from 'prosemirror-schema-list'
import {
  type Command,
  type EditorState,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { nodes } from './schema.ts'

/** Several commands as one change, which a single "undo" takes back. */
export const inTurn =
  (...commands: readonly Command[]): Command =>
  (state, dispatch) => {
    const { tr } = state
    let current = state
    const take = (part: Transaction) => {
      const { state: next, transactions } = current.applyTransaction(part)
      for (const { steps } of transactions) for (const step of steps) tr.step(step)
      current = next
    }
    for (const command of commands) command(current, take)
    if (!tr.docChanged) return false
    dispatch?.(tr.setSelection(Selection.fromJSON(tr.doc, current.selection.toJSON())).scrollIntoView())
    return true
  }

const isList = (node: Node) => node.type.isInGroup('list')

/** How deep the closest node of a kind lies around a place, 0 for none. */
function depthOf(place: ResolvedPos, fits: (node: Node) => boolean) {
  for (let depth = place.depth; depth > 0; depth--) if (fits(place.node(depth))) return depth
  return 0
}

export const isInside = ({ selection }: EditorState, type: NodeType, attrs: Record<string, unknown> = {}) =>
  depthOf(
    selection.$from,
    (node) =>
      node.type === type && Object.entries(attrs).every(([name, value]) => node.attrs[name] === value),
  ) > 0

/** The places of all blocks of text that the selection touches. */
function touchedLines({ doc, selection }: EditorState) {
  const lines: number[] = []
  doc.nodesBetween(selection.from, selection.to, (node, pos) => {
    if (node.isTextblock) lines.push(pos)
  })
  return lines
}

const liftLine =
  (line: number): Command =>
  (state, dispatch) => {
    const there = state.apply(state.tr.setSelection(TextSelection.create(state.doc, line + 1)))
    return liftListItem([nodes.listItem!, nodes.taskItem!])(there, (tr) =>
      dispatch?.(tr.setSelection(state.selection.map(tr.doc, tr.mapping))),
    )
  }

/** Takes the touched items one level out of their lists, from the last to the first so that places stay true. */
export const liftItems: Command = (state, dispatch) =>
  inTurn(...touchedLines(state).reverse().map(liftLine))(state, dispatch)

const leaveLists: Command = (state, dispatch) => {
  const { $from } = state.selection
  const lists = Array.from({ length: $from.depth + 1 }, (_, depth) => $from.node(depth)).filter(isList)
  return inTurn(...lists.map(() => liftItems))(state, dispatch)
}

/** What ends a block and begins another in place of a line break. */
export const blockEnd = (...around: readonly NodeType[]) => {
  const half = around.reduceRight((inside, type) => Fragment.from(type.create(null, inside)), Fragment.empty)
  return new Slice(half.append(half), around.length, around.length)
}

/** The lines of a paragraph that the selection touches become paragraphs of their own. */
const splitLines: Command = (state, dispatch) => {
  const { $from, $to } = state.selection
  const breaks: number[] = []
  state.doc.nodesBetween($from.start(), $to.end(), (node, pos) => {
    if (node.type === nodes.hardBreak) breaks.push(pos)
  })
  const first = breaks.filter((pos) => pos < $from.pos).length - 1
  const last = breaks.findIndex((pos) => pos >= $to.pos)
  const { tr } = state
  for (const pos of breaks.slice(Math.max(0, first), last < 0 ? undefined : last + 1).reverse())
    tr.replace(pos, pos + 1, blockEnd(nodes.paragraph!))
  if (tr.docChanged) dispatch?.(tr)
  return tr.docChanged
}

const setBlock = (type: NodeType, attrs: Record<string, unknown> = {}): Command =>
  inTurn(leaveLists, splitLines, setBlockType(type, attrs))

export const toggleHeading =
  (level: number): Command =>
  (state, dispatch) =>
    (isInside(state, nodes.heading!, { level })
      ? setBlockType(nodes.paragraph!)
      : setBlock(nodes.heading!, { level }))(state, dispatch)

export const toggleCodeBlock: Command = (state, dispatch) =>
  (isInside(state, nodes.codeBlock!)
    ? setBlockType(nodes.paragraph!)
    : inTurn(leaveLists, setBlockType(nodes.codeBlock!)))(state, dispatch)

/** Quotes hold whole blocks, so a list goes into one as it is. */
export const toggleQuote: Command = (state, dispatch) => {
  const { $from, $to } = state.selection
  if (!isInside(state, nodes.blockquote!)) {
    const range = $from.blockRange(
      $to,
      (node) => node.type.contentMatch.matchType(nodes.blockquote!) !== null,
    )
    if (!range) return false
    dispatch?.(state.tr.wrap(range, [{ type: nodes.blockquote! }]).scrollIntoView())
    return true
  }
  const depth = depthOf($from, (node) => node.type === nodes.blockquote)
  const tr = state.tr.replaceWith($from.before(depth), $from.after(depth), $from.node(depth).content)
  const { anchor, head } = state.selection
  dispatch?.(tr.setSelection(between(tr.doc, anchor - 1, head - 1)).scrollIntoView())
  return true
}

export const toggleList =
  (type: NodeType): Command =>
  (state, dispatch) => {
    const { $from } = state.selection
    const depth = depthOf($from, isList)
    if (!depth) return inTurn(splitLines, setBlockType(nodes.paragraph!), wrapInList(type))(state, dispatch)
    if ($from.node(depth).type === type) return liftItems(state, dispatch)
    dispatch?.(makeList(state.tr, $from.before(depth), type).scrollIntoView())
    return true
  }

/** The selection between two places, whatever had been selected there. */
export const between = (doc: Node, anchor: number, head: number) =>
  TextSelection.between(doc.resolve(anchor), doc.resolve(head))

/** Makes the list at a place one of another kind; everything in it stays where it is. */
export function makeList(tr: Transaction, pos: number, type: NodeType, attrs = {}) {
  const list = tr.doc.nodeAt(pos)!
  const itemType = type === nodes.taskList ? nodes.taskItem! : nodes.listItem!
  const items = list.children.map((item) => itemType.create(attrs, item.content))
  const { anchor, head } = tr.selection
  tr.replaceWith(pos, pos + list.nodeSize, type.create(null, items))
  return tr.setSelection(between(tr.doc, anchor, head))
}

/** Where the line of a place begins and ends, together with the item that it is. */
export function lineAround(place: ResolvedPos) {
  const depth = place.depth > 1 && isList(place.node(-2)) ? -1 : undefined
  return { start: place.before(depth), end: place.after(depth) }
}

/** Puts a block where the caret is, which goes on behind it: before the rest of its line, or on a line of its own. */
export function addBlock(tr: Transaction, block: Node) {
  const { selection } = tr
  const isBlock = selection instanceof NodeSelection && selection.node.isBlock
  const { $from, to } = isBlock ? selection : tr.deleteSelection().selection
  const at = isBlock || $from.parentOffset > 0 ? to : lineAround($from).start
  tr.replaceRangeWith(at, at, block)
  let behind = 0
  tr.mapping.maps.at(-1)!.forEach((_from, _to, _newFrom, newTo) => {
    behind = newTo
  })
  if (tr.selection.to < behind)
    tr.insert(behind, nodes.paragraph!.create()).setSelection(Selection.near(tr.doc.resolve(behind + 1)))
  return tr.scrollIntoView()
}

export const insertBlock =
  (block: Node): Command =>
  (state, dispatch) => {
    dispatch?.(addBlock(state.tr, block))
    return true
  }

/** Puts the caret behind the last letter, or on a new line where the text ends with something else. */
export const toLastLine: Command = ({ doc, tr }, dispatch) => {
  const last = doc.lastChild!
  const isText =
    last.type !== nodes.codeBlock && last.type !== nodes.noteImage && last.type !== nodes.horizontalRule
  dispatch?.((isText ? tr.setSelection(Selection.atEnd(doc)) : addLastLine(tr)).scrollIntoView())
  return true
}

/** An empty line at the end, with the caret in it. */
export function addLastLine(tr: Transaction) {
  tr.insert(tr.doc.content.size, nodes.paragraph!.create())
  return tr.setSelection(Selection.atEnd(tr.doc))
}
