const frameBytes = 104
const mainDataAt = 4 + 17
/** One frame of 32 kbit/s, 44.1 kHz, mono lasts 26 ms; a syllable has so many. */
const syllableFrames = 7
/** How loud a tone is; 210 would be the loudest. */
const gain = 200

/** Writes numbers bit by bit, the highest first. */
class Bits {
  #at: number

  constructor(
    private readonly bytes: Buffer,
    startByte: number,
  ) {
    this.#at = startByte * 8
  }

  write(value: number, length: number) {
    for (let bit = length - 1; bit >= 0; bit--, this.#at++)
      if ((value >> bit) & 1) this.bytes[this.#at >> 3]! |= 0x80 >> (this.#at & 7)
  }
}

/** A frame of an MP3 with one tone, or without any. Each of the two halves of a frame is coded on its own. */
function frame(line: number | undefined) {
  const bytes = Buffer.alloc(frameBytes)
  bytes.set([0xff, 0xfb, 0x10, 0xc4])
  if (line === undefined) return bytes
  const about = new Bits(bytes, 4)
  const sound = new Bits(bytes, mainDataAt)
  // Lines come in pairs: one bit for each empty pair, then the one with the tone and its sign.
  const emptyPairs = line >> 1
  const [code, length] = line % 2 ? [0b0010, 4] : [0b010, 3]
  about.write(0, 18)
  for (const _half of [0, 1]) {
    about.write(emptyPairs + length, 12)
    about.write(emptyPairs + 1, 9)
    about.write(gain, 8)
    about.write(0, 5)
    about.write(0b00001_00001_00001, 15)
    about.write(0, 10)
    for (let pair = 0; pair < emptyPairs; pair++) sound.write(1, 1)
    sound.write(code, length)
  }
  return bytes
}

const silent = frame(undefined)

/** Something that one can hear being read: each character is a syllable of its own pitch, marks are pauses. */
export function babble(text: string) {
  const syllables = [...text].map((character) => {
    const isWord = /[\p{L}\p{N}]/u.test(character)
    const tone = frame(isWord ? 3 + (character.codePointAt(0)! % 9) : undefined)
    return Buffer.concat([...Array.from({ length: syllableFrames - 1 }, () => tone), silent])
  })
  return Buffer.concat([silent, ...syllables])
}
