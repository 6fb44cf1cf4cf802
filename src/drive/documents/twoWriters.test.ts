/*
 * Plays two phones editing one document at once, over a relay held in memory whose delays come
 * from a seed and a manual clock. What a phone types goes through `DocEditing` and `SharedItem` to
 * the relay's `ask`, which stores whole blocks and then tells the phones that something changed.
 * The writers run unawaited, since their sleeps end only while the test advances the shared clock.
 * At the end a test compares what both phones show, and most also check that no further change
 * reaches the relay once all is written.
 */
import { expect, test } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Listeners } from '#shared/Listeners.ts'
import { SharedItem } from '../shared/SharedItem.ts'
import type { SharedCtl } from '../shared/sharedKind.ts'
import { blockText } from './blockText.ts'
import type { CloudDocOp } from './cloudDoc.ts'
import { DocEditing } from './DocEditing.ts'
import { docKind } from './docKind.ts'
import { itemText, listText } from './listText.ts'
import type { RichTextNode } from './richText.ts'

const line = (text: string): RichTextNode => ({ type: 'paragraph', content: [{ type: 'text', text }] })

const tasks = (lines: readonly string[]): RichTextNode => ({
  type: 'taskList',
  content: lines.map((text) => ({ type: 'taskItem', attrs: { checked: false }, content: [line(text)] })),
})

/** The least and the most that each way of a request or push takes. */
type Line = readonly [number, number]

interface Start {
  text: string
  list: RichTextNode
  /**
   * Makes about one in six changes come back as an error although the relay has stored it.
   */
  losesAnswers?: boolean
  /** What each way of a request takes at least. */
  leastMs?: number
}

/** A document on a slow relay, where each request and each push takes a time of its own, and answers may get lost. */
class SlowRelay {
  /**
   * Both phones and the relay's delays run on this one clock, so time stands still until a test
   * advances it.
   */
  readonly clock = new ManualClock()
  /**
   * Counts requests that carry changes, not the single ops in them. A count that still grows after
   * the writing has ended shows phones that keep sending.
   */
  changes = 0
  readonly #blocks: Map<string, RichTextNode>
  readonly #pushes = new Listeners<[{ event: string; doc: string }]>()

  constructor(
    private seed: number,
    private readonly start: Start,
  ) {
    this.#blocks = new Map([
      ['text', line(start.text)],
      ['list', start.list],
    ])
  }

  /** The same for the same seed. */
  random(below: number) {
    // The state has to start between 1 and 2147483646, as zero would stay zero. The product stays
    // far below 2^53, so it is exact. From seed 1 the first state is 48271, and `random(400)`
    // gives 271.
    this.seed = (this.seed * 48271) % 2147483647
    return this.seed % below
  }

  /**
   * Takes from `least` up to one less than `most`, so `most` has to be the greater. With a
   * `leastMs` of 150 that is 150 to 399 ms. A phone opened without a line passes undefined and
   * gets this default too.
   */
  pause = ([least, most]: Line = [this.start.leastMs ?? 0, 400]) =>
    sleep(least + this.random(most - least), this.clock)

  open(line?: Line) {
    const ask = async (method: string, path: string, { body }: { body?: object } = {}) => {
      await this.pause(line)
      // Read between the two pauses: the answer shows the blocks as they were when the request
      // arrived, and may be outdated once the phone gets it. Setting a block again keeps its place
      // in the map, so `ord` stays 0 for the text and 1 for the list.
      const blocks = [...this.#blocks].map(([id, content], ord) => ({ id, ord, kind: content.type, content }))
      const isChange = path.endsWith('/ops')
      if (isChange) this.#change((body as { ops: CloudDocOp[] }).ops)
      await this.pause(line)
      // By now the change is stored, so a phone that sends it again must not write its words
      // twice. The random number is drawn only in plays that lose answers, which gives these other
      // delays than the same seed has without.
      if (isChange && this.start.losesAnswers && this.random(6) === 0) return { error: '网络错误' }
      return { ok: method === 'GET' ? { role: 'editor', blocks } : {} }
    }
    // With a line of its own, each push to this phone takes a further pause, so a later push can
    // overtake an earlier one.
    const onDocs = (listener: (push: { event: string; doc: string }) => void) =>
      this.#pushes.add((push) => (line ? void this.pause(line).then(() => listener(push)) : listener(push)))
    const ctl = { onDocs, onLinkRestored: () => () => {}, onPrimaryChanged: () => () => {} }
    const kept = new KeptDrafts<{ ops: readonly unknown[] }>({
      storage: memoryKeyValue(),
      key: 'k',
      read: () => undefined,
      clean: (draft) => draft,
    })
    const signIn = { ask, ctl: ctl as unknown as SharedCtl, me: 'me' }
    const network = { isDown: () => false, onChange: () => () => {} }
    const item = new SharedItem({ signIn, kind: docKind, kept, clock: this.clock, network }, 'd')
    item.subscribe(() => {})
    const editing = new DocEditing(item)
    // Throws while the item hasn't loaded, which is why the tests advance the clock before anybody
    // writes.
    const block = (id: string) => item.snapshot().item!.blocks.get(id)!
    const words = () => [blockText(block('text')), listText(block('list').content)]
    return { editing, block, words }
  }

  #change(ops: readonly CloudDocOp[]) {
    this.changes++
    // A block is replaced as a whole, so the last one to arrive wins here. Keeping the words of
    // both is up to the phones.
    for (const op of ops) if (op.t === 'block.set') this.#blocks.set(op.block, op.content)
    // The push goes to both phones, the sender included, and says only that something changed, not
    // what.
    void this.pause().then(() => this.#pushes.tell({ event: 'ops', doc: 'd' }))
  }
}

