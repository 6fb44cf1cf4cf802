import { prefersReducedMotion } from '#ui/motion.ts'
import { atRest, type ViewerTransform } from './zoom.ts'

export const viewerEasing = 'cubic-bezier(0.2, 0.8, 0.2, 1)'

export interface Glide {
  ms: number
  easing?: string
  /** For what leaves the screen. */
  fade?: boolean
  arrived?: () => void
}

/** Something that gestures move. */
export interface Movable {
  readonly gliding: boolean
  place(at: ViewerTransform): void
  glide(to: ViewerTransform, how: Glide): void
  /** Stops it where it is, in the middle of a glide too. */
  hold(): ViewerTransform
}

/** A layer of its own moves without being painted anew; once it rests it is painted sharp again. */
const restMs = 200

const css = ({ scale, x, y }: ViewerTransform) => `translate(${x}px, ${y}px) scale(${scale})`

/** Moves an element without drawing anything anew; the compositor plays the glides. */
export class Mover implements Movable {
  #element: HTMLElement | null = null
  #at = atRest
  #glide: Animation | undefined
  #rest: ReturnType<typeof setTimeout> | undefined

  /** Serves as the element's `ref`; a glide ends with its element, and never arrives. */
  attach = (element: HTMLElement | null) => {
    if (!element) this.#stop()
    this.#element = element
  }

  get gliding() {
    return this.#glide !== undefined
  }

  place(at: ViewerTransform) {
    this.#stop()
    this.#write(at)
  }

  glide(to: ViewerTransform, { ms, easing = viewerEasing, fade = false, arrived }: Glide) {
    const from = this.hold()
    this.#write(to)
    const element = this.#element
    if (!element || ms <= 0 || prefersReducedMotion()) {
      arrived?.()
      return
    }
    const opacity = fade ? [{ opacity: 1 }, { opacity: 0 }] : []
    const glide = element.animate(
      [
        { transform: css(from), ...opacity[0] },
        { transform: css(to), ...opacity[1] },
      ],
      { duration: ms, easing, fill: fade ? 'forwards' : 'none' },
    )
    this.#glide = glide
    glide.onfinish = () => {
      if (this.#glide !== glide) return
      this.#glide = undefined
      arrived?.()
    }
  }

  hold() {
    const element = this.#element
    if (this.#glide && element) {
      const { a, e, f } = new DOMMatrixReadOnly(getComputedStyle(element).transform)
      this.place({ scale: a, x: e, y: f })
    }
    return this.#at
  }

  #stop() {
    const glide = this.#glide
    this.#glide = undefined
    glide?.cancel()
  }

  #write(at: ViewerTransform) {
    this.#at = at
    const style = this.#element?.style
    if (!style) return
    style.transform = at === atRest ? '' : css(at)
    style.willChange = 'transform'
    clearTimeout(this.#rest)
    this.#rest = setTimeout(() => {
      style.willChange = ''
    }, restMs)
  }
}
