const patienceMs = 1300

export interface ToneReading {
  now: number
  /** How many requests of the speech service wait for their answers. */
  open: number
  isPlaying: boolean
  isUserSpeaking: boolean
}

/** What the waiting tone should do, and since when nobody has said a word while something is under way. */
export function waitingToneStep(
  { now, open, isPlaying, isUserSpeaking }: ToneReading,
  quietSince: number | undefined,
): { action: 'start' | 'hold' | 'stop'; quietSince?: number } {
  if (open === 0 || isPlaying || isUserSpeaking) return { action: 'stop' }
  const since = quietSince ?? now
  return { action: now - since >= patienceMs ? 'start' : 'hold', quietSince: since }
}
