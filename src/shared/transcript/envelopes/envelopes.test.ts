/*
 * Checks how delivered texts are turned into envelopes, requests from a group's workbench and
 * wake-ups, and when a message between colleagues is held back. The samples are put together from
 * the same instruction tails that the parser strips, so a new wording of a tail needs no change
 * here. Most tables pair a whole text with the whole object expected, and the texts that must not
 * be read stand beside them.
 */
import { describe, expect, test } from 'vitest'
import { markHopLimitExceeded, parseInboundEnvelope, parseRequestLine } from './envelopes.ts'
import { askTail, groupTails, letterTail, receiptTail, replyTail } from './envelopeTails.ts'
import { parseGroupWake, parseWorkbenchOrigin } from './groupTurns.ts'

/**
 * Starts with a blank line because the list of files follows the instructions. The parser has to
 * take it off before it can find the tail at the end.
 */
const chatFile = '\n\n[附件文件 · 用 read_file 读取]\nimfile:1 a.txt'

describe('what is delivered on behalf of others', () => {
  // `toStrictEqual` tells a missing field from one that is undefined, so these rows also prove
  // that empty fields are dropped. In the second row a "。" behind the tail keeps it in the body,
  // as only an exact ending is removed. A receipt without a number counts as 1, and a hop above
  // the limit is still read as it stands.
  test.each([
    [
      `\n【委派 · d1】来自 小王\n写周报\n\n${letterTail}${chatFile}`,
      {
        kind: 'letter',
        label: '委派',
        delegationId: 'd1',
        from: '小王',
        body: '写周报',
        files: ['imfile:1 a.txt'],
      },
    ],
    [
      `【委派 · d1】\n写${letterTail}。`,
      { kind: 'letter', label: '委派', delegationId: 'd1', body: `写${letterTail}。` },
    ],
    [`【委派回执 ×3】\n好\n${receiptTail}`, { kind: 'receipt', label: '委派回执', count: 3, body: '好' }],
    ['【委派回执】', { kind: 'receipt', label: '委派回执', count: 1, body: '' }],
    [
      `【群聊 · 设计组】有人 @ 你\n小王: 在吗\n\n(群内名册,按你主人的可见范围注入:小王)\n\n${groupTails[0]}`,
      { kind: 'group', label: '群聊', from: '设计组', body: '小王: 在吗' },
    ],
    [
      `【群聊 · x】外部程序通过 API 向你提问(1)\n问题\n(以上是群「x」的消息)\n${groupTails[4]}`,
      { kind: 'group', label: '外部调用', from: 'x', body: '问题' },
    ],
    [
      `【同事请求】来自 小李\n查一下\n\n${askTail}`,
      { kind: 'ask', label: '同事请求', from: '小李', body: '查一下' },
    ],
    [
      '【同事请求】来自 小李\n查一下\n[request ask:ab12 · 回复时带上]',
      { kind: 'ask', label: '同事请求', from: '小李', body: '查一下', requestId: 'ask:ab12' },
    ],
    [
      `【助理回复 · ask:1】来自 助理\n好的\n${replyTail}`,
      { kind: 'reply', label: '助理回复', requestId: 'ask:1', from: '助理', body: '好的' },
    ],
    [
      '【同事消息 · 来自 小张】peer:a-1 · sender colleague id c9 · hop 401\nhi\n\n[附件文件 · 用 read_file 读取]\n/a',
      {
        kind: 'peer',
        label: '同事消息',
        from: '小张',
        messageId: 'peer:a-1',
        fromColleagueId: 'c9',
        hop: 401,
        body: 'hi',
        files: ['/a'],
      },
    ],
    [
      '【同事消息 · 来自 小张】peer:a · hop 2 of 9',
      { kind: 'peer', label: '同事消息', from: '小张', messageId: 'peer:a', hop: 2, hopMax: 9, body: '' },
    ],
    [
      '【同事消息未送达 · 发给 小张】peer:a · refused\n忙',
      {
        kind: 'peer-undelivered',
        label: '同事消息未送达',
        to: '小张',
        messageId: 'peer:a',
        failure: 'refused',
        body: '忙',
      },
    ],
    [
      '【同事消息附件未收到 · 发给 小张】peer:a\n文件丢了',
      {
        kind: 'peer-files-missing',
        label: '同事消息附件未收到',
        to: '小张',
        messageId: 'peer:a',
        body: '文件丢了',
      },
    ],
  ])('%j', (text, envelope) => expect(parseInboundEnvelope(text)).toStrictEqual(envelope))

  // The first line must close with "】", and a receipt's number needs its "×": neither "【委派回执 3】"
  // nor "【委派回执×3" without the bracket will do.
  test.each(['【委派 · d1\nx', '【委派回执 3】', '【委派回执×3', '【群聊 · x', '【公告】x', ''])(
    'is nothing in %j',
    (text) => expect(parseInboundEnvelope(text)).toBeUndefined(),
  )

  test.each(groupTails)('loses every version of the instructions for groups', (tail) =>
    expect(parseInboundEnvelope(`【群聊 · x】\na\n${tail}`)?.body).toBe('a'),
  )
})

