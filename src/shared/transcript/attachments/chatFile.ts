import { extensionOf } from '#shared/files/paths.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { isBlank } from '#shared/text/whitespace.ts'

export type ChatFileKind = 'sticker' | 'voice' | 'video' | 'image' | 'file'

/** What a chat message of type "file" carries. */
export interface ChatFile {
  fileId: string
  name: string
  voice?: true
  sticker?: true
  video?: Record<string, unknown>
}

/** Names the kind of a file; the result may be translated. */
export type KindLabel = (kind: ChatFileKind) => string

const imageExtensions = new Set(['.png', '.jpg', '.jpeg', '.gif', '.webp', '.bmp'])
const videoExtensions = new Set(['.mp4', '.m4v', '.mov', '.webm'])

export const isImageName = (name: string) => imageExtensions.has(extensionOf(name))
export const isVideoName = (name: string) => videoExtensions.has(extensionOf(name))

export function parseImFileBody({ type, body }: { type?: unknown; body?: unknown }): ChatFile | undefined {
  if (type !== 'file' || typeof body !== 'string' || !body.startsWith('{')) return undefined
  const record = parseJson(body)
  // An id with white space would add lines to the list of files that an assistant is told to read.
  if (!isRecord(record) || typeof record.fileId !== 'string' || !/^\S+$/.test(record.fileId)) return undefined
  const { fileId, name, voice, sticker, video } = record
  return {
    fileId,
    name: typeof name === 'string' && !isBlank(name) ? name : '文件',
    ...(voice ? { voice: true } : {}),
    ...(sticker ? { sticker: true } : {}),
    ...(isRecord(video) && { video }),
  }
}

export function imFileKind({ name, voice, sticker, video }: ChatFile): ChatFileKind {
  if (sticker) return 'sticker'
  if (voice) return 'voice'
  if (video || isVideoName(name)) return 'video'
  return isImageName(name) ? 'image' : 'file'
}

const kindLabels: Record<ChatFileKind, string> = {
  image: '图片',
  video: '视频',
  voice: '语音',
  sticker: '表情',
  file: '文件',
}

export const attachmentKindLabel: KindLabel = (kind) => kindLabels[kind]
