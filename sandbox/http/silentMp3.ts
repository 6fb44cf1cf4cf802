const frameBytes = 104
const frameMs = 26.12

/** A playable MP3 without a sound: frames of 32 kbit/s, 44.1 kHz, mono, whose content is all zeros. */
export function silentMp3(durationMs: number) {
  const frame = Buffer.alloc(frameBytes)
  frame.set([0xff, 0xfb, 0x10, 0xc4])
  return Buffer.concat(Array.from({ length: Math.max(1, Math.ceil(durationMs / frameMs)) }, () => frame))
}
