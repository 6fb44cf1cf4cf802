import { isNativeApp } from '#platform/native.ts'
import { audioMimeOf, imageExtPattern, imageMimeOf } from '#shared/files/mediaTypes.ts'
import { isHugePictureFile } from '#shared/media/pixelCount.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { onImMediaPurge } from '../mediaCaches.ts'
import { nativeCachedMediaUrl } from '../phone/nativeMedia.ts'
import {
  fetchChatFile,
  isLocalFileId,
  loadChatFile,
  requireChatFile,
  type SignedIn,
  videoStreamUrl,
} from './chatFiles.ts'
import { FileUrls } from './FileUrls.ts'
import { clearThumbnailCache } from './thumbnails.ts'

const shortTimeoutMs = 120_000
const stickerTimeoutMs = 60_000
const videoTimeoutMs = 1_800_000

/** A larger video is played from the relay instead of being downloaded. */
export const videoStreamThreshold = 150 * 1024 * 1024

const resolvedImageUrls = new FileUrls(500)
/** The newest, and the one before it. */
const videoObjectUrls = new FileUrls(2)
const voiceUrlCache = new FileUrls(200)

const typedUrl = (file: Blob, type: string) => URL.createObjectURL(file.slice(0, file.size, type))

const hugeImages = new Set<string>()

/** Whether a picture that was asked for stays away because drawing it could stop the app. */
export const isHugeImage = (fileId: string) => hugeImages.has(fileId)

async function drawableImage(fileId: string, load: () => Promise<Blob>) {
  const image = await load()
  if (!(await isHugePictureFile(image))) return image
  hugeImages.add(fileId)
  throw new Error('a huge picture')
}

async function drawableUrl(fileId: string, load: () => Promise<string>): Promise<string | null> {
  if (!resolvedImageUrls.has(fileId) && isLocalFileId(fileId)) return null
  if (hugeImages.has(fileId)) return null
  const url = await resolvedImageUrls.load(fileId, load).catch(() => null)
  return resolvedImageUrls.known(fileId) === url ? url : null
}

/** An address of the picture for an `<img>`; nothing when it can't be had, or when pictures were cleared meanwhile. */
export const imageUrlFor = (ctl: SignedIn, fileId: string, name: string) =>
  drawableUrl(fileId, async () => {
    const load = () => requireChatFile(ctl, fileId, 'image', shortTimeoutMs)
    return typedUrl(await drawableImage(fileId, load), imageMimeOf(name))
  })

/** An address of a sticker for an `<img>`. A phone has a place for small pictures that show again and again. */
export const stickerUrlFor = (ctl: SignedIn, fileId: string) =>
  isNativeApp
    ? drawableUrl(fileId, () =>
        nativeCachedMediaUrl(fileId, () =>
          drawableImage(fileId, () => fetchChatFile(ctl, fileId, stickerTimeoutMs)),
        ),
      )
    : imageUrlFor(ctl, fileId, 'sticker.gif')

/** The address of a picture that is there already, for the first drawing. */
export const resolvedImageUrl = (fileId: string) => resolvedImageUrls.known(fileId)

/** Drops the address of a picture that couldn't be drawn: the next one who asks loads it again. */
export const forgetImageUrl = (fileId: string) => resolvedImageUrls.drop(fileId)

/** Takes over the address of a picture that needn't be loaded, such as one that was just picked. */
export function rememberImageUrl(fileId: string, url: Promise<string>) {
  resolvedImageUrls.remember(fileId, url).catch(() => {})
}

/** An address of the whole video. Opening a third one gives back the first. */
export const videoObjectUrl = (ctl: SignedIn, fileId: string, name: string) =>
  videoObjectUrls.load(fileId, async () => {
    const file = await requireChatFile(ctl, fileId, 'video', videoTimeoutMs)
    return typedUrl(file, /\.webm$/i.test(name) ? 'video/webm' : 'video/mp4')
  })

export const voiceObjectUrl = (ctl: SignedIn, fileId: string, name: string) =>
  voiceUrlCache.load(fileId, async () => {
    const file = await requireChatFile(ctl, fileId, 'voice', shortTimeoutMs)
    return typedUrl(file, audioMimeOf(name) || (/\.mp4$/i.test(name) ? 'audio/mp4' : 'audio/webm'))
  })

/** Whether a recording can be heard without being fetched. */
export const isVoiceHere = (fileId: string) => voiceUrlCache.known(fileId) !== undefined

/** Takes over the address of sound that was just recorded. */
export function rememberVoiceUrl(fileId: string, url: Promise<string>) {
  voiceUrlCache.remember(fileId, url).catch(() => {})
}

export interface VideoPoster {
  /** Of a JPEG. */
  url: string
  meta: { durationMs: number; width: number; height: number }
}

/** Takes a frame out of a video: `makeVideoPoster` of the room that shows media. */
type MakePoster = (
  video: Blob | string,
) => Promise<{ bytes: Blob; durationMs: number; width: number; height: number } | undefined>

const videoPosters = new FileUrls(500)
const posterMeta = new Map<string, VideoPoster['meta']>()
/** One large video at a time is decoded. */
let videoPosterQueue = oneAfterAnother()

/** A frame of a video that came without one; nothing when it can't be had. */
export async function loadVideoPoster(
  ctl: SignedIn,
  fileId: string,
  make: MakePoster,
  stream = false,
): Promise<VideoPoster | null> {
  const load = async () => {
    const video = stream
      ? await videoStreamUrl(ctl, fileId)
      : await loadChatFile(ctl, fileId, 'video', shortTimeoutMs)
    const poster = video && !(video instanceof Response) ? await make(video) : undefined
    if (!poster) throw new Error('no poster')
    const { bytes, ...meta } = poster
    posterMeta.set(fileId, meta)
    return typedUrl(bytes, 'image/jpeg')
  }
  await videoPosters.load(fileId, () => videoPosterQueue(load)).catch(() => {})
  return knownVideoPoster(fileId) ?? null
}

export function knownVideoPoster(fileId: string): VideoPoster | undefined {
  const url = videoPosters.known(fileId)
  const meta = posterMeta.get(fileId)
  return url && meta ? { url, meta } : undefined
}

export function forgetVideoPoster(fileId: string) {
  videoPosters.drop(fileId)
  posterMeta.delete(fileId)
}

onImMediaPurge((kind) => {
  if (kind === undefined || kind === 'image') {
    resolvedImageUrls.clear()
    clearThumbnailCache()
  }
  if (kind === undefined || kind === 'video') {
    videoPosters.clear()
    posterMeta.clear()
    videoPosterQueue = oneAfterAnother()
  }
  if (kind === undefined) {
    videoObjectUrls.clear()
    voiceUrlCache.clear()
  }
})

/** The size of a picture that is about to be sent; nothing for any other file. */
export async function imageDimsOf(file: File): Promise<{ width: number; height: number } | undefined> {
  if (!imageExtPattern.test(file.name)) return undefined
  try {
    const bitmap = await createImageBitmap(file)
    const { width, height } = bitmap
    bitmap.close()
    return width > 0 && height > 0 ? { width, height } : undefined
  } catch {
    return undefined
  }
}
