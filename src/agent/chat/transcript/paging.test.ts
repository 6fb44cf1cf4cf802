/*
 * Pins down how earlier messages come into sight. The first tests feed the counting functions and
 * the archive's search for gaps with small tables. The later ones open a chat on a fake computer
 * and call loadEarlier step by step: it shows what is loaded but hidden, then fetches pages of the
 * session, then pages of the archive. With 200 messages the first call therefore fetches nothing,
 * and a test about fetching has to call twice.
 */
import { expect, test } from 'vitest'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { said, TestPhone } from '../testComputer.ts'
import { ArchiveStore } from './ArchiveStore.ts'
import { extendShownTail, olderRealMessageCount, realMessageTotal } from './paging.ts'

/** "c" stands for a message that was carried over. */
const list = (pattern: string) => [...pattern].map((mark) => ({ carried: mark === 'c' || undefined }))

// Carried messages come along without being counted. In mmccmm with 2 shown, one more passes both
// c and takes the m before them, which makes 5. In ccmmm two more lead to 3, and the carried ones
// right before them raise that to 5. Asking for more than there is stops at the length.
test.each([
  ['mmmmm', 2, 2, 4],
  ['mmccmm', 2, 1, 5],
  ['ccmmm', 1, 2, 5],
  ['mmm', 9, 1, 3],
])('of %s with %i shown, %i more show the last %i', (pattern, shown, more, count) =>
  expect(extendShownTail(list(pattern), shown, more)).toBe(count),
)

test('carried messages count as loaded, and never as messages to show', () => {
  // The three hidden messages are m, c and m, of which 2 count. Of five carried messages one is
  // loaded, so 4 are still to come.
  expect(olderRealMessageCount(list('mcmm'), 1)).toBe(2)
  expect(realMessageTotal(list('mcmm'), 5)).toBe(4)
})

// A gap ends right below the loaded stretch it is asked for, and holds at most 40 entries: with 88
// to 90 loaded it covers 48 to 87. An entry loaded at 60 shortens it to 61 to 89, which are 29.
test.each([
  [[], 100, { offset: 60, limit: 40 }],
  [[90, 95], 90, { offset: 50, limit: 40 }],
  [[88, 89, 90], 90, { offset: 48, limit: 40 }],
  [[60, 90], 90, { offset: 61, limit: 29 }],
  [[0], 0, undefined],
])('of an archive of which %j are loaded, the gap above %i is read next', (loaded, above, gap) => {
  const archive = new ArchiveStore(100)
  archive.mergeArchiveItems(loaded.map((index) => ({ index, ts: 1, role: 'user', text: '' })))
  expect(archive.gapBefore(above, 40)).toEqual(gap)
})

const many = (count: number, from = 0): SessionMessage[] =>
  Array.from({ length: count }, (_, i) =>
    said(`m${from + i}`, `text ${from + i}`, i % 2 ? 'assistant' : 'user'),
  )

test('older messages come page by page: loaded ones, then those of the session, then the archive', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.write(...many(200))
  // The prefix keeps the ids of the archive apart from those of the session, which start at m0 as
  // well.
  computer.answers['sessions.archive'] = ({ offset, limit }) => ({
    items: many(50)
      .slice(Number(offset), Number(offset) + Number(limit))
      .map(({ id, role, content }, i) => ({
        id: `old-${id}`,
        index: Number(offset) + i,
        ts: 1,
        role,
        text: '',
        content,
      })),
    total: 50,
  })
  const chat = await phone.open()
  let prepended = 0
  chat.pager.onBeforePrepend(() => prepended++)
  const view = () => {
    const { messages, msgOffset, shownCount } = chat.transcript.snapshot()
    return [messages.length, msgOffset, shownCount, chat.archive.snapshot().items.length]
  }
  expect(view()).toEqual([80, 120, 40, 0])
  const steps = []
  for (let i = 0; i < 6; i++) {
    await chat.loadEarlier()
    steps.push(view())
  }
  // The first step only shows the 40 hidden messages. Three pages of 40 then take the offset from
  // 120 to 0, and the 50 entries of the archive come as 40 and 10.
  expect(steps).toEqual([
    [80, 120, 80, 0],
    [120, 80, 120, 0],
    [160, 40, 160, 0],
    [200, 0, 200, 0],
    [200, 0, 200, 40],
    [200, 0, 200, 50],
  ])
  expect(prepended).toBe(6)
  // Nothing is left to bring up, so a seventh call must not announce a prepend.
  await chat.loadEarlier()
  expect(prepended).toBe(6)
  expect(chat.transcript.snapshot().messages.map(({ id }) => id)).toEqual(many(200).map(({ id }) => id))
})

test('what comes after the archive was opened in a short conversation pushes nothing out of sight', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.write(...many(2))
  computer.answers['sessions.archive'] = () => ({
    items: [{ index: 0, role: 'user', text: 'old' }],
    total: 1,
  })
  const chat = await phone.open()
  await chat.loadEarlier()
  expect(chat.archive.snapshot().items).toHaveLength(1)
  computer.write(...many(4, 2))
  computer.notify('sessions')
  await clock.advance(100)
  const { messages, shownCount } = chat.transcript.snapshot()
  // Two messages were there at first and four came later. A shown count that stayed at 2 would
  // hide the older four.
  expect(messages.slice(-shownCount)).toHaveLength(6)
})

test('a page of a transcript that has changed meanwhile gives way to a longer window', async () => {
  const phone = new TestPhone()
  const { computer } = phone
  computer.write(...many(200))
  const chat = await phone.open()
  await chat.loadEarlier()
  computer.write(said('new', 'just now'))
  await chat.loadEarlier()
  const { messages, msgOffset } = chat.transcript.snapshot()
  expect(chat.pager.snapshot()).toEqual({ loading: false, error: undefined })
  expect(messages.at(-1)?.id).toBe('new')
  // The offset was 120, so 80 or less means that at least one page of 40 was gained. Ids are
  // numbered by place, which lets the first one prove the offset.
  expect(msgOffset).toBeLessThanOrEqual(80)
  expect(messages[0]?.id).toBe(`m${msgOffset}`)
})

// The second answer names the boundary that was asked for, but starts at 10 and holds no messages,
// so it doesn't reach up to the loaded window.
test.each([
  ['nothing', () => null, '电脑未返回历史消息，请重试'],
  [
    'a page that ends elsewhere',
    ({ before }: Record<string, unknown>) => ({
      id: 's1',
      revision: 2,
      storageGeneration: 'g1',
      boundaryMessageId: `m${before}`,
      msgOffset: 10,
      messages: [],
    }),
    '历史页未前进，请重试',
  ],
])('a computer that sends %s is told of', async (_, answer, error) => {
  const phone = new TestPhone()
  phone.computer.write(...many(200))
  const chat = await phone.open()
  await chat.loadEarlier()
  phone.computer.answers['sessions.get'] = answer
  await chat.loadEarlier()
  expect(chat.pager.snapshot()).toEqual({ loading: false, error })
  expect(chat.transcript.snapshot().messages).toHaveLength(80)
})
