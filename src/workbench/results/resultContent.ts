import { extractUrls, parseUrl, singleUrlOf } from '#shared/text/links.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import type { ResultKind, WorkbenchResult } from '../records/result.ts'
import { redactUrls } from '../texts/redactUrls.ts'

/** What each kind is called, to be translated. */
export const resultKindNames: Record<ResultKind, string> = {
  text: '文本',
  link: '链接',
  file: '文件',
  image: '图片',
  video: '视频',
}

export const resultKindIcons: Record<ResultKind, IconName> = {
  text: 'menu',
  link: 'globe',
  file: 'file',
  image: 'image',
  video: 'video',
}

const soundEnding = /\.(?:mp3|m4a|aac|wav|ogg|oga|opus|flac|amr)$/i

/** How the file of a result is shown. */
export function resultMediaKind({ attachment, kind }: Pick<WorkbenchResult, 'attachment' | 'kind'>) {
  if (kind === 'image' || kind === 'video') return kind
  return soundEnding.test(attachment?.name ?? '') ? 'audio' : 'file'
}

/** The web links of a result, its own first. One that lets whoever has it in is none of them. */
export function resultLinks({ text, url = '' }: Pick<WorkbenchResult, 'text' | 'url'>): string[] {
  const own = singleUrlOf(redactUrls(url))
  const others = extractUrls(redactUrls(text), Number.POSITIVE_INFINITY)
  return [...new Set([...(own ? [own] : []), ...others])]
}

export const resultLinkHost = ({ text, url }: Pick<WorkbenchResult, 'text' | 'url'>) =>
  parseUrl(url ?? text.trim())?.hostname ?? ''

/** The relay has pictures of pictures, and of some videos. */
export function pictureOf({ attachment, kind }: Pick<WorkbenchResult, 'attachment' | 'kind'>) {
  if (!attachment) return undefined
  if (attachment.thumb && kind === 'video') return { fileId: attachment.thumb, name: 'cover.jpg' }
  return kind === 'image'
    ? { fileId: attachment.thumb ?? attachment.fileId, name: attachment.name }
    : undefined
}
