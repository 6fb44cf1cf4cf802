/*
 * Tests suggestions from two sides: the functions that choose, cut and check what is sent or
 * received, run on hand-made messages and responses, and NextMessage, run against a fake client on
 * a manual clock. The tests of NextMessage start from helper, whose queue of replies, changeable
 * state and shared memory let them move time on, switch turns and open a message again.
 */
import { describe, expect, test, vi } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type {
  SessionMessage,
  SessionMessagePart,
  ToolResultDetails,
} from '#shared/transcript/sessionMessages.ts'
import { ConversationTurn, validateSuggestionContext } from './ConversationTurn.ts'
import { NextMessage, SuggestionMemory } from './NextMessage.ts'
import {
  type NextMessageSuggestion,
  SuggestionClient,
  type SuggestionPreference,
} from './SuggestionClient.ts'
import {
  backgroundResultIds,
  groupTaskContext,
  suggestionContext,
  suggestionMessages,
} from './suggestionContext.ts'

const message = (
  role: SessionMessage['role'],
  id: string,
  ...content: (SessionMessagePart | string)[]
): SessionMessage => ({
  id,
  role,
  content: content.map((part) => (typeof part === 'string' ? { type: 'text', text: part } : part)),
})
const user = (...content: string[]) => message('user', 'u', ...content)
const reply = (...content: string[]) => message('assistant', 'a', ...content)
const call = (id: string): SessionMessagePart => ({ type: 'tool_use', id, name: 'bash', input: {} })
const result = (toolUseId: string, details?: object): SessionMessagePart => ({
  type: 'tool_result',
  toolUseId,
  content: 'ok',
  ...(details && { details: details as ToolResultDetails }),
})
/**
 * One finished call of the tool t; the details on its result say what the tool left running, which
 * the cases below vary.
 */
const work = (details?: object) => [
  message('assistant', 'c', call('t')),
  message('tool', 'r', result('t', details)),
]
const taskDone = { ...message('user', 'bg-wake:b1', '[后台任务完成] 文档'), id: 'bg-wake:b1' }

describe('a turn can be followed by a suggestion', () => {
  // The cases with an open tool, task or call end in a plain reply, so they get past the first
  // checks of suggestionContext and it is the replay of the turn that refuses them.
  test.each<[string, boolean, SessionMessage[]]>([
    ['after a plain answer', true, [user('hi'), reply('hello')]],
    ['after its tools are done', true, [user('hi'), ...work(), reply('hello')]],
    [
      'not before its last tool is',
      false,
      [user('hi'), message('assistant', 'c', call('t')), reply('hello')],
    ],
    [
      'not while a task goes on behind it',
      false,
      [user('hi'), ...work({ kind: 'background-task', taskId: 'b1' }), reply('ok')],
    ],
    [
      'once that task has reported',
      true,
      [user('hi'), ...work({ kind: 'background-task', taskId: 'b1' }), reply('ok'), taskDone, reply('done')],
    ],
    [
      'not while its call goes on',
      false,
      [user('hi'), ...work({ kind: 'outbound-call', stage: 'dialing' }), reply('ok')],
    ],
    ['not after a stop', false, [user('hi'), { ...reply('he'), runOutcome: { aborted: true } }]],
    ['not when the user said nothing', false, [user('[自动代码审查] x'), reply('hello')]],
    ['not before there is an answer', false, [reply('hello'), user('hi')]],
  ])('%s', (_, can, messages) => expect(suggestionContext(messages) !== undefined).toBe(can))
})

test.each([false, true])('a conversation is helped with, unless it controls a phone (%s)', (isPhone) => {
  const chat = {
    binding: { isPhone, hostScope: 'pc', world: 'workspace', id: 's' },
    run: { snapshot: () => ({ running: false, asks: {} }) },
    transcript: { snapshot: () => ({ messages: [user('hi'), reply('hello')] }) },
  }
  const turn = new ConversationTurn(chat as unknown as ConstructorParameters<typeof ConversationTurn>[0])
  expect(turn.current()?.turn).toBe(isPhone ? undefined : 'a')
})

