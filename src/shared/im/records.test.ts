/*
 * Checks the readers of stored chat data, the words for times, and the comparison of a relay's
 * reply with what was sent. Many cases pair a broken input with what is left of it: a bad extra is
 * dropped, while a bad id or place costs the whole value. Small builders keep the tables short,
 * each making a correct value in which a case changes one thing.
 */
import { expect, test } from 'vitest'
import { formatAgo, formatChatTime, formatShortDuration } from './chatTimes.ts'
import { conversationLabel, readConversations } from './conversations.ts'
import { fileRefForSend, imageBatchMarkers, parseFileBody } from './fileBodies.ts'
import { hasExpiredMedia, nextMediaExpiry } from './mediaExpiry.ts'
import { parseCodeBody, parseRecord, systemCardOf } from './messageBodies.ts'
import { readMessage } from './messages.ts'
import { readQuote } from './quotes.ts'
import { type PrivateSendBody, validatePrivateSendReply } from './sending.ts'

test('a message keeps what a newer relay adds, and loses what is wrong', () => {
  const row = { seq: 3, id: 'a', sender: 'lin', body: 'hi', at: 5, mood: 'good' }
  // The unknown mood survives. The stored local mark, an agentId that is no string and a quote
  // that is no object are dropped, and the missing type becomes text.
  expect(readMessage({ ...row, local: 'sending', agentId: 7, quote: 'x' })).toEqual({ ...row, type: 'text' })
  for (const broken of [null, 'x', { ...row, seq: 0 }, { ...row, seq: 1.5 }, { ...row, id: '' }])
    expect(readMessage(broken)).toBeUndefined()
})

test('one broken conversation costs only its own row', () => {
  const rows = readConversations([
    null,
    { id: 'g:1', kind: 'group', title: '周会', unread: -3, faces: ['lin', 4], last: { seq: 'x' } },
    { id: 'd:1' },
    { id: 'g:1', kind: 'group', title: 'again' },
    { id: 's:1', kind: 'self', system: 'file-transfer' },
    { id: 'g:2', kind: 'group' },
  ])
  const labels = rows?.map((row) => conversationLabel(row, (chinese) => `tr ${chinese}`))
  // Left are the first g:1, s:1 and g:2; null, the row without a kind and the second g:1 are gone.
  // A title is shown as it is, while the fallback labels go through the translator.
  expect(labels).toEqual(['周会', 'tr 文件传输助手', 'tr 群聊'])
  // An unread count of -3 is read as 0, and the face that is a number is dropped.
  expect(rows?.[0]).toMatchObject({ unread: 0, faces: ['lin'] })
  expect(readConversations({})).toBeUndefined()
})

const quote = { seq: 4, sender: 'lin', excerpt: 'tea' }

// A selection is kept only if it equals the excerpt, isn't blank and has at most 120 characters;
// the long case has 121. Where it fails, the rest of the quote stays.
test.each([
  ['a selection', { ...quote, selectedText: 'tea' }, { ...quote, selectedText: 'tea' }],
  ['another text', { ...quote, selectedText: 'te' }, quote],
  ['a blank one', { ...quote, excerpt: ' ', selectedText: ' ' }, { ...quote, excerpt: ' ' }],
  [
    'a long one',
    { ...quote, excerpt: '茶'.repeat(121), selectedText: '茶'.repeat(121) },
    { ...quote, excerpt: '茶'.repeat(121) },
  ],
  ['a broken file', { ...quote, media: { kind: 'image' } }, quote],
  ['no place', { ...quote, seq: 0 }, undefined],
  ['half a place', { ...quote, seq: 1.5 }, undefined],
])('a quote with %s', (_, stored, read) => expect(readQuote(stored)).toEqual(read))

const body = (fields: object) => JSON.stringify({ fileId: 'f', ...fields })
/**
 * What is filled in for a body that has only an id: a general name and a size of 0.
 */
const bare = { fileId: 'f', name: '文件', size: 0 }

// A broken extra falls away and leaves the bare file. A batch needs at least two pictures and an
// index below their number, so i 2 with n 2 is one too many. A length inside the voice object
// isn't read, hence the 0.
test.each([
  ['nothing but an id', body({}), bare],
  ['a blank before it', ` ${body({})}`, undefined],
  ['no id', '{"name":"a"}', undefined],
  ['a picture without a width', body({ image: { width: 0, height: 300 } }), bare],
  ['one picture alone', body({ batch: { id: 'abcd', i: 0, n: 1 } }), bare],
  ['a mark that is too short', body({ batch: { id: 'ab', i: 0, n: 2 } }), bare],
  ['the last and one more', body({ batch: { id: 'abcd', i: 2, n: 2 } }), bare],
  ['a voice without a length', body({ voice: { durationMs: 5 } }), { ...bare, voice: true, durationMs: 0 }],
])('a file with %s', (_, text, read) => expect(parseFileBody(text)).toEqual(read))

test('a file is sent on by its id, and with what makes it more than a file', () => {
  // A sticker mark alone adds nothing to what is sent, so the bare id goes out instead of an
  // object.
  expect(fileRefForSend({ ...bare, sticker: true })).toBe('f')
  const [first] = imageBatchMarkers(2, 'abcd')
  const sent = { ...bare, voice: true, durationMs: 9, batch: first! } as const
  // The voice mark and the length stand side by side in a file that was read, but are sent as one
  // voice object.
  expect(fileRefForSend(sent)).toEqual({ fileId: 'f', voice: { durationMs: 9 }, batch: first })
  // A single picture gets no mark, which agrees with the reader refusing a batch of one.
  expect(imageBatchMarkers(1, 'abcd')).toEqual([undefined])
})

