import { type Clock, monotonicClock, sleep } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import type {
  BrowserInputResult,
  BrowserPage,
  DirectInput,
  EditInput,
  WheelTurn,
} from '../surface/browserInput.ts'
import { BrowserVideoReceiver } from './video/BrowserVideoReceiver.ts'
import {
  ask,
  BrowserViewerError,
  type Command,
  codeOf,
  isAnswered,
  isEndCode,
  namedIn,
  refusals,
} from './viewerCommands.ts'
import {
  type BrowserViewerFrame,
  type BrowserViewerInput,
  type BrowserViewerScope,
  type BrowserViewerSnapshot,
  type BrowserViewerState,
  readViewerFrame,
  readViewerState,
} from './viewerRecords.ts'

interface Surroundings {
  clock: Clock
  newId: () => string
  createVideo: (
    ...options: ConstructorParameters<typeof BrowserVideoReceiver<BrowserViewerFrame>>
  ) => BrowserVideoReceiver<BrowserViewerFrame>
  isVideoSupported: () => boolean
}

const appSurroundings: Surroundings = {
  clock: monotonicClock,
  newId: randomId,
  createVideo: (options) => new BrowserVideoReceiver(options),
  isVideoSupported: BrowserVideoReceiver.supported,
}

/** A browser that has only just been opened may not know the phone yet. */
const admissionPausesMs = [400, 800, 1600, 3200]
const recoveryPauseMs = 10_000
const mostFailures = 5
/** How old what a video tells may be. */
const videoLagMs = 2000

/**
 * Looks at the browser that an assistant uses for one conversation, takes it over with the first touch and gives it
 * back. One command at a time; an input whose outcome is unknown is never sent again.
 */
