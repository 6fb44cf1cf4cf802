import { type Clock, sleep } from '#platform/clock.ts'
import { errorMessage, isUnknownMethodError } from '#relay/errors.ts'
import { BrowserVideoReceiver } from '#remote/browser/video/BrowserVideoReceiver.ts'
import type { BrowserFrame } from '#remote/surface/browserFrame.ts'
import type {
  BrowserInputResult,
  BrowserPage,
  DirectInput,
  EditInput,
  WheelTurn,
} from '#remote/surface/browserInput.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { BrowserTakeoverRequest } from '../answer/asks.ts'
import { type TakeoverFailure, takeoverError, takeoverFailure } from './takeoverFailure.ts'
import { readTakeoverFrame, type TakeoverFrame } from './takeoverFrame.ts'

interface View {
  /** What the computer gave, for as long as the user has the browser. */
  leaseId?: string
  frame?: TakeoverFrame
  /** The live picture, or one that may come. */
  video?: Video
  /** The picture shows the page as it is, so it can be touched. */
  isFresh: boolean
  isConnecting: boolean
  isBusy: boolean
  isReleasing: boolean
  /** The computer may still think that the user has the browser. */
  isOwed: boolean
  /** The assistant doesn't wait for it any more. */
  isClosed: boolean
  failure?: TakeoverFailure
}

type Video = BrowserVideoReceiver<TakeoverFrame>

interface Options {
  host: string
  request: BrowserTakeoverRequest
  command: (method: string, params: object) => Promise<unknown>
  clock: Clock
  claims?: Map<string, BrowserTakeover>
  owed?: Map<string, string>
  createVideo?: CreateVideo
}

/** Nothing where there can't be any. */
type CreateVideo = (
  ...options: ConstructorParameters<typeof BrowserVideoReceiver<TakeoverFrame>>
) => Video | undefined

const createVideo: CreateVideo = (options) =>
  BrowserVideoReceiver.supported() ? new BrowserVideoReceiver(options) : undefined

type Reply = Record<string, unknown>

/** Who on this phone has which browser. */
const localTakeoverClaims = new Map<string, BrowserTakeover>()

/** Leases that a computer hasn't taken back yet: until then it takes this phone for another device. */
const owedLeases = new Map<string, string>()

/** The host knows them as released. */
const releasedCodes = new Set(['lease_expired', 'request_closed', 'ended'])
/** The browser went to somebody else, or to nobody. */
const lostCodes = new Set(['lease_expired', 'request_closed', 'already_claimed'])
const movingCodes = new Set(['geometry_changed', 'document_changed'])
const movingPausesMs = [150, 300, 600]
/** The page has changed: the user looks at it and acts again. */
const notSentCodes = new Set([
  'stale_frame',
  'stale_gesture',
  'gesture_active',
  'focus_changed',
  'invalid_input',
  'document_changed',
])
const lookAgainMs = 2000

/** A browser on a computer that the user takes from the assistant, and gives back. */
export class BrowserTakeover extends Store<View> implements BrowserPage {
  /** Every release makes void what was under way. */
  #epoch = 0
  #seq = 0
  #lastInput: Promise<unknown> = Promise.resolve()
  #claim: Promise<void> = Promise.resolve()
  #screenshot: Promise<BrowserFrame | undefined> | undefined
  #release: Promise<boolean> | undefined
  #stopLooking = () => {}
  /** What waits for an answer and can be asked anew. */
  readonly #repeatable = new Set<() => void>()
  readonly #claims: Map<string, BrowserTakeover>
  readonly #owed: Map<string, string>

  constructor(private readonly options: Options) {
    super({
      isFresh: false,
      isConnecting: false,
      isBusy: false,
      isReleasing: false,
      isOwed: false,
      isClosed: false,
    })
    this.#claims = options.claims ?? localTakeoverClaims
    this.#owed = options.owed ?? owedLeases
  }

