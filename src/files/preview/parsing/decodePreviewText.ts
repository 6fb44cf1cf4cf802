interface DecodedText {
  text: string
  encoding: string
  /** Some bytes stand for no character. */
  lossy: boolean
}

const marks: readonly [encoding: string, mark: readonly number[]][] = [
  ['utf-8', [0xef, 0xbb, 0xbf]],
  ['utf-16le', [0xff, 0xfe]],
  ['utf-16be', [0xfe, 0xff]],
]

const sampleBytes = 1024
const broken = /\ufffd/g
const foreign = /[^\0-\x7f\ufffd]/g

/** Reads a text whose encoding nobody tells: by its mark, else as UTF-8, else as Chinese files of old were written. */
export function decodePreviewText(bytes: Uint8Array): DecodedText {
  const marked = marks.find(([, mark]) => mark.every((byte, index) => bytes[index] === byte))?.[0]
  const encoding = marked ?? wideEncoding(bytes.subarray(0, sampleBytes))
  if (encoding) return loose(bytes, encoding)
  const strict = strictly(bytes, 'utf-8')
  if (strict) return strict
  const utf8 = loose(bytes, 'utf-8')
  const count = (pattern: RegExp) => utf8.text.match(pattern)?.length ?? 0
  if (count(foreign) > 10 * count(broken)) return utf8
  return strictly(bytes, 'gb18030') ?? loose(bytes, count(foreign) ? 'utf-8' : 'windows-1252')
}

/** UTF-16 without a mark has a zero in every other byte wherever the text is Latin. */
function wideEncoding(sample: Uint8Array) {
  const zeros = [0, 0]
  sample.forEach((byte, index) => {
    if (byte === 0) zeros[index % 2]!++
  })
  const [even, odd] = zeros as [number, number]
  const most = sample.length / 2
  if (odd > 0.4 * most && even < 0.05 * most) return 'utf-16le'
  if (even > 0.4 * most && odd < 0.05 * most) return 'utf-16be'
}

/** A text that was cut may end within a character, which is left out: hence `stream`. */
const options = { stream: true }

function strictly(bytes: Uint8Array, encoding: string): DecodedText | undefined {
  try {
    return { text: new TextDecoder(encoding, { fatal: true }).decode(bytes, options), encoding, lossy: false }
  } catch {
    return undefined
  }
}

function loose(bytes: Uint8Array, encoding: string): DecodedText {
  const text = new TextDecoder(encoding).decode(bytes, options)
  return { text, encoding, lossy: text.includes('\ufffd') }
}
