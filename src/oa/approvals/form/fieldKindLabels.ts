import type { Translate } from '#shared/text/translate.ts'
import type { FormFormula, OaFieldKind } from '../../forms/formFields.ts'

/** The kinds of a form's fields, in the order of the menu. */
export const fieldKindLabels = (tr: Translate): Record<OaFieldKind, string> => ({
  text: tr('文本'),
  number: tr('数字'),
  date: tr('日期'),
  datetime: tr('日期时间'),
  select: tr('单选'),
  image: tr('图片'),
  file: tr('附件'),
  link: tr('关联申请'),
  group: tr('明细组'),
  computed: tr('计算'),
})

/** The ways to compute a field, in the order of the menu. */
export const formulaOps = (tr: Translate): Record<FormFormula['op'], string> => ({
  duration_minutes: tr('时长（分钟）'),
  amount_uppercase: tr('金额大写'),
  sum: tr('合计'),
  product: tr('乘积'),
})