// The line counts only at the start of a line and as the last one. "[request ask:]" is cut off
// although it holds no id.
test.each([
  ['[request ask:1]', { body: '', requestId: 'ask:1' }],
  ['a\n[request ask:]', { body: 'a' }],
  ['a\n[request ask:1]\nb', { body: 'a\n[request ask:1]\nb' }],
  ['a [request ask:1]', { body: 'a [request ask:1]' }],
])('the request line of %j', (text, parsed) => expect(parseRequestLine(text)).toEqual(parsed))

/**
 * Puts the JSON on one line right under the header, as the parser requires, and adds a line that
 * must be ignored.
 */
const request = (header: string, origin: object) =>
  `${header}\n${JSON.stringify({ origin, request: '改一下' })}\nmore`

// The revision shows only for a comment on a result: the task with revision 2 gives just the
// trimmed name, the comment gives "小王 · V2". A revision of 0.5 is dropped without rejecting the
// request. A kind that doesn't fit the header, a space before it or broken JSON gives nothing.
test.each([
  [
    request('【来自工作台任务面板】', { kind: 'group-workbench-task', author: ' 小王 ', viewedRevision: 2 }),
    { kind: 'group', label: '来自工作台任务面板', from: '小王', body: '改一下' },
  ],
  [
    request('【群成果评论】', { kind: 'group-result-comment', author: '小王', viewedRevision: 2 }),
    { kind: 'group', label: '来自工作台成果评论区', from: '小王 · V2', body: '改一下' },
  ],
  [
    request('【来自工作台成果评论区】', { kind: 'group-result-comment', viewedRevision: 0.5 }),
    { kind: 'group', label: '来自工作台成果评论区', from: '', body: '改一下' },
  ],
  [request('【群成果评论】', { kind: 'group-workbench-task' }), undefined],
  [request(' 【群成果评论】', { kind: 'group-result-comment' }), undefined],
  ['【群成果评论】\n{', undefined],
])('the workbench request %j', (text, origin) => expect(parseWorkbenchOrigin(text)).toEqual(origin))

// The notice must fill its line, and 121 characters are one more than a group's name may have.
test.each([
  ['[群聊「设计组」的新消息，等待处理]', { group: '设计组', text: '' }],
  ['[群聊「设计组」的新消息，等待处理]\n更多', { group: '设计组', text: '更多' }],
  ['[群聊「设计组」的新消息，等待处理] 更多', undefined],
  [`[群聊「${'a'.repeat(121)}」的新消息，等待处理]`, undefined],
])('whether %j wakes for a group', (text, wake) => expect(parseGroupWake(text)).toEqual(wake))

test('colleagues who have written to and fro too often wait for the user', () => {
  // Builds a message whose hops come from the header. The limit itself still passes: 400 goes
  // through and 401 is held, and a limit named in the header replaces the usual one, so 9 of 9
  // passes and 10 of 9 doesn't.
  const held = (hops: string) =>
    markHopLimitExceeded(parseInboundEnvelope(`【同事消息 · 来自 小张】peer:a · ${hops}\nhi`)!)
  expect(['hop 400', 'hop 401', 'hop 9 of 9', 'hop 10 of 9'].map(held)).toEqual([false, true, false, true])
})
