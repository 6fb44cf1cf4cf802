/*
 * Answers a message with a picture drawn from the page in its bytes, or with undefined when
 * nothing is left or something throws.
 */
import type { DocThumbnail, DocThumbnailRequest } from './messages.ts'
import { sanitizePageToSvg } from './sanitizePageToSvg.ts'

function thumbnailOf(bytes: Uint8Array): DocThumbnail | undefined {
  try {
    const svg = sanitizePageToSvg(new TextDecoder().decode(bytes))
    return svg ? { kind: 'html', svg } : undefined
  } catch {
    return undefined
  }
}

self.addEventListener('message', ({ data }: MessageEvent<DocThumbnailRequest>) =>
  self.postMessage(thumbnailOf(data.bytes)),
)
