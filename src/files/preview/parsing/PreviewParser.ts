import type { Clock } from '#platform/clock.ts'
import { abortError } from '#shared/aborted.ts'
import { PreviewError, timeOutText } from '../PreviewError.ts'
import { timeInSight } from '../timeInSight.ts'
import type { ParsedPreview, PreviewParseRequest, PreviewParseResult } from './messages.ts'

type Helper = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror'>

const startWorker = (): Helper =>
  new Worker(new URL('./previewWorker.ts', import.meta.url), { type: 'module' })

const patienceMs = { usual: 45_000, pages: 180_000 }

/** Has files read beside the page, one at a time: a new request ends the one before it. */
export class PreviewParser {
  #cancel = () => {}

  constructor(
    private readonly clock: Clock = timeInSight,
    private readonly start: () => Helper = startWorker,
  ) {}

  /** Each request has a worker of its own, which ends with it: what a file made of it doesn't stay. */
  runPreviewParse(request: Omit<PreviewParseRequest, 'id'>): Promise<ParsedPreview> {
    this.#cancel()
    const worker = this.start()
    return new Promise((resolve, reject) => {
      const settle = (end: () => void) => {
        stopWaiting()
        worker.onmessage = worker.onerror = null
        worker.terminate()
        if (this.#cancel === cancel) this.#cancel = () => {}
        end()
      }
      const fail = (text: string) => settle(() => reject(new PreviewError(text)))
      const cancel = () => settle(() => reject(abortError()))
      const stopWaiting = this.clock.after(request.page ? patienceMs.pages : patienceMs.usual, () =>
        fail(timeOutText),
      )
      this.#cancel = cancel
      worker.onerror = () => fail('解析失败')
      worker.onmessage = ({ data }: MessageEvent<PreviewParseResult>) => {
        if (data.ok) settle(() => resolve(data))
        else fail(data.error)
      }
      worker.postMessage({ id: 1, ...request } satisfies PreviewParseRequest)
    })
  }

  cancel() {
    this.#cancel()
  }
}
