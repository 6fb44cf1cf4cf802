import { filledText, isRecord, readRows } from '#shared/records.ts'
import { directionOf, type LanguagePair } from '../languagePairs.ts'

/** What a relay interprets, and for how much. */
export interface InterpretationCapabilities {
  pairs: readonly LanguagePair[]
  /** The line about the price, in the user's language. */
  price: string
  /** Voices that translations can be given. */
  voices: readonly string[]
  /** Under it the phone keeps what was chosen here; without it nothing is kept. */
  scope: string | undefined
}

export function readCapabilities(reply: unknown, base: string): InterpretationCapabilities | undefined {
  const { pairs, captionPairs, price, publicVoices, preferenceScope } = isRecord(reply) ? reply : {}
  if (!Array.isArray(pairs) || typeof price !== 'string' || !price.trim()) return undefined
  const known = readRows(pairs, readPair)
  const captions = readRows(captionPairs, readPair).filter(
    ({ source, target }) => !directionOf(known, source, target),
  )
  const isScope = typeof preferenceScope === 'string' && /^[\da-f]{64}$/.test(preferenceScope)
  return {
    pairs: [...known, ...captions.map((pair) => ({ ...pair, mode: 's2t' }))],
    price,
    voices: readRows(publicVoices, filledText),
    scope: isScope ? `${new URL(base).origin}/${preferenceScope}` : undefined,
  }
}

export function readPair(pair: unknown): LanguagePair | undefined {
  if (!isRecord(pair)) return undefined
  const { source, target } = pair
  return typeof source === 'string' && typeof target === 'string' ? { ...pair, source, target } : undefined
}
