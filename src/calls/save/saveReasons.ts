import { fillPlaceholders, type PlaceholderValues, type Translate } from '#shared/text/translate.ts'

/**
 * Why a call wasn't saved, as phone and computer store it: in Chinese. A `{reason}` is such a text itself,
 * or somebody else's words.
 */
const reasonTexts = [
  '未知错误',
  '没有录到声音',
  '已放弃',
  '已中止',

  'callId 形状不对',
  '录音段 {index} 不存在',
  '网页端的录音只在本页内存里，刷新后已丢失',
  '网页端的录音段已丢失',
  '网页端的录音只在页面内存里，页面关闭或刷新后已不在（若录到过声音也已丢失）',
  '手机上的录音文件已丢失',
  '手机上的录音段是空的',
  '手机上的录音段不连续：{name}',
  '手机上的录音段 {name} 长度不对',
  '读不了手机上的录音文件：{reason}',
  '读取录音段失败：{reason}',
  '删除手机上的录音文件失败：{reason}',
  '目录还在（系统没能删掉里面的文件）',
  '删完之后没能确认目录已不在',

  '老位置的录音目录读不了：{reason}',
  '老位置的空录音目录删不掉：{reason}',
  '建不了新目录：{reason}',
  '新位置已有同名目录，未覆盖',
  '新位置列不出来，未挪',
  '挪完之后新位置看不到它',
  '迁移意外中断：{reason}',

  '会话不存在',
  '正在迁移',
  '已迁移',
  '电脑没有写入通话记录',
  '电脑没有给出录音目录',
  '还没拿到录音目录',
  '读不到电脑上的对话',
  '电脑拒绝了录音路径 {path}',
  '电脑拒绝了录音路径 {path}（通话文字已存成一条不带录音的记录，录音文件留在电脑上）',
  '电脑还在写录音文件，稍后再核对',
  '电脑上的临时录音文件一直停在 {size} 字节',
  '最后一块没有回执',
  '最后一块的回执没有落地路径',
  '最后一块发出后电脑上既没有临时文件也没有落地的录音',
  '最后一块发出后电脑上既没有临时文件也没有落地的录音（{reason}）',
  '录音已全部传到电脑上，但电脑一直没能把它存成录音文件（{reason}）；临时文件：{path}',
  '录音已从头重传 {count} 遍仍没能存到电脑上：{reason}',
  '录音段 {index} 超出录音长度',
  '录音段 {index} 比记录的短（{got}/{expected} 字节），录音文件不完整',
  '上传未完成',

  '账号已切换',
  '账号已切换，通话录音任务等待原账号',
  '这台电脑暂未上线，录音等它上线后继续上传',
  '宿主设备已删除',
  '电脑暂时不能接收录音，稍后再试',
  '电脑版本过旧，无法上传录音',
  '电脑还没报版本，稍后再试',
  '云 Nimbra 身份已变化',

  '{reason}（电脑上那条记录还显示「正在上传」）',
  '{reason}；通话文字还没保存到电脑上',
  '{reason}（通话文字还没保存到电脑上）',
  '{reason}（通话文字还没保存到电脑上；「放弃录音」会只保存通话文字）',

  '正在上传，这一轮结束后才能放弃',
  '放弃未完成：{reason}',
  '那台电脑还没报版本，暂时不知道它上面的通话记录该怎么改',
  '电脑上的通话记录没能改成「已放弃」：{reason}',
  '通话文字没能保存到电脑上：{reason}',
  '通话记录已改成「已放弃」，但删除手机上的录音文件失败：{reason}；之后会再删',
  '通话文字已存成一条不带录音的记录，但删除手机上的录音文件失败：{reason}；之后会再删',
] as const

/** A reason as it is stored. */
export const saveReason = (text: (typeof reasonTexts)[number], values: PlaceholderValues = {}) =>
  fillPlaceholders(text, values)

/** Tells what is the matter, or whose matter it is, and a stored reason, all in the user's language. */
export const withReason = (text: string, reason: string, translate: Translate) =>
  fillPlaceholders(translate('{text}：{reason}'), { text, reason: translateSaveReason(reason, translate) })

const placeholder = /\{(\w+)\}/g
/** Numbers end where the words go on, so that there is one way to read a text. */
const anyValue = (_: string, name: string) =>
  name === 'index' || name === 'got' ? `(?<${name}>[^ /]*)` : `(?<${name}>.*)`

/** The texts with something in them; what has most words of its own is the likeliest meant. */
const patterns = reasonTexts
  .filter((text) => text.includes('{'))
  .sort((a, b) => b.replace(placeholder, '').length - a.replace(placeholder, '').length)
  .map((text) => ({ text, pattern: new RegExp(`^${text.replace(placeholder, anyValue)}$`, 's') }))

/** Reasons lie in one another, but never deeper. */
const deepest = 5

/** A stored reason in the user's language. What others have said in it stays as it is. */
export function translateSaveReason(reason: string, translate: Translate, depth = 0): string {
  const known = translate(reason)
  if (known !== reason || depth > deepest) return known
  for (const { text, pattern } of patterns) {
    const values = pattern.exec(reason)?.groups
    if (!values) continue
    const inner = values.reason && translateSaveReason(values.reason, translate, depth + 1)
    return fillPlaceholders(translate(text), inner ? { ...values, reason: inner } : values)
  }
  return reason
}
