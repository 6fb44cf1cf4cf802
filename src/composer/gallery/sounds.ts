/**
 * Synthesizes sound for the gallery: a WAV file built byte by byte, and bar heights for a
 * waveform. The bars are computed on their own, not measured from the sound.
 */
const sampleRate = 8000

/** A spoken rhythm of a few seconds, as a sound file that says how long it is. */
export function babble(seconds: number): Blob {
  // One byte per sample, so 12 seconds take 96,000 bytes after the 44 of the header.
  const count = sampleRate * seconds
  const file = new DataView(new ArrayBuffer(44 + count))
  const text = (at: number, letters: string) => {
    for (let letter = 0; letter < letters.length; letter++)
      file.setUint8(at + letter, letters.charCodeAt(letter))
  }
  text(0, 'RIFF')
  // Counts what follows this field: 96,036 for 12 seconds. WAV numbers are little-endian, hence
  // the true.
  file.setUint32(4, 36 + count, true)
  text(8, 'WAVEfmt ')
  file.setUint32(16, 16, true)
  file.setUint16(20, 1, true)
  file.setUint16(22, 1, true)
  file.setUint32(24, sampleRate, true)
  file.setUint32(28, sampleRate, true)
  file.setUint16(32, 1, true)
  file.setUint16(34, 8, true)
  text(36, 'data')
  file.setUint32(40, count, true)
  for (let at = 0; at < count; at++) {
    const time = at / sampleRate
    const loudness = Math.abs(Math.sin(time * 4)) * 40
    // Unsigned 8-bit silence is 128; swings of up to 40 stay within 88 and 168.
    file.setUint8(44 + at, 128 + loudness * Math.sin(time * 2 * Math.PI * (180 + 60 * Math.sin(time))))
  }
  return new Blob([file.buffer], { type: 'audio/wav' })
}

/**
 * Heights lie between 30 and 230.
 */
export const waveform = Array.from({ length: 64 }, (_, bar) =>
  Math.round(30 + 200 * Math.abs(Math.sin(bar / 3.1) * Math.cos(bar / 9))),
)
