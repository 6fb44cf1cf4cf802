import { Store } from '#shared/Store.ts'
import type { Point, Size, ViewTransform } from './scene.ts'

/** The mapper, as far as it zooms and points. */
interface Picture {
  cursor: Point
  transform: ViewTransform
}

interface Typing {
  open: boolean
  /** Somebody zoomed or moved the picture since the keyboard opened. */
  movedByHand: boolean
  /** Where the pointer was when it opened. */
  cursor: Point
}

/** Keeps in sight what is written to while a keyboard takes room from the picture, and puts it back afterwards. */
export class TypingPicture extends Store<Typing> {
  #before: ViewTransform | undefined

  constructor(
    private readonly picture: Picture,
    /** Shows the picture as it lies now. */
    private readonly show: (transform: ViewTransform) => void,
  ) {
    super({ open: false, movedByHand: false, cursor: picture.cursor })
  }

  open() {
    const { cursor, transform } = this.picture
    this.#before = transform
    this.change({ open: true, movedByHand: false, cursor })
  }

  /** After a turn of the phone the picture no longer lies as it did. */
  close(geometryChanged: boolean) {
    if (this.#before && !geometryChanged) this.#move(this.#before)
    this.#before = undefined
    this.change({ open: false })
  }

  /** From now on it lies as it is seen, wherever the pointer goes. */
  takeOver(offset: Point) {
    const { open, movedByHand } = this.snapshot()
    if (!open || movedByHand) return
    const { scale, x, y } = this.picture.transform
    this.#move({ scale, x: x + offset.x, y: y + offset.y })
    this.change({ movedByHand: true })
  }

  #move(transform: ViewTransform) {
    this.picture.transform = transform
    this.show(transform)
  }
}

/** How far the picture has to move so that the pointer stays in sight on a stage that became smaller. */
export function followOffset(
  { open, movedByHand }: Pick<Typing, 'open' | 'movedByHand'>,
  { scale }: ViewTransform,
  cursor: Point,
  video: Size,
  stage: Size,
): Point {
  if (!open || movedByHand || scale !== 1) return { x: 0, y: 0 }
  return {
    x: (0.5 - cursor.x) * Math.max(0, video.width - stage.width),
    y: (0.5 - cursor.y) * Math.max(0, video.height - stage.height),
  }
}