test('code and records', () => {
  expect(parseCodeBody('{"code":"a","lang":""}')).toEqual({ code: 'a' })
  expect(parseCodeBody('{"code":""}')).toBeUndefined()
  // Items only have to be a list; what is in it isn't checked, so the number 1 stays. A missing
  // title gets the general one.
  expect(parseRecord('{"record":{"items":[1]}}')).toEqual({ title: '聊天记录', items: [1] })
  expect(parseRecord('{"record":{"items":{}}}')).toBeUndefined()
})

test('cards of the relay', () => {
  expect(systemCardOf({ oa: 'payslip:7', payslipRevoked: true })).toMatchObject({
    kind: 'payslip',
    isRevoked: true,
  })
  expect(systemCardOf({ oa: '9', org: 'o', tag: 'cc' })).toMatchObject({
    kind: 'approval',
    org: 'o',
    tag: 'cc',
  })
  // An id alone doesn't make a handover card.
  expect(systemCardOf({ handover: { id: 'h' } })).toBeUndefined()
})

/**
 * Wraps an expired file in the given number of quotes, so that the mark lies exactly that deep.
 */
const nested = (levels: number): object => (levels ? { quote: nested(levels - 1) } : { mediaExpired: true })

test('media expire wherever they lie in a message', () => {
  const record = JSON.stringify({ record: { items: [{}, { mediaExpiresAt: 100 }] } })
  expect(hasExpiredMedia({ type: 'record', body: record }, 99)).toBe(false)
  // Media count as expired from the very millisecond of their time: not yet at 99, but at 100.
  expect(hasExpiredMedia({ type: 'record', body: record }, 100)).toBe(true)
  // The nearest time still ahead is wanted, so 101 in the quote wins over 500. A time equal to now
  // is no longer ahead.
  expect(nextMediaExpiry({ mediaExpiresAt: 500, quote: { mediaExpiresAt: 101 } }, 100)).toBe(101)
  expect(nextMediaExpiry({ mediaExpiresAt: 100 }, 100)).toBeUndefined()
  // The search follows quotes twelve levels down and no further, so the mark at level 13 isn't
  // found.
  expect([hasExpiredMedia(nested(12), 0), hasExpiredMedia(nested(13), 0)]).toEqual([true, false])
})

test('times in words', () => {
  // Months count from 0, so 11 is December. The dates are built in local time, which keeps the
  // expected words the same in other time zones.
  const now = new Date(2026, 11, 19, 15).getTime()
  const yesterday = new Date(2026, 11, 18, 9, 5).getTime()
  expect(formatChatTime(yesterday, false, now)).toBe('12/18 09:05')
  expect(formatChatTime(yesterday, true, now)).toBe('09:05 12/18')
  expect(formatChatTime(new Date(2026, 11, 19, 9, 5).getTime(), false, now)).toBe('09:05')
  const english = (text: string) => ({ 秒: 'sec', 分: 'min', 前: 'ago' })[text] ?? text
  const chinese = (text: string) => text
  // 400 ms are raised to one second, and seconds that come to 0 are left out after the minutes.
  expect([400, 60_000, 185_000].map((ms) => formatShortDuration(ms, chinese))).toEqual([
    '1 秒',
    '1 分',
    '3 分 5 秒',
  ])
  // 7300 seconds are 121 minutes and 40 seconds; the rest is dropped, and no hours are formed.
  expect([9, 42, 7300].map((seconds) => formatAgo(0, seconds * 1000, chinese))).toEqual([
    '刚刚',
    '42 秒前',
    '121 分前',
  ])
  expect(formatAgo(0, 42_000, english)).toBe('42 sec ago')
})

const sent: PrivateSendBody = { id: 'm', text: ' hi ', files: ['f1', { fileId: 'f2' }] }
/**
 * The right reply: the text under the id of the message, its blanks untouched, then the files in
 * the order they were sent, with rising places.
 */
const stored = [
  { id: 'm', seq: 4, type: 'text', body: ' hi ' },
  { id: 'm1', seq: 5, type: 'file', body: '{"fileId":"f1"}' },
  { id: 'm2', seq: 6, type: 'file', body: '{"fileId":"f2"}' },
]
/**
 * Changes one message of the right reply, so that each case breaks a single rule.
 */
const reply = (at: number, changes: object) =>
  stored.map((message, index) => (index === at ? { ...message, ...changes } : message))

test.each<[string, boolean, unknown]>([
  ['all of it, in its order', true, stored],
  ['an id twice', false, reply(1, { id: 'm' })],
  ['a place twice', false, reply(1, { seq: 4 })],
  ['a trimmed text', false, reply(0, { body: 'hi' })],
  ['another file', false, reply(2, { body: '{"fileId":"f1"}' })],
  ['another conversation', false, reply(2, { conv: 'p:2' })],
  ['one more', false, [...stored, { id: 'm3', seq: 7, type: 'text', body: '' }]],
])('an assistant got %s: %s', (_, isRight, messages) => {
  expect(validatePrivateSendReply(sent, 'p:1', { ok: true, conv: 'p:1', messages })).toBe(isRight)
})

test('a blank text is no part of a message to an assistant', () => {
  const onlyFile = [{ id: 'm', seq: 1, type: 'file', body: '{"fileId":"f1"}' }]
  const files = { id: 'm', text: '  ', files: ['f1'] }
  expect(validatePrivateSendReply(files, 'a:1', { ok: true, conv: 'a:1', messages: onlyFile })).toBe(true)
  // Without a conversation to expect, nothing is confirmed, even if the messages themselves fit.
  expect(validatePrivateSendReply(files, undefined, { ok: true, messages: onlyFile })).toBe(false)
})
