/** Cuts a stream of samples into frames of one size. */
export function frameChunker(onFrame: (frame: Float32Array) => void, size = 320) {
  let rest = new Float32Array(0)
  return {
    push(block: Float32Array) {
      const samples = new Float32Array(rest.length + block.length)
      samples.set(rest)
      samples.set(block, rest.length)
      let at = 0
      for (; at + size <= samples.length; at += size) onFrame(samples.slice(at, at + size))
      rest = samples.slice(at)
    },
    /** Hands on what is left as a last, shorter frame. */
    flush() {
      const last = rest
      rest = new Float32Array(0)
      if (last.length > 0) onFrame(last)
    },
  }
}

/** Samples from -1 to 1 as little-endian 16-bit numbers. */
export function floatToPcm16(samples: Float32Array): Uint8Array {
  const bytes = new Uint8Array(samples.length * 2)
  const view = new DataView(bytes.buffer)
  samples.forEach((sample, at) => {
    const clamped = Math.min(1, Math.max(-1, sample))
    view.setInt16(at * 2, Math.trunc(clamped * (clamped < 0 ? 32768 : 32767)), true)
  })
  return bytes
}
