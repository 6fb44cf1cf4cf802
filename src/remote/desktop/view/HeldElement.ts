import type { Rect } from '../layout/scene.ts'

const nowhere: Rect = { left: 0, top: 0, width: 0, height: 0 }

/** An element of the view, to be measured outside of any drawing. */
export class HeldElement {
  element: HTMLElement | undefined

  constructor(private readonly arrived: (element: HTMLElement) => void = () => {}) {}

  ref = (element: HTMLElement | null) => {
    this.element = element ?? undefined
    if (element) this.arrived(element)
  }

  rect = (): Rect => this.element?.getBoundingClientRect() ?? nowhere
}
