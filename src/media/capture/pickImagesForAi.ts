import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { HttpAuth } from '#relay/link.ts'
import { addMediaFailure, type MediaFailure, mediaFailureSummary } from '../mediaFailures.ts'
import type { PickedMedia } from '../picker/handles/PickedMedia.ts'
import { openMediaPicker } from '../picker/openMediaPicker.ts'
import { type PickerEntry, pickerPreset } from '../picker/options/pickerOptions.ts'
import { imageQualityPreset } from '../picker/options/qualities.ts'
import { checkImageBatch } from '../picker/options/sizeChecks.ts'
import { encodeImage } from './encodeImage.ts'
import type { ImagePayload } from './imagePayload.ts'

interface ImageOptions {
  quality?: number
  auth?: HttpAuth | null
  /** Keeps the untouched files, for sending them later; the caller releases them. */
  keepFiles?: boolean
  /** Keeps what was read, for showing it. */
  keepPreviewFiles?: boolean
  encode?: typeof encodeImage
}

interface ImagePickOptions extends ImageOptions {
  entry?: PickerEntry
  /** How many pictures the composer holds already. */
  staged?: number
  /** The most new pictures, in place of what the entry allows. */
  limit?: number
  /** Called before the pictures are read. */
  onPicked?: (count: number, photos: readonly PickedMedia[]) => void
  width?: number
  height?: number
}

export interface KeptFile {
  file: PickedMedia
  release: () => void
}

export interface ImagePickBatch {
  images: ImagePayload[]
  /** What each of them was made of. */
  sources: PickedMedia[]
  /** How many weren't on the phone yet. */
  notReady: number
  failures: MediaFailure[]
  cancelled: boolean
  files?: KeptFile[]
  previewFiles?: File[]
  /** Which rule of messages the batch breaks; it then holds no pictures. */
  error?: string
}

const mostPictures = 99

/** Lets the user pick pictures and makes them ready for a message to an AI. */
export async function pickImagesForAi(options: ImagePickOptions = {}): Promise<ImagePickBatch> {
  const { entry, staged = 0, limit, onPicked, width = 0, height = 0 } = options
  const preset = pickerPreset(entry ?? 'chatHidden', { staged })
  const maxImage =
    limit === undefined ? preset.maxImage : Math.min(mostPictures, Math.max(0, Math.floor(limit)))
  const ownHint = limit !== undefined && (entry === undefined || entry === 'ai')
  const fullHint = ownHint
    ? fillPlaceholders(tr('一条消息最多 {n} 张图片,请分批发送'), { n: maxImage + staged })
    : preset.fullHint
  const { items, cancelled, imageQuality } = await openMediaPicker({ ...preset, maxImage, fullHint })

  if (!items.length) return { images: [], sources: [], notReady: 0, failures: [], cancelled }
  onPicked?.(items.length, items)
  const maxSide = imageQuality
    ? imageQualityPreset(imageQuality).maxSide
    : Math.max(width, height) || imageQualityPreset('standard').maxSide
  return prepareImagesForAi(items, { ...options, maxSide })
}

interface PreparationOptions extends ImageOptions {
  /** Without it the one that was chosen last. */
  maxSide?: number
}

/** Makes what was picked ready for a message to an AI, and releases it. */
export async function prepareImagesForAi(
  items: readonly PickedMedia[],
  { maxSide, quality, auth, keepFiles, keepPreviewFiles, encode = encodeImage }: PreparationOptions,
): Promise<ImagePickBatch> {
  const batch: ImagePickBatch = { images: [], sources: [], notReady: 0, failures: [], cancelled: false }
  const files: KeptFile[] = []
  const previewFiles: File[] = []
  for (const item of items) {
    const read = await item.readFile()
    const image = read.ok ? await encode(read.file, { maxSide, quality, auth }) : undefined
    if (read.ok && image) {
      batch.images.push(image)
      batch.sources.push(item)
      if (keepPreviewFiles) previewFiles.push(read.file)
      if (keepFiles) {
        files.push({ file: item, release: item.release })
        continue
      }
    } else if (read.ok) batch.failures = addMediaFailure(batch.failures, 'decode_failed')
    else if (read.reason === 'not_ready') batch.notReady++
    else if (read.reason !== 'cancelled')
      batch.failures = addMediaFailure(batch.failures, read.reason, read.detail)
    item.release()
  }
  if (keepPreviewFiles) batch.previewFiles = previewFiles
  if (keepFiles) return { ...batch, files }
  try {
    checkImageBatch(batch.images)
    return batch
  } catch (error) {
    return { ...batch, images: [], sources: [], error: errorMessage(error) }
  }
}

/** What went wrong with a batch, in one line; empty when nothing did. */
export const preparedImagesError = ({ error, notReady, failures }: ImagePickBatch) =>
  error ?? mediaFailureSummary([{ reason: 'not_ready', count: notReady }, ...failures])
