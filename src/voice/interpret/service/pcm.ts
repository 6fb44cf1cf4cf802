import { wavHeader } from '#media/audio/wav.ts'

/** All sound of an interpretation: mono, 16-bit, little-endian. */
export const pcmSampleRate = 16_000
export const pcmBytesPerMs = 32

/** A file that any player plays, of pieces with so many bytes in all. */
export const pcmToWav = (pieces: readonly Uint8Array<ArrayBuffer>[], bytes: number) =>
  new Blob([wavHeader(bytes, pcmSampleRate), ...pieces], { type: 'audio/wav' })
