import { type Clock, sleep } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { BrowserFrame } from './browserFrame.ts'
import type { BrowserInputResult, BrowserPage, DirectInput, EditInput, WheelTurn } from './browserInput.ts'

type Input = DirectInput | EditInput | WheelTurn

interface Entry {
  input: Input
  /** The picture it was aimed at; what is typed goes to the newest one. */
  frameId: string
}

interface View {
  /** Why the last input came to nothing. */
  notice?: 'stale' | 'tooLong' | 'uncertain'
  /** Nothing more is taken. */
  isHalted: boolean
  isBusy: boolean
}

interface Options {
  page: BrowserPage
  refresh: () => Promise<BrowserFrame | undefined>
  /** Gives the browser back, because something may still be held down in it. */
  release: () => void
  /** The page itself went on to another field. */
  onFocusMoved: (targetId: string) => void
  clock: Clock
}

const mostWaiting = 32
/** From here on a key that is held down waits for the page to catch up. */
const manyWaiting = 8
const mostText = 4000
const mostScroll = 2000
/** How long the page may take to turn to the field that somebody types into. */
const focusPatienceMs = 1500
const lookEveryMs = 66

const clampScroll = (pixels: number) => Math.min(mostScroll, Math.max(-mostScroll, pixels))
const weightOf = ({ input }: Entry) =>
  input.type !== 'edit' ? 0 : input.action === 'insert' ? input.text.length : 1

/** Brings inputs to the page one after the other. One whose outcome is unknown is never sent again. */
export class InputQueue extends Store<View> {
  #waiting: Entry[] = []
  #isSending = false
  /** The gesture that failed or never began: what is left of it is dropped. */
  #failedGesture: string | undefined
  /** The gesture that the page knows and that isn't over there. */
  #heldGesture: string | undefined

  constructor(private readonly options: Options) {
    super({ isHalted: false, isBusy: false })
  }

  add(input: Input, frameId = '') {
    if (this.snapshot().isHalted) return
    if (input.type === 'direct') {
      if (input.interactionId === this.#failedGesture) return
      if (input.phase === 'start') this.change({ notice: undefined })
    }
    const entry = { input, frameId }
    if (weightOf(entry) > mostText) return this.change({ notice: 'tooLong' })
    const last = this.#waiting.at(-1)
    if (this.#waiting.length >= manyWaiting && isSameKey(last?.input, input)) return
    const merged = mergeInputs(last, entry)
    if (merged) this.#waiting.splice(-1, 1, merged)
    else this.#waiting.push(entry)
    const text = this.#waiting.reduce((sum, entry) => sum + weightOf(entry), 0)
    if (this.#waiting.length > mostWaiting || text > mostText) return this.#giveUp()
    this.change({ isBusy: true })
    if (!this.#isSending) void this.#sendAll()
  }

  async #sendAll() {
    this.#isSending = true
    try {
      for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
        const { input } = next
        const result = await (input.type === 'edit' ? this.#type(input) : this.#touch(input, next.frameId))
        if (result !== 'sent') await this.#settle(input, result)
        else if (input.type === 'direct') {
          const isOver = input.phase === 'end' || input.phase === 'cancel'
          this.#heldGesture = isOver ? undefined : input.interactionId
        }
      }
    } catch {
      this.#giveUp()
    }
    this.#isSending = false
    this.change({ isBusy: false })
  }

  #touch(input: DirectInput | WheelTurn, frameId: string) {
    const { page } = this.options
    return input.type === 'wheel' ? page.wheel(input, frameId) : page.send(input, frameId)
  }

  async #type(input: EditInput): Promise<BrowserInputResult | 'unfocused'> {
    const frame = await this.#frameWhere(({ focusedTargetId }) => focusedTargetId === input.targetId)
    if (!frame) return 'unfocused'
    const result = await this.options.page.send(input, frame.frameId)
    if (result === 'sent' && input.action === 'key' && input.key === 'Tab') await this.#follow(input.targetId)
    return result
  }

  /** The Tab key moves the page to another field: what was typed since belongs there. */
  async #follow(from: string) {
    const frame = await this.#frameWhere(
      ({ focusedTargetId, inputTargets }) =>
        focusedTargetId !== from && inputTargets.some(({ id }) => id === focusedTargetId),
    )
    const targetId = frame?.focusedTargetId
    if (!targetId) return
    this.#waiting = this.#waiting.map((entry) =>
      entry.input.type === 'edit' && entry.input.targetId === from
        ? { ...entry, input: { ...entry.input, targetId } }
        : entry,
    )
    this.options.onFocusMoved(targetId)
  }

  async #frameWhere(isWanted: (frame: BrowserFrame) => boolean) {
    const { refresh, clock } = this.options
    const until = clock.now() + focusPatienceMs
    for (;;) {
      const frame = await refresh()
      if (frame && isWanted(frame)) return frame
      if (clock.now() >= until) return undefined
      await sleep(lookEveryMs, clock)
    }
  }

  async #settle(input: Input, result: BrowserInputResult | 'unfocused') {
    if (input.type === 'direct' || result === 'uncertain') this.#heldGesture = undefined
    // What is held down in the page is let go of all the same.
    const isHeld = (one: Input) => one.type === 'direct' && one.interactionId === this.#heldGesture
    for (const one of [input, ...this.#waiting.map(({ input }) => input)])
      if (one.type === 'direct' && !isHeld(one)) this.#failedGesture = one.interactionId
    this.#waiting = this.#waiting.filter(({ input }) => isHeld(input))
    this.change({ notice: result === 'uncertain' || result === 'unfocused' ? 'uncertain' : 'stale' })
    const isUnderWay = input.type === 'direct' && input.phase !== 'start'
    if (result === 'uncertain' || (result === 'not_sent' && isUnderWay)) {
      this.change({ isHalted: true })
      if (input.type === 'direct') this.options.release()
    }
    if (result === 'rejected') {
      this.change({ isHalted: true })
      if (await this.options.refresh()) this.change({ isHalted: false })
    }
  }

  #giveUp() {
    this.#waiting = []
    this.change({ isHalted: true, notice: 'uncertain' })
    this.options.release()
  }
}

const isSameKey = (one: Input | undefined, other: Input) =>
  one?.type === 'edit' && one.action === 'key' && sameJson(one, other)

/** The latest place of a finger is enough, turns of the wheel add up wherever it is, and letters become words. */
function mergeInputs(last: Entry | undefined, next: Entry): Entry | undefined {
  const [one, other] = [last?.input, next.input]
  if (one?.type === 'wheel' && other.type === 'wheel') {
    const input = { ...other, dx: clampScroll(one.dx + other.dx), dy: clampScroll(one.dy + other.dy) }
    return { ...next, input }
  }
  if (last?.frameId !== next.frameId) return undefined
  if (one?.type === 'direct' && other.type === 'direct') {
    const isSame = one.interactionId === other.interactionId && one.phase === 'move' && other.phase === 'move'
    return isSame ? next : undefined
  }
  if (one?.type !== 'edit' || other.type !== 'edit') return undefined
  const isOneText = one.action === 'insert' && other.action === 'insert' && one.targetId === other.targetId
  return isOneText ? { ...next, input: { ...one, text: one.text + other.text } } : undefined
}
