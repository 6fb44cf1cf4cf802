import { isHugePicture } from '#shared/media/pixelCount.ts'
import { Recent } from '#shared/Recent.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

const drawable = new Recent<boolean>(200)

function canBeDrawn(url: string) {
  try {
    return !isHugePicture(base64ToBytes(url.slice(url.indexOf(',') + 1)))
  } catch {
    return false
  }
}

/** Whether the avatar of an AI colleague is a picture that can be drawn; otherwise it is an emoji, or nothing. */
export const isAvatarPicture = (avatar: string | undefined): avatar is string =>
  avatar !== undefined &&
  /^data:image\/(?:png|jpe?g|webp|gif);base64,/i.test(avatar) &&
  (drawable.get(avatar) ?? drawable.set(avatar, canBeDrawn(avatar)))

/** The picture, if it is of a kind that the relay gives to assistants. */
export const pngOrJpegDataUrl = (avatar: string | undefined) =>
  /^data:image\/(?:png|jpe?g);base64,/i.test(avatar ?? '') ? avatar : undefined
