import { imageNaturalSizeCache } from './naturalSizes.ts'
import { slicedImages } from './sliceLongImage.ts'

/** Nothing of the pictures that somebody has looked at stays when they sign out. */
export function forgetPictures() {
  slicedImages.clear()
  imageNaturalSizeCache.clear()
}
