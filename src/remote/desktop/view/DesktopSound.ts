import { Store } from '#shared/Store.ts'
import type { RemoteDesktopSnapshot } from '../session/snapshot.ts'

export type SoundPlayer = Pick<HTMLAudioElement, 'play' | 'pause' | 'srcObject'>

interface View {
  /** The computer has sound to send. */
  hasStream: boolean
  /** The phone refused to play it. */
  failed: boolean
}

/** Plays the computer's sound: by itself, until somebody mutes it. */
export class DesktopSound extends Store<View> {
  #stream: MediaStream | undefined
  #isWanted = false
  #playsByItself = true
  #isSilent = false

  constructor(
    private readonly player: SoundPlayer,
    /** Has the computer send its sound, or stop that; false when it can't be told now. */
    private readonly ask: (enabled: boolean) => boolean,
  ) {
    super({ hasStream: false, failed: false })
  }

  hear = (stream: MediaStream | undefined) => {
    this.player.pause()
    this.player.srcObject = stream ?? null
    this.#stream = stream
    this.#isWanted = false
    this.change({ hasStream: stream !== undefined, failed: false })
  }

  follow({ phase, systemAudio }: RemoteDesktopSnapshot) {
    const isReady = phase === 'connected' && systemAudio === 'muted'
    if (isReady && this.#playsByItself && !this.#isWanted && !this.#isSilent) this.#play()
  }

  /** The button: mutes what plays, plays what is muted. */
  toggle(plays: boolean) {
    this.#playsByItself = !plays
    if (plays) this.#stop()
    else this.#play()
  }

  /** Nobody looks at the app, or somebody does again. */
  setSilent(silent: boolean) {
    this.#isSilent = silent
    if (silent) this.#stop()
  }

  #stop() {
    this.#isWanted = false
    if (!this.#stream) return
    this.player.pause()
    this.ask(false)
  }

  #play() {
    const stream = this.#stream
    if (!stream || !this.ask(true)) return
    this.#isWanted = true
    this.change({ failed: false })
    this.player.play().catch((error: unknown) => {
      const isOver = !this.#isWanted || stream !== this.#stream
      if (isOver || (error instanceof Error && error.name === 'AbortError')) return
      this.ask(false)
      this.change({ failed: true })
    })
  }
}
