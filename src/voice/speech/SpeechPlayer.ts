/** One text that is being read. */
export interface Reading {
  pieces: readonly string[]
  /** Ends it at once. */
  signal: AbortSignal
  onState: (state: 'playing' | 'buffering') => void
  /** Something outside the app has paused it. */
  onPaused: () => void
}

/** Speaks texts: the page itself, or the phone's shell. */
export interface SpeechPlayer {
  /** Settles when all was said or the signal came; fails when it can't go on. Called within the tap, if there was one. */
  speak(reading: Reading): Promise<void>
  setRate(rate: number): void
}
