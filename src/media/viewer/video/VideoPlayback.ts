import { Store } from '#shared/Store.ts'
import { isDisplayed } from '#ui/layers/isDisplayed.ts'
import { claimAudioPlayer, releaseAudioPlayer } from '../../audio/player/currentAudio.ts'
import { canBeFetched } from '../../canBeFetched.ts'

const rates = [1, 1.5, 2]
/** Further than any video goes: a stream that doesn't tell its length is then at its end. */
const beyondTheEnd = 1e7

interface View {
  playing: boolean
  muted: boolean
  rate: number
  /** In seconds; the duration is 0 until it is known. */
  position: number
  duration: number
  /** Whether there is a picture to show. */
  ready: boolean
  /** It couldn't be fetched just now ("missing"), or this device can't play it ("broken"). */
  failure: 'missing' | 'broken' | undefined
}

/** A video element as its controls see it. */
export class VideoPlayback extends Store<View> {
  #video: HTMLVideoElement | undefined
  #measuring = false
  /** Where it begins once its length is known. */
  #beginning = 0
  /** Once after each success and each wish to try again: a file that is gone isn't asked for without end. */
  #mayRenew = false
  /** It played when it broke off: one that was paused doesn't begin by itself. */
  #wasPlaying = false

  constructor(
    muted: boolean,
    /** Finds another address, for one that ends after a while. */
    private readonly renew?: () => Promise<string>,
  ) {
    super({ playing: true, muted, rate: 1, position: 0, duration: 0, ready: false, failure: undefined })
  }

  /** Plays it as soon as it can; the answer ends that and lets go of what was loaded. */
  attach(video: HTMLVideoElement, src: string) {
    const ended = new AbortController()
    const on = (name: string, action: () => void) =>
      video.addEventListener(name, action, { signal: ended.signal })
    this.#video = video
    on('loadedmetadata', () => this.#measure(video))
    on('loadeddata', () => {
      this.#mayRenew = true
      this.change({ ready: true })
    })
    on('timeupdate', () => this.#moved(video))
    on('seeked', () => this.#moved(video))
    on('play', () => this.#started(video))
    on('pause', () => this.#measuring || this.change({ playing: false }))
    on('error', () => void this.#failed(video))
    window.addEventListener('online', () => this.#retry(this.#wasPlaying), { signal: ended.signal })
    video.muted = this.snapshot().muted
    video.src = src
    this.#play(video)
    return () => {
      ended.abort()
      releaseAudioPlayer(video)
      this.#video = undefined
      video.pause()
      video.removeAttribute('src')
      video.load()
    }
  }

  toggle = () => {
    const video = this.#video
    if (!video) return
    if (this.snapshot().failure) this.#retry(true)
    else if (video.paused) this.#play(video)
    else video.pause()
  }

  seek = (position: number) => {
    if (this.#video) this.#video.currentTime = position
    this.change({ position })
  }

  nextRate = () => {
    const rate = rates[rates.indexOf(this.snapshot().rate) + 1] ?? rates[0]!
    if (this.#video) this.#video.playbackRate = rate
    this.change({ rate })
  }

  toggleSound = () => {
    const muted = !this.snapshot().muted
    if (this.#video) this.#video.muted = muted
    if (!muted && this.#video && !this.#video.paused) claimAudioPlayer(this.#video)
    this.change({ muted })
  }

  async #failed(video: HTMLVideoElement) {
    const { playing } = this.snapshot()
    this.#wasPlaying = playing
    this.#measuring = false
    this.change({ playing: false })
    const failure = (await canBeFetched(video.src)) ? 'broken' : 'missing'
    const address = failure === 'missing' && this.#mayRenew && (await this.renew?.().catch(() => undefined))
    if (this.#video !== video || !video.error) return
    if (!address) return this.change({ failure })
    this.#mayRenew = false
    this.#beginning = this.snapshot().position
    video.src = address
    if (playing) this.#play(video)
  }

  /** Goes on where a video broke off that couldn't be fetched any further. */
  #retry(plays: boolean) {
    const video = this.#video
    if (!video || this.snapshot().failure !== 'missing') return
    this.#beginning = this.snapshot().position
    this.#mayRenew = true
    this.change({ failure: undefined })
    video.load()
    if (plays) this.#play(video)
  }

  /** Out of sight nothing begins to play by itself. */
  #play(video: HTMLVideoElement) {
    if (!isDisplayed(video)) return this.change({ playing: false })
    video.play().catch(() => {
      if (this.#video === video && video.paused) this.change({ playing: false })
    })
  }

  #started(video: HTMLVideoElement) {
    if (!video.muted) claimAudioPlayer(video)
    this.change({ playing: true })
  }

  #measure(video: HTMLVideoElement) {
    video.playbackRate = this.snapshot().rate
    if (!Number.isFinite(video.duration)) {
      this.#measuring = true
      video.currentTime = beyondTheEnd
      return
    }
    this.change({ duration: video.duration })
    if (this.#beginning) video.currentTime = this.#beginning
  }

  #moved(video: HTMLVideoElement) {
    // One that is being loaded anew stands at its beginning until it has come.
    if (video.readyState === HTMLMediaElement.HAVE_NOTHING) return
    if (!this.#measuring) return this.change({ position: video.currentTime })
    this.#measuring = false
    this.change({ duration: Number.isFinite(video.duration) ? video.duration : 0 })
    video.currentTime = this.#beginning
    if (this.snapshot().playing) this.#play(video)
  }
}
