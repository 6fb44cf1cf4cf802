import { monotonicClock, systemClock } from '#platform/clock.ts'
import type { DesktopText, RemoteDesktopFrameRate, RemoteDesktopQuality } from '../protocol/remoteDesktop.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import { Attempt } from './Attempt.ts'
import { SessionClosings } from './SessionClosings.ts'
import type { RemoteDesktopSnapshot } from './snapshot.ts'
import { type CreatePeer, type RemoteDesktopCommand, type StreamSink, Viewing } from './Viewing.ts'

const mostReconnections = 2
const reconnectionDelayMs = 1200

const reconnecting = (attempt: number) => `连接中断，正在重连 (${attempt}/${mostReconnections})…`

/** What is known only of a connection that stands. */
const disconnected: Partial<RemoteDesktopSnapshot> = {
  latency: undefined,
  route: 'unknown',
  receivedFrameRate: undefined,
  switchingDisplayId: undefined,
  switchingQuality: undefined,
  switchingFrameRate: undefined,
  displayError: undefined,
  qualityError: undefined,
  frameRateError: undefined,
  systemAudio: undefined,
}

const openPeer: CreatePeer = (configuration) => {
  // An iPhone in Lockdown Mode has none.
  if (!globalThis.RTCPeerConnection)
    throw new Error('这台手机现在收不了实时画面。如果开了锁定模式，请先关闭。')
  return new RTCPeerConnection(configuration)
}

/**
 * Somebody looks at a computer's desktop and works on it. A lost connection is made anew, twice at most until somebody
 * asks for it again.
 */
export class RemoteDesktopController {
  readonly #viewing: Viewing
  readonly #closings: SessionClosings
  #attempt: Attempt | undefined
  #reconnections = 0
  /** The computer could be reached again while the connection was being made anew. */
  #isBack = false
  /** Somebody at the computer has closed it to the phone: only a person connects anew. */
  #isShut = false
  #cancelRetry = () => {}

  constructor(
    command: RemoteDesktopCommand,
    changed: (snapshot: RemoteDesktopSnapshot) => void,
    /** Shows the screen; gets nothing when it is gone. */
    video: StreamSink,
    createPeer = openPeer,
    /** Plays the computer's sound, for which is asked only if this is there. */
    audio?: StreamSink,
    { clock = systemClock, stopwatch = monotonicClock } = {},
  ) {
    this.#viewing = new Viewing({ command, changed, video, createPeer, audio, clock, stopwatch })
    this.#closings = new SessionClosings(this.#viewing)
  }

  get snapshot() {
    return this.#viewing.snapshot
  }

  /** Begins, or begins anew, with this display if the computer still has it. */
  connect(displayId?: string): Promise<void> {
    if (this.snapshot.phase === 'error') this.#closings.retry()
    this.#reconnections = 0
    this.#isBack = false
    this.#isShut = false
    this.#viewing.chosen = {}
    return this.#connect(displayId)
  }

  /** An outage is over. It outlasts all tries to connect anew, or makes them fail with what got lost in it. */
  computerIsBack = () => {
    const { phase, displayId } = this.snapshot
    if (this.#isShut) return
    if (phase === 'error') void this.connect(displayId)
    else this.#isBack = phase === 'reconnecting'
  }

  /** Does one thing on the computer; false when that is not possible now, and then it is never done. */
  input(event: RemoteInput): boolean {
    return this.#attempt?.connection?.input(event) ?? false
  }

  /** Lets go of every key and button. */
  release() {
    this.input({ type: 'release' })
  }

  /** True once the computer has confirmed it, as with the next two. */
  async selectDisplay(displayId: string): Promise<boolean> {
    return (await this.#attempt?.switches?.choose('display', displayId)) ?? false
  }

  async setQuality(quality: RemoteDesktopQuality): Promise<boolean> {
    return (await this.#attempt?.switches?.choose('quality', quality)) ?? false
  }

  async setFrameRate(frameRate: RemoteDesktopFrameRate): Promise<boolean> {
    return (await this.#attempt?.switches?.choose('frameRate', frameRate)) ?? false
  }

  /** Whether the wish could be sent; the snapshot tells what became of it. */
  setSystemAudio(isEnabled: boolean): boolean {
    return this.#attempt?.connection?.setSystemAudio(isEnabled) ?? false
  }

  /** Ends it for good. */
  close() {
    this.#leave()
    this.#viewing.close()
    // Nobody will ask for another connection, which would try that again.
    this.#closings.done.catch(() => this.#closings.retry())
  }

  async #connect(displayId: string | undefined) {
    if (this.#viewing.isClosed) return
    this.#leave()
    const isReconnection = this.#reconnections > 0
    this.#viewing.update({
      ...disconnected,
      phase: isReconnection ? 'reconnecting' : 'checking',
      message: isReconnection ? reconnecting(this.#reconnections) : '正在检查电脑…',
      attempt: this.#reconnections,
    })
    const attempt = new Attempt(this.#viewing, {
      isReconnection,
      ready: this.#closings.done,
      failed: (message, isWorthRetrying, isFinal) => {
        this.#isShut = isFinal
        this.#failed(message, isWorthRetrying)
      },
      connected: () => this.#connected(),
      openedTooLate: (sessionId) => this.#openedTooLate(sessionId),
    })
    this.#attempt = attempt
    await attempt.run(displayId)
  }

  #leave() {
    this.#cancelRetry()
    const { sessionId } = this.#attempt ?? {}
    this.#attempt?.end()
    this.#attempt = undefined
    if (sessionId) this.#closings.add(sessionId)
  }

  #failed(message: DesktopText, isWorthRetrying: boolean) {
    this.#leave()
    if (!isWorthRetrying || this.#reconnections === mostReconnections) {
      this.#viewing.update({ ...disconnected, phase: 'error', message })
      if (isWorthRetrying && this.#isBack) this.computerIsBack()
      return
    }
    this.#reconnections++
    this.#viewing.update({
      ...disconnected,
      phase: 'reconnecting',
      message: reconnecting(this.#reconnections),
    })
    this.#cancelRetry = this.#viewing.means.clock.after(this.#reconnections * reconnectionDelayMs, () =>
      this.#connect(this.snapshot.displayId),
    )
  }

  #connected() {
    this.#isBack = false
    const { quality, frameRate } = this.#viewing.chosen
    const switches = this.#attempt?.switches
    if (quality) switches?.restore('quality', quality)
    if (frameRate) switches?.restore('frameRate', frameRate)
  }

  #openedTooLate(sessionId: string) {
    if (sessionId === this.#attempt?.sessionId) return
    this.#viewing.ask('remote.desktop.close', { sessionId }).catch(() => {})
  }
}
