/*
 * Lets callers treat a plain File and a picked item alike when they ask for size, type or bytes. A
 * handle that merely wraps a browser's File is unwrapped to that File before it is opened, so its
 * own chunkSource isn't asked. Releasing and cancelling reach the handle itself and do nothing for
 * a plain File.
 */
import type { ChunkSource } from '#files/chunkSource.ts'
import { imageExtPattern, videoExtPattern } from '#shared/files/mediaTypes.ts'
import type { PickedMedia, ReadFailure } from './PickedMedia.ts'

/** What a message carries: a plain file, or something that was picked. */
export type Attachment = File | PickedMedia

export const isPickedMedia = (x: unknown): x is PickedMedia =>
  typeof x === 'object' && x !== null && !(x instanceof Blob) && 'readFile' in x

/** The file that a browser's chooser gave, else the attachment itself. */
export const unwrapPickedFile = (x: Attachment): Attachment =>
  isPickedMedia(x) && x.source === 'file' && x.file ? x.file : x

export function libraryHandleOf(x: Attachment): PickedMedia | undefined {
  const attachment = unwrapPickedFile(x)
  return isPickedMedia(attachment) ? attachment : undefined
}

const attachmentName = (x: Attachment) => x.name

/**
 * 0 also stands for a size that isn't known.
 */
export const attachmentSize = (x: Attachment) => (isPickedMedia(x) ? (x.file?.size ?? x.size ?? 0) : x.size)

/**
 * || rather than ??, because a File of unknown type has an empty type.
 */
export const attachmentMime = (x: Attachment) => (isPickedMedia(x) ? x.file?.type || x.mime : x.type)

export const isImageAttachment = (x: Attachment) =>
  libraryHandleOf(x)?.kind === 'image' ||
  attachmentMime(x).startsWith('image/') ||
  imageExtPattern.test(attachmentName(x))

/**
 * For a handle its kind decides alone; type and name count only for a plain File.
 */
export const isVideoAttachment = (x: Attachment) =>
  isPickedMedia(x)
    ? x.kind === 'video'
    : x.type.startsWith('video/') || videoExtPattern.test(attachmentName(x))

type OpenedSource = { ok: true; source: File | ChunkSource; name: string; type: string; size: number }

/** For sending it in parts. */
export async function openChunkSource(x: Attachment): Promise<OpenedSource | ReadFailure> {
  const attachment = unwrapPickedFile(x)
  // A File is its own source and can't fail here.
  const read = isPickedMedia(attachment)
    ? await attachment.chunkSource()
    : { ok: true as const, source: attachment }
  if (!read.ok) return read
  const { source } = read
  return { ok: true, source, name: source.name, type: source.type, size: source.size }
}

export const releaseAttachment = (x: Attachment) => {
  if (isPickedMedia(x)) x.release()
}

export const cancelAttachment = (x: Attachment) => {
  if (!isPickedMedia(x)) return
  x.cancel()
  x.release()
}
