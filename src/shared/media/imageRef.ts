import { hasOnlyKeys, isNumberBetween, isRecord } from '../records.ts'

/** Names an image that was uploaded to a computer. */
export interface ImageRef {
  kind: 'image-ref'
  version: 1
  /** The upload's id, "-" and the image's place in that upload. */
  id: string
  sha256: string
  size: number
  mediaType: ImageRefMediaType
  name?: string
}

export const imageRefMediaTypes = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'] as const
type ImageRefMediaType = (typeof imageRefMediaTypes)[number]

/** Most images in one upload, and so in one message. */
export const imageRefLimit = 99
export const imageRefMaxBytes = 32 * 1024 * 1024
export const imageUploadMaxTotalBytes = 128 * 1024 * 1024
export const imageUploadChunkBytes = 1024 * 1024

/** What a computer's error says somewhere when an upload fails, by cause. */
export const imageUploadErrors = {
  busy: 'too many active uploads',
  quota: 'owner quota exceeded',
  notWritable: 'upload not writable',
  notFinishable: 'upload not finishable',
  notFound: 'upload not found',
} as const

const fields = ['kind', 'version', 'id', 'sha256', 'size', 'mediaType', 'name']
const nameMaxLength = 1024

export function validateImageRef(value: unknown): ImageRef | undefined {
  if (!isRecord(value) || !hasOnlyKeys(value, fields)) return
  const { kind, version, id, sha256, size, mediaType, name } = value
  if (kind !== 'image-ref' || version !== 1) return
  const place = typeof id === 'string' && /^[a-f0-9]{64}-(0|[1-9][0-9]*)$/.exec(id)?.[1]
  if (!place || Number(place) >= imageRefLimit) return
  if (typeof sha256 !== 'string' || !/^[a-f0-9]{64}$/.test(sha256)) return
  if (!Number.isSafeInteger(size) || !isNumberBetween(size, 1, imageRefMaxBytes)) return
  const type = imageRefMediaTypes.find((known) => known === mediaType)
  if (!type || (name !== undefined && !isFileName(name))) return
  return {
    kind,
    version,
    id: id as string,
    sha256,
    size,
    mediaType: type,
    ...(name !== undefined && { name }),
  }
}

const isFileName = (name: unknown): name is string =>
  typeof name === 'string' && name !== '' && name.length <= nameMaxLength && !name.includes('\0')
