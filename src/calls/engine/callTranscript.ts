/** One side's words in a call. */
export interface CallTranscriptTurn {
  who: 'user' | 'peer'
  text: string
  /** The time of day, in ms. */
  at: number
  /** How long the call had lasted, in ms. */
  ms?: number
  turnId?: string
  /** Taken from words that were still being recognised; their final text replaces it. */
  provisional?: true
}

/** What has been said in a call so far. A new object each time something changes. */
export interface CallTranscript {
  turns: readonly CallTranscriptTurn[]
  /** The user's words that are still being recognised. */
  pending: string
  pendingId?: string
}