type Phone = ReturnType<SlowRelay['open']>

const plays = [1, 2, 3, 20, 38, 124, 253, 1065].flatMap((seed) => [
  { seed, losesAnswers: false },
  { seed, losesAnswers: true },
])

test.each(plays)(
  'two people write in one paragraph and one list at once, and each word is there once: $seed, lost answers: $losesAnswers',
  async ({ seed, losesAnswers }) => {
    const list = { type: 'bulletList', content: tasks(['a', 'b']).content! }
    const relay = new SlowRelay(seed, { text: '，', list, losesAnswers })
    const { clock } = relay
    const phones = [relay.open(), relay.open()] as const
    // Enough for a request there and back, which takes less than 800 ms on the default line.
    await clock.advance(1000)
    const write = async ({ block, editing }: Phone, letters: string, isFirst: boolean) => {
      for (const letter of letters) {
        const before = blockText(block('text'))
        // One writes just before the comma and the other at the very end, so the right result has
        // one fixed order even though both write at once.
        const at = isFirst ? before.indexOf('，') : before.length
        editing.type('text', before, before.slice(0, at) + letter + before.slice(at), 'soon')
        await sleep(relay.random(6) ? 150 : 1200, clock)
      }
      editing.openList(block('list'))
      // Read once, on opening. Each later `typeList` is built on this old text and lacks the lines
      // that the other has added since, which must survive all the same.
      const { text } = editing.snapshot().list!
      for (let end = 1; end <= letters.length; end++) {
        const line = letters.slice(0, end)
        editing.typeList(isFirst ? `${line}\n${text}` : `${text}\n${line}`)
        await relay.pause()
      }
      editing.closeList()
    }
    void write(phones[0], '大家注意周五晚上', true)
    void write(phones[1], '在门口见别迟到了', false)
    // Eight letters at 1200 ms at most and eight list steps below 400 ms each take under 13
    // seconds; the rest is for settling.
    await clock.advance(20_000)
    const expected = ['大家注意周五晚上，在门口见别迟到了', '大家注意周五晚上\na\nb\n在门口见别迟到了']
    expect(phones.map(({ words }) => words())).toEqual([expected, expected])
    // From here on nobody types, so any further change would come from the phones answering each
    // other.
    const { changes } = relay
    await clock.advance(10_000)
    expect(relay.changes).toBe(changes)
  },
)

/** Writes at the end of the paragraph as people do, with a pause now and then. */
async function writeOn({ block, editing }: Phone, relay: SlowRelay, letters: string) {
  for (const letter of letters) {
    const before = blockText(block('text'))
    editing.type('text', before, before + letter, 'soon')
    await sleep(relay.random(5) ? 150 : 1200, relay.clock)
  }
}

async function writeInList(
  { block, editing }: Phone,
  { clock }: SlowRelay,
  change: (text: string) => string,
) {
  // The list stays open for 400 ms before and after typing, so changes of the other can come in
  // meanwhile. `change` gets the text as it stands after the first wait.
  editing.openList(block('list'))
  await sleep(400, clock)
  editing.typeList(change(editing.snapshot().list!.text))
  await sleep(400, clock)
  editing.closeList()
}

/** What somebody does a while after they have seen words of the other, who writes on meanwhile. */
async function answer(phone: Phone, relay: SlowRelay, seen: string, act: () => unknown) {
  // Should the words never show up, `act` isn't run, and the comparison at the end fails.
  while (!phone.words().join().includes(seen)) await sleep(50, relay.clock)
  await sleep(800 + relay.random(3200), relay.clock)
  await act()
}

