import { readImageSource, saveImageToAlbum, shareImage } from '#files/phone/smallFiles.ts'
import { withoutPlace } from '#files/place/withoutPlace.ts'
import { tr } from '#i18n/locale.ts'
import { isIos, isNativeApp } from '#platform/native.ts'
import { base64ToBytes, blobToBase64 } from '#shared/text/base64.ts'

export interface PictureSource {
  src: string
  mediaType: string
}

/** Saves a picture and tells where it went; on iOS its user chooses that, in a sheet of the system. */
export async function savePicture({ src, mediaType }: PictureSource) {
  const picture = await readImageSource(src, mediaType || undefined)
  await saveImageToAlbum(picture.base64, picture.mediaType)
  if (!isNativeApp) return tr('已交给浏览器下载')
  return isIos ? undefined : tr('已保存到相册')
}

/** Whoever gets it from another app doesn't learn where it was taken. */
export async function sharePicture({ src, mediaType }: PictureSource) {
  const picture = await readImageSource(src, mediaType || undefined)
  const photo = await withoutPlace(new Blob([base64ToBytes(picture.base64)]))
  await shareImage(await blobToBase64(photo), picture.mediaType)
  return undefined
}
