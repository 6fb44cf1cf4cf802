import { isMicrophoneInUse } from '#media/audio/microphone/openMicrophone.ts'
import { claimAudioPlayer, releaseAudioPlayer } from '#media/audio/player/currentAudio.ts'
import type { HttpAuth } from '#relay/link.ts'
import { aiConsentAccepted, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { Store } from '#shared/Store.ts'
import { autoReadFlag, imAutoReadFlag } from '#shared/voice/readAloud.ts'
import type { SpeechPlayer } from './SpeechPlayer.ts'
import { cleanTextForSpeech, splitForSpeech } from './speakableText.ts'

/** What reading aloud needs of the app's controller. */
export interface SpeechAccount {
  httpAuth(): HttpAuth | null
  readonly ttsVoice: string | undefined
  readonly ttsPlaybackRate: number
  synthesizeSpeech(text: string): Promise<string>
  readonly changes: { subscribe(listener: () => void): () => void }
}

/** The text that is being read. */
interface ReadAloudItem {
  text: string
  /** Its pieces: what is the same to the ear is the same text. */
  key: string
  state: 'loading' | 'playing' | 'buffering'
}

interface View {
  current: ReadAloudItem | undefined
}

/** A text that has begun to be read. */
export interface AutoRead {
  /** True when all of it was read. */
  done: Promise<boolean>
  stop: () => void
}

interface Parts {
  player: SpeechPlayer
  /** The longest piece, and how many there may be. */
  limits: readonly [longest: number, most: number]
}

/** Reads one message at a time. Whatever else makes a sound in the app ends it. */
export class ReadAloud extends Store<View> {
  account: SpeechAccount | undefined
  #end = () => {}
  #listeners = 0
  /** Of those who were asked first, the last one is read to. */
  #wishes = 0

  constructor(private readonly parts: Parts) {
    super({ current: undefined })
  }

  /** Reads for this account from now on; the answer ends that. */
  bind(account: SpeechAccount) {
    this.account = account
    const followRate = () => this.parts.player.setRate(account.ttsPlaybackRate)
    followRate()
    return account.changes.subscribe(followRate)
  }

  /** Reads the text, or stops when it is the one that is being read. Fails when it can't go on. */
  read = async (text: string): Promise<void> => {
    const wish = ++this.#wishes
    const isStop = this.snapshot().current?.key === this.#keyOf(text)
    if (!isStop && !aiConsentAccepted() && !(await ensureAiConsent())) return
    if (wish === this.#wishes) await this.#begin(text).done
  }

  stop = () => this.#end()

  /** From now on somebody listens to whom new texts aren't meant for; the answer ends that. */
  keepQuiet = () => {
    this.#listeners++
    return () => void this.#listeners--
  }

  /** Reads what has just come in, if its reader wants that, is alone and isn't talking. */
  readNew(text: string, scope: 'ai' | 'im'): AutoRead | undefined {
    const wish = scope === 'im' ? imAutoReadFlag : autoReadFlag
    const { current } = this.snapshot()
    if (!aiConsentAccepted() || !wish.get() || this.#listeners > 0 || isMicrophoneInUse()) return undefined
    if (!cleanTextForSpeech(text)) return undefined
    if (current && (scope === 'im' || current.key === this.#keyOf(text))) return undefined
    const { done, stop } = this.#begin(text)
    const forgetWish = wish.subscribe((isWanted) => {
      if (!isWanted) stop()
    })
    return { done: done.catch(() => false).finally(forgetWish), stop }
  }

  #piecesOf = (text: string) => splitForSpeech(text, ...this.parts.limits)

  #keyOf = (text: string) => this.#piecesOf(text).join('\n')

  #begin(text: string): AutoRead {
    const pieces = this.#piecesOf(text)
    const isOver = (done: Promise<boolean>) => ({ done, stop: () => {} })
    if (pieces.length === 0) return isOver(Promise.resolve(true))
    const key = pieces.join('\n')
    const before = this.snapshot().current
    this.stop()
    if (before?.key === key) return isOver(Promise.resolve(false))
    if (!this.account?.httpAuth()) return isOver(Promise.reject(new Error('尚未连接')))

    const ended = new AbortController()
    const { signal } = ended
    const stop = () => {
      if (signal.aborted) return
      ended.abort()
      releaseAudioPlayer(sound)
      this.change({ current: undefined })
    }
    const sound = { pause: stop }
    this.#end = stop
    this.change({ current: { text, key, state: 'loading' } })
    claimAudioPlayer(sound)
    const onState = (state: ReadAloudItem['state']) => {
      if (!signal.aborted) this.change({ current: { text, key, state } })
    }
    const speak = async () => {
      try {
        await this.parts.player.speak({ pieces, signal, onState, onPaused: stop })
        return !signal.aborted
      } catch (error) {
        if (signal.aborted) return false
        throw error
      } finally {
        stop()
      }
    }
    return { done: speak(), stop }
  }
}
