/*
 * Turns text into playable addresses and keeps the user's voice and speed in step with the
 * selected computer. Speech is cached by voice and text, up to 20 addresses. A choice is applied
 * and stored on the phone as unsent, then sent; until a send succeeds, hear doesn't let the
 * computer's values replace it. The reading adapter holds the voice, the speed and the unsent
 * flag, so setTts, hear and the sending all work on that one state.
 */
import { filledText, isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { isTtsPlaybackRate } from '#shared/voice/readAloud.ts'
import type { ControllerAdapters } from '../adapters.ts'
import { readErrorShape } from '../errors.ts'
import type { ControllerLink } from '../link.ts'
import { requestLanguage } from './requestLanguage.ts'
import { timedRequest } from './timedRequest.ts'

export interface SpeechVoice {
  id: string
  name: string
  recommended?: boolean
}

type SpeechAdapters = Pick<
  ControllerAdapters,
  'clock' | 'fetch' | 'playableUrl' | 'reading' | 'setTtsPlaybackRate'
>

const voicesTimeoutMs = 15_000
const synthesisTimeoutMs = 120_000
const cacheLimit = 20

const isSpeechVoice = (voice: unknown): voice is SpeechVoice =>
  isRecord(voice) && typeof voice.id === 'string' && typeof voice.name === 'string'

/** Reading aloud: the voices of the relay, their speech, and the voice and speed that the user chose. */
export class Speech {
  /** Moves with every choice of the user. */
  revision = 0
  /** Playable addresses, oldest first. */
  readonly #speechCache = new Map<string, string>()
  /**
   * Sends still under way. While it isn't zero, hear starts no further one.
   */
  #sends = 0

  constructor(
    private readonly link: Pick<ControllerLink, 'changed' | 'command' | 'httpAuth'>,
    private readonly adapters: SpeechAdapters,
  ) {}

  get ttsVoice() {
    return this.adapters.reading.voice
  }

  get ttsPlaybackRate() {
    return this.adapters.reading.rate
  }

  async listSpeechVoices(): Promise<SpeechVoice[]> {
    const auth = this.link.httpAuth()
    if (!auth) return []
    const headers = { authorization: `Bearer ${auth.token}` }
    return timedRequest(this.adapters.clock, voicesTimeoutMs, async (signal) => {
      const reply = await this.adapters.fetch(`${auth.base}/v1/audio/voices`, { headers, signal })
      if (!reply.ok) throw failureWith(reply.status, '音色目录拉取失败(HTTP {status})')
      const body: unknown = await reply.json()
      // The relay may answer with an object holding voices or with the bare array.
      const voices = isRecord(body) ? body.voices : body
      return Array.isArray(voices) ? voices.filter(isSpeechVoice) : []
    })
  }

  /** Has the text spoken in the chosen voice; the answer is an address that plays. */
  async synthesizeSpeech(text: string): Promise<string> {
    const auth = this.link.httpAuth()
    if (!auth) throw new Error('尚未连接')
    const voice = this.ttsVoice
    // The voice is read once, before the wait, so the audio is stored under the voice it was asked
    // for even if the user picks another meanwhile. With the default voice the key starts with the
    // line break.
    const key = `${voice ?? ''}\n${text}`
    const cached = this.#speechCache.get(key)
    if (cached) return cached
    const audio = await timedRequest(this.adapters.clock, synthesisTimeoutMs, async (signal) => {
      const reply = await this.adapters.fetch(`${auth.base}/v1/audio/speech`, {
        method: 'POST',
        headers: { authorization: `Bearer ${auth.token}`, 'content-type': 'application/json' },
        body: JSON.stringify({ text, ...(voice && { voice }), format: 'mp3' }),
        signal,
      })
      if (!reply.ok) throw await speechError(reply)
      const body: unknown = await reply.json()
      return isRecord(body) ? body.audio : undefined
    })
    if (typeof audio !== 'string' || !audio) throw new Error('语音合成返回为空')
    // Looks again, because an equal request may have finished during the wait. Its address is
    // kept; making a second would overwrite the entry and leave the first without anyone to revoke
    // it.
    return this.#speechCache.get(key) ?? this.#remember(key, base64ToBytes(audio))
  }

  #remember(key: string, audio: Uint8Array<ArrayBuffer>) {
    // A Map iterates in insertion order, so this is the entry made first. Being used again doesn't
    // make an entry younger.
    const [oldest] = this.#speechCache
    // Makes room before adding: with 20 entries one goes and one comes, so the cache stays at 20.
    if (oldest && this.#speechCache.size >= cacheLimit) {
      this.adapters.playableUrl.revoke(oldest[1])
      this.#speechCache.delete(oldest[0])
    }
    const url = this.adapters.playableUrl.create(audio, 'audio/mpeg')
    this.#speechCache.set(key, url)
    return url
  }

  /** Takes the user's choice and lets the selected computer keep it; an empty voice is the default one. */
  setTts(settings: { ttsVoice?: string | undefined; ttsPlaybackRate?: number }) {
    this.revision++
    this.#apply(settings)
    // Has to come after the values are applied, since keep stores them, and before the send, which
    // clears the flag when it succeeds.
    this.adapters.reading.keep(true)
    this.link.changed()
    void this.#send()
  }

  /** Takes what the selected computer has, unless the user has chosen since: then that is what it gets. */
  hear(settings: { ttsVoice?: unknown; ttsPlaybackRate?: unknown }) {
    const { reading } = this.adapters
    if (!reading.isUnsent) {
      this.#apply(settings)
      reading.keep(false)
    } else if (this.#sends === 0) void this.#send()
  }

  async #send() {
    const { reading } = this.adapters
    const { ttsVoice = null, ttsPlaybackRate } = this
    this.#sends++
    try {
      await this.link.command('config.setTts', { ttsVoice, ttsPlaybackRate })
      // The user may have chosen again during the command. If 1.3 was sent and the speed is 1 by
      // now, the choice stays unsent and the later send settles it.
      if (ttsVoice === (reading.voice ?? null) && ttsPlaybackRate === reading.rate) reading.keep(false)
    } catch {
      // It stays on the phone until a computer takes it.
    }
    // Reached after success and failure alike, as the catch swallows the error; otherwise hear
    // would stop trying again.
    this.#sends--
  }

  /** Ignores a speed that isn't offered. */
  #apply(settings: { ttsVoice?: unknown; ttsPlaybackRate?: unknown }) {
    const { reading, setTtsPlaybackRate } = this.adapters
    const rate = settings.ttsPlaybackRate
    // A missing key leaves the voice alone, while a key with an empty value goes back to the
    // default voice.
    if ('ttsVoice' in settings) reading.voice = filledText(settings.ttsVoice)
    // An unchanged speed ends here too, so the player is told of real changes only.
    if (!isTtsPlaybackRate(rate) || rate === reading.rate) return
    reading.rate = rate
    setTtsPlaybackRate(rate)
  }
}

/** Why the relay didn't speak. */
export async function speechError(reply: Response) {
  const { status } = reply
  // A body that isn't JSON counts as no body, so the status alone decides the message.
  const body: unknown = await reply.json().catch(() => undefined)
  const plain = isRecord(body) && typeof body.message === 'string' ? body.message : ''
  const text = readErrorShape(body).message ?? plain
  if (status === 401) return new Error('官方账号登录已过期,请重新登录')
  if (status === 402) return new Error(text || '积分不足,请充值后再试')
  if (status === 501) return new Error('服务端未配置语音合成')
  return text ? new Error(text) : failureWith(status, '语音合成失败(HTTP {status})')
}

/**
 * Translates the pattern first and fills in the number after, so the lookup sees the same text for
 * every status.
 */
const failureWith = (status: number, text: string) =>
  new Error(fillPlaceholders(requestLanguage().tr(text), { status }))
