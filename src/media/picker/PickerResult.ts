import type { PickedMedia } from './handles/PickedMedia.ts'
import type { PickerOptions } from './options/pickerOptions.ts'
import type { AiImageQuality, AiVideoQuality } from './options/qualities.ts'

export interface PickerResult {
  /** In the order in which they were picked. The caller releases each one, also those that it doesn't use. */
  items: PickedMedia[]
  /** Whether originals are to be sent. */
  original: boolean
  imageQuality?: AiImageQuality
  videoQuality?: AiVideoQuality
  cancelled: boolean
}

export const cancelledResult = ({ original }: Pick<PickerOptions, 'original'>): PickerResult => ({
  items: [],
  original: original !== 'toggle-off',
  cancelled: true,
})
