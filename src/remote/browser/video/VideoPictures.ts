import { FrameMarker } from './FrameMarker.ts'

/** One picture of the video; without a number nobody knows which. */
export interface VideoPicture {
  sequence: number | undefined
  width: number
  height: number
}

interface Listener {
  picture: (picture: VideoPicture) => void
  failed: () => void
}

const marker = { width: 256, height: 24 }

/** Draws the pictures of a video as soon as it is known what they show. */
export class VideoPictures {
  readonly #video = document.createElement('video')
  readonly #shown = document.createElement('canvas')
  readonly #latest = document.createElement('canvas')
  readonly #reader = this.#latest.getContext('2d', { willReadFrequently: true })
  #next = 0

  constructor(private readonly listener: Listener) {
    this.#video.muted = true
    this.#video.autoplay = true
    this.#video.playsInline = true
  }

  async play(stream: MediaStream) {
    this.#video.srcObject = stream
    await this.#video.play()
    this.#wait()
  }

  #wait() {
    if (!this.#video.srcObject) return
    this.#next = this.#video.requestVideoFrameCallback(() => {
      try {
        this.#look()
      } catch {
        return this.listener.failed()
      }
      this.#wait()
    })
  }

  #look() {
    const { videoWidth: width, videoHeight: height } = this.#video
    let sequence: number | undefined
    if (width >= marker.width && height > marker.height) {
      const canvas = this.#latest
      if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
      this.#reader!.drawImage(this.#video, 0, 0)
      const { data } = this.#reader!.getImageData(0, height - marker.height, marker.width, marker.height)
      sequence = FrameMarker.decode(data, marker.width, marker.height)
    }
    this.listener.picture({ sequence, width, height })
  }

  /** Puts the page of the latest picture before the user's eyes. */
  show(width: number, height: number) {
    const canvas = this.#shown
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
    canvas.getContext('2d')!.drawImage(this.#latest, 0, 0, width, height, 0, 0, width, height)
  }

  /** What is shown, to stand there when the video is over. */
  still = () => this.#shown.toDataURL('image/jpeg', 0.9)

  attach(place: HTMLElement | undefined) {
    if (place) place.append(this.#shown)
    else this.#shown.remove()
  }

  stop() {
    this.#video.cancelVideoFrameCallback(this.#next)
    this.#video.pause()
    this.#video.srcObject = null
    this.#shown.remove()
  }
}
