/*
 * Turns a call into the text that stays in its conversation, sums up its transcript, and measures
 * its recording. `recordText` and `digestOf` work on plain values alone, while `measureRecording`
 * reads the file from the computer. The opening words and the `MEDIA:` line of the text are also
 * what the `callRecords` order searches for, so both sides must change together.
 */
import { createHash } from 'node:crypto'
import type { Computer } from '../../../computer/computer.ts'
import { filesOf } from '../../../computer/files.ts'
import { ShapeError } from '../../../core/shape.ts'

/**
 * Samples are expected right behind a header of this size; a file with further chunks before its
 * data is refused.
 */
const headerBytes = 44
const rate = 24_000

export interface CallRecord {
  peerName: string
  transcript: string
  seconds: number
  wavPath?: string | undefined
  recording?: { state: 'pending' | 'none' | 'failed'; reason?: string; keptOn?: 'phone' } | undefined
  truncatedAtSeconds?: number | undefined
  truncatedReason?: string | undefined
  interrupted?: true | undefined
}

const two = (number: number) => String(number).padStart(2, '0')

function lasted(seconds: number) {
  // Rounded before it is split, so the seconds can't show as 60: 119.6 becomes 120, which gives 2
  // 分 0 秒.
  const whole = Math.round(seconds)
  return whole < 60 ? `${whole} 秒` : `${Math.floor(whole / 60)} 分 ${whole % 60} 秒`
}

/**
 * Rounds down, unlike `lasted`: 3725.9 seconds give 1:02:05.
 */
const position = (seconds: number) =>
  `${Math.floor(seconds / 3600)}:${two(Math.floor(seconds / 60) % 60)}:${two(Math.floor(seconds) % 60)}`

/** The message that a call leaves in its conversation. */
export function recordText(record: CallRecord) {
  const { peerName, transcript, seconds, truncatedAtSeconds, truncatedReason, interrupted } = record
  return [
    `📞 通话记录 · ${peerName} · ${lasted(seconds)}`,
    ...(transcript.trim() ? [transcript] : []),
    '',
    ...statusOf(record),
    ...(truncatedAtSeconds !== undefined
      ? [`录音在 ${position(truncatedAtSeconds)} 处停止：${truncatedReason}`]
      : []),
    ...(interrupted ? ['通话因 App 退出而中断，以上是退出前的内容。'] : []),
    ...(record.wavPath ? [`MEDIA:${record.wavPath}`] : []),
  ].join('\n')
}

function statusOf({ wavPath, recording }: CallRecord) {
  // A landed file outranks whatever `recording` says. With neither of them the text has no status
  // line.
  if (wavPath) return ['本次通话已录音。']
  if (recording?.state === 'pending') return ['本次通话录音正在上传…']
  if (recording?.state === 'none') return [`本次通话未录音：${recording.reason}`]
  if (recording?.state !== 'failed') return []
  return [`录音上传失败：${recording.reason}${recording.keptOn ? '（录音还留在手机上）' : ''}`]
}

const untoldTasks = '电话里没来得及播报的事项:'
const longestGist = 40

/** What the call was about, in short; the hash says of which words that is true. */
export function digestOf(transcript: string) {
  const lines = transcript.split('\n').map((line) => line.replace(/\s+/g, ' ').trim())
  // What follows this heading wasn't said in the call, so it counts neither for the wish nor for
  // the hash.
  const end = lines.indexOf(untoldTasks)
  const turns = lines.slice(0, end < 0 ? undefined : end).flatMap((line) => {
    const [, who, text] = /^\*\*(.+?)\*\*:(.*)$/.exec(line) ?? []
    return who && text?.trim() ? [{ who: who.trim(), text: text.trim() }] : []
  })
  const wish = turns.findLast(({ who }) => who === '你')?.text
  if (!wish) return undefined
  // The hash covers the turns up to that heading, not just the quoted wish, so a changed answer
  // changes it too. The wish is cut by code points, which keeps an emoji whole.
  return {
    v: 1,
    ok: true,
    text: `用户最后说的是「${[...wish].slice(0, longestGist).join('')}」`,
    sha: createHash('sha256')
      .update(turns.map(({ who, text }) => `${who}:${text}`).join('\n'))
      .digest('hex'),
  }
}

/** What stands in a finished recording, measured; a file that isn't one is refused. */
export function measureRecording(computer: Computer, path: string) {
  const bytes = filesOf(computer).read(path)
  // The length is tested first because the reads behind it would throw a RangeError on a shorter
  // file. Both size fields must fit the real length: one second is 48,000 bytes of samples, so the
  // file has 48,044 and the fields say 48,036 and 48,000.
  const isWave =
    bytes.length >= headerBytes &&
    bytes.toString('latin1', 0, 4) === 'RIFF' &&
    bytes.readUInt32LE(4) === bytes.length - 8 &&
    bytes.toString('latin1', 8, 16) === 'WAVEfmt ' &&
    bytes.readUInt16LE(20) === 1 &&
    bytes.readUInt16LE(22) === 1 &&
    bytes.readUInt32LE(24) === rate &&
    bytes.readUInt16LE(34) === 16 &&
    bytes.toString('latin1', 36, 40) === 'data' &&
    bytes.readUInt32LE(40) === bytes.length - headerBytes
  if (!isWave) throw new ShapeError(`${path} is no recording of 24 kHz, mono, 16 bits`)
  let loudest = 0
  for (let at = headerBytes; at + 1 < bytes.length; at += 2)
    loudest = Math.max(loudest, Math.abs(bytes.readInt16LE(at)))
  return {
    path,
    bytes: bytes.length,
    seconds: (bytes.length - headerBytes) / 2 / rate,
    loudness: Number((loudest / 32_768).toFixed(3)),
    sha256: createHash('sha256').update(bytes).digest('hex'),
  }
}
