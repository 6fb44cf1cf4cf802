import { Store } from '#shared/Store.ts'
import { canBeFetched } from '../../canBeFetched.ts'
import { claimAudioPlayer, currentAudioClaim, releaseAudioPlayer } from './currentAudio.ts'
import { findLength } from './soundLength.ts'

export interface SoundView {
  isLoading: boolean
  isPlaying: boolean
  /** In seconds; the duration is 0 until it is known. */
  position: number
  duration: number
  rate: number
  /** Why it doesn't play: a text of the app, or the platform's own. */
  error: string | undefined
}

export interface SoundSource {
  /** The address that plays. */
  load: () => Promise<string>
  /** Each time it starts to sound. */
  onPlay?: () => void
  /** It was heard to its end. */
  onEnd?: () => void
  /** It couldn't be had just now ("missing"), or this device can't play it ("broken"). */
  onUnplayable?: (why: 'missing' | 'broken') => void
}

const voicePlaybackRates = [1, 1.5, 2]

/** One recording that can be heard. It is fetched when it is needed, and gives way when another one starts. */
export class SoundTrack extends Store<SoundView> {
  #source: SoundSource | undefined
  #address: string | undefined
  #loading: Promise<string> | undefined
  #audio: HTMLAudioElement | undefined
  #measuring: Promise<void> | undefined
  #detach = new AbortController()
  #wantedPosition: number | undefined
  #starts = 0

  constructor(
    durationMs = 0,
    private readonly rates: readonly number[] = voicePlaybackRates,
  ) {
    super({
      isLoading: false,
      isPlaying: false,
      position: 0,
      duration: Number.isFinite(durationMs) ? Math.max(0, durationMs) / 1000 : 0,
      rate: 1,
      error: undefined,
    })
  }

  /** Says where the sound comes from; the answer ends it and lets go of the player. */
  attach(source: SoundSource) {
    this.#source = source
    return () => {
      this.#source = undefined
      this.#drop()
    }
  }

  /** Fetches the sound ahead, so that a tap plays it at once. Should that fail, the tap will tell. */
  prepare = async () => {
    try {
      const address = await this.#load()
      if (this.#source && !this.snapshot().duration) await this.#measure(this.#element(address))
    } catch {
      // Tried again by whoever wants to hear it.
    }
  }

  toggle = async () => {
    if (this.#audio && !this.#audio.paused) return this.#audio.pause()
    const source = this.#source
    if (!source || this.snapshot().isLoading) return
    const start = ++this.#starts
    const isClaimed = currentAudioClaim()
    const isAwaited = () => start === this.#starts && this.#source === source
    this.change({ error: undefined })
    try {
      if (!this.#address) {
        this.change({ isLoading: true })
        await this.#load()
      }
      // A phone lets only a tap start a sound: what is known already isn't waited for.
      const audio = this.#element(this.#address!)
      if (!this.snapshot().duration) await this.#measure(audio)
      if (!isAwaited()) return
      this.change({ isLoading: false })
      if (isClaimed()) await this.#play(audio, source)
    } catch (error) {
      if (isAwaited()) this.#fail('missing', error instanceof Error ? error.message : String(error))
    }
  }

  /** Goes to a place in the recording, also before it was fetched. */
  seek = async (seconds: number) => {
    const position = Math.min(Math.max(0, seconds), this.snapshot().duration)
    this.#wantedPosition = position
    this.change({ position })
    if (!this.#address) await this.prepare()
    if (!this.#address || !this.#source || this.#wantedPosition !== position) return
    this.#element(this.#address).currentTime = position
  }

  nextRate = () => {
    const rate = this.rates[this.rates.indexOf(this.snapshot().rate) + 1] ?? this.rates[0]!
    this.change({ rate })
    if (this.#audio) this.#audio.playbackRate = rate
  }

  /** One that was about to begin doesn't. */
  pause = () => {
    this.#starts++
    this.change({ isLoading: false })
    this.#audio?.pause()
  }

  /** The length as somebody else has found it out. */
  learnDuration(seconds: number) {
    if (Number.isFinite(seconds) && seconds > 0) this.change({ duration: seconds })
  }

  async #load() {
    this.#loading ??= this.#source!.load()
    try {
      this.#address = await this.#loading
      return this.#address
    } finally {
      this.#loading = undefined
    }
  }

  #element(address: string) {
    if (this.#audio) return this.#audio
    const audio = new Audio(address)
    audio.preload = 'metadata'
    audio.currentTime = this.snapshot().position
    this.#audio = audio
    const { signal } = this.#detach
    const on = (event: string, listener: () => void) => audio.addEventListener(event, listener, { signal })
    on('durationchange', () => this.learnDuration(audio.duration))
    on('play', () => this.change({ isPlaying: true }))
    on('pause', () => this.change({ isPlaying: false }))
    on('timeupdate', () => {
      if (!audio.paused) this.change({ position: audio.currentTime })
    })
    on('ended', () => {
      releaseAudioPlayer(audio)
      audio.currentTime = 0
      this.change({ isPlaying: false, position: 0 })
      this.#source?.onEnd?.()
    })
    on('error', () => void this.#broke(audio))
    return audio
  }

  async #play(audio: HTMLAudioElement, source: SoundSource) {
    audio.defaultPlaybackRate = this.snapshot().rate
    audio.playbackRate = this.snapshot().rate
    const isCurrent = claimAudioPlayer(audio)
    try {
      await audio.play()
      source.onPlay?.()
    } catch (error) {
      releaseAudioPlayer(audio)
      const { name } = error as Error
      // Paused before it began, or started too late after the tap: the next tap plays it.
      if (name === 'AbortError' || name === 'NotAllowedError') return
      if (isCurrent()) await this.#broke(audio)
    }
  }

  #measure(audio: HTMLAudioElement) {
    this.#measuring ??= findLength(audio, () => audio === this.#audio).finally(() => {
      this.#measuring = undefined
    })
    return this.#measuring
  }

  async #broke(audio: HTMLAudioElement) {
    const why = (await canBeFetched(audio.src)) ? 'broken' : 'missing'
    if (audio === this.#audio) this.#fail(why, '音频加载失败')
  }

  #fail(why: 'missing' | 'broken', error: string) {
    const source = this.#source
    const { position } = this.snapshot()
    this.#drop()
    // The next tap goes on from there: the address of a long recording ends after a while.
    this.change({ error, position })
    source?.onUnplayable?.(why)
  }

  /** Lets go of the player; the next tap begins anew. */
  #drop() {
    this.#detach.abort()
    this.#detach = new AbortController()
    const audio = this.#audio
    this.#audio = undefined
    this.#address = undefined
    if (audio) {
      audio.pause()
      releaseAudioPlayer(audio)
      audio.removeAttribute('src')
    }
    this.change({ isPlaying: false, isLoading: false, position: 0 })
  }
}
