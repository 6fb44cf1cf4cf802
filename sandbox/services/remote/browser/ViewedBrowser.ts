import { randomUUID } from 'node:crypto'
import type { Computer } from '../../../computer/computer.ts'
import { ShapeError } from '../../../core/shape.ts'
import { stateOf } from '../../../core/stateOf.ts'
import { Pixels } from '../peer/Pixels.ts'
import type { BrowserVideo, Look } from './BrowserVideo.ts'
import { type BrowserInput, capabilities } from './inputs.ts'
import { PlayedBrowser } from './PlayedBrowser.ts'
import { type PlayedSite, pageHeight, pageWidth } from './PlayedSite.ts'
import { paintPage } from './paintPage.ts'
import { pictureOf } from './pictureOf.ts'

/** How a phone names what it has been given. */
export interface Named {
  viewerId: string
  leaseId: string
  generation: number
}

interface Lease extends Named {
  requestId: string
  heardAt: number
  /** The last input that was taken. */
  seq: number
}

const handedBackAfterMs = 120_000
const mostFrames = 200
const firstPages = ['https://flowers.example/contact', 'https://flowers.example/']

/** The browser of one conversation: its assistant uses it until somebody takes it over from a phone. */
export class ViewedBrowser {
  readonly browser: PlayedBrowser
  #lease: Lease | undefined
  #isHuman = false
  #generation = 0
  /** What was seen in which picture. */
  readonly #seen = new Map<string, PlayedSite>()
  #look: { key: string; look: Look } | undefined
  #completed: string | undefined
  video: BrowserVideo | undefined
  /** Everything that arrived, in its order. */
  readonly inputs: BrowserInput[] = []
  /** Another phone has taken it over. */
  isElsewhere = false
  /** What becomes of the next input. */
  nextInput: string | undefined

  constructor(
    private readonly now: () => number,
    private readonly abilities: { hasVideo: boolean },
  ) {
    this.browser = new PlayedBrowser(firstPages, now)
  }

  get hasVideo() {
    return this.abilities.hasVideo
  }

  get phase() {
    if (this.#isHuman && this.now() - (this.#lease?.heardAt ?? 0) > handedBackAfterMs) this.#isHuman = false
    return this.#isHuman ? 'human' : 'ai'
  }

  open(requestId: string) {
    if (this.#lease?.requestId !== requestId) {
      this.#end()
      this.#generation++
      const ids = { viewerId: randomUUID(), leaseId: randomUUID(), generation: this.#generation }
      this.#lease = { ...ids, requestId, heardAt: this.now(), seq: 0 }
    }
    this.#lease.heardAt = this.now()
    return this.state
  }

  get state() {
    const { viewerId, leaseId, generation } = this.#lease!
    return {
      viewerId,
      leaseId,
      generation,
      phase: this.phase,
      capabilities,
      videoSupported: this.hasVideo,
    }
  }

  /** Why these names don't count any more. */
  lost({ viewerId, leaseId, generation }: Named) {
    const lease = this.#lease
    if (!lease) return 'viewer_closed'
    const isCurrent =
      viewerId === lease.viewerId && leaseId === lease.leaseId && generation === lease.generation
    if (!isCurrent) return 'lease_expired'
    lease.heardAt = this.now()
    return undefined
  }

  frame() {
    const { frame, pixels } = this.look()
    return { ...frame, dataUrl: pictureOf(pixels) }
  }

  look = (): Look => {
    const { browser } = this
    const { site, isLoading: loading, tabs } = browser
    const time = Math.floor(this.now() / 100)
    const pointer =
      this.phase === 'ai' && !site.isBlank
        ? { x: 0.5 + 0.35 * Math.sin(time / 9), y: 0.5 + 0.2 * Math.cos(time / 14) }
        : undefined
    const key = JSON.stringify([site, pointer, tabs])
    if (this.#look?.key === key) return this.#look.look
    const pixels = new Pixels(pageWidth, pageHeight)
    if (!site.isBlank) paintPage(pixels, site, pointer)
    const frameId = randomUUID()
    this.#seen.set(frameId, site)
    for (const old of [...this.#seen.keys()].slice(0, -mostFrames)) this.#seen.delete(old)
    const frame = {
      frameId,
      width: pageWidth,
      height: pageHeight,
      url: site.url,
      loading,
      tabs,
      inputTargets: site.inputTargets,
      ...(site.focused && { focusedTargetId: site.focused }),
    }
    this.#look = { key, look: { pixels, frame } }
    return this.#look.look
  }

  /** Carries an input out, or answers with the code of a refusal. */
  input(frameId: string, seq: number, input: BrowserInput) {
    const lease = this.#lease!
    if (seq !== lease.seq + 1) throw new ShapeError(`input ${lease.seq + 1} comes next, not ${seq}`)
    if (this.isElsewhere) return 'already_claimed'
    const site = this.#seen.get(frameId)
    if (!site) return 'stale_frame'
    const isAimed = input.type === 'direct' || input.type === 'edit'
    if (isAimed && site !== this.browser.site) return 'document_changed'
    const refusal = this.browser.apply(input)
    if (refusal) return refusal
    lease.seq = seq
    this.inputs.push(input)
    if (input.type !== 'stop') this.#isHuman = true
    return undefined
  }

  /** The assistant goes on; false when it had the browser already. */
  complete(id: string) {
    if (this.#completed === id) return true
    if (this.phase !== 'human') return false
    this.#completed = id
    this.#isHuman = false
    return true
  }

  /** The assistant takes it back by itself. */
  handBack() {
    this.#isHuman = false
    if (this.#lease) this.video?.tell(this.state)
  }

  /** The phone looks no more. */
  release() {
    this.#end()
    this.#isHuman = false
    this.#lease = undefined
  }

  /** The lease is over, and the phone hears of it when it asks next. */
  expire() {
    this.#end()
    this.#lease = undefined
  }

  #end() {
    this.browser.letGo()
    this.video?.end()
    this.video = undefined
  }
}

/** The browsers of a computer by the conversations they belong to. */
export const viewedBrowsersOf = stateOf((computer: Computer) => {
  const browsers = new Map<string, ViewedBrowser>()
  const abilities = { hasVideo: true }
  return {
    abilities,
    all: () => [...browsers.values()],
    get(world: string, sessionId: string) {
      const name = `${world} ${sessionId}`
      const browser = browsers.get(name) ?? new ViewedBrowser(computer.clock.now, abilities)
      browsers.set(name, browser)
      return browser
    },
  }
})
