import type { AudioEvent } from './watchAudioGraph.ts'

/** Diagnostics never disturb a call: whoever hears of them may fail. */
export const undisturbed =
  (onEvent: AudioEvent | undefined): AudioEvent =>
  (name, value) => {
    try {
      onEvent?.(name, value)
    } catch {
      // The call goes on.
    }
  }
