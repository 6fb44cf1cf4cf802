import { definedFields } from '../definedFields.ts'
import { lastSegment } from '../files/paths.ts'
import { givenText, isRecord } from '../records.ts'
import { isHttpUrl } from '../text/autolinks.ts'
import { firstCodePoints } from '../text/codePoints.ts'

/** Describes a picture, a sound or a video of a message without carrying it. */
export interface MediaItem {
  kind: string
  /** Id of a chat file; "." and ".." are possible and must not get into a path. */
  fileId?: string
  url?: string
  name?: string
}

export interface MediaSource {
  source?: string
  path?: string
  url?: string
  name?: string
}

/** One line without control characters, cut to the limit. */
export const cleanName = (name: string, max: number) =>
  firstCodePoints(name.replace(/(?![\u0080-\u009f])\p{Cc}/gu, ' ').trim(), max)

const nameIn = (reference: string) => lastSegment(reference.split(/[?#]/, 1)[0]!)

export function mediaSourceItem(kind: string, { source, path, url, name }: MediaSource): MediaItem {
  const reference = (source ?? path ?? '').trim()
  const chatFile = /^(?:im|imfile):([A-Za-z0-9._-]{1,120})(?:\s+(.*))?$/s.exec(reference)
  const link = url?.trim() || (/^https?:\/\//i.test(reference) ? reference : '')
  const validUrl = link.length <= 1000 && isHttpUrl(link) ? link : undefined
  const referenceName = chatFile
    ? (chatFile[2] ?? '').trim()
    : reference.startsWith('data:')
      ? ''
      : nameIn(reference)
  const shownName = nameIn(name?.trim() ?? '') || referenceName || nameIn(validUrl ?? '')
  return definedFields({
    kind,
    fileId: chatFile?.[1],
    url: validUrl,
    name: cleanName(shownName, 200) || undefined,
  })
}

/** A message part with media, as far as it is read here. */
interface MediaBlock extends MediaSource {
  type: string
  hidden?: boolean
  images?: readonly (MediaSource & { hidden?: boolean })[]
  details?: unknown
}

/** The media of a reply in the order of its parts. */
export const messageMediaItems = (blocks: readonly MediaBlock[]): MediaItem[] =>
  blocks.flatMap((block) => {
    const { type, source, name } = block
    if (type === 'image') return block.hidden ? [] : [mediaSourceItem('image', { source, name })]
    if (type === 'audio') return [mediaSourceItem('audio', { source, name })]
    return type === 'tool_result' ? toolMedia(block) : []
  })

function toolMedia({ images = [], details }: MediaBlock): MediaItem[] {
  const shown = images.filter((image) => !image.hidden)
  const pictures = shown.map(({ source, name }) => mediaSourceItem('image', { source, name }))
  if (!isRecord(details) || details.kind !== 'media' || details.mediaType !== 'video') return pictures
  const video = { path: givenText(details.path), url: givenText(details.url), name: givenText(details.name) }
  return [...pictures, mediaSourceItem('video', video)]
}
