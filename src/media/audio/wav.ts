/**
 * Builds the 44-byte header of an uncompressed WAV file from the length of its sound, which must
 * therefore be known beforehand.
 */
export const wavHeaderBytes = 44

/** What stands in front of mono 16-bit sound in a WAV file. */
export function wavHeader(dataBytes: number, sampleRate: number) {
  const header = new Uint8Array(wavHeaderBytes)
  const view = new DataView(header.buffer)
  const put = (at: number, text: string) => header.set(new TextEncoder().encode(text), at)
  put(0, 'RIFF')
  // Counts what follows these first 8 bytes: the other 36 of the header, then the sound.
  view.setUint32(4, 36 + dataBytes, true)
  put(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, sampleRate, true)
  // Bytes per second, at two bytes a sample: 16,000 samples make 32,000.
  view.setUint32(28, sampleRate * 2, true)
  view.setUint16(32, 2, true)
  view.setUint16(34, 16, true)
  put(36, 'data')
  view.setUint32(40, dataBytes, true)
  return header
}
