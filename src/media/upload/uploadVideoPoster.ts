/*
 * Finds a still picture for a video, uploads it, and returns its id with the video's length and
 * dimensions. A video from the phone's library is asked through its handle, any other file is
 * turned into a poster here. Whatever fails costs only details, never the message.
 */
import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import type { HttpAuth } from '#relay/link.ts'
import { videoExtPattern } from '#shared/files/mediaTypes.ts'
import type { VideoDetails } from '#shared/im/fileBodies.ts'
import { fetchLibraryPoster } from '../capture/fetchLibraryPoster.ts'
import { makeVideoPoster } from '../capture/makeVideoPoster.ts'
import { type Attachment, libraryHandleOf, unwrapPickedFile } from '../picker/handles/attachments.ts'
import { uploadWholeFile } from './uploadWholeFile.ts'

const timeoutMs = 60_000

/** What a chat shows of a video before it is played; a video goes without it where it can't be had. */
export async function uploadVideoPoster(
  attachment: Attachment,
  auth: () => HttpAuth | null,
  transport?: UploadTransport,
): Promise<VideoDetails | undefined> {
  const handle = libraryHandleOf(attachment)
  // With a handle its kind decides, and the name counts only without one.
  if (handle ? handle.kind !== 'video' : !videoExtPattern.test(attachment.name)) return undefined
  try {
    const poster = handle
      ? await fetchLibraryPoster(handle)
      : await makeVideoPoster(unwrapPickedFile(attachment) as File)
    if (!poster) {
      // Without a poster a library video can still show its length; unknown sides become 0.
      const { durationMs, h: height = 0, w: width = 0 } = handle ?? {}
      return durationMs ? { durationMs, width, height } : undefined
    }
    const { bytes, ...details } = poster
    const thumb = await uploadWholeFile({
      auth,
      file: bytes,
      name: 'poster.jpg',
      timeoutMs,
      retries: false,
      ...(transport && { transport }),
    })
    // If the upload fails, the details go without `thumb`.
    return { ...(thumb.ok && { thumb: thumb.id }), ...details }
  } catch {
    // `uploadAttachment` calls this once the video itself is sent, so an error thrown here would
    // spoil an upload that succeeded.
    return undefined
  }
}
