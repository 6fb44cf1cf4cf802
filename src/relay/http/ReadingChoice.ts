import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { defaultTtsPlaybackRate, isTtsPlaybackRate, type TtsPlaybackRate } from '#shared/voice/readAloud.ts'

const keyOf = (account: string) => `tovra.reading${JSON.stringify([account])}`

/** How texts are read to an account. Its computers keep that; the phone too, for there may be none just then. */
export class ReadingChoice {
  /** Undefined stands for the relay's default voice. */
  voice: string | undefined
  rate: TtsPlaybackRate = defaultTtsPlaybackRate
  /** The user has chosen this, and no computer has taken it yet. */
  isUnsent = false
  #account = ''

  constructor(private readonly store?: Pick<KeyValueStore, 'get' | 'set'>) {}

  /** Brings back what this account had chosen. */
  follow(account: string) {
    if (account === this.#account) return
    const kept = parseJson(this.store?.get(keyOf(account)) ?? '')
    const { voice, rate, isUnsent } = isRecord(kept) ? kept : {}
    this.#account = account
    this.voice = filledText(voice)
    this.rate = isTtsPlaybackRate(rate) ? rate : defaultTtsPlaybackRate
    this.isUnsent = isUnsent === true
  }

  keep(isUnsent: boolean) {
    const { voice, rate } = this
    this.isUnsent = isUnsent
    this.store?.set(keyOf(this.#account), JSON.stringify({ voice, rate, isUnsent }))
  }
}
