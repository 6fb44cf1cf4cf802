import { base64ToBytes } from '#shared/text/base64.ts'

export type PcmFormat = 's16' | 'f32'

const sampleBytes = { s16: 2, f32: 4 }

/** Makes samples from -1 to 1 of little-endian bytes. A sample that is cut in two waits for its other half. */
export class PcmDecoder {
  #rest = new Uint8Array(0)

  constructor(private readonly format: PcmFormat) {}

  decode(bytes: Uint8Array): Float32Array<ArrayBuffer> {
    const whole = new Uint8Array(this.#rest.length + bytes.length)
    whole.set(this.#rest)
    whole.set(bytes, this.#rest.length)
    const count = Math.floor(whole.length / sampleBytes[this.format])
    this.#rest = whole.slice(count * sampleBytes[this.format])
    return this.format === 's16'
      ? Float32Array.from(new Int16Array(whole.buffer, 0, count), (sample) => sample / 32768)
      : new Float32Array(whole.buffer, 0, count).map((sample) => (Number.isFinite(sample) ? sample : 0))
  }

  reset() {
    this.#rest = new Uint8Array(0)
  }
}

/** Reads chunks of base64 in either format. */
export function pcmChunkDecoder() {
  const decoders = { s16: new PcmDecoder('s16'), f32: new PcmDecoder('f32') }
  return {
    decode: (chunk: string, format: PcmFormat = 'f32') => decoders[format].decode(base64ToBytes(chunk)),
    reset() {
      decoders.s16.reset()
      decoders.f32.reset()
    },
  }
}
