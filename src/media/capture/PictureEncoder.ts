import { type Clock, systemClock } from '#platform/clock.ts'
import { type EncodedPicture, encodePicture, type PictureJob } from './encodePicture.ts'
// Inside the bundle: a page that is older than its relay's newest files would not find it.
import PictureWorker from './pictureWorker.ts?worker&inline'

const idleMs = 30_000

/** Encodes pictures beside the page, which goes on moving meanwhile. Its helper goes when nothing is left to do. */
export class PictureEncoder {
  #worker: Worker | undefined
  #running = 0
  #stopIdling = () => {}

  constructor(private readonly clock: Clock = systemClock) {}

  async encode(job: PictureJob): Promise<EncodedPicture> {
    // Older phones can only draw on the page itself.
    if (!globalThis.OffscreenCanvas) return encodePicture(job).catch(() => undefined)
    this.#running++
    this.#stopIdling()
    try {
      return await this.#hand(job)
    } finally {
      if (--this.#running === 0) this.#stopIdling = this.clock.after(idleMs, this.#end)
    }
  }

  #hand(job: PictureJob) {
    const worker = this.#start()
    const { port1, port2 } = new MessageChannel()
    return new Promise<EncodedPicture>((resolve) => {
      const ended = new AbortController()
      const settle = (result: EncodedPicture) => {
        ended.abort()
        port1.close()
        resolve(result)
      }
      port1.onmessage = ({ data }) => settle(data)
      // It ran out of memory, or could not start.
      worker.addEventListener(
        'error',
        () => {
          if (this.#worker === worker) this.#end()
          settle(undefined)
        },
        { signal: ended.signal },
      )
      const { source } = job
      worker.postMessage(job, source instanceof ImageBitmap ? [port2, source] : [port2])
    })
  }

  #start() {
    this.#worker ??= new PictureWorker()
    return this.#worker
  }

  #end = () => {
    this.#worker?.terminate()
    this.#worker = undefined
  }
}
