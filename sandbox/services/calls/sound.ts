export const soundRate = 24_000

const syllableMs = 180
/** How strong each overtone is, in the vowels that come up. */
const vowels = [
  [1, 0.7, 0.5, 0.5, 0.25, 0.12],
  [1, 0.35, 0.12, 0.08, 0.2, 0.2],
  [0.9, 0.8, 0.3, 0.1, 0.05, 0.03],
]

/**
 * Words as they sound: each character is a syllable with a vowel and a pitch of its own, marks are pauses. With a
 * higher `speed` everybody talks faster.
 */
export function soundOf(text: string, pitch: number, speed = 1, rate = soundRate): Float32Array {
  const length = Math.round((rate * syllableMs) / 1000 / speed)
  const sound = new Float32Array(length * [...text].length)
  let at = 0
  for (const character of text) {
    if (/[\p{L}\p{N}]/u.test(character))
      sing(sound.subarray(at, at + length), character.codePointAt(0)!, pitch, rate)
    at += length
  }
  return sound
}

function sing(syllable: Float32Array, character: number, pitch: number, rate: number) {
  const overtones = vowels[character % vowels.length]!
  const tone = pitch * 2 ** (((character % 7) - 3) / 12)
  const edge = Math.min(rate / 50, syllable.length / 4)
  for (let i = 0; i < syllable.length; i++) {
    const phase = (2 * Math.PI * tone * i) / rate
    const loudness = Math.min(1, i / edge, (syllable.length - i) / edge) * 0.16
    syllable[i] = overtones.reduce((sum, part, n) => sum + part * Math.sin(phase * (n + 1)), 0) * loudness
  }
}

export type SoundFormat = 's16' | 'f32'

export function encodeSound(sound: Float32Array, format: SoundFormat): string {
  const bytes = Buffer.alloc(sound.length * (format === 's16' ? 2 : 4))
  sound.forEach((sample, i) => {
    if (format === 's16') bytes.writeInt16LE(Math.round(sample * 32_767), i * 2)
    else bytes.writeFloatLE(sample, i * 4)
  })
  return bytes.toString('base64')
}
