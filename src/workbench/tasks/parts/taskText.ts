import { redactUrls } from '../../texts/redactUrls.ts'
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'

const hasOnlyImages = (attachments: readonly { kind: string }[]) =>
  attachments.every(({ kind }) => kind === 'image')

/** What a task is called; one without words by what came along with it. */
export const taskText = (
  { attachments, text }: { attachments: readonly { kind: string }[]; text: string },
  tr: WorkbenchTranslate,
) => redactUrls(text).trim() || tr(hasOnlyImages(attachments) ? '图片任务' : '附件任务')

/** How many files there are, in words; one of them in English has its own. */
export function attachmentCount(attachments: readonly { kind: string }[], tr: WorkbenchTranslate) {
  const { length } = attachments
  const [chinese, one, many] = hasOnlyImages(attachments)
    ? ['{n} 张图片', '{n} image', '{n} images']
    : ['{n} 个附件', '{n} attachment', '{n} attachments']
  return tr(chinese!, length === 1 ? one : many).replace('{n}', String(length))
}
