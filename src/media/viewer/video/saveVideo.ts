import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { saveResultText } from '#files/phone/saveResult.ts'
import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { tr } from '#i18n/locale.ts'

/** Saves a video piece by piece. Phones say by themselves where it went; what a browser does is told here. */
export async function saveVideo(url: string, name: string) {
  try {
    const result = await saveToDevice({ kind: 'url', url }, { name, mediaType: 'video/mp4' })
    return result.where === 'browser' ? saveResultText(result, tr) : undefined
  } catch (error) {
    if (isToastedSaveError(error)) return undefined
    throw error
  }
}