  get #claimKey() {
    return `${this.options.host}\0${this.options.request.id}`
  }

  #dropClaim() {
    if (this.#claims.get(this.#claimKey) === this) this.#claims.delete(this.#claimKey)
  }

  /** Gives the browser back without waiting for the computer, which forgets a lease that nobody uses. */
  leave = () => {
    void this.release()
    this.#dropClaim()
  }

  async #ask(command: string, params: object = {}, leaseId = this.snapshot().leaseId): Promise<Reply> {
    const { request } = this.options
    const named = { id: request.id, ...(leaseId && { leaseId }), ...params }
    const reply = await this.options.command(`browser.takeover.${command}`, named).catch((error: unknown) => {
      throw isUnknownMethodError(error) ? takeoverError('unsupported', errorMessage(error)) : error
    })
    return isRecord(reply) ? reply : {}
  }

  /** Asks for what fails when the computer refuses it. */
  async #must(command: string, leaseId?: string) {
    const reply = await this.#ask(command, {}, leaseId)
    if (reply.ok !== true)
      throw takeoverError(filledText(reply.code) ?? 'unknown', filledText(reply.message) ?? '')
    return reply
  }

  /** Asks for what does no harm when it is told twice: `resume` does that. */
  async #mustOrAgain(command: string, leaseId = this.snapshot().leaseId) {
    let ask = () => {}
    const reply = new Promise<Reply>((resolve, reject) => {
      ask = () => void this.#must(command, leaseId).then(resolve, reject)
    })
    this.#repeatable.add(ask)
    ask()
    return reply.finally(() => this.#repeatable.delete(ask))
  }

  #epochNow() {
    const epoch = this.#epoch
    return () => epoch === this.#epoch
  }

  // Taking it

  /** Takes the browser over, or shows its page anew. */
  connect = async () => {
    const { isBusy, isClosed, leaseId } = this.snapshot()
    if (isBusy || isClosed || this.#release) return
    if (leaseId) return void (await this.#lookAnew())
    const holder = this.#claims.get(this.#claimKey)
    if (holder && holder !== this) {
      const message = '这条请求已在当前设备的另一张卡中打开，请先结束那边的接管。'
      return this.change({ failure: { code: 'local_claimed', message } })
    }
    if (this.#owed.has(this.#claimKey) && !(await this.#releaseFirst())) return
    this.#claims.set(this.#claimKey, this)
    this.change({ isBusy: true, isConnecting: true, failure: undefined })
    this.#claim = this.#take(this.#claim)
    await this.#claim
    if (!this.snapshot().leaseId) return
    const isCurrent = this.#epochNow()
    await this.#lookAnew()
    if (isCurrent()) this.#startVideo()
  }

  async #take(before: Promise<void>) {
    const isCurrent = this.#epochNow()
    // The lease of a claim that came too late is on its way back.
    await before
    if (!isCurrent()) return
    try {
      const leaseId = filledText((await this.#must('claim')).leaseId)
      if (!leaseId) throw takeoverError('unsupported', '电脑未授予控制权，请更新电脑端后重试')
      if (!isCurrent()) return void (await this.#ask('release', {}, leaseId).catch(() => {}))
      this.#seq = 0
      this.change({ leaseId, isConnecting: false })
    } catch (error) {
      if (isCurrent()) this.#fail(error)
    }
  }

  /** Shows a failure that ends the takeover. */
  #fail(error: unknown, more: Partial<TakeoverFailure> = {}) {
    const failure = { ...takeoverFailure(error), ...more }
    this.change({ failure, ...(failure.code === 'request_closed' && { isClosed: true }) })
    void this.release()
  }

  // Looking at it

  /** The page as it is now; nothing while its last picture may be wrong. */
  refresh = async () => (this.snapshot().isFresh && !this.snapshot().isBusy ? this.#look() : undefined)

  async #lookAnew() {
    const isCurrent = this.#epochNow()
    this.change({ isBusy: true })
    await this.#look()
    if (isCurrent()) this.change({ isBusy: false })
  }

  #look() {
    const { video } = this.snapshot()
    if (video?.active) return Promise.resolve(video.currentFrame())
    const screenshot = this.#screenshot ?? this.#takeScreenshot()
    this.#screenshot = screenshot
    return screenshot.finally(() => {
      if (this.#screenshot === screenshot) this.#screenshot = undefined
    })
  }

  async #takeScreenshot() {
    this.#stopLooking()
    const isCurrent = this.#epochNow()
    for (let attempt = 0; isCurrent(); attempt++) {
      try {
        const frame = readTakeoverFrame((await this.#mustOrAgain('frame')).frame, this.snapshot().frame)
        if (!isCurrent()) return undefined
        const { video } = this.snapshot()
        if (video?.active) return video.currentFrame()
        if (!frame) throw takeoverError('capture_failed', '电脑没有返回画面，请刷新后重试')
        this.change({ frame, isFresh: true, failure: undefined })
        return frame
      } catch (error) {
        if (!isCurrent()) return undefined
        const { code } = takeoverFailure(error)
        const pause = movingCodes.has(code) ? movingPausesMs[attempt] : undefined
        if (pause === undefined) return this.#loseSight(error, code)
        await sleep(pause, this.options.clock)
      }
    }
    return undefined
  }

  #loseSight(error: unknown, code: string) {
    if (lostCodes.has(code)) this.#fail(error)
    else this.change({ isFresh: false, failure: takeoverFailure(error) })
    // A line that was cut comes back, and looking does no harm.
    if (code === 'transport_error')
      this.#stopLooking = this.options.clock.after(lookAgainMs, () => void this.#look())
    return undefined
  }

  /** Single pictures take over again where it breaks off. */
  #startVideo() {
    const isCurrent = this.#epochNow()
    const { leaseId } = this.snapshot()
    const video = (this.options.createVideo ?? createVideo)({
      // Its end may be told when the browser has been given back already.
      signal: (video) => this.#ask('video', { video }, leaseId),
      readFrame: (frame) => readTakeoverFrame(frame, this.snapshot().frame, true),
      frame: (frame) => isCurrent() && this.change({ frame, isFresh: true, failure: undefined }),
      fallback: () => {
        if (!isCurrent()) return
        this.#stopVideo()
        void this.#look()
      },
    })
    if (!video) return
    this.change({ video })
    void video.start()
  }

  /** Its last picture stays until a newer one comes. */
  #stopVideo() {
    const { video, frame } = this.snapshot()
    if (!video) return
    video.stop()
    const still = frame?.dataUrl === '' ? { frame: { ...frame, dataUrl: video.still() } } : {}
    this.change({ video: undefined, ...still })
  }

  // Acting on it

  wheel = (turn: WheelTurn, frameId: string) => {
    const { width = 0, height = 0 } = this.snapshot().frame ?? {}
    const { x, y, dx, dy } = turn
    return this.#input({ type: 'wheel', x: x * width, y: y * height, deltaX: dx, deltaY: dy }, frameId)
  }

  send = (input: DirectInput | EditInput, frameId: string) => this.#input(input, frameId)

  async #input(input: object, frameId: string): Promise<BrowserInputResult> {
    const { leaseId, frame, isFresh, isClosed } = this.snapshot()
    if (!leaseId || !frame || !isFresh || isClosed || frame.inputBlocked) return 'not_sent'
    const isCurrent = this.#epochNow()
    const seq = ++this.#seq
    const sent = this.#ask('input', { frameId, seq, input })
    this.#lastInput = sent.catch(() => {})
    let reply: Reply
    try {
      reply = await sent
    } catch {
      return isCurrent() ? this.#doubt() : 'not_sent'
    }
    if (!isCurrent()) return 'not_sent'
    if (reply.ok === true) return reply.applied === true ? 'sent' : this.#doubt()
    if (reply.notDispatched === true && reply.leaseRetained === true && reply.seq === seq) return 'rejected'
    const code = filledText(reply.code) ?? 'unknown'
    if (notSentCodes.has(code)) return 'not_sent'
    this.#fail(takeoverError(code, filledText(reply.message) ?? ''))
    return code === 'input_held' ? 'not_sent' : 'uncertain'
  }

  #doubt(): BrowserInputResult {
    const message = '操作结果未确认，请重新连接并查看页面，切勿自动重发。'
    this.#fail(takeoverError('input_unconfirmed', message), { reconnectHint: true })
    return 'uncertain'
  }

  /** Something may still be held down in the page. */
  breakOff = () => {
    // Whoever left with a finger on the page has let go of it already.
    if (!this.snapshot().leaseId) return
    if (!this.snapshot().failure) this.change({ failure: { code: 'invalid_gesture', message: '' } })
    void this.release()
  }

  // Giving it back

  /** Hands the page to the assistant, which goes on from there; true when the computer has confirmed it. */
  complete = async () => {
    const { isBusy, isClosed, leaseId } = this.snapshot()
    if (isBusy || isClosed || !leaseId || this.#release) return false
    const isCurrent = this.#epochNow()
    this.change({ isBusy: true, failure: undefined })
    await this.#lastInput
    if (!isCurrent()) return false
    try {
      const { completed } = await this.#must('complete')
      if (completed !== true) throw takeoverError('unknown', '电脑尚未确认结束，请刷新状态')
    } catch (error) {
      if (isCurrent()) this.#fail(error)
      return false
    }
    this.change({ isClosed: true })
    void this.release()
    return true
  }

  /** Lets the browser go; false when the computer hasn't heard of it. */
  release = () => {
    this.#epoch++
    this.#release ??= this.#giveBack().finally(() => {
      this.#release = undefined
      this.change({ isReleasing: false })
    })
    return this.#release
  }

  async #giveBack() {
    this.#stopLooking()
    this.#stopVideo()
    this.#screenshot = undefined
    const leaseId = this.snapshot().leaseId ?? this.#owed.get(this.#claimKey)
    if (leaseId) this.#owed.set(this.#claimKey, leaseId)
    this.change({
      leaseId: undefined,
      frame: undefined,
      isFresh: false,
      isBusy: false,
      isConnecting: false,
      isReleasing: leaseId !== undefined,
      isOwed: leaseId !== undefined,
    })
    try {
      if (leaseId) await this.#mustOrAgain('release', leaseId)
    } catch (error) {
      const failure = takeoverFailure(error)
      if (!releasedCodes.has(failure.code)) {
        if (!this.snapshot().failure) this.change({ failure })
        return false
      }
    }
    // Another card may owe one of its own by now.
    if (this.#owed.get(this.#claimKey) === leaseId) this.#owed.delete(this.#claimKey)
    this.change({ isOwed: false })
    this.#dropClaim()
    return true
  }

  /** Gives the browser back. False, too, when the user left meanwhile, or put the phone away. */
  async #releaseFirst() {
    const released = this.release()
    const isCurrent = this.#epochNow()
    return (await released) && isCurrent()
  }

  reconnect = async () => {
    if (await this.#releaseFirst()) await this.connect()
  }

  /** The computer is there again: what it may have missed is repeated, and the notice of the cut goes. */
  resume = async () => {
    for (const ask of this.#repeatable) ask()
    if (this.snapshot().isOwed && !(await (this.#release ?? this.release()))) return
    const { failure, leaseId } = this.snapshot()
    if (failure?.code !== 'transport_error') return
    if (leaseId) await this.#look()
    else this.change({ failure: undefined })
  }
}
