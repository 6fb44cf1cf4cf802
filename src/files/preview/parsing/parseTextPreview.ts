/*
 * Reads a text file, or only its first `cutBytes` if it is to be cut, and decodes it together with
 * the name of its encoding.
 */
import { filePreviewLimits } from '#shared/files/filePreview.ts'
import { decodePreviewText } from './decodePreviewText.ts'
import type { TextPreview } from './messages.ts'

const cutBytes = filePreviewLimits.text.full
const searchBytes = 4095
const lineFeed = 10

interface Options {
  kind: 'text' | 'markdown'
  truncate: boolean
}

export async function parseTextPreview(file: Blob, { kind, truncate }: Options): Promise<TextPreview> {
  // A file that fits is read whole and not called truncated, even if the request allows a cut.
  const truncated = truncate && file.size > cutBytes
  const bytes = new Uint8Array(await (truncated ? file.slice(0, cutBytes) : file).arrayBuffer())
  const { text, ...decoding } = decodePreviewText(truncated ? bytes.subarray(0, lastLineEnd(bytes)) : bytes)
  return { kind, text, ...decoding, truncated }
}

/** Ends a text that is cut with a whole line, when there is one near its end. */
function lastLineEnd(bytes: Uint8Array) {
  // The result is an exclusive end, so the line feed itself stays. One further back than the last
  // 4,095 bytes is ignored, lest too much text be lost.
  const last = bytes.lastIndexOf(lineFeed)
  return last > Math.max(0, bytes.length - 1 - searchBytes) ? last + 1 : bytes.length
}
