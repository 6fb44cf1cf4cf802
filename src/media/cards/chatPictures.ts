import { isLocalFileId, type SignedIn } from '#files/relay/chatFiles.ts'
import {
  forgetImageUrl,
  forgetVideoPoster,
  imageUrlFor,
  isHugeImage,
  knownVideoPoster,
  loadVideoPoster,
  resolvedImageUrl,
  stickerUrlFor,
} from '#files/relay/chatMedia.ts'
import { cachedThumbnail, thumbnailFor } from '#files/relay/thumbnails.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { makeVideoPoster } from '../capture/makeVideoPoster.ts'
import type { PictureLoader } from './PictureLoader.ts'
import type { PosterMaker } from './useVideoPoster.ts'

/** The app's controller also tells when the line to the relay is back. */
interface Account extends SignedIn {
  onImStatus?: (listener: (status: string) => void) => () => void
}

function onLine(ctl: Account, retry: () => void) {
  window.addEventListener('online', retry)
  const stop = ctl.onImStatus?.((status) => isLinked(status) && retry())
  return () => {
    window.removeEventListener('online', retry)
    stop?.()
  }
}

/** A picture of the relay's chat files. */
export const chatPicture = (ctl: Account, fileId: string, name: string): PictureLoader => ({
  key: fileId,
  known: () => resolvedImageUrl(fileId),
  load: async () => (await imageUrlFor(ctl, fileId, name)) ?? undefined,
  isHuge: () => isHugeImage(fileId),
  // One that is still being sent lies nowhere else.
  ...(!isLocalFileId(fileId) && { forget: () => forgetImageUrl(fileId) }),
  onChance: (retry) => onLine(ctl, retry),
})

export const chatSticker = (ctl: Account, fileId: string): PictureLoader => ({
  ...chatPicture(ctl, fileId, 'sticker.gif'),
  load: async () => (await stickerUrlFor(ctl, fileId)) ?? undefined,
})

/** A picture of the relay's chat files, no larger than a tile needs it. */
export const chatThumbnail = (ctl: Account, fileId: string, name: string): PictureLoader => ({
  ...chatPicture(ctl, fileId, name),
  known: () => cachedThumbnail(fileId) ?? resolvedImageUrl(fileId),
  async load() {
    const url = await imageUrlFor(ctl, fileId, name)
    return url ? thumbnailFor(url, fileId) : undefined
  },
})

/** Takes a picture out of a video of the relay's chat files; with `stream` only so much comes as that needs. */
export const chatVideoPoster = (ctl: SignedIn, fileId: string, stream = false): PosterMaker => ({
  key: fileId,
  known: () => knownVideoPoster(fileId),
  load: async () => (await loadVideoPoster(ctl, fileId, makeVideoPoster, stream)) ?? undefined,
  forget: () => forgetVideoPoster(fileId),
})
