/*
 * Provides picture loaders for the gallery that need no server: one that paints after a pause, and
 * others that find nothing, never finish or give an unusable picture.
 */
import type { PictureLoader } from '../cards/PictureLoader.ts'
import { paint } from './paint.ts'

const painted = new Map<string, string>()
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** A picture that takes a moment, as one from elsewhere does. */
export function slowPicture(width: number, height: number, seed: number, ms = 600): PictureLoader {
  // The delay is not part of the key, so loaders of the same size and seed share one painted
  // picture.
  const key = `${width}x${height} ${seed}`
  return {
    key,
    known: () => painted.get(key),
    async load() {
      await pause(ms)
      // Looked up after the pause, so a picture painted meanwhile is used again.
      const url = painted.get(key) ?? URL.createObjectURL(await paint(width, height, seed))
      painted.set(key, url)
      return url
    },
    forget: () => painted.delete(key),
  }
}

export const lostPicture: PictureLoader = { key: 'lost', load: async () => undefined }
/**
 * Its promise never settles, which holds a card in its loading state.
 */
export const endlessPicture: PictureLoader = { key: 'endless', load: () => new Promise(() => {}) }
export const brokenPicture: PictureLoader = {
  key: 'broken',
  load: async () => 'data:image/png;base64,bm8gcGljdHVyZQ==',
  forget: () => {},
}
