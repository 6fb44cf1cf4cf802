/*
 * Takes one photo through the phone's camera plugin and returns it as a Blob, whether it came as a
 * file or as base64.
 */
import { type PhotoRequest, takePhoto } from '#platform/plugins/camera.ts'

export async function openCamera(request: PhotoRequest): Promise<Blob | undefined> {
  const photo = await takePhoto(request)
  if (!photo) return undefined
  return 'file' in photo ? photo.file : (await fetch(`data:;base64,${photo.base64}`)).blob()
}
