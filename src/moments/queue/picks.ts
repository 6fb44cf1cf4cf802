import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import type { MomentVideoMeta } from '../records/moment.ts'

/** A photo or video of a post that isn't out yet. */
export interface MomentPick {
  /** Names the file for as long as the post isn't out, so that an upload that broke off goes on. */
  key: string
  kind: 'image' | 'video'
  media: PickedMedia
  /** Shows it; of a video, a picture of it. */
  url?: string
  /** The address was made here and is given back here. */
  isOwnUrl?: true
  /** The relay has it: it is never sent again. */
  fileId?: string
  video?: MomentVideoMeta
}

export function pickOf(media: PickedMedia, key: string): MomentPick {
  const pick = { key, kind: media.kind, media }
  const url = media.kind === 'video' ? media.thumbUrl : (media.previewUrl ?? media.thumbUrl)
  if (url) return { ...pick, url }
  return media.file && media.kind === 'image' ? withOwnUrl(pick, media.file) : pick
}

export const withOwnUrl = (pick: MomentPick, picture: Blob): MomentPick => ({
  ...pick,
  url: URL.createObjectURL(picture),
  isOwnUrl: true,
})

export function releasePicks(picks: readonly MomentPick[]) {
  for (const { isOwnUrl, media, url } of picks) {
    media.release()
    if (isOwnUrl && url) URL.revokeObjectURL(url)
  }
}
