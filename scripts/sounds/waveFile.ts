/**
 * Packs samples into a mono 16-bit PCM WAV file held in memory: 44 bytes of header, then two
 * little-endian bytes for each sample.
 */
export const sampleRate = 24_000

/** Samples from -1 to 1 as a file that every encoder reads. */
export function waveFile(samples: Float32Array): Buffer {
  const bytes = samples.length * 2
  const file = Buffer.alloc(44 + bytes)
  file.write('RIFF', 0)
  file.writeUInt32LE(36 + bytes, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(sampleRate, 24)
  file.writeUInt32LE(sampleRate * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(bytes, 40)
  // Nothing clamps here: a sample clearly beyond 1 makes writeInt16LE throw.
  for (const [at, sample] of samples.entries()) file.writeInt16LE(Math.round(sample * 32_767), 44 + at * 2)
  return file
}
