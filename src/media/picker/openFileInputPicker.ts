import { chooseFiles } from '#platform/browserFiles.ts'
import { createFileHandle } from './handles/FileHandle.ts'
import type { PickerOptions } from './options/pickerOptions.ts'
import { cancelledResult, type PickerResult } from './PickerResult.ts'

const accepted = { image: 'image/*', video: 'video/*', mixed: 'image/*,video/*' }

/** The browser's own chooser of files. How many there are, and how large, is for the caller to look at. */
export async function openFileInputPicker(options: PickerOptions): Promise<PickerResult> {
  const { kinds, single, imageQuality, videoQuality } = options
  const files = await chooseFiles({ accept: accepted[kinds], multiple: !single })
  const result = cancelledResult(options)
  if (!files.length) return result
  return { ...result, items: files.map(createFileHandle), imageQuality, videoQuality, cancelled: false }
}
