import type { Translate } from '#shared/text/translate.ts'
import type { FileFacts } from './AttachedFile.ts'

/** What a card says in the place of a size that isn't known; nothing when it is. */
export function attachmentSizeLabel(facts: FileFacts | undefined, tr: Translate): string | undefined {
  if (!facts) return '…'
  if (facts.unreadable) return tr('读不到这个文件')
  return facts.size === undefined ? tr('大小未知') : undefined
}
