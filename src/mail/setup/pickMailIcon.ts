import { encodeImage } from '#media/capture/encodeImage.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { largestPhotoBytes, processMailIconImage } from '../icons/processMailIconImage.ts'
import type { MailAccountIcon } from '../records/accountIcon.ts'

const shrunkSide = 512

/** Lets the user choose a picture and makes an icon of it; nothing when they change their mind. */
export async function pickMailIcon(): Promise<MailAccountIcon | undefined> {
  const { items } = await openMediaPicker(pickerPreset('avatar'))
  try {
    const [item] = items
    if (!item) return undefined
    const read = await item.readFile()
    if (!read.ok) throw new Error('图标处理失败，请换一张图片后重试。')
    return await processMailIconImage(await shrunk(read.file))
  } finally {
    for (const item of items) item.release()
  }
}

/** Photos come as the camera has made them: too large, and on some phones in a form of their own. */
async function shrunk(file: File): Promise<File> {
  const isOwnForm = /^image\/hei[cf]/i.test(file.type)
  if (file.size <= largestPhotoBytes && !isOwnForm) return file
  const image = await encodeImage(file, { maxSide: shrunkSide })
  return image ? new File([base64ToBytes(image.dataBase64)], file.name, { type: image.mediaType }) : file
}
