/*
 * Checks what a message offers, how it reads and how it is quoted. Most cases are tables that lay
 * a few changed fields over one plain text message and pass the result to actionsFor, wordsOf,
 * copiedWords, quoteOfMessage or quoteAsSaid. Nothing is rendered: actions are compared by their
 * labels, and the case that runs MessageActs gives it a visit with a mocked layers.show. The
 * present is a fixed number, so the time left to withdraw comes out the same on every run.
 */
import { expect, test, vi } from 'vitest'
import type { ImMessage } from '#shared/im/messages.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { MessageActs } from './MessageActs.ts'
import { actionsFor, revokeWindowMs } from './messageActions.ts'
import { copiedWords, quoteAsSaid, quoteOfMessage, wordsOf } from './messageWords.ts'

const now = 1_000_000_000
const text: ImMessage = { seq: 7, id: 'a', sender: 'lin', type: 'text', body: '山顶见', at: now - 1000 }
/**
 * The body is JSON text, as parseFileBody takes it. Fields passed in win over the defaults, since
 * they are spread last.
 */
const file = (body: object): Partial<ImMessage> => ({
  type: 'file',
  body: JSON.stringify({ fileId: 'f1', size: 9, ...body }),
})

/**
 * hasLink stays true here, so the link action depends on whether the message can be a group's
 * result. The labels come out in the order first, second, more, managing, which the exact
 * comparison of the two result labels relies on.
 */
const labelsOf = (message: Partial<ImMessage>, hasWords = false, isGroup = false) => {
  const about = { conv: 'd:1', me: 'demo', now, isGroup, hasWords, hasLink: true }
  const { first, managing, more, second } = actionsFor({ ...about, message: { ...text, ...message } })
  return [...first, ...second, ...more, ...managing].map(({ label }) => label)
}

// Each row names labels that must be there and labels that must not; others may appear
// unmentioned. 'Demo' against 'demo' shows that senders are compared as accounts, not by exact
// spelling. The old message sits exactly on the window's end, where withdrawing is already over.
test.each<[string, Partial<ImMessage>, string[], string[]]>([
  ['somebody’s text', {}, ['复制', '保存到笔记本', '朗读', '举报', '多选'], ['撤回', '保存', '划词引用']],
  ['my own, just sent', { sender: 'Demo' }, ['撤回'], ['举报']],
  ['my own, old', { sender: 'demo', at: now - revokeWindowMs }, [], ['撤回']],
  [
    'one on its way',
    { seq: 0, local: 'sending', sender: 'demo' },
    ['引用', '复制'],
    ['撤回', '多选', '转发'],
  ],
  [
    'a photo',
    file({ name: '山.jpg' }),
    ['复制文件名', '保存', '收藏为表情', '添加到我的云盘'],
    ['朗读', '选择文字'],
  ],
  ['a voice message', file({ name: 'a.webm', voice: true }), ['保存'], ['收藏为表情']],
  [
    'a file that is gone',
    { ...file({ name: '山.jpg' }), mediaExpired: true },
    ['引用', '复制文件名'],
    ['保存', '转发', '转发给 AI', '添加到我的云盘', '收藏为表情'],
  ],
])('%s can be used as it allows', (_, message, offered, missing) => {
  const labels = labelsOf(message)
  expect(labels).toEqual(expect.arrayContaining(offered))
  expect(labels.filter((label) => missing.includes(label))).toEqual([])
})

test('my own can be withdrawn by the time since this phone sent it, whatever its clock says', () => {
  // The window is 120,000 ms. The first message looks 180,000 old by its at, but 0 have passed
  // since sentAt, so it can be withdrawn. The second looks new by its at, but exactly 120,000 have
  // passed since sentAt, which is no longer less than the window.
  const offers = (at: number, sentAt: number) =>
    actionsFor({
      ...{ conv: 'd:1', me: 'demo', now, isGroup: false, hasWords: false, hasLink: false, sentAt },
      message: { ...text, sender: 'demo', at },
    }).managing.some(({ label }) => label === '撤回')
  const threeMinutes = 180_000
  expect([offers(now - threeMinutes, now), offers(now, now - revokeWindowMs)]).toEqual([true, false])
})

// The type alone makes a file: the same JSON under the type text is copied as it stands.
test.each<[string, Partial<ImMessage>, string]>([
  ['a file', file({ name: '周报.md' }), '周报.md'],
  [
    'a text that only looks like one',
    { ...file({ name: '周报.md' }), type: 'text' },
    file({ name: '周报.md' }).body!,
  ],
])('%s is copied as it reads', (_, message, copied) =>
  expect(copiedWords({ ...text, ...message })).toBe(copied),
)

test('a word under the finger can be picked', () => expect(labelsOf({}, true)).toContain('划词引用'))

test.each<[string, Partial<ImMessage>, boolean]>([
  ['a text', {}, true],
  ['a file', file({ name: '周报.md' }), true],
  ['a file that is gone', { ...file({ name: '周报.md' }), mediaExpired: true }, false],
  ['a place', { type: 'location', body: '{}' }, false],
  ['one on its way', { seq: 0, local: 'sending' }, false],
])('%s of a group can be a result', (_, message, can) => {
  const adding = ['加入成果', '将链接加入成果']
  expect(labelsOf(message, false, true).filter((label) => adding.includes(label))).toEqual(can ? adding : [])
  expect(labelsOf(message)).not.toContain('加入成果')
})

