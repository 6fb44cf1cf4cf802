import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import type { Interpretation } from './Interpretation.ts'
import { type Pair, usualCaptionPairs, usualPairs, usualVoices } from './phrasebook.ts'

/** How the service treats an account. */
export interface InterpretationService {
  pairs: readonly Pair[]
  captionPairs: readonly Pair[]
  voices: readonly string[]
  creditsPerMinute: number
  /** Whether sounds at the microphone count as sentences, for want of somebody who understands them. */
  playsAlong: boolean
  /** It says what it offers, and never begins to listen. */
  isDeaf: boolean
  /** It translates, and doesn't speak. */
  isMute: boolean
  /** It tells nobody what it offers, and says this. */
  refusal: string | undefined
}

export const usualInterpretation: InterpretationService = {
  pairs: usualPairs,
  captionPairs: usualCaptionPairs,
  voices: usualVoices,
  creditsPerMinute: 4,
  playsAlong: true,
  isDeaf: false,
  isMute: false,
  refusal: undefined,
}

export const interpretationsOf = stateOf((_: Account) => ({
  service: { ...usualInterpretation },
  /** All so far, the newest last. */
  sessions: [] as Interpretation[],
}))

export interface Ticket {
  account: Account
  issuedAt: number
  isUsed: boolean
}

export const ticketsOf = stateOf((_: World) => new Map<string, Ticket>())
