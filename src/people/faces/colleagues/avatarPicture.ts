/** Whether the avatar of an AI colleague is a picture; otherwise it is an emoji. */
export const isAvatarPicture = (avatar: string | undefined): avatar is string =>
  /^data:image\/(?:png|jpe?g|webp|gif);base64,/i.test(avatar ?? '')

/** The picture, if it is of a kind that the relay gives to assistants. */
export const pngOrJpegDataUrl = (avatar: string | undefined) =>
  /^data:image\/(?:png|jpe?g);base64,/i.test(avatar ?? '') ? avatar : undefined
