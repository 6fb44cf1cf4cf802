import { base64ToBytes } from '#shared/text/base64.ts'

interface PictureBytes {
  mediaType: string
  dataBase64: string
}

const urls = new WeakMap<PictureBytes, string>()
const ended = new FinalizationRegistry<string>((url) => URL.revokeObjectURL(url))

export const dataUrlOf = ({ mediaType, dataBase64 }: PictureBytes) => `data:${mediaType};base64,${dataBase64}`

/** An address that lasts as long as the picture. A "data:" one would have all of it in memory once more. */
export function pictureUrl(picture: PictureBytes) {
  const known = urls.get(picture)
  if (known) return known
  try {
    const url = URL.createObjectURL(
      new Blob([base64ToBytes(picture.dataBase64)], { type: picture.mediaType }),
    )
    urls.set(picture, url)
    ended.register(picture, url)
    return url
  } catch {
    return dataUrlOf(picture)
  }
}
