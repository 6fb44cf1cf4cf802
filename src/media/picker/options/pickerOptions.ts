import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { NativePlatform } from '#platform/native.ts'
import type { MediaExportOptions, MediaKinds } from '#platform/plugins/mediaLibrary.ts'
import { imMaxFilesPerSend, imMaxImagesPerSend } from '#shared/im/sendLimits.ts'
import { videoMimeTypes } from '#shared/media/videoTypes.ts'
import {
  type AiImageQuality,
  type AiVideoQuality,
  getAiImageQuality,
  getAiVideoQuality,
} from './qualities.ts'

/** What a video may be like; what isn't named doesn't matter. */
interface VideoLimit {
  /** File extensions: ".mp4". */
  containers?: readonly string[]
  maxBytes?: number
  maxMs?: number
}

/** One opening of the picker. */
export interface PickerOptions {
  /** Where it was opened from. */
  entry: string
  kinds: MediaKinds
  /** Given for pictures that go to an AI: lets the user choose. */
  imageQuality?: AiImageQuality
  /** Given for videos that go to an AI: lets the user choose. */
  videoQuality?: AiVideoQuality
  maxImage: number
  /** Without it videos aren't counted. */
  maxVideo?: number
  /** Counts videos apart from pictures, in place of `maxVideo`. */
  maxOther?: number
  /** The first tap picks and closes. */
  single?: boolean
  /** Pictures that the composer holds already, where a video has to be alone. */
  existingImages?: number
  /** A video is sent alone. */
  videoExclusive?: boolean
  /** In Chinese; translated when it is drawn. */
  confirm: string
  /** Whether one can choose to send originals, and what is chosen at first. Without the choice it is originals. */
  original: 'hide' | 'toggle-on' | 'toggle-off'
  /** Said in the place of that choice; comes translated. */
  footHint?: string
  /** Said when no more pictures fit; comes translated. */
  fullHint: string
  /** Whether the picker reads what was picked before it closes, or hands it over unread. */
  prepare: 'in-page' | 'after-close'
  videoLimit?: VideoLimit
}

const imMaxVideoBytes = 3 * 1024 ** 3

export type PickerEntry =
  | 'ai'
  | 'slashImage'
  | 'chatHidden'
  | 'ask'
  | 'claudeSingle'
  | 'avatar'
  | 'momentsCover'
  | 'aiVideo'
  | 'im'
  | 'moments'

/** How the picker opens from one place of the app, whose composer holds `staged` pictures already. */
export function pickerPreset(entry: PickerEntry, { staged = 0 }: { staged?: number } = {}): PickerOptions {
  const held = Math.max(0, Math.floor(staged))
  const upTo = (max: number) => Math.max(0, max - held)
  const common = { entry, confirm: '完成', original: 'hide', fullHint: '' } as const
  const toAi = {
    ...common,
    kinds: 'image',
    imageQuality: getAiImageQuality(),
    footHint: tr('发给 AI 的图会自动压缩'),
    prepare: 'in-page',
  } as const
  switch (entry) {
    case 'ai':
    case 'slashImage':
    case 'chatHidden':
      return { ...toAi, maxImage: upTo(5), fullHint: tr('一条消息最多 5 张图片,请分批发送') }
    case 'ask':
      return { ...toAi, maxImage: upTo(2), fullHint: tr('一个回答最多 2 张图片') }
    case 'claudeSingle':
    case 'avatar':
    case 'momentsCover':
      return { ...common, kinds: 'image', maxImage: 1, single: true, prepare: 'in-page' }
    case 'aiVideo':
      return {
        ...common,
        kinds: 'video',
        videoQuality: getAiVideoQuality(),
        maxImage: 0,
        prepare: 'after-close',
        videoLimit: { containers: Object.keys(videoMimeTypes) },
      }
    case 'im':
      return {
        ...common,
        kinds: 'mixed',
        maxImage: imMaxImagesPerSend,
        maxOther: imMaxFilesPerSend,
        original: 'toggle-on',
        fullHint: fillPlaceholders(tr('图片一次最多 {n} 张'), { n: imMaxImagesPerSend }),
        prepare: 'after-close',
        videoLimit: { maxBytes: imMaxVideoBytes },
      }
    case 'moments':
      return {
        ...common,
        kinds: 'mixed',
        maxImage: upTo(9),
        maxVideo: 1,
        videoExclusive: true,
        existingImages: held,
        fullHint: tr('最多 9 张图'),
        prepare: 'after-close',
      }
  }
}

/** What callers may leave out. */
export type LoosePickerOptions = Omit<PickerOptions, 'maxImage' | 'original' | 'prepare'> &
  Partial<Pick<PickerOptions, 'maxImage' | 'original' | 'prepare'>>

const wholeNumber = (value: number | undefined) =>
  Number.isFinite(value) ? Math.max(0, Math.floor(value!)) : undefined

export function normalizePickerOptions(options: LoosePickerOptions): PickerOptions {
  const { single } = options
  return {
    ...options,
    maxImage: single ? 1 : (wholeNumber(options.maxImage) ?? 0),
    maxVideo: single ? 1 : wholeNumber(options.maxVideo),
    maxOther: wholeNumber(options.maxOther),
    existingImages: wholeNumber(options.existingImages),
    original: options.original ?? 'hide',
    prepare: options.prepare ?? (single ? 'in-page' : 'after-close'),
  }
}

/** A phone that converts videos takes those of any container. */
export function adjustOptionsForPlatform(options: PickerOptions, platform: NativePlatform): PickerOptions {
  const { videoLimit, videoQuality } = options
  const converts = videoQuality !== undefined || exportOptionsFor(false, platform).video === 'h264'
  if (!converts || !videoLimit?.containers) return options
  return { ...options, videoLimit: { ...videoLimit, containers: undefined } }
}

/** How the phone hands out what was picked. */
export const exportOptionsFor = (original: boolean, platform: NativePlatform): MediaExportOptions => ({
  ...(original ? { mode: 'original' } : { mode: 'resized', maxSide: 2560, quality: 85 }),
  stripGps: true,
  video: platform === 'ios' ? 'h264' : 'original',
})

/** How the phone hands out videos that go to an AI. Only the very file keeps where it was filmed. */
export const aiVideoExport = (quality: AiVideoQuality): MediaExportOptions => ({
  mode: 'original',
  stripGps: quality !== 'original',
  video: quality === 'original' ? 'original-bytes' : 'standard',
})
