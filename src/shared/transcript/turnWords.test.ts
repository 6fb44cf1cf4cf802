/*
 * Checks the short words that stand for a user's turn, from dictation and places to calls and
 * letters. Each row runs through two readers, the preview and the full text with files.
 */
import { expect, test } from 'vitest'
import { locationBlockText } from '../text/locationBlocks.ts'
import { transcriptPreviewText } from './previews.ts'
import { readableMessageWithFiles } from './readableText.ts'
import { formatTranscribedText } from './transcriptionNotes.ts'
import { turnWords } from './turnWords.ts'

/**
 * No typed text and an unchanged translation, so only the note and the spoken words remain.
 */
const spoken = (words: string) => formatTranscribedText('', words, (text) => text)
const batch = (...items: string[]) =>
  `[上一轮运行期间共排队了 ${items.length} 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。]\n\n${items.map((item, at) => `${at + 1}. ${item}`).join('\n\n')}`
const callResult = `[Phone call result — dial d1]
Callee: (no name)
Number: 13800138000
Outcome: answered
Transcript: none — no speech was recorded (as played on the line).`

// The call report has no name for the callee, so the number stands in, grouped as `138 0013 8000`.
test.each([
  ['spoken words', spoken('周五交'), '周五交'],
  ['spoken words that waited', batch(spoken('周五交')), '周五交'],
  ['a place by its name', locationBlockText({ lat: 1, lng: 2, name: '东门' }), '东门'],
  ['no mark of a hidden password', '授权码 •••[mail-credential:1]', '授权码 •••'],
  ['a number as people read it', callResult, '138 0013 8000'],
  ['a letter with its sender', '【委派 · d1】来自 小满\n写周报', '小满: 写周报'],
  ['the task of a call', '📞[通话]# 本次电话任务\n订一桌饭', '订一桌饭'],
])('a turn says %s', (_, text, words) => {
  // Both readers must give the same words, since these rows carry no files.
  expect(turnWords(text, 'u', transcriptPreviewText).text).toBe(words)
  const readWhole = (text: string) => readableMessageWithFiles(text, () => '')
  expect(turnWords(text, 'u', readWhole).text).toBe(words)
})