/** What both see at the end of several plays: on a slow line and on a slower one, and with lost answers. */
const endings = (
  start: Start,
  play: (relay: SlowRelay, writer: Phone, other: Phone) => Promise<unknown>,
  show: (phone: Phone) => unknown,
) =>
  Promise.all(
    [1, 2, 3, 20, 68, 113].map(async (seed) => {
      // Odd seeds have the slower line with at least 150 ms each way; 68 and 113 lose answers as
      // well.
      const relay = new SlowRelay(seed, { ...start, leastMs: seed % 2 ? 150 : 0, losesAnswers: seed > 30 })
      const [writer, other] = [relay.open(), relay.open()]
      await relay.clock.advance(1000)
      void play(relay, writer, other)
      await relay.clock.advance(30_000)
      const { changes } = relay
      await relay.clock.advance(10_000)
      // The last value is the number of changes in ten seconds after the play, expected to be 0.
      return [show(writer), show(other), relay.changes - changes]
    }),
  )

test.each([
  ['corrects a letter of them', '7', '8'],
  ['corrects their beginning', '明天', '后天'],
  ['corrects their end', '集合，', '碰头，'],
  ['adds something', '7点', '下午7点'],
  ['deletes one of them', '明天', ''],
  ['replaces them all', '明天7点集合', '改到周六'],
  ['deletes them all', '明天7点集合，', ''],
  ['deletes a word that was there before', '务必', ''],
  ['corrects a word that was there before', '务必', '一定'],
])('somebody sees fresh words and %s while their writer goes on', async (_, word, other) => {
  const [text, fresh, rest] = ['各位请务必注意，', '明天7点集合，', '大家带水和雨伞']
  const correct = ({ block, editing }: Phone) => {
    const before = blockText(block('text'))
    // Replaces the first occurrence in whatever the reader sees at that moment, which may already
    // hold some of the writer's next words.
    editing.type('text', before, before.replace(word, other), 'soon')
  }
  const ends = await endings(
    { text, list: tasks(['a']) },
    async (relay, writer, reader) => {
      void answer(reader, relay, fresh, () => correct(reader))
      await writeOn(writer, relay, fresh)
      await sleep(1200, relay.clock)
      await writeOn(writer, relay, rest)
    },
    ({ words }) => words()[0],
  )
  // The correction has to hit the same place as in the reader's text, so `word` may occur only
  // once in the whole.
  const expected = (text + fresh + rest).replace(word, other)
  expect(ends).toEqual(ends.map(() => [expected, expected, 0]))
})

/**
 * A function edits the list's text, while a string names the line to tick. The last entry is the
 * final list, joined by spaces.
 */
const listCases: [string, string | ((text: string) => string), string][] = [
  ['corrects it', (text) => text.replace('7', '8'), '买菜 做饭 买水8瓶 带伞 早点来'],
  ['replaces it', (text) => text.replace('买水7瓶', '茶'), '买菜 做饭 茶 带伞 早点来'],
  ['moves it', (text) => `买水7瓶\n${text.replace('\n买水7瓶', '')}`, '买水7瓶 买菜 做饭 带伞 早点来'],
  ['deletes it', (text) => text.replace('\n买水7瓶', ''), '买菜 做饭 带伞 早点来'],
  ['deletes another', (text) => text.replace('买菜\n', ''), '做饭 买水7瓶 带伞 早点来'],
  ['ticks it', '买水7瓶', '买菜 做饭 ☑买水7瓶 带伞 早点来'],
]
test.each(listCases)(
  'somebody sees a fresh line of a list and %s while its writer goes on',
  async (_, change, expected) => {
    const lines = ({ block }: Phone) =>
      block('list').content.content!.map((item) => (item.attrs?.checked ? '☑' : '') + itemText(item))
    const ends = await endings(
      { text: '', list: tasks(['买菜', '做饭']) },
      async (relay, writer, reader) => {
        void answer(reader, relay, '买水7瓶', () =>
          typeof change === 'string'
            ? reader.editing.toggleTask('list', lines(reader).indexOf(change))
            : writeInList(reader, relay, change),
        )
        for (const fresh of ['买水7瓶', '带伞', '早点来']) {
          await writeInList(writer, relay, (text) => `${text}\n${fresh}`)
          await sleep(600 + relay.random(1500), relay.clock)
        }
      },
      (phone) => lines(phone).join(' '),
    )
    expect(ends).toEqual(ends.map(() => [expected, expected, 0]))
  },
)

