import type { PickedMedia } from '../picker/handles/PickedMedia.ts'
import type { VideoPoster } from './makeVideoPoster.ts'

const posterSide = 720

/** The picture that the phone shows for a video of its library. */
export async function fetchLibraryPoster({
  previewUrl,
  durationMs = 0,
  w: width = 0,
  h: height = 0,
}: PickedMedia): Promise<VideoPoster | undefined> {
  if (!previewUrl) return undefined
  const url = new URL(previewUrl)
  url.searchParams.set('s', String(posterSide))
  const bytes = await fetch(url)
    .then((reply) => (reply.ok ? reply.blob() : undefined))
    .catch(() => undefined)
  return bytes?.size ? { bytes, durationMs, width, height } : undefined
}
