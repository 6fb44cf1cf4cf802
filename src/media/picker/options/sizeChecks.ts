import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { ExportedMedia } from '#platform/plugins/mediaLibrary.ts'
import { imageRefLimit, imageRefMaxBytes, imageUploadMaxTotalBytes } from '#shared/media/imageRef.ts'
import { videoMimeTypeOf } from '#shared/media/videoTypes.ts'

const mib = 1024 * 1024

/** The most bytes of one encoded picture. */
export const imageByteCap = 2 * mib
/** The most pictures of one message in standard quality. */
export const maxImagesPerMessage = 5
const standardTotalBytes = 5 * mib

/** How many bytes a base64 text stands for. */
export const base64ByteLength = (text: string) =>
  Math.floor((text.length * 3) / 4) - (text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0)

/** Fails with a text for the user when the pictures of one message are too many or too large. */
export function checkImageBatch(
  images: readonly { dataBase64: string }[],
  original = false,
  max = imageRefLimit,
) {
  const sizes = images.map(({ dataBase64 }) => base64ByteLength(dataBase64))
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const limits = original
    ? { count: Math.min(imageRefLimit, max), each: imageRefMaxBytes, total: imageUploadMaxTotalBytes }
    : { count: maxImagesPerMessage, each: imageByteCap, total: standardTotalBytes }
  if (images.length > limits.count) {
    const text = tr(original ? '一条消息最多 {n} 张图片,请分批发送' : '一条消息最多 5 张图片,请分批发送')
    throw new Error(fillPlaceholders(text, { n: limits.count }))
  }
  if (total <= limits.total && sizes.every((size) => size <= limits.each)) return
  throw new Error(
    original
      ? tr('图片总大小超过原图上传上限，请减少图片')
      : tr('图片总大小超过 5MiB，请减少图片或选择标准画质'),
  )
}

const isSize = (value: number | undefined): value is number => Number.isSafeInteger(value) && value! > 0

/** What is wrong with a video that the phone handed out for an AI, as a text for the user. */
export function checkVideoExport(
  { name, mime, size, w, h, videoPolicy }: Omit<ExportedMedia, 'url'>,
  wanted: 'original' | 'standard',
): string | undefined {
  if (!isSize(size)) return tr('视频导出文件为空或大小无效')
  const type = videoMimeTypeOf(name)
  const given = mime.toLowerCase()
  if (!type || (given !== type && !(type === 'video/mov' && given === 'video/quicktime')))
    return tr('视频导出容器不受支持')
  if (wanted === 'original') {
    return videoPolicy === 'original-bytes' ? undefined : tr('当前版本不支持原始视频字节导出，请升级后重试')
  }
  const fits =
    videoPolicy === 'standard' && isSize(w) && isSize(h) && Math.max(w, h) <= 1920 && Math.min(w, h) <= 1080
  return fits ? undefined : tr('标准视频导出未达到 1080p 要求')
}
