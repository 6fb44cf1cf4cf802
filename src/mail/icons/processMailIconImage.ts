/*
 * Turns a picked picture into a PNG of 96 × 96, held as a data URL in the account's icon. The
 * bytes are checked first, then decoded, measured, cropped to a square, encoded and checked again.
 * Each step throws an error with a message for the user, so a returned icon has passed them all.
 */
import { bytesToBase64 } from '#shared/text/base64.ts'
import { type MailAccountIcon, parseMailAccountIcon } from '../records/accountIcon.ts'

const side = 96
/**
 * 2 × 1024 × 1024; a file of exactly this size still passes.
 */
export const largestPhotoBytes = 2_097_152
const largestIconBytes = 65_536
const longestSide = 8192
/**
 * Needed beside the longest side: 8192 × 8192 keeps to that one but has some 67 million pixels.
 * 4000 × 4000 just passes.
 */
const mostPixels = 16_000_000

type IconType = 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'

/** What a picture is by its first bytes. */
function sniffMailIconType(bytes: Uint8Array): IconType | undefined {
  // Each byte becomes the character of the same code, so signatures can be compared as text. Files
  // shorter than 12 bytes just give a shorter string.
  const start = String.fromCharCode(...bytes.subarray(0, 12))
  if (start.startsWith('\x89PNG\r\n\x1a\n')) return 'image/png'
  if (start.startsWith('\xff\xd8\xff')) return 'image/jpeg'
  if (/^GIF8[79]a/.test(start)) return 'image/gif'
  // The four bytes between are a length and can hold any value; the s flag lets the dots match a
  // line break too.
  return /^RIFF.{4}WEBP/s.test(start) ? 'image/webp' : undefined
}

const usable = ['image/jpeg', 'image/png', 'image/webp']

/** A picked picture; what it is and how large is only what its file says. */
export type PickedPicture = Pick<File, 'type' | 'size' | 'arrayBuffer'>

/** Makes the icon of an account of a picture. What can't be used fails with the reason in Chinese. */
export async function processMailIconImage(file: PickedPicture): Promise<MailAccountIcon> {
  // Stands before the try, as there is no picture to close when reading or decoding fails.
  const picture = await decode(await bytesOf(file))
  try {
    const { width, height } = picture
    if (!(width > 0 && height > 0)) throw new Error('图片尺寸无效或无法解码')
    if (Math.max(width, height) > longestSide || width * height > mostPixels)
      throw new Error('图片像素尺寸过大，请缩小后再试')
    const bytes = await encode(draw(picture))
    if (bytes.length > largestIconBytes) throw new Error('处理后的图标仍超过 64 KiB，请换一张更简单的图片')
    const dataUrl = `data:image/png;base64,${bytesToBase64(bytes)}`
    // The result must pass the same parser that the view uses, or it would be saved and then not
    // shown.
    const icon = parseMailAccountIcon({ kind: 'custom', dataUrl })
    if (!icon) throw new Error('图片编码失败，未生成有效的 96 × 96 PNG 图标')
    return icon
  } finally {
    // A bitmap holds its pixels until it is closed, also after an error; an image element has no
    // close.
    if ('close' in picture) picture.close()
  }
}

/** The picture's bytes, which are what they are said to be. */
async function bytesOf(file: PickedPicture) {
  const type = file.type.toLowerCase()
  if (!usable.includes(type)) throw new Error('仅支持 JPEG、PNG 或 WebP 图片，不支持 SVG、GIF 等格式')
  // The stated size is checked before reading, so that an oversized file isn't loaded into memory.
  // The bytes are counted again afterwards, since the stated size may differ.
  checkSize(file.size)
  const bytes = await file.arrayBuffer().then(
    (buffer) => new Uint8Array(buffer),
    () => {
      throw new Error('图片读取失败，请重新选择')
    },
  )
  checkSize(bytes.length)
  const sniffed = sniffMailIconType(bytes)
  // A GIF is recognised but not usable, so one that is declared as PNG ends here and not at the
  // comparison below.
  if (!sniffed || !usable.includes(sniffed))
    throw new Error('图片内容损坏或格式不支持，请选择有效的 JPEG、PNG 或 WebP 图片')
  if (sniffed !== type) throw new Error('图片扩展格式与实际内容不一致，请重新导出后再试')
  return new Blob([bytes], { type })
}

function checkSize(size: number) {
  // Put as a negation so that NaN fails as well.
  if (!(size >= 0 && Number.isFinite(size))) throw new Error('无法读取图片大小，请重新选择')
  if (size === 0) throw new Error('图片为空或已损坏，请重新选择')
  if (size > largestPhotoBytes) throw new Error('图片不能超过 2 MiB，请压缩后再试')
}

async function decode(blob: Blob): Promise<ImageBitmap | HTMLImageElement> {
  try {
    return await createImageBitmap(blob)
  } catch {
    // Second try, with an image element, for what createImageBitmap turns down. The object URL is
    // released whether or not this works.
    const image = new Image()
    image.src = URL.createObjectURL(blob)
    try {
      await image.decode()
      return image
    } catch {
      throw new Error('图片无法解码，可能已损坏，请换一张图片')
    } finally {
      URL.revokeObjectURL(image.src)
    }
  }
}

/** The square in the middle. */
function draw(picture: ImageBitmap | HTMLImageElement) {
  const { width, height } = picture
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('当前浏览器无法处理图片，请更换浏览器后再试')
  pen.imageSmoothingQuality = 'high'
  const part = Math.min(width, height)
  // From 1200 × 900 this takes the 900 × 900 at x = 150, y = 0 and scales it to 96 × 96. Smaller
  // pictures are enlarged.
  pen.drawImage(picture, (width - part) / 2, (height - part) / 2, part, part, 0, 0, side, side)
  return canvas
}

async function encode(canvas: HTMLCanvasElement) {
  // toBlob answers null when it can't encode; that and a failed read end in the same error.
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  const bytes = await blob?.arrayBuffer().catch(() => undefined)
  if (!bytes) throw new Error('图片编码失败，请重试')
  return new Uint8Array(bytes)
}
