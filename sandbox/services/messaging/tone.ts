/**
 * Writes a 44-byte WAV header by hand and puts one unsigned byte per sample behind it.
 */
const rate = 8000

/** A quiet tone that swells and fades, as a WAV file. */
export function tone(seconds: number): Buffer {
  const length = rate * seconds
  const head = Buffer.alloc(44)
  head.write('RIFF')
  head.writeUInt32LE(36 + length, 4)
  head.write('WAVEfmt ', 8)
  head.writeUInt32LE(16, 16)
  head.writeUInt16LE(1, 20)
  head.writeUInt16LE(1, 22)
  head.writeUInt32LE(rate, 24)
  head.writeUInt32LE(rate, 28)
  head.writeUInt16LE(1, 32)
  head.writeUInt16LE(8, 34)
  head.write('data', 36)
  head.writeUInt32LE(length, 40)
  // The product of two sines swings round 128 by at most 60, so levels stay between 68 and 188 and
  // fit a byte.
  const levelAt = (at: number) => 128 + 60 * Math.sin(at / 1500) * Math.sin((at * 2 * Math.PI * 440) / rate)
  return Buffer.concat([head, Buffer.from(Array.from({ length }, (_, at) => levelAt(at)))])
}
