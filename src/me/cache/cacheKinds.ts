import type { ImMediaKind, ImMediaStats } from '#files/relay/ImMediaCache.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'

export interface CacheLook {
  /** Translated when it is drawn. */
  label: string
  icon: IconName
  color: string
}

/** The kinds of media that chats leave on the phone, as they are listed. */
export const cacheKinds: readonly (CacheLook & { id: ImMediaKind })[] = [
  { id: 'image', label: '图片', icon: 'image', color: '#4f8ce8' },
  { id: 'video', label: '视频', icon: 'play', color: '#8b7cf6' },
  { id: 'voice', label: '语音 · 音频', icon: 'mic', color: '#3fa970' },
  { id: 'doc', label: '文档', icon: 'file', color: '#64748b' },
]

/** Files that the user has saved from chats. */
export const downloads: CacheLook = { label: '已下载的文件', icon: 'file', color: '#7c8593' }

/** How long the relay keeps the files of chats, in days. Those that one sends to oneself go sooner. */
export const chatFileRetentionDays = 120

/** A size in large type and its unit: "1.5" and "MB". */
export function sizeParts(bytes: number) {
  const [number = '0', unit = 'B'] = formatBytes(bytes).split(' ')
  return { number, unit }
}

/** What each kind takes of the whole, in percent. */
export const kindShares = ({ bytes, byKind }: Pick<ImMediaStats, 'bytes' | 'byKind'>) =>
  cacheKinds.map(({ id, color }) => ({ id, color, share: bytes > 0 ? (byKind[id].bytes / bytes) * 100 : 0 }))
