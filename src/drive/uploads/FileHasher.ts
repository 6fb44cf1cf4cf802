import { type Clock, systemClock } from '#platform/clock.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { hashFileSha256 } from './hashFileSha256.ts'
import type { HashReport } from './hashWorker.ts'

/** To start a worker takes longer than to hash a picture, and pictures come in dozens. */
const restMs = 10_000

/** Hashes files beside the page, one at a time. */
export class FileHasher {
  readonly #inTurn = oneAfterAnother()
  #worker: Worker | undefined
  #stopResting = () => {}

  constructor(private readonly clock: Clock = systemClock) {}

  /** `onProgress` answers whether the result is still wanted; else nothing comes back. */
  hash = (file: Blob, onProgress: (fraction: number) => boolean) =>
    this.#inTurn(async () => {
      if (!onProgress(0)) return undefined
      this.#stopResting()
      this.#worker ??= new Worker(new URL('./hashWorker.ts', import.meta.url), { type: 'module' })
      try {
        const sha256 = await digestBy(this.#worker, file, onProgress)
        if (sha256) this.#stopResting = this.clock.after(restMs, this.#end)
        else this.#end()
        return sha256
      } catch {
        // Without a network there may be no worker, though the file is well.
        this.#end()
        return hashFileSha256(file, onProgress)
      }
    })

  #end = () => {
    this.#worker?.terminate()
    this.#worker = undefined
  }
}

const digestBy = (worker: Worker, file: Blob, onProgress: (fraction: number) => boolean) =>
  new Promise<string | undefined>((resolve, reject) => {
    const fail = () => reject(new Error('The file can’t be read'))
    worker.onerror = fail
    worker.onmessage = ({ data }: MessageEvent<HashReport>) => {
      if ('fraction' in data) {
        if (!onProgress(data.fraction)) resolve(undefined)
      } else if (data.sha256) resolve(data.sha256)
      else fail()
    }
    worker.postMessage(file)
  })
