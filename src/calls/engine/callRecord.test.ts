/*
 * Takes apart the record that a call leaves in the chat: the words, the media link, the state of
 * the recording and the notes, then the single turns and whether they are long enough to fold.
 */
import { expect, test } from 'vitest'
import { isLongTranscript, parseCallRecord, parseTranscriptTurns } from './callRecord.ts'

/**
 * Both copies of the media line go, while the MEDIA:x inside a turn stays. Of the two status lines
 * the later one wins.
 */
const record = `📞 通话记录 · 3 分 07 秒
**你**:查一下 MEDIA:x
**小林**: 稍等
录音在说话
电话里没来得及播报的事项:
- 订票
录音在 0:05:07 处中断:系统挂起了音频
通话因 App 退出而中断,以上是退出前的文字
本次通话录音正在上传…
\tMEDIA:/notes/call.wav
本次通话已录音。
\tMEDIA:/notes/call.wav`

test('a record says what was said and what has become of the recording', () =>
  expect(parseCallRecord(record)).toEqual({
    head: '📞 通话记录 · 3 分 07 秒',
    transcript: '**你**:查一下 MEDIA:x\n**小林**: 稍等\n录音在说话\n电话里没来得及播报的事项:\n- 订票',
    mediaLine: '\tMEDIA:/notes/call.wav',
    status: { kind: 'landed', line: '本次通话已录音。' },
    notes: ['录音在 0:05:07 处中断:系统挂起了音频', '通话因 App 退出而中断,以上是退出前的文字'],
  }))

test.each([
  ['录音上传失败：磁盘已满', 'failed'],
  ['本次通话未录音：没有麦克风', 'none'],
  ['', 'absent'],
])('of "%s" the status is %s', (line, kind) =>
  expect(parseCallRecord(`📞 通话记录\n ${line}`).status).toEqual({ kind, line }),
)

// A name ends at the first "**:", so it may contain asterisks itself. A full-width colon doesn't
// count.
test('turns name who speaks, as far as the line does', () =>
  expect(parseTranscriptTurns('**你**: 好 \n\n**a**b**:c\n**你**：好\n- 订票')).toEqual([
    { who: '你', text: '好' },
    { who: 'a**b', text: 'c' },
    { who: '', text: '**你**：好' },
    { who: '', text: '- 订票' },
  ]))

test.each([
  [5, 2, true],
  [4, 60, false],
  [1, 241, true],
])('%i turns of %i characters: long %s', (count, length, isLong) => {
  // The name adds one character to a turn, so four turns of 60 make exactly 240, which isn't long
  // yet.
  const turns = Array.from({ length: count }, () => ({ who: 'a', text: 'x'.repeat(length - 1) }))
  expect(isLongTranscript(turns)).toBe(isLong)
})
