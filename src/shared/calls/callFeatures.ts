import { isRecord } from '../records.ts'

const serverFeatures = ['withdraw', 'covered', 'delivery', 'code'] as const

export type CallServerFeature = (typeof serverFeatures)[number]

/** What the phone announces when it opens the socket of a call. */
export const callStartFeatures = (role?: string) => ({
  progress: true as const,
  withdraw: true as const,
  ...((role === 'code' || role === 'assistant') && { role: 'code' as const }),
})

/** What the call server announces in its answer, as far as the phone knows it. */
export function callServerFeatures(readyMessage: unknown): ReadonlySet<CallServerFeature> {
  const named = isRecord(readyMessage) && Array.isArray(readyMessage.features) ? readyMessage.features : []
  return new Set(serverFeatures.filter((feature) => named.includes(feature)))
}

/** Opens every line of the log that times a call. */
export const voiceCallLogPrefix = '[voice-call] '