test('what is sent has no quotes, no files and no machine’s words', () => {
  const messages = [
    user('[引用] 你:早\n---\n看一下\n\n[附件文件 · 用 read_file 读取]\n/tmp/a.pdf'),
    user('[后台任务失败] x'),
    reply('好'),
  ]
  expect(suggestionMessages([messages[0]!, messages[2]!]).map(({ content }) => content)).toEqual([
    '看一下',
    '好',
  ])
  expect(suggestionContext([messages[0]!, messages[2]!])?.turnId).toBe('a')
})

test('the password of a mailbox isn’t sent', () => {
  const secret = 'abcd efgh ijkl mnop'
  const said = suggestionMessages([
    user(`邮箱：me@example.org 授权码：${secret}`),
    reply('[mail-credential:ref-1] 已保存'),
  ])
  // The password's spaces don't end it: its four groups give one •••. The marker in the
  // assistant's message is replaced as well, since both roles pass through bodyOf.
  expect(said.map(({ content }) => content)).toEqual(['邮箱：me@example.org 授权码：•••', '••• 已保存'])
})

test('long messages keep their beginning and end, and twelve are sent at most', () => {
  // Together 10,000 characters, 4000 too many. The first is cut to its share of 3000, then the
  // second by the remaining 2000, so both have the ellipsis at index 1500.
  const long = suggestionMessages([user('a'.repeat(5000)), reply('b'.repeat(5000))])
  expect(long.map(({ content }) => [content.length, content[1500]])).toEqual([
    [3000, '…'],
    [3000, '…'],
  ])
  const many = Array.from({ length: 30 }, (_, i) => (i % 2 ? reply(`r${i}`) : user(`u${i}`)))
  // Numbers 18 to 29 are the twelve newest; i + 18 is even when i is, so users and replies still
  // alternate.
  expect(suggestionMessages(many).map(({ content }) => content)).toEqual(
    Array.from({ length: 12 }, (_, i) => (i % 2 ? `r${i + 18}` : `u${i + 18}`)),
  )
})

test('results of tasks are known by the id of their message, or by their lines', () => {
  expect(backgroundResultIds(taskDone)).toEqual(['b1'])
  const lines = ['x', 'y'].map((id) => `（这是后台任务 ${id} 的结果——基于它继续之前的工作。）`)
  expect(backgroundResultIds(user(`[2 个后台任务先后完成]\n${lines.join('\n')}`))).toEqual(['x', 'y'])
  // A result line without the notice's heading is no delivery, so a user who pastes one isn't
  // taken for a task.
  expect(backgroundResultIds(user(lines[0]!))).toEqual([])
  expect(backgroundResultIds({ ...taskDone, deliveryUnread: true })).toEqual([])
})

test('a request from a group is told as what it is', () => {
  const text = '【群聊 · 林陌 · #12】\n把表发一下'
  const told = groupTaskContext({ ...user(text), id: 'group:1' }, text)
  expect(told).toContain('（林陌）')
  expect(told).toContain('\n把表发一下\n')
  expect(groupTaskContext(user(text), text)).toBeUndefined()
})

// The turn asked for is t throughout, so the messages decide. The thirteen begin and end with the
// assistant and have the user in between, which leaves their number as the reason to refuse them.
test.each([
  [
    'a whole context',
    [
      { role: 'user', content: 'a' },
      { role: 'assistant', content: 'b' },
    ],
    true,
  ],
  [
    'one that ends with the user',
    [
      { role: 'assistant', content: 'b' },
      { role: 'user', content: 'a' },
    ],
    false,
  ],
  ['one without the user', [{ role: 'assistant', content: 'b' }], false],
  [
    'one with somebody else in it',
    [
      { role: 'tool', content: 'b' },
      { role: 'assistant', content: 'b' },
    ],
    false,
  ],
  [
    'thirteen messages',
    Array.from({ length: 13 }, (_, i) => ({ role: i % 2 ? 'user' : 'assistant', content: 'a' })),
    false,
  ],
])('of a computer, %s is taken: %s', (_, messages, taken) =>
  expect(validateSuggestionContext({ turnId: 't', messages }, 't') !== undefined).toBe(taken),
)

