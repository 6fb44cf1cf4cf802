import type { DraftView } from '../sending/ComposerDraft.ts'

/** Why a draft should leave before the conversation does, not yet translated. */
export function draftWarning({ isUnsafe, areImagesUnsafe }: DraftView) {
  if (isUnsafe) return '手机存不下这份草稿，离开对话前请先发送'
  return areImagesUnsafe ? '图片草稿超过本地保存预算，离开对话前请先发送' : undefined
}
