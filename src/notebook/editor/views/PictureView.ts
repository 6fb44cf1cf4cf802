import type { Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'

/** What the screen has to know to draw a picture. */
export interface ShownPicture {
  readonly key: number
  /** Where it is drawn. */
  readonly place: HTMLElement
  readonly src: string
  readonly alt: string
  readonly isSelected: boolean
  readonly select: () => void
  readonly remove: () => void
}

let lastKey = 0

/** Holds the place of a picture in the text; a component draws it there. */
export class PictureView implements NodeView {
  readonly dom = document.createElement('div')
  shown: ShownPicture

  constructor(
    node: Node,
    actions: Pick<ShownPicture, 'select' | 'remove'>,
    private readonly changed: (view: PictureView, isGone?: boolean) => void,
  ) {
    const { src, alt } = node.attrs
    this.shown = { key: ++lastKey, place: this.dom, src, alt, isSelected: false, ...actions }
    changed(this)
  }

  update(node: Node) {
    const { src, alt } = node.attrs
    return src === this.shown.src && alt === this.shown.alt
  }

  selectNode = () => this.#select(true)
  deselectNode = () => this.#select(false)
  ignoreMutation = () => true
  /** Buttons are the component's own; only dragging is the editor's. */
  stopEvent = ({ type, target }: Event) =>
    !type.startsWith('dr') && (target as Element).closest('button') !== null
  destroy = () => this.changed(this, true)

  #select(isSelected: boolean) {
    this.shown = { ...this.shown, isSelected }
    this.changed(this)
  }
}
