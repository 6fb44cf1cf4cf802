/*
 * Decides how a shared result looks and reads, for the card and the preview alike. Kind is looked
 * at first, and the ending of the attachment's name refines it where kind alone says too little.
 * Apart from withoutKeys, which prepares the whole share, these functions are independent of each
 * other and can be called in any order.
 */
import { definedFields } from '#shared/definedFields.ts'
import { type ResultShare, resultShareLimits } from '#shared/results/resultShare.ts'
import { parseUrl, singleUrlOf } from '#shared/text/links.ts'
import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { redactUrls } from '../../texts/redactUrls.ts'
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'

const tableEnding = /\.(?:xlsx?|ods|csv|tsv)$/i
const documentEnding = /\.(?:pdf|docx?|txt|md|rtf)$/i
const archiveEnding = /\.(?:zip|rar|7z|tar|gz|bz2|xz)$/i

type Shared = Pick<ResultShare, 'attachment' | 'kind'>

/** A share as it is shown: another app may have left a key in its addresses. */
export const withoutKeys = ({ text, title, url, ...share }: ResultShare): ResultShare =>
  definedFields({
    ...share,
    title: redactUrls(title),
    text: text && redactUrls(text),
    url: url && singleUrlOf(redactUrls(url)),
  })

/** Which colours a shared result has. */
export function resultItemCategory({ attachment, kind }: Shared) {
  if (kind === 'link') return 'link'
  if (kind === 'image' || kind === 'video') return 'media'
  // Tested whatever the remaining kind, so a text with a.csv attached has the colours of a sheet,
  // though shareKindLabel still calls it a note.
  if (tableEnding.test(attachment?.name ?? '')) return 'sheet'
  return kind === 'file' ? 'file' : 'text'
}

export function shareKindLabel({ attachment, kind }: Shared, tr: WorkbenchTranslate) {
  const name = attachment?.name ?? ''
  // Endings count only for files here; a.zip matches neither pattern and falls through to the
  // general word for a file.
  if (kind === 'file' && tableEnding.test(name)) return tr('表格', 'Sheet')
  if (kind === 'file' && documentEnding.test(name)) return tr('文档', 'Document')
  if (kind === 'text') return tr('文本', 'Note')
  return tr({ link: '链接', image: '图片', video: '视频', file: '文件' }[kind])
}

export function shareKindIcon({ attachment, kind }: Shared): IconName {
  if (kind === 'link') return 'globe'
  if (kind === 'image' || kind === 'video') return kind
  const name = attachment?.name ?? ''
  if (tableEnding.test(name)) return 'grid'
  // Only the last ending matters: a.tar.gz matches by its .gz.
  if (archiveEnding.test(name)) return 'briefcase'
  return kind === 'file' ? 'file' : 'menu'
}

/** Markdown as one line without its blocks of code. */
export const shareExcerpt = (markdown: string) =>
  plainTextSummary(markdown.replace(/```.*?```/gs, ' '), resultShareLimits.text)

/**
 * An address that can't be parsed is returned as it is, and a missing one gives ''. Port and path
 * are dropped.
 */
export const shareLinkHost = (url = '') => parseUrl(url)?.hostname.replace(/^www\./, '') ?? url