describe('the relay’s answer', () => {
  const ctl = {
    account: 'lin',
    username: 'lin',
    httpAuth: () => ({ base: 'https://relay.example/', token: 'x' }),
  }
  const answered = (body: string, status = 200) =>
    new SuggestionClient(ctl, async () => new Response(body, { status })).read('s', 't')

  // Length is tested at the edge: 240 characters pass, and 241 give undefined instead of a
  // shortened text. The line break is a control character, which isLine refuses.
  test.each([
    ['好的', '好的'],
    ['x'.repeat(240), 'x'.repeat(240)],
    ['x'.repeat(241), undefined],
    ['two\nlines', undefined],
    [null, undefined],
  ])('%j is offered as %j', async (suggestion, offered) =>
    expect((await answered(JSON.stringify({ suggestion }))).suggestion).toBe(offered),
  )

  test('is refused when it is too long, no record, or an error', async () => {
    // The object is 18 bytes long, so the spaces bring the reply to exactly the given length, and
    // the limit of 16,384 is first met, then passed by one byte. JSON allows such trailing spaces.
    const padded = (length: number) => `{"suggestion":"a"}${' '.repeat(length - 18)}`
    expect((await answered(padded(16_384))).suggestion).toBe('a')
    await expect(answered(padded(16_385))).rejects.toThrow('Invalid suggestion response')
    await expect(answered('[]')).rejects.toThrow('Invalid suggestion response')
    await expect(answered('{}', 500)).rejects.toThrow('Suggestion unavailable')
  })
})

function helper(
  replies: (NextMessageSuggestion | Error)[],
  preference: SuggestionPreference = { enabled: true, generation: 1 },
) {
  const clock = new ManualClock()
  const memory = new SuggestionMemory()
  const state = { turn: 'r1' as string | undefined, preference }
  const next = () => {
    // Replies are used up in order, and the last one repeats from then on. read and suggest draw
    // on the same queue, so a list has to follow the order of both.
    const reply = replies.length > 1 ? replies.shift()! : replies[0]!
    return reply instanceof Error ? Promise.reject(reply) : Promise.resolve(reply)
  }
  const client = { read: vi.fn(next), suggest: vi.fn(next) }
  const parts = {
    client,
    memory,
    clock,
    setting: {
      // Looks at state when it is called, so a test can change the preference under an open
      // message.
      read: async () => state.preference,
      snapshot: () => ({ preference: state.preference, saving: false, failed: false }),
    },
    current: () => (state.turn ? { scope: 'here', turn: state.turn } : undefined),
    context: async (turnId: string) => ({ turnId, messages: [] }),
  }
  // Messages opened here share one memory, which is how a test returns to a conversation.
  const open = () => new NextMessage(parts)
  return { clock, client, parts, state, open, text: (message: NextMessage) => message.snapshot().suggestion }
}

test('a suggestion is asked for once, waited for, shown until it expires, and known on return', async () => {
  const { clock, client, open, text } = helper([
    { reason: 'none' },
    { reason: 'pending' },
    { reason: 'pending' },
    { suggestion: '好的', generation: 1 },
  ])
  const message = open()
  // The four replies go to three reads and one request to write. Nothing is there at 900 ms, and
  // by 2100 ms the last reply is shown.
  message.look()
  await clock.advance(900)
  expect(text(message)).toBeUndefined()
  await clock.advance(1200)
  expect(text(message)).toBe('好的')
  expect(client.suggest).toHaveBeenCalledOnce()
  message.stop()
  const again = open()
  again.look()
  // No time has passed since look, and the count of reads stays at three, so this text comes from
  // the memory.
  expect(text(again)).toBe('好的')
  expect(client.read).toHaveBeenCalledTimes(3)
  again.stop()
})

