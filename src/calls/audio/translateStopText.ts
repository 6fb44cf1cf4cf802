import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'

const estimate = '（按系统时钟推算，系统校时也会算进去，次数和时长可能不准）'
const estimateNote = estimate.slice(1, -1)

/** What stored texts are made of, the longest first. Only numbers and times stand in their places. */
const pieces = [
  estimate,
  '（通话继续）',
  '录音已停止：达到 8 小时上限（通话继续）',
  '网页端录音最长 90 分钟，之后不再录音（通话继续）',
  '录音已停止：写盘 {n} 秒没有完成（通话继续）',
  '录音已停止：写盘跟不上，{n} KB 未确认（通话继续）',
  '录音已停止：当前电脑版本不支持录音落盘，请升级后再拨打（通话继续）',
  '录音已停止：磁盘写入失败',
  '挂断时系统挂起了音频，结尾一小段没录上',
  '挂断时系统挂起了音频，结尾约 {n} 毫秒没录上',
  '挂断时最后一小段没交出来，没录上',
  '挂断时最后一段没交出来，结尾约 {n} 秒没录上',
  '挂断时最后一小段没交出来，结尾约 {n} 毫秒没录上',
  '系统挂起了音频',
  '通话中系统挂起了音频 {count} 次，共约 {n} 秒没录上',
  '通话中系统挂起了音频约 {n} 秒，那一段没录上',
  '与系统时钟一共差了约 {n} 秒（共 {count} 处，可能是设备休眠，也可能是系统校时）',
  '与系统时钟差了约 {n} 秒（可能是设备休眠，也可能是系统校时）',
  '；此前通话中还被系统挂起过 {count} 次，共约 {n} 秒没录上（在 {at}）',
  '；另外录音在 {at} 等 {count} 处与系统时钟一共差了约 {n} 秒（可能是设备休眠，也可能是系统校时）',
  '；另外录音在 {at} 处与系统时钟差了约 {n} 秒（可能是设备休眠，也可能是系统校时）',
]
  .sort((a, b) => b.length - a.length)
  .map((text) => ({ text, pattern: new RegExp(text.replace(/\{(\w+)\}/g, '(?<$1>[\\d:?]+)'), 'g') }))

/** Why a recording stopped, as `recordingStopText` and the record of a call tell it, in the reader's language. */
export function translateStopText(stored: string, translate: Translate): string {
  if (translate(estimate) === estimate) return stored
  // Other languages say after everything else that a time is only estimated.
  const text = stored
    .replace(`（${estimateNote}），那一段没录上`, `，那一段没录上${estimate}`)
    .replace(`；${estimateNote}）`, `）${estimate}`)
    .replace(`；${estimateNote}`, estimate)
    .replace('（第一次在 ', '（在 ')
  return pieces.reduce(
    (told, { text, pattern }) =>
      // The values come last.
      told.replace(pattern, (...found) => fillPlaceholders(translate(text), Object(found.at(-1)))),
    text,
  )
}
