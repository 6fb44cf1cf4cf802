import { isNativeApp } from '#platform/native.ts'
import { type PhotoRequest, takePhoto } from '#platform/plugins/camera.ts'

/** One photo; nothing when its user leaves without one or it can't be had. */
export async function openCamera(request: PhotoRequest): Promise<Blob | undefined> {
  if (!hasWebcam()) return takeWithPhone(request)
  const [stream, screen] = await Promise.all([
    openWebcam(),
    import('./showWebcam.tsx').catch(() => undefined),
  ])
  if (stream && screen) return screen.showWebcam(stream, request.quality)
  for (const track of stream?.getTracks() ?? []) track.stop()
  // Later the browser would not open its chooser any more.
  return navigator.userActivation?.isActive ? takeWithPhone(request) : undefined
}

/** Phones have a camera of their own, which does better than a page could. */
const hasWebcam = () =>
  !isNativeApp && navigator.mediaDevices !== undefined && matchMedia('(pointer: fine)').matches

const openWebcam = () =>
  navigator.mediaDevices
    .getUserMedia({ video: { width: { ideal: 4096 }, height: { ideal: 2160 } } })
    .catch(() => undefined)

async function takeWithPhone(request: PhotoRequest) {
  const photo = await takePhoto(request).catch(() => undefined)
  if (!photo) return undefined
  return 'file' in photo ? photo.file : (await fetch(`data:;base64,${photo.base64}`)).blob()
}