export class BrowserViewer extends Store<BrowserViewerSnapshot> implements BrowserPage {
  #requestId: string
  #completionId: string
  #seq = 0
  #isClosed = false
  #run: Promise<unknown> | undefined
  readonly #inOrder = oneAfterAnother()
  #failures = 0
  /** Pictures that were asked for under an earlier one are dropped. */
  #epoch = 0
  #recoveredAt = Number.NEGATIVE_INFINITY
  #capture: { leaseId: string | undefined; frame: Promise<BrowserViewerFrame | undefined> } | undefined
  /** The lease for which a video has been tried. */
  #videoLease: string | undefined
  /** When it was last certain who uses the browser: what the computer said before that doesn't count. */
  #phaseKnownAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly scope: BrowserViewerScope,
    private readonly command: Command,
    private readonly around: Surroundings = appSurroundings,
  ) {
    super({
      busy: false,
      uncertain: false,
      completing: false,
      suspended: false,
      canWatch: false,
      completed: false,
    })
    this.#requestId = around.newId()
    this.#completionId = around.newId()
  }

  #publish(patch: Partial<BrowserViewerSnapshot>) {
    if (patch.error !== 'not_authorized') return this.change(patch)
    // What was seen is not for these eyes any more.
    this.#epoch++
    this.#stopVideo()
    this.change({ ...patch, frame: undefined })
  }

  get #named() {
    return namedIn(this.scope, this.snapshot().state)
  }

  #ask = (name: string, params: object = {}) => ask(this.command, name, { ...this.#named, ...params })

  /** Does one thing at a time: what is asked for meanwhile is dropped. */
  async #whileFree<Result>(task: () => Promise<Result>): Promise<Result | undefined> {
    if (this.#isClosed || this.#run) return undefined
    const run = task().catch((error: unknown) => {
      this.#publish({ error: codeOf(error) })
      return undefined
    })
    this.#run = run
    this.change({ busy: true })
    const result = await run
    this.#run = undefined
    this.change({ busy: false })
    return result
  }

  /** Waits for what is under way. Of several that wait, each has its turn: whatever it begins at once isn't dropped. */
  #whenFree<Result>(task: () => Promise<Result>) {
    return this.#inOrder(async () => {
      while (this.#run) await this.#run
      return task()
    })
  }

  /** Takes over what the computer says of itself; `askedAt` is when that was surely still to come. */
  #adopt(state: BrowserViewerState, askedAt: number, patch: Partial<BrowserViewerSnapshot> = {}) {
    const before = this.snapshot().state
    if (state.leaseId !== before?.leaseId) this.#seq = 0
    const isOutdated = before && askedAt < this.#phaseKnownAt
    const phase = isOutdated ? before.phase : state.phase
    this.change({
      ...patch,
      state: { ...state, phase },
      ...(phase !== 'human' && { canWatch: true }),
      ...(phase !== before?.phase && { refusal: undefined }),
    })
  }

  /** Who uses the browser follows from what the computer has just confirmed. */
  #setPhase(phase: BrowserViewerState['phase'], patch: Partial<BrowserViewerSnapshot> = {}) {
    const { state } = this.snapshot()
    if (!state) return
    const { pendingCompletionId: _, ...rest } = state
    this.#phaseKnownAt = this.around.clock.now()
    this.change({ ...patch, state: { ...rest, phase } })
  }

  // Opening

  open = (isCertain = true) =>
    this.#whileFree(async () => {
      this.#stopVideo()
      this.#videoLease = undefined
      const askedAt = this.around.clock.now()
      const reply = await this.#beAdmitted()
      if (!reply) return
      const state = readViewerState(reply.state)
      if (!state) {
        if (reply.completed !== true) throw new Error('connection')
        return this.change({ completed: true })
      }
      this.#completionId = state.pendingCompletionId ?? this.#completionId
      this.#failures = 0
      this.#adopt(state, askedAt, {
        completing: state.pendingCompletionId !== undefined,
        error: undefined,
        ...(isCertain && { uncertain: false }),
      })
      if (this.#isClosed) return
      if (this.#capture && this.#capture.leaseId !== state.leaseId) await this.#capture.frame
      await this.#lookAgain()
    })

  async #beAdmitted() {
    for (let attempt = 0; !this.#isClosed; attempt++) {
      try {
        return await ask(this.command, 'open', { ...this.scope, requestId: this.#requestId })
      } catch (error) {
        const pause = isAnswered(error, 'not_authorized') ? admissionPausesMs[attempt] : undefined
        if (pause === undefined) throw error
        if (this.snapshot().frame) this.#publish({ error: 'not_authorized' })
        await sleep(pause, this.around.clock)
      }
    }
    return undefined
  }

  async #lookAgain() {
    if (this.#isClosed || this.snapshot().suspended) return
    await this.capture()
    this.#startVideo()
  }

  /** Looks anew, under a new name; the only way on after an input whose outcome is unknown. */
  reconnect = async () => {
    const { completing, error, busy } = this.snapshot()
    // Where the lease is gone, only the computer can tell whether the assistant has the browser back.
    if (this.#isClosed || busy || (completing && !isEndCode(error))) return
    this.#renew()
    this.#seq = 0
    await this.open()
  }

  /** The computer was away and is there again. What it is being asked may have got lost in between. */
  computerIsBack = () =>
    void this.#whenFree(async () => {
      const { error, uncertain, suspended, completing } = this.snapshot()
      if (error !== 'connection' || uncertain || suspended) return
      // It knows the name of a hand-back that it has carried out already.
      if (completing) void this.handBack()
      else void this.reconnect()
    })

  /** Something may still be held down in the page: a new lease lets go of it. */
  reanchor = () =>
    this.#whenFree(async () => {
      const { completing, state } = this.snapshot()
      if (this.#isClosed || completing || state?.phase !== 'human') return
      this.#renew()
      await this.open(false)
    })

  #renew() {
    this.#requestId = this.around.newId()
  }

  /** The lease is gone. Whoever only watched gets a new one without being asked. */
  #renewLease(code: string) {
    const { canWatch, error, state } = this.snapshot()
    const now = this.around.clock.now()
    const isTooSoon = now - this.#recoveredAt < recoveryPauseMs
    if (!canWatch || error === 'not_authorized' || state?.phase === 'human' || isTooSoon)
      return this.change({ error: code })
    this.#recoveredAt = now
    this.#renew()
    void this.#whenFree(() => this.open(false))
  }

  // Looking

  /** The page as it is now. While there is a live picture, that shows it. */
  capture = (): Promise<BrowserViewerFrame | undefined> => {
    const { video, state } = this.snapshot()
    if (video?.active) return Promise.resolve(video.currentFrame())
    if (this.#capture) return this.#capture.frame
    const frame = this.#takeFrame()
    const capture = { leaseId: state?.leaseId, frame }
    this.#capture = capture
    return frame.finally(() => {
      if (this.#capture === capture) this.#capture = undefined
    })
  }

  refresh = async () => {
    const { suspended, completing, state } = this.snapshot()
    return this.#isClosed || suspended || completing || !state ? undefined : this.capture()
  }

  async #takeFrame() {
    const leaseId = this.snapshot().state?.leaseId
    const epoch = this.#epoch
    const askedAt = this.around.clock.now()
    const isCurrent = () =>
      !this.#isClosed && epoch === this.#epoch && leaseId === this.snapshot().state?.leaseId
    try {
      const reply = await this.#ask('frame')
      if (!isCurrent()) return undefined
      this.#failures = 0
      const { video, error } = this.snapshot()
      const frame = readViewerFrame(reply.frame, this.snapshot().frame)
      if (!frame || video?.active) return video?.currentFrame()
      const isOver = error === 'connection' || error === 'not_authorized'
      const patch = { frame, ...(isOver && { error: undefined }) }
      const state = readViewerState(reply.state)
      if (state) this.#adopt(state, askedAt, patch)
      else this.change(patch)
      return frame
    } catch (error) {
      if (isCurrent()) this.#loseSight(codeOf(error))
      return undefined
    }
  }

  #loseSight(code: string) {
    if (isEndCode(code)) return this.#renewLease(code)
    if (code === 'not_authorized') return this.#publish({ error: code })
    if (++this.#failures >= mostFailures) this.change({ error: 'connection' })
  }

  // The live picture

  #startVideo() {
    const { state, video, error, suspended, completing } = this.snapshot()
    if (!state?.videoSupported || video || this.#isClosed || error || suspended || completing) return
    if (this.#videoLease === state.leaseId || !this.around.isVideoSupported()) return
    this.#videoLease = state.leaseId
    const named = this.#named
    const { leaseId } = state
    const isCurrent = () =>
      !this.#isClosed && this.snapshot().video === receiver && this.snapshot().state?.leaseId === leaseId
    const receiver = this.around.createVideo({
      signal: (video, requestId) =>
        this.command('browser.viewer.video', { ...named, video, ...(requestId && { requestId }) }),
      readFrame: (frame) => readViewerFrame(frame, this.snapshot().frame, true),
      state: (value) => {
        const state = readViewerState(value)
        if (state && state.leaseId === leaseId && isCurrent())
          this.#adopt(state, this.around.clock.now() - videoLagMs)
      },
      frame: (frame) => isCurrent() && this.change({ frame }),
      fallback: () => {
        if (this.snapshot().video !== receiver) return
        this.#stopVideo()
        void this.refresh()
      },
    })
    this.change({ video: receiver })
    void receiver.start()
  }

  /** Its last picture stays until a newer one comes, with everything that somebody does on it. */
  #stopVideo() {
    const { video, frame } = this.snapshot()
    if (!video) return
    video.stop()
    this.change({
      video: undefined,
      ...(frame?.dataUrl === '' && { frame: { ...frame, dataUrl: video.still() } }),
    })
  }

  // Acting on the page

  send = (input: DirectInput | EditInput, frameId: string) => this.input(input, frameId)

  wheel = ({ dx, dy }: WheelTurn, frameId: string) => this.input({ type: 'scroll', dx, dy }, frameId)

  /** Aims at the given picture, else at what is seen now. */
  input = async (
    input: BrowserViewerInput,
    frameId?: string,
    isRetry = false,
  ): Promise<BrowserInputResult> => {
    const { type } = input
    if (type === 'edit' || type === 'navigate' || type === 'stop') await this.#capture?.frame
    const aim = frameId ?? this.snapshot().frame?.frameId
    this.change({ refusal: undefined })
    if (!aim || !this.#takes(input)) return 'not_sent'
    let refusal: string | undefined
    const result = await this.#whileFree(async () => {
      const sent = await this.#send(input, aim)
      refusal = sent.code
      const isMidway = type === 'direct' && (input.phase === 'start' || input.phase === 'move')
      const showsItself = type === 'edit' || (isMidway && sent.result === 'sent')
      if (!showsItself && !this.snapshot().suspended) await this.capture()
      return sent.result
    })
    const isWorthIt = type === 'navigate' || (type === 'stop' && this.snapshot().frame?.loading)
    const hasMoved = refusal === 'stale_frame' || refusal === 'document_changed'
    return isWorthIt && hasMoved && !frameId && !isRetry
      ? this.input(input, undefined, true)
      : (result ?? 'not_sent')
  }

  /** The `input` of a button, which waits for what is under way. */
  inTurn = (input: BrowserViewerInput) => this.#whenFree(() => this.input(input))

  #takes(input: BrowserViewerInput) {
    const { suspended, error, uncertain, completing, state } = this.snapshot()
    // A gesture can end after the phone was put away.
    const isEnd = input.type === 'direct' && (input.phase === 'end' || input.phase === 'cancel')
    if ((suspended && !isEnd) || this.#isClosed || this.#run || error || uncertain || completing) return false
    return state?.capabilities.includes(input.type) ?? false
  }

  async #send(
    input: BrowserViewerInput,
    frameId: string,
  ): Promise<{ result: BrowserInputResult; code?: string }> {
    const seq = ++this.#seq
    try {
      await this.#ask('input', { frameId, seq, input })
    } catch (error) {
      const code = error instanceof BrowserViewerError ? error.message : ''
      if (refusals.has(code) || isEndCode(code) || code === 'not_authorized') {
        this.#seq = seq - 1
        this.#heedRefusal(code)
        return { result: 'not_sent', code }
      }
      this.change({ uncertain: true, error: 'uncertain' })
      return { result: 'uncertain' }
    }
    if (input.type !== 'stop') this.#setPhase('human')
    return { result: 'sent' }
  }

  #heedRefusal(code: string) {
    if (code === 'already_claimed' || code === 'browser_unavailable') this.change({ refusal: code })
    else if (code === 'not_authorized') this.#publish({ error: code })
    else if (isEndCode(code)) this.#renewLease(code)
  }

  // Giving it back

  /** Lets the assistant go on; true when the computer has confirmed it. */
  complete = async () => {
    const outcome = await this.#whenFree(async () => {
      if (this.#isClosed || this.snapshot().state?.phase !== 'human') return undefined
      this.#stopVideo()
      this.#videoLease = undefined
      this.change({ completing: true })
      return this.#whileFree(this.#askForCompletion)
    })
    if (!outcome) return false
    this.#completionId = this.around.newId()
    const isConfirmed = outcome === 'confirmed'
    this.#setPhase('ai', {
      completing: false,
      ...(!isConfirmed && { refusal: 'not_controlling' }),
      ...(isConfirmed && !this.snapshot().uncertain && { error: undefined }),
    })
    void this.#lookAgain()
    return isConfirmed
  }

  #askForCompletion = async () => {
    try {
      const { completed } = await this.#ask('complete', { completionId: this.#completionId })
      if (completed !== true) throw new Error('connection')
      return 'confirmed'
    } catch (error) {
      if (isAnswered(error, 'not_controlling')) return 'not_controlling'
      throw error
    }
  }

  /** Lets the assistant go on, and then there is nothing to look at any more. */
  handBack = async () => {
    if (await this.complete()) this.change({ completed: true })
  }

  /** Nobody looks for now; the computer waits a while before it gives the browser back. */
  suspend = () => {
    if (this.#isClosed || this.snapshot().suspended) return
    this.#stopVideo()
    this.change({ suspended: true })
  }

  resume = () => {
    const { suspended, state } = this.snapshot()
    if (this.#isClosed || !suspended) return
    this.change({ suspended: false })
    void this.#whenFree(async () => {
      if (!this.snapshot().suspended) await this.open(state === undefined)
    })
  }

  /** Ends it, and tells the computer as soon as that has answered what was under way. */
  dispose = () => {
    if (this.#isClosed) return
    this.#isClosed = true
    this.#stopVideo()
    void this.#whenFree(async () => {
      if (this.snapshot().state) this.#ask('release').catch(() => {})
    })
  }
}
