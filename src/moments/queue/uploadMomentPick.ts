import { rememberImageUrl } from '#files/relay/chatMedia.ts'
import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import { thumbnailFor } from '#files/relay/thumbnails.ts'
import { tr } from '#i18n/locale.ts'
import { uploadAttachment } from '#media/upload/uploadAttachment.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { MomentVideoMeta } from '../records/moment.ts'
import type { MomentPick } from './picks.ts'

export type UploadedPick =
  { fileId: string; video?: MomentVideoMeta } | { fileId?: undefined; error: string; isUnreadable?: boolean }

export interface PickUpload {
  pick: MomentPick
  auth: () => HttpAuth | null
  signal: AbortSignal
  transport?: UploadTransport
}

/** Brings a photo or video of a post to the relay. */
export async function uploadMomentPick({ pick, ...upload }: PickUpload): Promise<UploadedPick> {
  const { key, kind, media } = pick
  let photo: File | undefined
  const sent = await uploadAttachment({
    ...upload,
    attachment: media,
    body: { fileId: '', name: media.name, size: media.size ?? 0 },
    key: `moment:${key}`,
    onProgress: () => {},
    onRead: (file) => {
      photo = file
    },
  })
  if (!sent.ok) {
    const isUnreadable = sent.notice !== undefined
    return { error: sent.error || tr('读不到文件内容,换一张试试'), isUnreadable }
  }
  const { fileId, video } = sent.body
  // Once the post is out, its photos show at once: neither fetched from the relay nor made small only then.
  if (photo && kind === 'image') {
    const url = URL.createObjectURL(photo)
    rememberImageUrl(fileId, Promise.resolve(url))
    void thumbnailFor(url, fileId)
  }
  return kind === 'video' ? { fileId, video: { durationMs: 0, width: 0, height: 0, ...video } } : { fileId }
}
