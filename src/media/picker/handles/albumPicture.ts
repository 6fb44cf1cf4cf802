import { mediaLibraryPlugin } from '#platform/plugins/mediaLibrary.ts'
import { mediaItemUrl } from '../library/mediaUrls.ts'
import type { PickedMedia } from './PickedMedia.ts'

const side = 720

/**
 * Shows what was picked in an earlier run of the app, whose addresses are gone. The phone has a picture at hand, of
 * videos too, so nothing is read as a whole.
 */
export async function albumPicture({ album }: PickedMedia): Promise<Blob | undefined> {
  const plugin = mediaLibraryPlugin()
  if (!album || !plugin) return undefined
  const { mediaBase, sessionId } = await plugin.openSession({ kinds: album.kind, first: 1 })
  if (!sessionId) return undefined
  try {
    const reply = await fetch(mediaItemUrl(mediaBase, 'p', album, side))
    return reply.ok ? await reply.blob() : undefined
  } finally {
    plugin.closeSession({ sessionId }).catch(() => {})
  }
}

export async function albumPictureUrl(picked: PickedMedia): Promise<string> {
  const picture = await albumPicture(picked)
  if (!picture) throw new Error('no picture')
  return URL.createObjectURL(picture)
}
