/*
 * Pairs the fixed category values, which stay Chinese in every language, with labels from the
 * given translator.
 */
import type { Translate } from '#shared/text/translate.ts'

export const approvalCategories = (tr: Translate): readonly { value: string; label: string }[] => [
  { value: '假勤', label: tr('假勤') },
  { value: '财务', label: tr('财务') },
  { value: '人事', label: tr('人事') },
  { value: '行政', label: tr('行政') },
  { value: '其他', label: tr('其他') },
]
