/*
 * Gets a poster for a library video without decoding the video: from its preview URL, asked for
 * with `s` set to 720, or from `albumPicture` when it has none.
 */
import { albumPicture } from '../picker/handles/albumPicture.ts'
import type { PickedMedia } from '../picker/handles/PickedMedia.ts'
import type { VideoPoster } from './makeVideoPoster.ts'

const posterSide = 720

async function fetchPreview(previewUrl: string) {
  const url = new URL(previewUrl)
  url.searchParams.set('s', String(posterSide))
  const reply = await fetch(url)
  return reply.ok ? reply.blob() : undefined
}

/** The picture that the phone shows for a video of its library. */
export async function fetchLibraryPoster(picked: PickedMedia): Promise<VideoPoster | undefined> {
  const { durationMs = 0, h: height = 0, previewUrl, w: width = 0 } = picked
  const bytes = await (previewUrl ? fetchPreview(previewUrl) : albumPicture(picked)).catch(() => undefined)
  // An empty blob counts as no picture, as a failed fetch does; unknown durations and sides are 0.
  return bytes?.size ? { bytes, durationMs, width, height } : undefined
}
