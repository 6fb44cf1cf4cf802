import type { DocThumbnail } from '#files/preview/thumbnail/messages.ts'
import { inTime } from '#platform/clock.ts'
import { atMost } from '#shared/atMost.ts'
import { Store } from '#shared/Store.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'
import { renderDocThumbnail } from './renderDocThumbnail.ts'

interface Made {
  value: DocThumbnail | undefined
  /** When the link to the file ends; nothing that came of it is shown for longer. */
  expires: number
  revision: number
  /** Until then nobody asks again, unless something has changed in the group. */
  until: number
}

type Source = Pick<WorkbenchResult, 'attachment' | 'id' | 'sourceSeq'>
type Surroundings = Pick<Workbench, 'conv' | 'news'> & {
  files: Pick<Workbench['files'], 'documentTicket'>
  surroundings: Pick<Workbench['surroundings'], 'clock'>
}

const mostAtOnce = 2
const mostKept = 32
const patienceMs = 30_000
const freshMs = { made: 120_000, failed: 15_000 }

const keyOf = ({ attachment, id }: Source) => JSON.stringify([id, attachment?.fileId, attachment?.name])

/** Makes small pictures of a group's documents, a few at a time. */
export class DocThumbnailQueue extends Store<{ revision: number }> {
  readonly #made = new Map<string, Made>()
  readonly #inTurn = atMost(mostAtOnce)
  readonly #clock: Surroundings['surroundings']['clock']

  constructor(
    private readonly workbench: Surroundings,
    private readonly render = renderDocThumbnail,
  ) {
    super({ revision: 0 })
    this.#clock = workbench.surroundings.clock
  }

  /** After each change in the group the relay says anew who may see what. */
  protected override whileHeard() {
    return this.workbench.news.on(({ records }) => {
      if (records) this.change({ revision: this.snapshot().revision + 1 })
    })
  }

  /** What can be shown at once. */
  known = (result: Source) => {
    const made = this.#made.get(keyOf(result))
    return made && made.expires > this.#clock.now() ? made.value : undefined
  }

  /** Tells what a document looks like, and tells it again when that has changed; the answer ends it. */
  request = (result: Source, revision: number, deliver: (thumbnail: DocThumbnail | undefined) => void) => {
    const stop = new AbortController()
    let stopWaiting = () => {}
    const show = ({ expires, value }: Made) => {
      deliver(value)
      const left = Math.max(expires - this.#clock.now(), freshMs.failed)
      if (value) stopWaiting = this.#clock.after(left, () => void load())
    }
    const load = () =>
      this.#inTurn(async () => {
        const made = stop.signal.aborted ? undefined : await this.#make(result, revision, stop.signal)
        if (made && !stop.signal.aborted) show(made)
      })
    const made = this.#made.get(keyOf(result))
    if (made?.revision === revision && made.until > this.#clock.now()) show(made)
    else void load()
    return () => {
      stop.abort()
      stopWaiting()
    }
  }

  /** Nothing when nobody waits for it any more. */
  async #make(result: Source, revision: number, gone: AbortSignal): Promise<Made | undefined> {
    const key = keyOf(result)
    const before = this.#made.get(key)
    const job = new AbortController()
    const left = new Promise<undefined>((resolve) => {
      gone.addEventListener('abort', () => resolve(undefined), { once: true })
    })
    const found = inTime(this.#clock, patienceMs, this.#find(result, before, job.signal), undefined)
    const fresh = await Promise.race([found.catch(() => undefined), left])
    job.abort()
    if (gone.aborted) return undefined
    const now = this.#clock.now()
    const failed = { value: undefined, expires: now + freshMs.failed }
    // An outage takes nothing away whose link still works.
    const { expires, value } = fresh ?? (before && before.expires > now ? before : failed)
    const until = Math.min(expires, now + (fresh?.value ? freshMs.made : freshMs.failed))
    const made = { value, expires, revision, until }
    this.#made.delete(key)
    this.#made.set(key, made)
    const [oldest] = this.#made.keys()
    if (this.#made.size > mostKept) this.#made.delete(oldest!)
    return made
  }

  async #find({ attachment, sourceSeq: seq }: Source, before: Made | undefined, signal: AbortSignal) {
    const { conv, files } = this.workbench
    const { fileId, name } = attachment!
    const ticket = await files.documentTicket(fileId, seq === undefined ? undefined : { conv, seq })
    const now = this.#clock.now()
    const named = Number(ticket.expiresAt)
    // A new link is good, though by a phone's clock that is fast it has ended.
    const expires = named > now ? named : now + freshMs.made
    // A file never changes, only who may see it.
    const value = before?.value ?? (await this.render(ticket.url, name, signal).catch(() => undefined))
    return { value, expires }
  }
}

export const docThumbnailsOf = perWorkbench((workbench) => new DocThumbnailQueue(workbench))
