import { openCamera } from '#media/capture/camera/openCamera.ts'
import { chooseFiles } from '#platform/browserFiles.ts'

const photoQuality = 85

/** A photo that is taken now; none when its user leaves without one. */
export async function takePhotoFile(): Promise<File[]> {
  const photo = await openCamera({ quality: photoQuality })
  if (!photo) return []
  return [
    photo instanceof File ? photo : new File([photo], 'photo.jpg', { type: photo.type || 'image/jpeg' }),
  ]
}

export const takeVideoFile = () => chooseFiles({ accept: 'video/*', camera: true })

const imageNames = /\.(?:png|jpe?g|webp|gif|heic|heif|bmp|avif)$/i

export const isImageFile = ({ name, type }: Pick<File, 'name' | 'type'>) =>
  type.startsWith('image/') || imageNames.test(name)
