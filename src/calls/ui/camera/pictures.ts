import type { CallVideoConfig } from './callCamera.ts'

interface Size {
  width: number
  height: number
}

/** A canvas for pictures of one size, in which those of another shape stand whole and centred on black. */
export class PictureCanvas {
  readonly canvas = document.createElement('canvas')
  readonly #context: CanvasRenderingContext2D | null

  constructor({ width, height }: Size) {
    Object.assign(this.canvas, { width, height })
    this.#context = this.canvas.getContext('2d', { alpha: false })
  }

  /** False where the platform gives no canvas to draw on. */
  draw(image: CanvasImageSource, { width, height }: Size) {
    const { canvas } = this
    if (!this.#context) return false
    const scale = Math.min(canvas.width / width, canvas.height / height)
    const [drawnWidth, drawnHeight] = [width * scale, height * scale]
    this.#context.fillStyle = '#000'
    this.#context.fillRect(0, 0, canvas.width, canvas.height)
    this.#context.drawImage(
      image,
      (canvas.width - drawnWidth) / 2,
      (canvas.height - drawnHeight) / 2,
      drawnWidth,
      drawnHeight,
    )
    return true
  }

  /** The picture in base64, or nothing where the platform can't make that kind. */
  export(type: 'image/jpeg' | 'image/webp', quality: number) {
    const [head, data] = this.canvas.toDataURL(type, quality).split(',')
    return head === `data:${type};base64` && data ? data : undefined
  }
}

export const hasShapeOf = (frame: Size, { width, height }: CallVideoConfig) =>
  frame.width * height === frame.height * width

/** Plays a stream where nobody sees it, to take its pictures. */
export function hiddenVideo(stream: MediaStream) {
  const video = document.createElement('video')
  Object.assign(video, { muted: true, playsInline: true, srcObject: stream })
  video.setAttribute('aria-hidden', 'true')
  // Beyond the edge of the screen browsers hardly play it.
  video.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;opacity:0;pointer-events:none'
  document.body.append(video)
  const remove = () => {
    video.pause()
    video.srcObject = null
    video.remove()
  }
  return { video, remove }
}
