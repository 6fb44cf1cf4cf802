/*
 * Checks which words of a message survive into the cloud preview. Each row of the table sends one
 * message through the function alone and compares the resulting texts; an empty array means the
 * whole message is left out. A separate test covers the limit on lines.
 */
import { expect, test } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { readMessage } from '#shared/transcript/readMessage.ts'
import { cloudPreviewTranscript } from './cloudPreviewTranscript.ts'

// One row expects a Chinese sentence that comes from a translation, so the locale is fixed first.
setLocale('zh')

/**
 * Gives each message its own id unless `others` overrides it, as the `group:1` row does.
 */
let ids = 0
const say = (role: 'user' | 'assistant', text: string, others: object = {}) =>
  readMessage({ id: `m${++ids}`, role, content: [{ type: 'text', text }], ...others })
const textsOf = (...messages: ReturnType<typeof say>[]) =>
  cloudPreviewTranscript(messages).map(({ text }) => text)

test.each([
  ['what people say', say('user', ' 周五交 '), ['周五交']],
  [
    'a reply without its small pages',
    say('assistant', '看：<show_widget><b>1</b></show_widget>好了'),
    ['看：好了'],
  ],
  ['a reply whose page breaks off', say('assistant', '看：<show_widget><b>'), ['看：']],
  [
    'what was said in a recording',
    readMessage({
      id: 'v',
      role: 'user',
      content: [
        { type: 'text', text: '[语音转写 — 可能含口误或识别误差,请结合上下文自行校准理解]\n周五交' },
        { type: 'audio' },
      ],
    }),
    ['周五交'],
  ],
  ['no files', say('assistant', '画好了\nMEDIA:/tmp/a.png'), ['画好了']],
  [
    'why nothing came',
    say('assistant', '', { continuationRetry: 'upstream-empty-response', noOutputReason: 'empty' }),
    ['任务已暂停。最后一次请求没有返回正文或工具调用。'],
  ],
  ['no reminder of the system', say('user', ' [system reminder] 继续'), []],
  ['no record of a call', say('user', '📞 通话记录 三分钟'), []],
  ['nothing from a group', say('user', '有人吗', { id: 'group:1' }), []],
  ['nothing that was carried over', say('user', '以前的话', { carried: true }), []],
  ['no note that a run was stopped', say('user', '停', { runStop: { reason: 'user-stop' } }), []],
])('the last conversation shows %s', (_, message, texts) => expect(textsOf(message)).toEqual(texts))

test('it ends with the newest sixty lines', () => {
  // Numbered 0 to 69: keeping sixty drops 0 to 9, so the first text left is number 10.
  const texts = textsOf(...Array.from({ length: 70 }, (_, at) => say('user', `第 ${at} 句`)))
  expect([texts.length, texts[0], texts.at(-1)]).toEqual([60, '第 10 句', '第 69 句'])
})
