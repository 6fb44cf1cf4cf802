import { base64ToBytes } from '../text/base64.ts'

/** The beginning of a PNG that says it has 20,000 x 20,000 pixels. */
export const hugePictureUrl = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAATiAAAE4gCAIAAAA='
export const hugePicture = new Blob([base64ToBytes(hugePictureUrl.split(',')[1]!)])
