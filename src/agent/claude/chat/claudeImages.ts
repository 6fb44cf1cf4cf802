/*
 * Checks the pictures of one message against a limit for each, for their number and for their
 * total, in that order; the first limit exceeded gives the text.
 */
import { base64ByteLength } from '#media/picker/options/sizeChecks.ts'

const mib = 1024 * 1024

export const claudeMaxImagesPerSend = 4
const claudeMaxImageBytes = 4 * mib
const claudeMaxImageBytesPerSend = 12 * mib

type Images = readonly { dataBase64: string }[]

/** Why one message can't carry these pictures, not yet translated. */
export function claudeImagesError(images: Images) {
  const sizes = images.map(({ dataBase64 }) => base64ByteLength(dataBase64))
  if (sizes.some((size) => size > claudeMaxImageBytes)) return 'Claude 单张图片不能超过 4MB'
  if (sizes.length > claudeMaxImagesPerSend) return 'Claude 每次最多发送 4 张图片'
  // Four pictures of 4 MiB pass both checks above but make 16 MiB, more than the 12 allowed
  // together.
  const total = sizes.reduce((sum, size) => sum + size, 0)
  return total > claudeMaxImageBytesPerSend ? 'Claude 每次发送的图片总大小不能超过 12MB' : undefined
}
