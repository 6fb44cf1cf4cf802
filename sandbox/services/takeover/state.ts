import { randomUUID } from 'node:crypto'
import { assistantOf } from '../../assistant/assistantOf.ts'
import type { Computer } from '../../computer/computer.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { BrowserVideo, Look } from '../remote/browser/BrowserVideo.ts'
import { PlayedPage } from './PlayedPage.ts'

/** Who has the browser, until they haven't been heard of for a while. */
interface Lease {
  id: string
  heardAt: number
  /** The last input. */
  seq: number
  /** The pictures that may still be touched, oldest first. */
  frames: string[]
}

const leaseMs = 20_000
const mostFrames = 60

/** The page that an assistant can't get past, and who is helping. */
class Takeover {
  readonly page = new PlayedPage()
  /** What tests have the browser say in place of its pictures. */
  refusal: string | undefined
  /** Why it shows the page and takes no input. */
  blocked: string | undefined
  video: BrowserVideo | undefined
  #lease: Lease | undefined
  #look: Look | undefined

  constructor(
    private readonly url: string,
    private readonly computer: Computer,
  ) {}

  claim() {
    if (this.#current()) return undefined
    this.#lease = { id: randomUUID(), heardAt: this.computer.clock.now(), seq: 0, frames: [] }
    return this.#lease.id
  }

  #current() {
    const isOver = this.#lease && this.computer.clock.now() - this.#lease.heardAt > leaseMs
    if (isOver) this.#lease = undefined
    return this.#lease
  }

  /** The lease, which is hereby in use; a text says why it can't be. */
  use(id: string): Lease | 'already_claimed' | 'lease_expired' {
    const lease = this.#current()
    if (!lease) return 'lease_expired'
    if (lease.id !== id) return 'already_claimed'
    lease.heardAt = this.computer.clock.now()
    return lease
  }

  get isTaken() {
    return this.#current() !== undefined
  }

  release() {
    this.page.letGo()
    this.#lease = undefined
    this.#look = undefined
    this.video?.end()
    this.video = undefined
  }

  /** What the live picture shows to whoever has the browser. */
  look = (): Look => {
    const { pixels } = this.page
    if (this.#look?.pixels !== pixels) {
      const frame = { ...this.#newFrame(), crop: { x: 0, y: 0, width: 1, height: 1 } }
      this.#look = { pixels, frame }
    }
    return this.#look
  }

  frame() {
    return { ...this.#newFrame(), dataUrl: this.page.dataUrl }
  }

  #newFrame() {
    const frameId = randomUUID()
    const lease = this.#lease
    if (lease) lease.frames = [...lease.frames, frameId].slice(-mostFrames)
    return {
      ...this.page.frame,
      frameId,
      url: this.url,
      capabilities: { version: 3, direct: true, edit: true },
      ...(this.blocked && { inputBlocked: { code: this.blocked, message: 'The browser says no.' } }),
    }
  }
}

export const takeoversOf = stateOf((computer: Computer) => {
  const takeovers = new Map<string, Takeover>()
  const pending = () =>
    assistantOf(computer).asks.items.flatMap(({ id, state }) => {
      const { browserTakeover } = (assistantOf(computer).asks.get(id)?.request ?? {}) as {
        browserTakeover?: { id: string; url: string }
      }
      return state === 'pending' && browserTakeover ? [{ ask: id, ...browserTakeover }] : []
    })
  /** Undefined once the assistant doesn't wait for it any more. */
  const get = (id: string) => {
    const asked = pending().find((takeover) => takeover.id === id)
    if (!asked) return undefined
    const takeover = takeovers.get(id) ?? new Takeover(asked.url, computer)
    takeovers.set(id, takeover)
    return { ask: asked.ask, takeover }
  }
  return { get, all: () => pending().map(({ id }) => get(id)!.takeover) }
})