test('two people write at the end of one paragraph at once, and each word is there once', async () => {
  // Where both write at the same place, the order depends on the delays. Sorting the letters still
  // shows each one that is lost or doubled.
  const words = ['甲乙丙丁戊己庚辛', '一二三四五六七八']
  const ends = await endings(
    { text: '各位，', list: tasks(['a']) },
    (relay, ...phones) => Promise.all(phones.map((phone, at) => writeOn(phone, relay, words[at]!))),
    (phone) => [...phone.words()[0]!].sort().join(''),
  )
  const expected = [...`各位，${words.join('')}`].sort().join('')
  expect(ends).toEqual(ends.map(() => [expected, expected, 0]))
})

/**
 * Least and most milliseconds for each way.
 */
const [quick, slow]: Line[] = [
  [20, 120],
  [500, 1500],
]
test.each([
  ['the first', [slow, quick]],
  ['the second', [quick, slow]],
  ['each', [slow, slow]],
] as const)(
  'two people write at the end of one paragraph, %s on a slow line, and hardly a word is lost',
  async (_, lines) => {
    const words = [
      ['明天', '上午九点', '在楼下集合', '带伞'],
      ['周五', '我订了车', '记得戴口罩', '别迟到'],
    ]
    const play = async (seed: number) => {
      const relay = new SlowRelay(seed, { text: '各位，', list: tasks([]) })
      const { clock } = relay
      const phones = lines.map((line) => relay.open(line))
      // Longer than above, because a request on the slow line can take almost 3 seconds there and
      // back.
      await clock.advance(4000)
      const rest = () => sleep(300 + relay.random(1700), clock)
      const write = async ({ block, editing }: Phone, mine: readonly string[]) => {
        for (const word of mine) {
          await rest()
          for (const letter of word) {
            const before = blockText(block('text'))
            editing.type('text', before, before + letter, 'soon')
            await sleep(150, clock)
          }
        }
      }
      for (const [at, phone] of phones.entries()) void write(phone, words[at]!)
      await clock.advance(40_000)
      const [one, other] = phones.map((phone) => phone.words()[0]!)
      // Both phones must agree in each play, even in one that lost a letter.
      expect(one).toBe(other)
      return [...one!].sort().join('') === [...`各位，${words.flat().join('')}`].sort().join('')
    }
    const plays = await Promise.all([1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map((at) => play(at * 7919)))
    // One play of the ten may lose or double letters.
    expect(plays.filter((isWhole) => isWhole).length).toBeGreaterThanOrEqual(9)
  },
)

test('two people add lines to the end of one list at once, and each is there once', async () => {
  const lines = [
    ['买牛奶', '买鸡蛋', '茶'],
    ['买苹果', '买香蕉', '盐'],
  ]
  const ends = await endings(
    { text: '', list: tasks(['早饭']) },
    (relay, ...phones) =>
      Promise.all(
        phones.map(async (phone, at) => {
          for (const line of lines[at]!) {
            await writeInList(phone, relay, (text) => `${text}\n${line}`)
            await sleep(300 + relay.random(2000), relay.clock)
          }
        }),
      ),
    (phone) => phone.words()[1]!.split('\n').sort().join(),
  )
  const expected = ['早饭', ...lines.flat()].sort().join()
  expect(ends).toEqual(ends.map(() => [expected, expected, 0]))
})

test.each([
  ['answers in a paragraph', '好的，', ['王伟：没问题。', '李娜：没问题。']],
  ['lines of a list', undefined, ['15:00 林夏补货', '15:00 阿远补货']],
])('two people write much the same at once, %s, and both are there', async (_, text, words) => {
  const write = (phone: Phone, relay: SlowRelay, word: string) => {
    // In a list the word becomes a line of its own; in the paragraph it is typed at the end in one
    // go.
    if (text === undefined) return writeInList(phone, relay, (list) => `${list}\n${word}`)
    const { block, editing } = phone
    const before = blockText(block('text'))
    editing.type('text', before, before + word, 'soon')
  }
  const ends = await endings(
    { text: text ?? '', list: tasks(['9:00 盘点']) },
    (relay, ...phones) =>
      Promise.all(
        phones.map(async (phone, at) => {
          // Lets the seed decide who starts first, and by how much.
          await relay.pause()
          await write(phone, relay, words[at]!)
        }),
      ),
    (phone) => words.filter((word) => phone.words().join().split(word).length === 2),
  )
  expect(ends).toEqual(ends.map(() => [words, words, 0]))
})
