/*
 * Feeds small chats to callHistoryFromChat and compares what is left for the speech model. The
 * cases go from pairing and trimming to the cutting of long messages, and then to the record of an
 * earlier call, which is told by its own words or by a stored summary. Most go through historyOf,
 * which flattens the items to short strings. The trimming limits are tested on trimHistoryPairs
 * directly.
 */
import { expect, test, vi } from 'vitest'
import { sha256Hex } from '#shared/sha256.ts'
import { callHistoryFromChat, trimHistoryPairs } from './callHistory.ts'

type Message = Parameters<typeof callHistoryFromChat>[0][number]

const said = (role: Message['role'], ...texts: string[]): Message => ({
  role,
  content: texts.map((text) => ({ type: 'text', text })),
})
const user = (...texts: string[]) => said('user', ...texts)
const reply = (...texts: string[]) => said('assistant', ...texts)
/**
 * Has no text, so it is skipped before pairing. That makes the replies c and d neighbours, and d
 * replaces c; had the picture counted as a user's turn, c would have stayed.
 */
const picture: Message = {
  role: 'user',
  content: [{ type: 'image', mediaType: 'image/png', dataBase64: '' }],
}
/**
 * An item becomes the first letter of its role and its text, such as "u 早".
 */
const historyOf = async (messages: Message[]) =>
  (await callHistoryFromChat(messages)).map(({ role, text }) => `${role[0]} ${text}`)

test.each([
  ['both sides take turns', [user('早'), reply('早', ' 好\n吗 '), user('查')], ['u 早', 'a 早 好 吗']],
  [
    'of one side only its last word counts',
    [user('a'), user('b'), reply('c'), picture, reply('d')],
    ['u b', 'a d'],
  ],
  ['tools have no say', [user('a'), said('tool', 'x'), reply('b')], ['u a', 'a b']],
  ['it begins with the user', [reply('a'), user('b'), reply('c')], ['u b', 'a c']],
  ['nobody answered', [user('a')], []],
])('%s', async (_, messages, history) => expect(await historyOf(messages)).toEqual(history))

test('eight pairs at most, and no more than fits', async () => {
  const pairs = (count: number, text: string) =>
    Array.from({ length: count }, (_, at) => [user(`${at}${text}`), reply(text)]).flat()
  // Of the pairs 0 to 9 the first two go, so the history starts at "2x".
  const short = await historyOf(pairs(10, 'x'))
  expect([short.length, short[0]]).toEqual([16, 'u 2x'])
  // Every text is cut to 220 characters and an ellipsis, and 16 times 221 is 3536, still within
  // the 3600 of a whole history.
  expect(await historyOf(pairs(10, '长'.repeat(500)))).toHaveLength(16)
  const items = (await callHistoryFromChat(pairs(3, 'abcd'))).slice()
  // A pair has 5 + 4 = 9 characters, three have 27. Dropping one leaves exactly 18, which is
  // allowed; with a limit of 1 the last pair stays although it is too long.
  expect(trimHistoryPairs(items, 18)).toEqual(items.slice(2))
  expect(trimHistoryPairs(items, 1)).toEqual(items.slice(4))
})

test('a long message is cut, but never through a character', async () => {
  // The emoji takes two UTF-16 units, the 220th and the 221st. A plain cut at 220 would leave half
  // of it, so the whole emoji goes.
  const [, answer] = await historyOf([user('a'), reply(`${'x'.repeat(219)}😀`)])
  expect(answer).toBe(`a ${'x'.repeat(219)}…`)
})

const record =
  '📞 通话记录 · 1 分\n**你**:看 MEDIA:/a.wav 这个\n**小林**:好\nMEDIA:/b.wav\n本次通话已录音。\n'

test('an earlier call is told by its words', async () => {
  expect(await historyOf([user('a'), reply(record)])).toEqual([
    'u a',
    'a 📞 通话记录 · 1 分 你:看 这个 小林:好',
  ])
  // The line about the failed upload ends the transcript before it has begun, so the first line
  // stands alone.
  expect(await historyOf([user('a'), reply('📞 通话记录\n录音上传失败：x')])).toEqual([
    'u a',
    'a 📞 通话记录',
  ])
  // The end of the call counts here, not its start: the last 400 characters are kept.
  const long = `📞 通话记录\n**你**:${'一'.repeat(600)}${'二'.repeat(400)}`
  expect(await historyOf([user('a'), reply(long)])).toEqual(['u a', `a 📞 通话记录 …${'二'.repeat(400)}`])
})

test('or by the computer’s summary, if that is of these words', async () => {
  // The hash covers the turns as "name:text" lines without their media links. It has to be taken
  // here, while crypto is still the real one.
  const sha = await sha256Hex(new TextEncoder().encode('你:看 这个\n小林:好').buffer)
  const digest = { v: 1, ok: true, text: '看了\n这个', sha }
  const told = async (callDigest: unknown) =>
    (await historyOf([user('a'), { ...reply(record), callDigest }]))[1]
  expect(await told(digest)).toBe('a 📞 通话记录 · 1 分 要点:看了 这个')
  // Any one of these makes the summary unusable, and the words of the call return.
  for (const change of [{ sha: 'x' }, { v: 2 }, { ok: false }, { text: ' ' }]) {
    expect(await told({ ...digest, ...change })).toMatch(/小林:好$/)
  }
  vi.stubGlobal('crypto', {})
  expect(await told(digest)).toMatch(/小林:好$/)
  vi.unstubAllGlobals()
})
