import { localFlagStore } from '../localFlagStore.ts'

export const ttsPlaybackRates = [0.8, 1, 1.15, 1.3, 1.5] as const
export type TtsPlaybackRate = (typeof ttsPlaybackRates)[number]
export const defaultTtsPlaybackRate: TtsPlaybackRate = 1.15

export const isTtsPlaybackRate = (value: unknown): value is TtsPlaybackRate =>
  (ttsPlaybackRates as readonly unknown[]).includes(value)

/** Whether this phone reads the assistant's replies aloud by itself. */
export const autoReadFlag = localFlagStore('tovra.tts.autoRead', 'tovra-auto-read-changed')

/** Whether this phone reads chat messages aloud by itself. */
export const imAutoReadFlag = localFlagStore('tovra.tts.imAutoRead', 'tovra-im-auto-read-changed')
