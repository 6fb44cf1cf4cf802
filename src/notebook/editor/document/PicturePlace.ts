import type { Node } from 'prosemirror-model'
import { EditorState, NodeSelection, Selection, type Transaction } from 'prosemirror-state'
import type { StoredPicture } from '../editorProps.ts'
import { addBlock, goOnBehind } from './commands.ts'
import { samePlace } from './samePlace.ts'
import { nodes } from './schema.ts'
import { WrittenNote } from './WrittenNote.ts'

type Insert = (picture: StoredPicture) => void

/** Where a picture will stand that is on its way, whether its text is open by then or not. */
export class PicturePlace {
  /** The text as it was closed last. */
  #closed: Node | undefined
  #insert: Insert | undefined

  constructor(private at: number) {}

  /** An editor shows the text, and takes the picture. */
  open(text: Node, insert: (at: number, picture: StoredPicture) => void) {
    if (this.#closed) this.moveTo(this.#closed, text)
    this.#insert = (picture) => insert(this.at, picture)
  }

  close(text: Node) {
    this.#closed = text
    this.#insert = undefined
  }

  /** Goes along with what is written around it. */
  follow({ mapping }: Transaction) {
    this.at = mapping.map(this.at)
  }

  /** Finds itself in another version of the text. */
  moveTo(former: Node, text: Node) {
    this.at = samePlace(former, text, this.at)
  }

  /** Puts the picture into the open text; answers whether there is one. */
  insert(picture: StoredPicture) {
    this.#insert?.(picture)
    return this.#insert !== undefined
  }

  /** Puts the picture into a text that nobody has open. */
  insertInto(markdown: string, picture: StoredPicture) {
    const written = new WrittenNote(markdown)
    const { doc } = written
    const at = this.#closed ? samePlace(this.#closed, doc, this.at) : this.at
    return written.markdownOf(pictureAt(EditorState.create({ doc }), at, picture).doc)
  }
}

/** Adds a picture to a text, behind another one if that is there. The caret stays, unless it was at this place. */
export function pictureAt(state: EditorState, at: number, { id, name }: StoredPicture): Transaction {
  const there = Selection.near(state.doc.resolve(Math.min(at, state.doc.content.size)), -1)
  const picture = nodes.noteImage!.create({ src: `nb-att://${id}`, alt: name })
  const tr =
    there instanceof NodeSelection
      ? goOnBehind(state.tr.insert(there.to, picture))
      : addBlock(state.tr.setSelection(there), picture)
  return there.eq(state.selection) ? tr : tr.setSelection(state.selection.map(tr.doc, tr.mapping))
}