const place = JSON.stringify({ lat: 30.25, lng: 120.15, name: '断桥' })
const record = JSON.stringify({ record: { title: '徒步', items: [] } })

// The third column is the result of wordsOf, the fourth the excerpt of quoteOfMessage. They differ
// for code, which a quote marks with [代码], and for a file, whose quote has the bare name without
// brackets.
test.each<[string, Partial<ImMessage>, string, string]>([
  ['a place', { type: 'location', body: place }, '[位置] 断桥', '[位置] 断桥'],
  [
    'a place between words',
    { body: `八点见\n\`\`\`tovra-location\n${place}\n\`\`\`\n别迟到` },
    '八点见\n断桥\n别迟到',
    '八点见\n断桥\n别迟到',
  ],
  ['a record', { type: 'record', body: record }, '[聊天记录]', '[聊天记录]'],
  ['code', { type: 'code', body: JSON.stringify({ code: 'a = 1' }) }, 'a = 1', '[代码] a = 1'],
  ['a file', file({ name: '周报.md' }), '[周报.md]', '周报.md'],
  [
    'an answer that names a file of somebody’s computer',
    { agent: true, body: '**好了**：[周报.md](/Users/demo/客户/周报.md)' },
    '**好了**：周报.md',
    '**好了**：周报.md',
  ],
])('%s is copied and quoted in words', (_, changes, words, excerpt) => {
  const message = { ...text, ...changes }
  expect(wordsOf(message)).toBe(words)
  expect(quoteOfMessage(message)).toMatchObject({ seq: 7, sender: 'lin', excerpt })
})

// as const keeps act a union of the two method names, so that MessageActs can be indexed with it
// below.
test.each([
  ['selectText', { kind: 'text', text: '好了：周报.md', code: false }],
  ['explode', { kind: 'chips', text: '好了：周报.md' }],
] as const)('words are chosen without the folders that an AI names: %s', (act, layer) => {
  const show = vi.fn()
  const visit = { conv: 'g:1', layers: { show } } as unknown as ChatVisit
  const answer = { ...text, agent: true, body: '好了：[周报.md](/Users/demo/周报.md)' }
  new MessageActs({} as never, visit, answer)[act]()
  expect(show).toHaveBeenCalledWith(layer)
})

// 59 characters and an emoji of two UTF-16 units make 61, one over the limit of 60. A cut at 60
// would leave half of the pair, so 59 remain.
test('a long quote is cut, but no emoji in two', () =>
  expect(quoteOfMessage({ ...text, body: `${'一'.repeat(59)}😀` }).excerpt).toBe('一'.repeat(59)))

const ofAi: Partial<ImMessage> = { agent: true, body: '1. [周报](https://a.cn)：**48,000.50** 元' }

// The third column is what the quote claims, the fourth what quoteAsSaid makes of it. For 15 万
// against 付 1.5 万 the literal test fails, but with dots and spaces stripped the message does
// contain 15万, so the whole message is shown instead of the false sum. A claim that isn't found
// gives nothing for a plain text, but the whole message for one by an AI, as isPlain is false
// there.
test.each<[string, Partial<ImMessage>, object, string | undefined]>([
  ['a whole text', {}, { excerpt: '山顶见' }, '山顶见'],
  [
    'one that another app has joined',
    { body: '山顶见。\n**带水**' },
    { excerpt: '山顶见。 带水…' },
    '山顶见。\n**带水**',
  ],
  [
    'one that was cut within an emoji',
    { body: `${'一'.repeat(59)}😀` },
    { excerpt: `${'一'.repeat(59)}\ufffd` },
    '一'.repeat(59),
  ],
  ['a part', {}, { excerpt: '山顶', selectedText: '山顶' }, '山顶'],
  ['a part of two lines', { body: '一\n\n二' }, { excerpt: '一\n二', selectedText: '一\n二' }, '一\n二'],
  [
    'a part with another sum',
    { body: '付 1.5 万' },
    { excerpt: '15 万', selectedText: '15 万' },
    '付 1.5 万',
  ],
  ['a part that isn’t there', {}, { excerpt: '👍', selectedText: '👍' }, undefined],
  ['what nobody has said', {}, { excerpt: '同意，请付款' }, undefined],
  ['somebody who has another name by now', {}, { sender: 'lin.old', excerpt: '山顶见' }, '山顶见'],
  ['a file, in another language', file({ name: '周报.md' }), { excerpt: '[File]' }, '周报.md'],
  [
    'a part of a report, as it was drawn',
    ofAi,
    { excerpt: '周报：48', selectedText: '周报：48' },
    '周报：48',
  ],
  ['one that it can’t be found in', ofAi, { excerpt: '1 周报', selectedText: '1 周报' }, ofAi.body],
  ['a notice of the relay', { type: 'system', body: 'lin 已加入' }, { excerpt: 'lin 已加入' }, undefined],
])('%s is quoted as it was said', (_, changes, claim, excerpt) => {
  const quote = { seq: 7, sender: 'lin', excerpt: '', ...claim }
  const shown = quoteAsSaid(quote, { ...text, ...changes })
  // An expected undefined stands for no quote at all, so the sender must be missing too. Otherwise
  // it is lin, even where the claim named lin.old.
  expect([shown?.excerpt, shown?.sender]).toEqual([excerpt, excerpt && 'lin'])
})
