import { tr } from '#i18n/locale.ts'
import { startAudio } from '#media/audio/startAudio.ts'
import { systemClock } from '#platform/clock.ts'
import type { Reading, SpeechPlayer } from './SpeechPlayer.ts'
import type { SpeechClip } from './speechClips.ts'

/** Speech comes out quieter than everything else on a phone. */
const volume = 2.2

const restAfterMs = 10_000

/** A moment without sound: played within a tap, it lets the page play the speech that comes later. */
const silence = 'data:audio/wav;base64,UklGRiYAAABXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YQIAAACAgA=='

/** Speaks in the page, and fetches each piece while the one before it is heard. */
export class PageSpeaker implements SpeechPlayer {
  #rate = 1
  #audio = newPlayer()
  #context: AudioContext | undefined
  #isLouder = false
  #latest: Reading | undefined
  #stayAwake = () => {}

  constructor(private readonly fetchClip: (text: string, signal: AbortSignal) => Promise<SpeechClip>) {}

  setRate(rate: number) {
    this.#rate = rate
    this.#audio.playbackRate = rate
  }

  async speak(reading: Reading) {
    this.#latest = reading
    this.#unlock()
    const { pieces, signal } = reading
    let next = this.fetchClip(pieces[0]!, signal)
    try {
      for (let at = 0; at < pieces.length; at++) {
        const clip = await next
        if (signal.aborted) return
        if (at + 1 < pieces.length) {
          next = this.fetchClip(pieces[at + 1]!, signal)
          next.catch(() => {})
        }
        await this.#makeLouder()
        if (signal.aborted) return
        const unload = clip.load(this.#audio)
        await this.#hear(reading).finally(unload)
        const failure = clip.failure?.()
        if (failure && !signal.aborted) throw failure
      }
    } finally {
      if (reading === this.#latest) this.#restSoon()
    }
  }

  /** A graph that runs on costs power. It isn't stopped at once: one that is just starting would then fall silent. */
  #restSoon() {
    this.#stayAwake = systemClock.after(restAfterMs, () => void this.#context?.suspend().catch(() => {}))
  }

  #unlock() {
    this.#stayAwake()
    this.#audio.src = silence
    this.#audio.play().catch(() => {})
    try {
      this.#context ??= new AudioContext()
      this.#context.resume().catch(() => {})
    } catch {
      // It is heard as loud as it comes.
    }
  }

  /** Only through a running graph is there anything to hear; without one the speech goes around it. */
  async #makeLouder() {
    const context = this.#context
    if (!context) return
    try {
      await startAudio(context)
      if (this.#isLouder) return
      const source = context.createMediaElementSource(this.#audio)
      this.#isLouder = true
      source.connect(new GainNode(context, { gain: volume })).connect(context.destination)
    } catch {
      if (this.#isLouder) this.#audio = newPlayer()
      this.#isLouder = false
    }
  }

  async #hear({ signal, onState, onPaused }: Reading) {
    const audio = this.#audio
    audio.defaultPlaybackRate = this.#rate
    audio.playbackRate = this.#rate
    const over = new AbortController()
    const on = (event: string, listener: () => void) =>
      audio.addEventListener(event, listener, { signal: over.signal })
    const heard = new Promise<void>((resolve, reject) => {
      const stop = () => {
        audio.pause()
        resolve()
      }
      signal.addEventListener('abort', stop, { signal: over.signal })
      on('ended', resolve)
      on('playing', () => onState('playing'))
      on('waiting', () => onState('buffering'))
      on('pause', () => {
        if (audio.paused && !audio.ended) onPaused()
      })
      on('error', () => reject(new Error('音频加载或解码失败')))
      audio.play().catch((error: Error) => {
        if (error.name !== 'AbortError') reject(new Error(`${tr('音频播放失败')}:${error.message}`))
      })
    })
    return heard.finally(() => over.abort())
  }
}

function newPlayer() {
  const audio = new Audio()
  audio.preservesPitch = true
  return audio
}
