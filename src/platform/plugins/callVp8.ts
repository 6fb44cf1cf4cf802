import { isIos, nativePlugin } from '../native.ts'

interface CallVp8Plugin {
  /** A lossy WebP of the same picture; both in base64. */
  encode(picture: { jpeg: string }): Promise<{ webp: string }>
}

/** Makes the key frames of a video call where the page has no encoder for them. */
export const callVp8 = () => (isIos ? nativePlugin<CallVp8Plugin>('CallVp8') : undefined)
