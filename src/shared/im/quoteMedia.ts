import { definedFields } from '../definedFields.ts'
import { fileKindOf, type ImFileBody } from './fileBodies.ts'
import type { ImQuoteMedia } from './quotes.ts'

/** What a quote tells of the file in the message that it quotes. */
export function quoteMediaOf({ voice, fileId, name, size, video, durationMs }: ImFileBody): ImQuoteMedia {
  const kind = fileKindOf({ name, voice })
  const length = video?.durationMs || durationMs
  return definedFields({
    kind: kind === 'sticker' ? 'image' : kind,
    fileId,
    name,
    size,
    thumb: video?.thumb,
    durationMs: length && length > 0 ? length : undefined,
  })
}
