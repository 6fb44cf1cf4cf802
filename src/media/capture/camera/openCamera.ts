import { tr } from '#i18n/locale.ts'
import { isAndroid, isNativeApp } from '#platform/native.ts'
import { type PhotoRequest, takePhoto } from '#platform/plugins/camera.ts'
import { errorMessage } from '#relay/errors.ts'
import { showToast } from '#ui/layers/toast.ts'
import { type ComposerPlace, interruptedPhotos } from './InterruptedPhotos.ts'

/**
 * One photo; nothing when its user leaves without one or it can't be had, of which they are told. For a composer that has
 * `useInterruptedPhoto`, it isn't lost either if the phone ends the app meanwhile.
 */
export async function openCamera(request: PhotoRequest, composer?: ComposerPlace): Promise<Blob | undefined> {
  if (isAndroid) return interruptedPhotos.during(composer, () => takeWithPhone(request))
  if (!hasWebcam()) return takeWithPhone(request)
  const [stream, screen] = await Promise.all([
    openWebcam(),
    import('./showWebcam.tsx').catch(() => undefined),
  ])
  if (stream && screen) return screen.showWebcam(stream, request.quality)
  for (const track of stream?.getTracks() ?? []) track.stop()
  // Later the browser would not open its chooser any more.
  if (navigator.userActivation?.isActive) return takeWithPhone(request)
  tellFailure()
  return undefined
}

const tellFailure = () => void showToast(tr('打不开相机，请到系统设置里允许使用相机'))

/** Phones have a camera of their own, which does better than a page could. */
const hasWebcam = () =>
  !isNativeApp && navigator.mediaDevices !== undefined && matchMedia('(pointer: fine)').matches

const openWebcam = () =>
  navigator.mediaDevices
    .getUserMedia({ video: { width: { ideal: 4096 }, height: { ideal: 2160 } } })
    .catch(() => undefined)

async function takeWithPhone(request: PhotoRequest) {
  const photo = await takePhoto(request).catch((error) => {
    // So the phone's camera says that it was left.
    if (!/cancel/i.test(errorMessage(error))) tellFailure()
  })
  if (!photo) return undefined
  return 'file' in photo ? photo.file : (await fetch(`data:;base64,${photo.base64}`)).blob()
}
