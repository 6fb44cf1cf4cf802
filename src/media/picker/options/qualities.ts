import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'

export type AiImageQuality = 'standard' | 'high'
export type AiVideoQuality = 'original' | 'standard'

const imageKey = 'tovra.ai.image-quality'
const videoKey = 'tovra.ai.video-quality'

/** How pictures and videos for an AI were sent the last time. */
export const getAiImageQuality = (store: KeyValueStore = keyValue): AiImageQuality =>
  store.get(imageKey) === 'high' ? 'high' : 'standard'

export const setAiImageQuality = (quality: AiImageQuality, store: KeyValueStore = keyValue) =>
  store.set(imageKey, quality)

export const getAiVideoQuality = (store: KeyValueStore = keyValue): AiVideoQuality =>
  store.get(videoKey) === 'standard' ? 'standard' : 'original'

export const setAiVideoQuality = (quality: AiVideoQuality, store: KeyValueStore = keyValue) =>
  store.set(videoKey, quality)

/** How large and how good a picture for an AI becomes. */
export const imageQualityPreset = (quality = getAiImageQuality()) => ({
  maxSide: quality === 'high' ? 2560 : 1568,
  quality: 85,
})
