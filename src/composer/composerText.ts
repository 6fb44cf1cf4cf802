/** What the user writes into: a text area, or on Android an editable element. */
export type ComposerField = HTMLElement

export interface TextSelection {
  start: number
  end: number
}

interface TextRun {
  node: Text
  start: number
  end: number
}

const isBlock = (node: Node) => node.nodeName === 'DIV' || node.nodeName === 'P'

/** The text of an editable element, and the way between its nodes and places in that text. */
class ComposerTextModel {
  text = ''
  readonly #runs: TextRun[] = []
  /** For each element the place before its first child, then the place after each of them. */
  readonly #boundaries = new Map<Node, number[]>()

  constructor(private readonly editor: HTMLElement) {
    this.#visit(editor)
  }

  offset(node: Node, nodeOffset: number) {
    if (node instanceof Text) return (this.#runs.find((run) => run.node === node)?.start ?? 0) + nodeOffset
    return this.#boundaries.get(node)?.[nodeOffset] ?? 0
  }

  /** Puts the caret at that place of the text. */
  place(offset: number) {
    const selection = document.getSelection()
    const run = this.#runs.find(({ start, end }) => start <= offset && offset <= end)
    if (run) return selection?.collapse(run.node, offset - run.start)
    for (const [element, boundaries] of this.#boundaries) {
      const at = boundaries.lastIndexOf(offset)
      if (at >= 0) return selection?.collapse(element, at)
    }
    selection?.collapse(this.editor, this.editor.childNodes.length)
  }

  #visit(element: Node) {
    const boundaries = [this.text.length]
    this.#boundaries.set(element, boundaries)
    let last: Node | undefined
    for (const child of element.childNodes) {
      if (child.nodeName !== 'IMG') {
        if (last && (isBlock(last) || isBlock(child))) this.text += '\n'
        this.#read(child)
        last = child
      }
      boundaries.push(this.text.length)
    }
  }

  #read(node: Node) {
    if (node instanceof Text) {
      const start = this.text.length
      this.text += node.data
      this.#runs.push({ node, start, end: this.text.length })
    } else if (node.nodeName === 'BR') {
      if (node.nextSibling) this.text += '\n'
    } else {
      this.#visit(node)
    }
  }
}

export const composerTextModel = (editor: HTMLElement) => new ComposerTextModel(editor)

export const getComposerText = (field: ComposerField) =>
  field instanceof HTMLTextAreaElement ? field.value : composerTextModel(field).text

export function getComposerSelection(field: ComposerField): TextSelection {
  if (field instanceof HTMLTextAreaElement) return { start: field.selectionStart, end: field.selectionEnd }
  const model = composerTextModel(field)
  const selection = document.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined
  if (!range || !field.contains(range.commonAncestorContainer)) {
    return { start: model.text.length, end: model.text.length }
  }
  return {
    start: model.offset(range.startContainer, range.startOffset),
    end: model.offset(range.endContainer, range.endOffset),
  }
}

export function setComposerCaret(field: ComposerField, offset: number) {
  if (field instanceof HTMLTextAreaElement) field.setSelectionRange(offset, offset)
  else composerTextModel(field).place(offset)
}

/** Where users have left their carets, and in which text. */
const leftCarets = new WeakMap<ComposerField, { text: string; caret: number }>()

/** Keeps the place of somebody who leaves the field. */
export const leaveCaret = (field: ComposerField) =>
  leftCarets.set(field, { text: getComposerText(field), caret: getComposerSelection(field).end })

/**
 * Puts the caret where somebody has left it, or behind the last word if the text has changed or was never written in.
 */
function returnToCaret(field: ComposerField) {
  const text = getComposerText(field)
  const left = leftCarets.get(field)
  const caret = left?.text === text ? left.caret : text.length
  setComposerCaret(field, caret)
  if (caret === text.length) field.scrollTop = field.scrollHeight
}

/**
 * For an editable element that has just got the focus: another field, or a text that was put in meanwhile, may have taken
 * the caret away. A tap moves it after this.
 */
export function regainCaret(field: HTMLElement) {
  const isThere = field.contains(document.getSelection()?.anchorNode ?? null)
  if (!isThere || getComposerSelection(field).end === 0) returnToCaret(field)
}

/** Gives the field the focus for somebody to write on. Browsers would begin in front of the text. */
export function writeOn(field: ComposerField | null) {
  if (!field || document.activeElement === field) return
  field.focus({ preventScroll: true })
  returnToCaret(field)
}
