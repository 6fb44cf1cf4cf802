/*
 * Checks how stored messages, the live run, stopped runs and deliberations are merged into one
 * list of rows, and how those rows are then folded into items with lasting keys. Small builders
 * make the input, `assemble` fills in the rest of the state, and `sketch` or `outline` reduces the
 * result to short strings, so that a whole chat compares as a list of words. Where strings would
 * hide too much, the tests look at object identity, keys or flags instead. The last test covers
 * the search for the question before a reply.
 */
import { describe, expect, test } from 'vitest'
import type { StoredFusionRun } from '#agent/mirror/transcriptWindow.ts'
import type { FusionRun, LiveRun, LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import type { RetainedRun } from '../model.ts'
import { assembleChatRows, type ChatListRow, type ChatListState } from './assembleChatRows.ts'
import { type ChatItem, groupRows, type OperationsItem } from './grouping.ts'
import { precedingQuestion } from './precedingQuestion.ts'

const text = (words: string): SessionMessagePart => ({ type: 'text', text: words })
const call = (id: string, name = 'bash'): SessionMessagePart => ({ type: 'tool_use', id, name, input: {} })
const result = (toolUseId: string): SessionMessagePart => ({
  type: 'tool_result',
  toolUseId,
  toolName: 'bash',
  content: 'ok',
})

const message = (
  role: SessionMessage['role'],
  id: string,
  content: SessionMessagePart[],
  others: Partial<SessionMessage> = {},
): SessionMessage => ({ id, role, content, ...others })
/**
 * The id doubles as the text, so a plain user message sketches as `u "u"`. Without a time the
 * message can't help to place anything by time.
 */
const user = (id: string, createdAt?: number) => message('user', id, [text(id)], { createdAt })
const reply = (id: string, ...content: SessionMessagePart[]) => message('assistant', id, content)

/**
 * Leaving out `messageId` matters: such a block can only be matched to a stored message by its
 * text.
 */
const say = (words: string, messageId?: string): LiveRunBlock => ({ kind: 'text', text: words, messageId })
const think = (words: string, messageId?: string): LiveRunBlock => ({
  kind: 'reasoning',
  text: words,
  messageId,
})
/**
 * `others` overrides the tool's fields, so a test can give it another name, an output or `done`.
 * With no output the call counts as still at work.
 */
const work = (id: string, others = {}, messageId?: string): LiveRunBlock => ({
  kind: 'tool',
  tool: { id, name: 'bash', input: {}, ...others },
  messageId,
})
/**
 * `unread` is set even when false, because `keptRun` recognises a user block by the presence of
 * that key.
 */
const insert = (id: string, unread = false): LiveRunBlock => ({ kind: 'user', id, text: id, unread })

/**
 * `live` is spread last, so blocks given by a test replace the default one, whose text is the
 * run's id. `messageIds` stays absent unless given.
 */
const retained = (
  runId: string,
  at: number,
  afterMessageId?: string,
  live: Partial<LiveRun> = {},
): RetainedRun => ({
  runId,
  at,
  afterMessageId,
  live: { blocks: [say(runId)], ...live },
})
/**
 * Only the time differs between two of these, and `sketch` prints it to tell them apart.
 */
const fusion = (createdAt: number): StoredFusionRun => ({
  createdAt,
  status: 'done',
  models: [],
  maxRounds: 2,
  rounds: 1,
  turns: [],
})

/**
 * Forty is more than any test here has messages, so nothing is cut off unless a test sets
 * `shownCount` itself. The run id matches the stopped run in the test of the keys, which needs
 * both to be the same run.
 */
const assemble = (messages: SessionMessage[], others: Partial<ChatListState> = {}) =>
  assembleChatRows({ messages, msgOffset: 0, shownCount: 40, retained: [], runId: 'run', ...others })

/** A row in one word each for what it shows. */
function sketch(row: ChatListRow): string {
  if (row.kind === 'fusion') return `fusion ${row.run.createdAt}`
  if (row.kind === 'msg') return [row.msg.id, ...row.msg.content.map(sketchPart)].join(' ')
  // A bare `live` means that the row is there but the history has taken over all its blocks.
  return [row.kind, ...row.blocks.map(({ block }) => sketchBlock(block))].join(' ')
}

const sketchPart = (part: SessionMessagePart) =>
  part.type === 'text' || part.type === 'reasoning' ? `"${part.text}"` : part.type

/**
 * Tools show by id, and everything with a text by its quoted text, user blocks included. Thoughts
 * and answers therefore look alike in the expected strings.
 */
function sketchBlock(block: LiveRunBlock) {
  if (block.kind === 'tool') return block.tool.id
  return 'text' in block ? `"${block.text}"` : block.kind
}

describe('what the history and a run both have is in one row', () => {
  // The run names message `a` as its own unless a case lists others.
  const written = (blocks: LiveRunBlock[], messageIds = ['a']) => ({ live: { blocks, messageIds } })
  // Each case gives a name, the stored messages, the state and the expected sketches. In the last
  // one the history has replies `a`, `b` and `c`, and the stopped run knows `a`, `mid`, `c` and
  // `d`. The newest reply is `c`, so `a` and `mid` are past, and tool `s` has its result before
  // `c`. Only "Three" and "Four" are left to the run, and `c` gets no row of its own, or "Three"
  // would show twice.
  test.each<[string, SessionMessage[], Partial<ChatListState>, string[]]>([
    [
      'the history is as far as the run',
      [reply('a', text('Hello world'))],
      written([say('Hello', 'a')]),
      ['a "Hello world"', 'live'],
    ],
    [
      'the run is ahead, so the message grows in place',
      [reply('a', text('Hello'))],
      written([say('Hello world', 'a')]),
      ['a "Hello world"', 'live'],
    ],
    [
      'the message is another one',
      [reply('a', text('Hello'))],
      written([say('Good day', 'a')]),
      ['a "Hello"', 'live "Good day"'],
    ],
    [
      'a part of the message got lost on its way, and the run went on',
      [reply('a', text('One, two, three'), call('t'))],
      written([say('One, three', 'a'), work('t')]),
      ['a "One, two, three"', 'live t'],
    ],
    [
      'the beginning of a long run is further up than what is loaded',
      [reply('c', text('Three'), call('t'))],
      written(
        [say('One', 'a'), work('s', {}, 'a'), say('Two', 'b'), work('t'), say('Four', 'd')],
        ['a', 'b', 'c', 'd'],
      ),
      ['c "Three"', 'live t "Four"'],
    ],
    [
      'the block names no message, and one fits',
      [reply('a', text('Hello'))],
      written([say('Hello you')]),
      ['a "Hello you"', 'live'],
    ],
    [
      'the block names no message, and two fit',
      [reply('a', text('Hello')), reply('b', text('Hello'))],
      written([say('Hello you')], ['a', 'b']),
      ['a "Hello"', 'b "Hello"', 'live "Hello you"'],
    ],
    [
      'several blocks grow in one message',
      [reply('a', { type: 'reasoning', text: 'Hm' }, text('He'))],
      written([think('Hmm', 'a'), say('Hello', 'a')]),
      ['a "Hmm" "Hello"', 'live'],
    ],
    [
      'the tool is done',
      [reply('a', call('t')), message('tool', 'r', [result('t')])],
      written([work('t', { output: 'ok' })]),
      ['a tool_use', 'r tool_result', 'live'],
    ],
    [
      'the tool still works',
      [reply('a', text('Look'), call('t')), reply('b', call('t'))],
      written([work('t')]),
      ['a "Look"', 'live t'],
    ],
    [
      'the user spoke in the middle of the run',
      [user('u'), user('mid')],
      written([say('One'), insert('mid'), say('Two')]),
      ['u "u"', 'live "One"', 'mid "mid"', 'live "Two"'],
    ],
    [
      'the user spoke further up than what is shown, and just now',
      [reply('a', text('One')), user('mid'), reply('b', text('Two'))],
      {
        live: {
          blocks: [say('One', 'a'), insert('mid'), insert('unread', true), say('Two', 'b'), insert('new')],
          messageIds: ['a', 'mid', 'unread', 'b', 'new'],
        },
        shownCount: 1,
      },
      ['b "Two"', 'live "unread" "new"'],
    ],
    [
      'the run gave up with a message',
      [user('u')],
      { live: { blocks: [], pausedMessage: reply('p', text('Paused')) } },
      ['u "u"', 'p "Paused"', 'live'],
    ],
    [
      'a stopped run has messages and tools',
      [reply('a', text('Old')), message('tool', 'r', [result('t')]), user('u')],
      { retained: [retained('Kept', 5, 'r', { blocks: [work('t')], messageIds: ['a'] })] },
      ['u "u"', 'retained t'],
    ],
    [
      'the phone heard only parts of a run before it lost it',
      [
        reply('a', text('One'), call('s')),
        message('tool', 'r', [result('s')]),
        user('mid'),
        reply('b', text('Two')),
        reply('c', text('Three')),
      ],
      {
        retained: [
          retained('Kept', 5, 'c', {
            blocks: [work('s'), insert('mid'), say('Three', 'c'), say('Four', 'd')],
            messageIds: ['a', 'mid', 'c', 'd'],
          }),
        ],
      },
      ['a "One" tool_use', 'r tool_result', 'mid "mid"', 'b "Two"', 'retained "Three" "Four"'],
    ],
  ])('%s', (_, messages, others, rows) => expect(assemble(messages, others).map(sketch)).toEqual(rows))

  // The run has more of `a` than the history, so that row must hold a grown copy. The untouched
  // message has to be the very same object, which `toBe` checks and `toMatchObject` can't, and the
  // stored reply must not have been changed on the way.
  test('messages that nothing changed stay the same objects', () => {
    const messages = [user('u'), reply('a', text('Hello'))]
    const rows = assemble(messages, { live: { blocks: [say('Hello you', 'a')] } })
    expect(rows[0]).toMatchObject({ msg: messages[0] })
    expect(rows[0]?.kind === 'msg' && rows[0].msg).toBe(messages[0])
    expect(messages[1]).toEqual(reply('a', text('Hello')))
  })
})

test('what was done about a phone call is told once, by its result', () => {
  // The cast lets the details consist of the kind alone, which is all that `toldCallsIn` reads.
  const done = { ...result('s'), details: { kind: 'outbound-call-action' } } as SessionMessagePart
  const said = reply('a', text('Hm'), call('s', 'outbound_call_say'))
  const messages = [said, reply('b', call('s')), message('tool', 'r', [done])]
  // A function, so that the messages `c` and `q` are new on each call while `said` is shared. This
  // imitates a chat that gets updated around an old message.
  const rows = () => assemble([...messages, reply('c', call('t')), message('tool', 'q', [result('t')])])
  // The result tells call `s`, so the call vanishes from `a`, and `b`, which had nothing else,
  // gets no row. Call `t` has an ordinary result and stays.
  expect(rows().map(sketch)).toEqual(['a "Hm"', 'r tool_result', 'c tool_use', 'q tool_result'])
  const [first] = rows()
  // Two separate assemblies must give the same shortened object, which `withoutToldCalls` keeps in
  // a weak map by the original message. `Object` merely loosens the type, so that `msg` can be
  // read without a check of the kind.
  expect(first?.kind === 'msg' && first.msg).toBe(Object(rows()[0]).msg)
  // Without the result nothing is told yet, so the call shows again, although a shortened copy of
  // the same message has been kept by now.
  expect(assemble([said]).map(sketch)).toEqual(['a "Hm" tool_use'])
})

describe('places', () => {
  test('only the last messages are shown, each with its place in the transcript', () => {
    // The carried message uses up one of the two places to be shown but gets no row, which is why
    // `a` doesn't move in. It still counts for the position: `b` has index 2, and 100 + 2 = 102.
    const rows = assemble([user('a'), message('user', 'c', [text('c')], { carried: true }), user('b')], {
      msgOffset: 100,
      shownCount: 2,
    })
    expect(rows).toEqual([{ kind: 'msg', msg: user('b'), mi: 102 }])
  })

  // A known message id beats the time: `x` and `y` of the first case have time 1, before all
  // messages, yet stand after `a`. An id that isn't found falls back to the time, so 15 lands
  // between 10 and 20.
  test.each<[string, RetainedRun[], string[]]>([
    [
      'after their message, in order',
      [retained('x', 1, 'a'), retained('y', 1, 'a')],
      ['a', 'x', 'y', 'b', 'c'],
    ],
    ['where their time is', [retained('x', 15), retained('y', 15, 'gone')], ['a', 'x', 'y', 'b', 'c']],
    ['at the end', [retained('x', 99)], ['a', 'b', 'c', 'x']],
  ])('stopped runs stand %s', (_, runs, order) => {
    const rows = assemble([user('a', 10), user('b', 20), user('c')], { retained: runs })
    expect(
      rows.map((row) => (row.kind === 'retained' ? row.runId : row.kind === 'msg' && row.msg.id)),
    ).toEqual(order)
  })

  test('a run that gave up shows its message once, without the text that the message has', () => {
    const paused = reply('p', text('Half an answer'))
    // The block "Half" belongs to `p`, which the run brings along whole, so only the tool remains
    // in the run's row and `p` follows as a row of its own.
    const live = { blocks: [work('t'), say('Half', 'p')], pausedMessage: paused }
    expect(assemble([user('a')], { retained: [retained('x', 1, 'a', live)] }).map(sketch)).toEqual([
      'a "a"',
      'retained t',
      'p "Half an answer"',
    ])
  })

  test('deliberations stand where their time is, none before the first message', () => {
    // Given out of order on purpose. The one at 5 is older than the first message at 10 and is
    // left out.
    const fusionRuns = [fusion(30), fusion(5), fusion(15)]
    expect(assemble([user('a', 10), user('b', 20)], { fusionRuns }).map(sketch)).toEqual([
      'a "a"',
      'fusion 15',
      'b "b"',
      'fusion 30',
    ])
  })
})

test('a deliberation that the history has is drawn once, in its place, as far as its turn knows', () => {
  // `consultActive` exists only on the live deliberation, so finding it in an item proves that the
  // live state was used and not the stored record.
  const live: FusionRun = { ...fusion(0), round: 1, consultActive: 4 }
  const running = { blocks: [{ kind: 'fusion' as const, fusion: live }, say('Hello', 'r')] }
  const groups = (messages: SessionMessage[], fusionRuns: StoredFusionRun[]) =>
    groupRows(assemble(messages, { live: running, fusionRuns }), true)
  const before = groups([user('a', 10)], [fusion(5)])
  const recorded = [user('a', 10), { ...reply('r', text('Hello')), createdAt: 20 }]
  const after = groups(recorded, [fusion(5), fusion(15)])
  // First the deliberation is known only from the run, then the history has it too, at 15 between
  // the messages at 10 and 20. Key and place must be the same both times. The record at 5 precedes
  // the first message and never shows.
  for (const items of [before, after]) {
    expect(items.map(({ key }) => key).slice(0, 3)).toEqual(['message:a', 'fusion:a', 'message:r'])
    expect(items[1]).toMatchObject({ fusion: { consultActive: 4 } })
  }
})

describe('operations', () => {
  const group = (messages: SessionMessage[], live?: LiveRun) => groupRows(assemble(messages, { live }), true)

  function outline(item: ChatItem | OperationsItem): string {
    // Reads as the id of the group, the number of calls and the members in brackets, for example
    // `s×2(a r t…)`.
    if (item.kind === 'operations')
      return `${item.operationId}×${item.count}(${item.items.map(outline).join(' ')})`
    if (item.kind === 'message') return [item.message.id, item.part].filter(Boolean).join(':')
    if (item.kind === 'fusion') return 'fusion'
    // Only the first block is named, and an item without blocks is a `status`. The dots mark an
    // item that is still running.
    return `${item.live.blocks.map(sketchBlock)[0] ?? 'status'}${item.running ? '…' : ''}`
  }

  // The number counts distinct calls, not members: `s×2(a r t…)` holds a stored call, its result
  // and a live call. Two blocks with the same id are one call, so they don't fold. Thoughts
  // between calls go into the group, while texts and cards such as `show_image` split it. A
  // browser with output stands alone until it is `done`. Where a stored message has text above its
  // calls, it is cut into an `inline` part that stays in sight and an `ops` part that folds.
  test.each<[string, SessionMessage[], LiveRunBlock[], string[]]>([
    [
      'one call is a card',
      [reply('a', call('s')), message('tool', 'r', [result('s')])],
      [say('x')],
      ['a', 'r', '"x"…'],
    ],
    [
      'two calls fold, be they stored or live',
      [reply('a', call('s')), message('tool', 'r', [result('s')])],
      [work('t')],
      ['s×2(a r t…)'],
    ],
    ['reasoning stays inside', [], [think('1'), work('s'), think('2'), work('t')], ['"1"', 's×2(s… "2" t…)']],
    ['a text splits them', [], [work('s'), say('x'), work('t')], ['s…', '"x"', 't…']],
    ['the same call counts once', [], [work('s'), work('s')], ['s…', 's…']],
    [
      'the text above the calls stays in sight',
      [reply('a', text('Look'), call('s'), call('t'))],
      [say('x')],
      ['a:inline', 's×2(a:ops)', '"x"…'],
    ],
    [
      'a card of its own splits them',
      [],
      [work('s'), work('i', { name: 'show_image' }), work('t')],
      ['s…', 'i…', 't…'],
    ],
    [
      'a browser at work stays in sight',
      [],
      [work('s'), work('b', { name: 'browser', output: 'page' }), work('t')],
      ['s…', 'b…', 't…'],
    ],
    [
      'a finished browser folds',
      [],
      [work('s'), work('b', { name: 'browser', output: 'page', done: true })],
      ['s×2(s… b…)'],
    ],
  ])('%s', (_, messages, blocks, items) => expect(group(messages, { blocks }).map(outline)).toEqual(items))

  // A phase gives a status that runs, and takes the dots from the text before it; a mere notice
  // does neither. A run with no blocks still shows its status.
  test('the status of a run ends the group', () => {
    const live: LiveRun = { blocks: [work('s'), work('t'), say('x')], phase: 'Reading' }
    expect(group([], live).map(outline)).toEqual(['s×2(s… t…)', '"x"', 'status…'])
    expect(group([], { blocks: [] }).map(outline)).toEqual(['status…'])
    expect(group([], { blocks: [say('x')], notices: ['Busy'] }).map(outline)).toEqual(['"x"…', 'status'])
  })

  test('keys are unique and outlive the stream and the run', () => {
    // Descends into groups, since a member needs a lasting key as much as the group itself.
    const keysOf = (items: (ChatItem | OperationsItem)[]): string[] =>
      items.flatMap((item) => [item.key, ...(item.kind === 'operations' ? keysOf([...item.items]) : [])])
    // Call `s` is there twice, so keys made from the call id alone would collide.
    const blocks = [think('1', 'a'), work('s'), work('s'), work('t'), say('Hel', 'b')]
    const before = keysOf(group([user('u')], { blocks }))
    expect(new Set(before).size).toBe(before.length)

    const stored = reply('a', { type: 'reasoning', text: '1' })
    const later = keysOf(group([user('u'), stored], { blocks: [...blocks, say('More', 'c')] }))
    // New keys may be added once `a` is stored and `c` begins, but none may disappear, or what is
    // on the screen would be built anew.
    expect(before.filter((key) => !later.includes(key))).toEqual([])

    const stopped = assemble([user('u')], { retained: [retained('run', 9, 'u', { blocks })] })
    // When the run stops, even the order of the keys has to stay the same.
    expect(keysOf(groupRows(stopped, false))).toEqual(before)
  })

  test('what a run writes is one message from its first thought, and the same when it is stored', () => {
    // Pairs each key with the message's words, and gives false in place of words for items that
    // aren't messages.
    const shown = (items: (ChatItem | OperationsItem)[]) =>
      items.map((item) => [
        item.key,
        item.kind === 'message' && item.message.content.map(sketchPart).join(' '),
      ])
    const written = [think('Hm', 'a'), say('Hello', 'a')]
    const before = group([user('u')], { blocks: written })
    expect(before[1]).toMatchObject({ message: { live: { growing: true } } })
    const stored = reply('a', { type: 'reasoning', text: 'Hm' }, text('Hello'))
    // Equal lists also mean equal length: the live version may have no status item beside the
    // message.
    expect(shown(groupRows(assemble([user('u'), stored]), false))).toEqual(shown(before))
  })

  test('a stored message that the run still writes has no end yet', () => {
    const currentMessageStart = { id: 'a', block: 0, textOffset: 0 }
    const live = { blocks: [say('Hello', 'a')], currentMessageStart }
    expect(group([reply('a', text('Hello'))], live)[0]).toMatchObject({
      message: { live: { growing: true } },
    })
    // Changes the same `live` object, so the check above has to come first. Once a tool follows
    // the text, message `a` is finished although the run goes on.
    live.blocks.push(work('t'))
    expect(group([reply('a', text('Hello'))], live)[0]).toMatchObject({
      message: { live: { growing: false } },
    })
  })

  test('only the last message is marked as such, also above a run', () => {
    const items = group([reply('a', text('1')), reply('b', text('2'))], { blocks: [say('3')] })
    // The third item is a run and not a message, hence false; `b` keeps its mark although it isn't
    // the last item.
    expect(items.map((item) => item.kind === 'message' && item.isLast)).toEqual([false, true, false])
  })

  test('the outcome of a phone task is not said twice', () => {
    const phoneTaskResult = { status: 'incomplete', summary: 'x', unreported: true } as const
    // The block says "replied" in Chinese. With an unreported result present, that text is dropped
    // and the status alone remains.
    const live = { blocks: [say('已回复')], phoneTaskResult }
    expect(group([], live).map(outline)).toEqual(['status'])
  })
})

test('the question before a reply is the last thing that the user wrote', () => {
  const batch =
    '[上一轮运行期间共排队了 2 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。]\n\n1. First\n\n2. Second'
  // The picture without words is nearer to the reply but yields no text, so the search goes on to
  // `u`. There the introduction of the batch and its numbering fall away, and the messages are
  // joined by a blank line.
  const messages = [
    message('user', 'u', [text(batch)]),
    message('user', 'empty', [{ type: 'image', mediaType: 'image/png', dataBase64: '' }]),
    reply('a', text('Answer')),
  ]
  expect(precedingQuestion(messages, 'a', (text) => text)).toBe('First\n\nSecond')
  expect(precedingQuestion(messages, 'u', (text) => text)).toBeUndefined()
})
