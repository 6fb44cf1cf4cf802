import type { ComposerPlace } from '#media/capture/camera/InterruptedPhotos.ts'
import { openCamera } from '#media/capture/camera/openCamera.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { pastedFiles } from './pastedFiles.ts'

const photoQuality = 85

/** A photo that is taken now; none when its user leaves without one. */
export async function takePhotoFile(composer?: ComposerPlace): Promise<File[]> {
  const photo = await openCamera({ quality: photoQuality }, composer)
  if (!photo) return []
  return [
    photo instanceof File ? photo : new File([photo], 'photo.jpg', { type: photo.type || 'image/jpeg' }),
  ]
}

/** The files of a paste. Words beside them are left to the field. */
export function takePastedFiles(event: { preventDefault: () => void; clipboardData: DataTransfer }) {
  const { clipboardData } = event
  const files = pastedFiles(clipboardData)
  if (files.length > 0 && isBlank(clipboardData.getData('text/plain'))) event.preventDefault()
  return files
}

export const takeVideoFile = () => chooseFiles({ accept: 'video/*', camera: true })

const imageNames = /\.(?:png|jpe?g|webp|gif|heic|heif|bmp|avif)$/i

export const isImageFile = ({ name, type }: Pick<File, 'name' | 'type'>) =>
  type.startsWith('image/') || imageNames.test(name)
