/*
 * Checks each video frame of a call against its announced codec and adds up what came. The order
 * matters: expect names the codec, open switches the camera, and only then does see take frames. A
 * reader for each codec looks into the bytes, and measured gives the totals.
 */
import { ShapeError } from '../../core/shape.ts'
import type { Codec, PhoneMessages } from './phoneMessages.ts'

interface Size {
  width: number
  height: number
}

/** Looks at the pictures of a video call, and measures them. */
export class Eye {
  #codec: Codec | undefined
  #isOpen = false
  #needsKey = true
  #size: Size | undefined
  #frames = 0
  #keys = 0
  #bytes = 0

  expect(codec: Codec) {
    this.#codec = codec
  }

  open(isOpen: boolean) {
    if (!this.#codec) throw new ShapeError('videoState came before videoReady')
    this.#isOpen = isOpen
    // Every switch of the camera asks for a key frame again.
    this.#needsKey = true
  }

  see({ codec, key, d }: PhoneMessages['videoFrame']) {
    if (!this.#codec || !this.#isOpen) throw new ShapeError('videoFrame came while the camera was off')
    // Compares only JPEG with the rest; the bytes are then read by the announced codec.
    if ((codec === 'jpeg') !== (this.#codec === 'jpeg'))
      throw new ShapeError(`videoFrame has the codec ${codec}, not ${this.#codec}`)
    if (this.#needsKey && !key) throw new ShapeError('the first videoFrame must be a key frame')
    this.#needsKey = false
    const read = readers[this.#codec]
    const found = read(d)
    // The sender's key flag has to agree with what the bytes say.
    if (!found || found.isKey !== key)
      throw new ShapeError(`videoFrame is no ${key ? 'key ' : ''}frame of ${this.#codec}`)
    // Only VP8 key frames and JPEG bring a size; otherwise the last one stays.
    this.#size = found.size ?? this.#size
    this.#frames++
    if (key) this.#keys++
    this.#bytes += d.length
  }

  get measured() {
    const { width, height } = this.#size ?? {}
    return {
      codec: this.#codec,
      isOpen: this.#isOpen,
      frames: this.#frames,
      keys: this.#keys,
      bytes: this.#bytes,
      ...(width && { width, height }),
    }
  }
}

interface Frame {
  isKey: boolean
  size?: Size
}

const readers: Record<Codec, (bytes: Buffer) => Frame | undefined> = {
  vp8(bytes) {
    if (bytes.length < 4) return undefined
    // In VP8 a set lowest bit means the frame builds on earlier ones.
    if (bytes[0]! & 1) return { isKey: false }
    if (bytes.length < 10 || bytes.toString('hex', 3, 6) !== '9d012a') return undefined
    // The size takes 14 bits; the mask drops the two scaling bits above.
    return {
      isKey: true,
      size: { width: bytes.readUInt16LE(6) & 0x3fff, height: bytes.readUInt16LE(8) & 0x3fff },
    }
  },

  /** Two bits that mark a frame, two for the profile, one that shows an older frame, then "no key frame". */
  vp9: (bytes) => (bytes[0] !== undefined && bytes[0] >> 6 === 2 ? { isKey: !(bytes[0] & 4) } : undefined),

  /** Units begin with 00 00 01; the fifth kind is a picture that needs no other. */
  h264(bytes) {
    const kinds: number[] = []
    for (let at = bytes.indexOf('000001', 0, 'hex'); at >= 0; at = bytes.indexOf('000001', at + 3, 'hex'))
      kinds.push((bytes[at + 3] ?? 0) & 31)
    // A header byte 0x65 gives 0x65 & 31 = 5, a key picture; 0x41 gives 1.
    return kinds.length > 0 ? { isKey: kinds.includes(5) } : undefined
  },

  jpeg(bytes) {
    if (bytes.readUInt16BE(0) !== 0xffd8) return undefined
    // A segment's length includes its own two bytes but not the marker: at 2 with length 16, the
    // next is at 20.
    for (let at = 2; at + 9 < bytes.length; at += 2 + bytes.readUInt16BE(at + 2)) {
      const marker = bytes[at + 1]!
      // These markers begin a frame header, where the height comes before the width.
      const isFrame = marker >= 0xc0 && marker <= 0xc2
      if (isFrame)
        return {
          isKey: true,
          size: { height: bytes.readUInt16BE(at + 5), width: bytes.readUInt16BE(at + 7) },
        }
    }
    return undefined
  },
}
