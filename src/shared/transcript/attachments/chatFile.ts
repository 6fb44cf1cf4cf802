/*
 * Tells images and videos by the ending of a name and gives each kind of chat file its Chinese
 * label. Stickers and voices can't be told from a name here, so their kind has to come from
 * elsewhere.
 */
import { extensionOf } from '#shared/files/paths.ts'

type ChatFileKind = 'sticker' | 'voice' | 'video' | 'image' | 'file'

/** Names the kind of a file; the result may be translated. */
export type KindLabel = (kind: ChatFileKind) => string

const imageExtensions = new Set(['.png', '.jpg', '.jpeg', '.gif', '.webp', '.bmp'])
const videoExtensions = new Set(['.mp4', '.m4v', '.mov', '.webm'])

export const isImageName = (name: string) => imageExtensions.has(extensionOf(name))
export const isVideoName = (name: string) => videoExtensions.has(extensionOf(name))

const kindLabels: Record<ChatFileKind, string> = {
  image: '图片',
  video: '视频',
  voice: '语音',
  sticker: '表情',
  file: '文件',
}

export const attachmentKindLabel: KindLabel = (kind) => kindLabels[kind]
