import type { Node, ResolvedPos } from 'prosemirror-model'
import { EditorState, NodeSelection, Selection, type Transaction } from 'prosemirror-state'
import type { StoredPicture } from '../editorProps.ts'
import { addBlock, lineAround } from './commands.ts'
import { samePlace } from './samePlace.ts'
import { nodes } from './schema.ts'
import { WrittenNote } from './WrittenNote.ts'

type Insert = (at: number, picture: StoredPicture, isWrittenOn: boolean) => void

/** Where a picture will stand that is on its way, whether its text is open by then or not. */
export class PicturePlace {
  /** The text as it was closed last. */
  #closed: Node | undefined
  #insert: Insert | undefined
  /** Somebody has gone on writing here since. */
  #isWrittenOn = false

  constructor(public at: number) {}

  /** An editor shows the text, and takes the picture. */
  open(text: Node, insert: Insert) {
    if (this.#closed) this.moveTo(this.#closed, text)
    this.#insert = insert
  }

  close(text: Node) {
    this.#closed = text
    this.#insert = undefined
  }

  /** Goes along with what is written around it, and stays before what is written here. */
  follow({ mapping }: Transaction) {
    const { pos, deletedAcross } = mapping.mapResult(this.at, -1)
    const behind = mapping.map(this.at)
    this.#isWrittenOn ||= pos !== behind
    this.at = deletedAcross ? behind : pos
  }

  /** Goes behind a picture that has come to the same place. */
  goBehind({ doc, mapping }: Transaction) {
    mapping.maps[0]!.forEach((_from, _to, newFrom, newTo) => {
      doc.nodesBetween(newFrom, newTo, ({ type }, pos) => {
        if (type === nodes.noteImage) this.at = pos + 1
      })
    })
  }

  /** Finds itself in another version of the text. */
  moveTo(former: Node, text: Node) {
    const line = former.resolve(this.at).parent
    this.at = samePlace(former, text, this.at)
    this.#isWrittenOn ||= !text.resolve(this.at).parent.eq(line)
  }

  /** Puts the picture into the open text; answers whether there is one. */
  insert(picture: StoredPicture) {
    this.#insert?.(this.at, picture, this.#isWrittenOn)
    return this.#insert !== undefined
  }

  /** Puts the picture into a text that nobody has open. */
  insertInto(markdown: string, picture: StoredPicture) {
    const written = new WrittenNote(markdown)
    const { doc } = written
    if (this.#closed) this.moveTo(this.#closed, doc)
    return written.markdownOf(pictureAt(EditorState.create({ doc }), this.at, picture, this.#isWrittenOn).doc)
  }
}

/** Adds a picture to a text, behind another one if that is there. The caret stays, unless it was at this place. */
export function pictureAt(
  { doc, selection, tr }: EditorState,
  at: number,
  { id, name }: StoredPicture,
  isWrittenOn: boolean,
  isComposing = false,
) {
  const there = Selection.near(doc.resolve(Math.min(at, doc.content.size)), -1)
  const picture = nodes.noteImage!.create({ src: `nb-att://${id}`, alt: name })
  if (there.eq(selection)) return addBlock(tr, picture)
  if (there instanceof NodeSelection) return tr.insert(there.to, picture)
  const place = besideWords(there.$from, isWrittenOn, isComposing ? selection.$from : undefined)
  return tr.replaceRangeWith(place, place, picture)
}

/**
 * Where a picture goes at a line: before its first word, else behind the row that somebody has gone on writing there. No
 * block is split above what an input method composes either, which would leave half a word behind.
 */
function besideWords(there: ResolvedPos, isWrittenOn: boolean, composed: ResolvedPos | undefined) {
  const { start } = lineAround(there)
  // Above a list there is room for it, as above any other line.
  const isItem = start < there.before() && (there.depth > 3 || there.index(-2) > 0)
  const wouldTear =
    composed &&
    composed.pos > there.pos &&
    !there.node(there.sharedDepth(composed.pos)).type.contentMatch.matchType(nodes.noteImage!)
  const staysWhole = isWrittenOn || wouldTear
  if (there.parentOffset === 0 && !(isItem && staysWhole)) return start
  const line = wouldTear ? composed : there
  const place = staysWhole ? nextRow(line) : there.pos
  return place === line.end() ? behindLists(line.doc.resolve(lineAround(line).end)) : place
}

/** Behind the inner lists that end here, too: what is split off of them would be an empty item. */
function behindLists(end: ResolvedPos): number {
  const isInner = end.depth > 2 && end.node(-2).type.isInGroup('list')
  return isInner && end.pos === end.end() ? behindLists(end.doc.resolve(end.after(-1))) : end.pos
}

/** Where the next row of a block begins, or its end. */
function nextRow(place: ResolvedPos) {
  let next = place.end()
  place.parent.forEach(({ type }, offset) => {
    const behind = place.start() + offset + 1
    if (type === nodes.hardBreak && behind > place.pos) next = Math.min(next, behind)
  })
  return next
}
