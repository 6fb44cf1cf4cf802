/*
 * Puts what is known about a stopped or damaged recording into Chinese sentences. The reason picks
 * the text, then the kind of failure, and what neither covers is told in the failure's own words,
 * cut to the room that is left. A clock difference that came on top of another reason gets a note
 * of its own. The wording is matched again in `translateStopText.ts`, so a sentence changed here
 * must change there too, or its translation is no longer found.
 */
import { twoDigits } from '#shared/text/clockText.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import type { RecordingStop } from './recording.ts'

/** The length that a text may have with a failure's own words in it. */
export const maxStopChars = 200

/** Why the recording stopped or lost time; `room` is how long the text may get. */
export function reasonText({ reason, kind, value, detail, ...stop }: RecordingStop, room: number) {
  // Each listed reason returns at once; any other value falls through to the switch on `kind`.
  switch (reason) {
    case 'cap':
      return '录音已停止：达到 8 小时上限（通话继续）'
    case 'cap-web':
      return '网页端录音最长 90 分钟，之后不再录音（通话继续）'
    case 'tail':
      return tailText(stop.contextRunning, value)
    case 'suspended':
      return '系统挂起了音频'
    case 'gap':
      return isRepeated(stop.gaps)
        ? fillPlaceholders('通话中系统挂起了音频 {count} 次，共约 {n} 秒没录上', {
            n: seconds(value),
            count: stop.gaps.count,
          })
        : fillPlaceholders('通话中系统挂起了音频约 {n} 秒，那一段没录上', { n: seconds(value) })
    case 'drift':
      return isRepeated(stop.drift)
        ? fillPlaceholders('与系统时钟一共差了约 {n} 秒（共 {count} 处，可能是设备休眠，也可能是系统校时）', {
            n: seconds(value),
            count: stop.drift.count,
          })
        : fillPlaceholders('与系统时钟差了约 {n} 秒（可能是设备休眠，也可能是系统校时）', {
            n: seconds(value),
          })
  }
  switch (kind) {
    case 'write-timeout':
      return fillPlaceholders('录音已停止：写盘 {n} 秒没有完成（通话继续）', { n: whole(value) })
    case 'write-backlog':
      return fillPlaceholders('录音已停止：写盘跟不上，{n} KB 未确认（通话继续）', { n: whole(value) })
    case 'unsupported':
      return '录音已停止：当前电脑版本不支持录音落盘，请升级后再拨打（通话继续）'
  }
  const withDetail = (text: string) => `录音已停止：磁盘写入失败 ${text}（通话继续）`.replace(/ {2,}/g, ' ')
  // The sentence with an empty detail is measured first: it takes 19 characters, so a room of 200
  // leaves 181 for the detail.
  return withDetail(shortened(plainDetail(detail), room - countCodePoints(withDetail(''))))
}

function tailText(contextRunning: boolean | undefined, value: number | undefined) {
  const n = value === undefined ? '?' : Math.max(0, Math.round(value))
  if (!contextRunning) {
    return value === undefined
      ? '挂断时系统挂起了音频，结尾一小段没录上'
      : fillPlaceholders('挂断时系统挂起了音频，结尾约 {n} 毫秒没录上', { n })
  }
  if (value === undefined) return '挂断时最后一小段没交出来，没录上'
  // The raw value decides, not the rounded one: 999.6 still reads as 1000 milliseconds, while 1499
  // reads as 1 second.
  return value >= 1000
    ? fillPlaceholders('挂断时最后一段没交出来，结尾约 {n} 秒没录上', { n: seconds(value) })
    : fillPlaceholders('挂断时最后一小段没交出来，结尾约 {n} 毫秒没录上', { n })
}

/** That the recording parted from the clock as well, whatever else it stopped for. */
export function driftNote({ reason, drift }: RecordingStop) {
  // For the reason `drift`, `reasonText` has told it already, so a note would say it twice.
  if (reason === 'drift' || !drift?.count) return ''
  return fillPlaceholders(
    isRepeated(drift)
      ? '；另外录音在 {at} 等 {count} 处与系统时钟一共差了约 {n} 秒（可能是设备休眠，也可能是系统校时）'
      : '；另外录音在 {at} 处与系统时钟差了约 {n} 秒（可能是设备休眠，也可能是系统校时）',
    lostTime(drift),
  )
}

interface LostTime {
  count: number
  totalMs: number
  atSeconds: number
}

export const isRepeated = <Lost extends LostTime>(lost: Lost | undefined): lost is Lost =>
  !!lost && lost.count > 1

export const lostTime = ({ count, totalMs, atSeconds }: LostTime) => ({
  count,
  n: seconds(totalMs),
  at: clock(atSeconds),
})

const whole = (value: number | undefined) => (value === undefined ? '?' : Math.round(value))

/**
 * A loss of 300 ms is told as 1 second, because "0 seconds" would sound like no loss.
 */
const seconds = (ms: number | undefined) => (ms === undefined ? '?' : Math.max(1, Math.round(ms / 1000)))

function clock(atSeconds: number) {
  // 3725.9 becomes 3725, which is hour 1, minute 2, second 5; hours aren't wrapped at 24.
  const at = Math.max(0, Math.floor(atSeconds))
  return `${Math.floor(at / 3600)}:${twoDigits(Math.floor(at / 60) % 60)}:${twoDigits(at % 60)}`
}

/** The failure's own words, without what the system says around them. */
const plainDetail = (detail = '') =>
  detail
    .replace(/[\r\n]+/g, ' ')
    .replace(/^Error invoking remote method '[^']*': */, '')
    .replace(/^(?:Error: *)+/, '')
    .replace(/ {2,}/g, ' ')
    .trim()

/** Keeps the beginning and the end of a text that is too long. */
function shortened(text: string, room: number) {
  // Spreading splits by code points, so a cut can't tear a surrogate pair apart.
  const characters = [...text]
  if (characters.length <= room) return text
  if (room <= 0) return ''
  // One place is kept for the ellipsis: a room of 11 gives 5 characters, the ellipsis and 5 more;
  // a room of 1 gives the ellipsis alone.
  const head = Math.ceil((room - 1) * 0.45)
  const tail = room - 1 - head
  return `${characters.slice(0, head).join('')}…${characters.slice(characters.length - tail).join('')}`
}