test.each([
  ['right', 0],
  ['fast', 300_000],
  ['slow', -300_000],
])('a suggestion is shown for as long as it lives, once, by a clock that is %s', async (_, aheadMs) => {
  // With the phone's clock 300 s ahead, the reply's expiry lies 240 s in its past; with it behind,
  // 360 s in its future. Either way the text has to last the minute between createdAt and
  // expiresAt, so it shows at 59 s and is gone at 61 s.
  const createdAt = new ManualClock().now() - aheadMs
  const reply = { suggestion: '好的', generation: 1, createdAt, expiresAt: createdAt + 60_000 }
  const { clock, open, text } = helper([reply])
  const message = open()
  message.look()
  await clock.advance(59_000)
  expect(text(message)).toBe('好的')
  await clock.advance(2000)
  expect(text(message)).toBeUndefined()
})

test('nothing is shown of another turn, of another setting, or while nobody looks', async () => {
  const { clock, state, open, text } = helper([{ suggestion: '好的', generation: 1 }])
  const message = open()
  message.look()
  state.turn = undefined
  message.look()
  await clock.advance(5000)
  expect(text(message)).toBeUndefined()
  state.turn = 'r2'
  message.look()
  await clock.advance(10)
  expect(text(message)).toBe('好的')

  // Made under generation 0 while the setting is at 1: it isn't shown, and in five seconds it
  // isn't read again.
  const old = helper([{ suggestion: '旧的', generation: 0 }])
  const other = old.open()
  other.look()
  await old.clock.advance(5000)
  expect(text(other)).toBeUndefined()
  expect(old.client.read).toHaveBeenCalledOnce()
})

test('what was known before the account changed its mind is neither shown nor in the way', async () => {
  const { clock, client, state, open, text } = helper([{ suggestion: '好的', generation: 1 }])
  const looksAgain = async (enabled: boolean) => {
    state.preference = { enabled, generation: 1 }
    const message = open()
    message.look()
    await clock.advance(10)
    const shown = text(message)
    message.stop()
    return shown
  }
  expect(await looksAgain(true)).toBe('好的')
  expect(await looksAgain(false)).toBeUndefined()
  expect(await looksAgain(true)).toBe('好的')
  // The look with the setting off asks for nothing and the third asks anew, although the
  // generation is still 1, so what was remembered no longer counts.
  expect(client.read).toHaveBeenCalledTimes(2)
})

test('who looks away before anything was sent is helped right after coming back', async () => {
  const { clock, client, parts, state } = helper([{ reason: 'none' }])
  const context = async (turnId: string) => {
    // Building the context takes 100 ms. It is ready after the turn has gone, so nothing is sent;
    // after coming back, 110 ms are enough to build it again and send once.
    await sleep(100, clock)
    return { turnId, messages: [] }
  }
  const message = new NextMessage({ ...parts, context })
  message.look()
  await clock.advance(10)
  state.turn = undefined
  message.look()
  await clock.advance(100)
  expect(client.suggest).not.toHaveBeenCalled()
  state.turn = 'r1'
  message.look()
  await clock.advance(110)
  expect(client.suggest).toHaveBeenCalledOnce()
  message.stop()
})

test('who doesn’t want suggestions isn’t asked about, and a failure is tried again', async () => {
  const off = helper([{ reason: 'none' }], { enabled: false })
  off.open().look()
  await off.clock.advance(5000)
  expect(off.client.read).not.toHaveBeenCalled()

  const broken = helper([new Error('offline'), { suggestion: '好的', generation: 1 }])
  const message = broken.open()
  message.look()
  // The first read fails; within 1100 ms another one has to bring the text.
  await broken.clock.advance(1100)
  expect(broken.text(message)).toBe('好的')
})
