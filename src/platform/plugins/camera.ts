import { chooseFiles } from '../browserFiles.ts'
import { isNativeApp, nativePlugin } from '../native.ts'

export interface PhotoRequest {
  /** Of the JPEG, up to 100. */
  quality: number
  width?: number
  height?: number
}

interface CameraPlugin {
  getPhoto(
    request: PhotoRequest & { correctOrientation: true; resultType: 'base64'; source: 'CAMERA' },
  ): Promise<{ base64String?: string; format?: string }>
}

type CameraPhoto = { base64: string; format: string | undefined } | { file: File }

/**
 * Takes one photo with the system's camera, or in a browser with what it offers in its place. Without a photo
 * there is no answer; a phone without a camera, or one that is refused, fails.
 */
export async function takePhoto(request: PhotoRequest): Promise<CameraPhoto | undefined> {
  if (!isNativeApp) {
    const [file] = await chooseFiles({ accept: 'image/*', camera: true })
    return file && { file }
  }
  const photo = await nativePlugin<CameraPlugin>('Camera')?.getPhoto({
    ...request,
    correctOrientation: true,
    resultType: 'base64',
    source: 'CAMERA',
  })
  return photo?.base64String ? { base64: photo.base64String, format: photo.format } : undefined
}
