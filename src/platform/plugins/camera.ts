import { chooseFiles } from '../browserFiles.ts'
import { isNativeApp, nativePlugin } from '../native.ts'

export interface PhotoRequest {
  /** Of the JPEG, up to 100. */
  quality: number
  width?: number
  height?: number
}

interface Taken {
  base64String?: string
  format?: string
}

interface CameraPlugin {
  getPhoto(
    request: PhotoRequest & { correctOrientation: true; resultType: 'base64'; source: 'CAMERA' },
  ): Promise<Taken>
}

interface PhonePhoto {
  base64: string
  format: string | undefined
}

/**
 * Takes one photo with the system's camera, or in a browser with what it offers in its place. Without a photo
 * there is no answer; a phone without a camera, or one that is refused, fails.
 */
export async function takePhoto(request: PhotoRequest): Promise<PhonePhoto | { file: File } | undefined> {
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
  return photo && readPhoto(photo)
}

const readPhoto = ({ base64String, format }: Taken): PhonePhoto | undefined =>
  base64String ? { base64: base64String, format } : undefined

/**
 * Android may end the app while the camera is open, and hands the next start what came of it, once. Without such an end
 * there is never an answer.
 */
export async function restoredPhoto(): Promise<PhonePhoto | undefined> {
  const { App } = await import('@capacitor/app')
  return new Promise((resolve) => {
    void App.addListener('appRestoredResult', ({ pluginId, success, data }) => {
      if (pluginId === 'Camera') resolve(success ? readPhoto(data as Taken) : undefined)
    })
  })
}
