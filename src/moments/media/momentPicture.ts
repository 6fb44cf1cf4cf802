import type { SignedIn } from '#files/relay/chatFiles.ts'
import { cachedThumbnail } from '#files/relay/thumbnails.ts'
import { chatThumbnail } from '#media/cards/chatPictures.ts'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import type { MomentImage } from '../records/moment.ts'

export const imageNameOf = ({ name = 'image.jpg' }: MomentImage) => name

/** A picture of the relay's files, no larger than a tile needs it. */
export const momentPicture = (ctl: SignedIn, file: string, name: string): PictureLoader => ({
  ...chatThumbnail(ctl, file, name),
  known: () => cachedThumbnail(file),
})

/** What shows an image or a video in small; nothing for a video without a picture. */
export const previewOf = (ctl: SignedIn, image: MomentImage): PictureLoader | undefined => {
  const file = image.video ? image.video.thumb : image.file
  return file ? momentPicture(ctl, file, image.video ? 'poster.jpg' : imageNameOf(image)) : undefined
}
