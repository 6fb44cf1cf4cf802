/*
 * Draws a task item as a list element with a checkbox button beside the content that ProseMirror
 * fills in. A click only calls toggle; the tick changes when the editor passes the new node to
 * update, so the document alone decides what is shown.
 */
import type { Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'
import { notebookTr } from '../../notebookTr.ts'

/** An item that can be ticked off. */
export class TaskItemView implements NodeView {
  readonly dom = document.createElement('li')
  readonly contentDOM = document.createElement('div')
  readonly #box = document.createElement('button')

  constructor(
    private node: Node,
    toggle: () => void,
  ) {
    this.#box.type = 'button'
    this.#box.contentEditable = 'false'
    this.#box.setAttribute('role', 'checkbox')
    // Without this a press would take the focus out of the text.
    this.#box.addEventListener('mousedown', (event) => event.preventDefault())
    this.#box.addEventListener('click', toggle)
    this.dom.append(this.#box, this.contentDOM)
    this.#draw()
  }

  update(node: Node) {
    // This view can't show another type of node; false has the editor make a new view.
    if (node.type !== this.node.type) return false
    this.node = node
    this.#draw()
    return true
  }

  stopEvent = ({ target }: Event) => target === this.#box

  /**
   * The view's own changes to its attributes and box lie outside the content and mustn't be read
   * back as edits.
   */
  ignoreMutation = (mutation: { target: globalThis.Node }) => !this.contentDOM.contains(mutation.target)

  #draw() {
    const { attrs, firstChild } = this.node
    const { checked } = attrs
    this.dom.dataset.checked = String(checked)
    this.#box.ariaChecked = String(checked)
    this.#box.ariaLabel = firstChild?.textContent || notebookTr('完成')
  }
}
