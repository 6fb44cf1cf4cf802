import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { lateMs } from '#shared/sync/late.ts'
import { testSurroundings } from '../testSurroundings.ts'
import { Chats } from './Chats.ts'
import { firstUnreadSeqOf, totalUnread } from './unread.ts'

type Row = Partial<ImConversation> & { id: string }

let clock: ManualClock
let keyValue: ReturnType<typeof memoryKeyValue>
/** What the relay has. */
let rows: unknown[]
let refused: string[]
let asked: string[]
/** Answers wait for this. */
let held: Promise<unknown>
beforeEach(() => {
  clock = new ManualClock()
  keyValue = memoryKeyValue()
  rows = [row({ id: 'd:1', unread: 3, lastSeq: 12 }), row({ id: 'g:1', unread: 2, lastSeq: 5, muted: true })]
  refused = []
  asked = []
  held = Promise.resolve()
})

const row = (fields: Row) => ({ kind: 'direct', peer: 'lin', ...fields })

async function ask(_: string, path: string, { body }: { body?: object | undefined } = {}) {
  const name = path.split('?')[0]!.split('/').at(-1)!
  asked.push(body ? `${name} ${Object.values(body).join(' ')}` : name)
  const answer = structuredClone(rows)
  await held
  return refused.includes(name) ? { error: 'no' } : { ok: { conversations: answer } }
}

const openChats = (me = 'ann') =>
  new Chats({ me, isCurrent: () => true, ask }, testSurroundings(clock, { keyValue }))

const unreadOf = (chats: Chats) => chats.snapshot().rows.map(({ unread }) => unread)

test('the list is there at once after a start, for the same account only', async () => {
  expect(openChats().snapshot()).toMatchObject({ rows: [], isLoaded: false })
  rows = Array.from({ length: 75 }, (_, at) => row({ id: `d:${at}`, privateActivity: {} }))
  await openChats().refreshConversations()
  refused = ['conversations']
  const chats = openChats()
  expect(chats.snapshot()).toMatchObject({ isLoaded: true, rows: { length: 60 } })
  expect(chats.snapshot().rows[0]).not.toHaveProperty('privateActivity')
  expect(await chats.refreshConversations()).toBeUndefined()
  expect(chats.snapshot()).toMatchObject({ hasFailed: true, rows: { length: 60 } })
  expect(openChats('bob').snapshot().rows).toEqual([])
})

test('only what changed is drawn again', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  const before = chats.snapshot()
  await chats.refreshConversations()
  expect(chats.snapshot()).toBe(before)
  rows = [row({ id: 'd:1', unread: 4, lastSeq: 13 }), rows[1]]
  await chats.refreshConversations()
  expect(chats.snapshot().rows[0]).not.toBe(before.rows[0])
  expect(chats.snapshot().rows[1]).toBe(before.rows[1])
})

test('with whom a chat is stays known before a list has had it, and once it was deleted from there', async () => {
  const chats = openChats()
  const host = () => chats.find('a:1')?.assistantHostId
  chats.beginPrivate('a:1', { host: 'desk' })
  refused = ['conversations']
  await chats.refreshConversations()
  expect(host()).toBe('desk')
  refused = []
  await chats.refreshConversations()
  expect(host()).toBe('desk')
  rows = [...rows, row({ id: 'a:1', kind: 'assistant-private', assistantHostId: 'desk' })]
  await chats.refreshConversations()
  rows.pop()
  await chats.refreshConversations()
  expect([host(), chats.snapshot().rows.length]).toEqual(['desk', 2])
})

test('the phone’s copy of the list is written once a second at most, and when the app is put away', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  const set = vi.spyOn(keyValue, 'set')
  for (let seq = 13; seq < 63; seq++) {
    chats.noteArrival({ conv: 'd:1', seq, from: 'lin' })
    await clock.advance(100)
  }
  expect(set.mock.calls.length).toBeLessThanOrEqual(5)
  chats.noteArrival({ conv: 'd:1', seq: 63, from: 'lin' })
  chats.putAway()
  expect(openChats().find('d:1')?.lastSeq).toBe(63)
  await clock.advance(5000)
  expect(set.mock.calls.length).toBeLessThanOrEqual(6)
})

test('a list that wasn’t written yet isn’t left behind by whoever signs out', async () => {
  let isCurrent = true
  const chats = new Chats(
    { me: 'ann', isCurrent: () => isCurrent, ask },
    testSurroundings(clock, { keyValue }),
  )
  await chats.refreshConversations()
  chats.noteArrival({ conv: 'd:1', seq: 13, from: 'lin' })
  isCurrent = false
  for (const key of keyValue.keys()) keyValue.remove(key)
  chats.end()
  await clock.advance(5000)
  expect(keyValue.keys()).toEqual([])
})

test('a chat that was deleted from the list is found after a start, too; a group until it is known to be left', async () => {
  const first = openChats()
  await first.refreshConversations()
  const group = first.find('g:1')!
  const all = rows
  rows = []
  await first.refreshConversations()
  first.putAway()
  expect(openChats().findDirect('Lin')).toMatchObject({ id: 'd:1', unread: 0 })
  expect(openChats().snapshot().unlisted).toHaveLength(2)
  first.forget('g:1')
  expect(openChats().snapshot().unlisted).toHaveLength(1)
  first.noteUnlisted(group)
  const next = openChats()
  expect([next.snapshot().unlisted[0]?.id, next.find('g:1')]).toEqual(['g:1', undefined])
  // Somebody writes there again.
  rows = all
  await next.refreshConversations()
  expect([next.snapshot().unlisted, openChats().snapshot().unlisted]).toEqual([[], []])
  // The list without it comes late.
  next.noteUnlisted(group)
  rows = []
  await next.refreshConversations()
  expect(next.snapshot().unlisted.map(({ id }) => id)).toEqual(['d:1', 'g:1'])
})

test('with whom a chat is that was deleted on another device shows by what was said', () => {
  const chats = openChats()
  chats.noteWords('d:7', [{ ...words(1, '在吗'), sender: 'Ann' }])
  expect(chats.find('d:7')).toBeUndefined()
  chats.noteWords('d:7', [{ ...words(1, '在吗'), sender: 'Ann' }, words(2, '在')])
  expect([chats.find('d:7')?.peer, chats.findDirect('lin')?.id]).toEqual(['lin', 'd:7'])
})

test('a burst of news leads to a few requests', async () => {
  const chats = openChats()
  for (let event = 0; event < 100; event++) {
    chats.refreshSoon()
    await clock.advance(10)
  }
  await clock.advance(1000)
  expect(asked.length).toBeLessThanOrEqual(4)
})

const words = (seq: number, body: string): ImMessage => ({
  seq,
  id: `m${seq}`,
  sender: 'lin',
  type: 'text',
  body,
  at: seq,
})

test('a message shows by itself, also over a list that was on its way; no new one is needed', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  asked = []
  let answer = () => {}
  held = new Promise<void>((resolve) => {
    answer = resolve
  })
  const older = chats.refreshConversations()
  await settled()
  expect(chats.noteArrival({ conv: 'd:1', seq: 13, from: 'lin', mentioned: true })).toBe(true)
  chats.noteWords('d:1', [words(13, '到了')])
  chats.noteWords('d:1', [words(12, '快到了')])
  answer()
  await older
  expect(chats.find('d:1')).toMatchObject({ unread: 4, atMe: true, lastSeq: 13, last: { body: '到了' } })
  chats.noteArrival({ conv: 'd:1', seq: 14, from: 'Ann' })
  expect(chats.find('d:1')).toMatchObject({ unread: 4, atMe: true, lastSeq: 14 })
  await clock.advance(60_000)
  expect(asked).toEqual(['conversations'])
})

test.each([
  ['the first of a chat', { conv: 'd:new', seq: 1 }],
  ['one after others that nobody told of', { conv: 'd:1', seq: 15 }],
  ['what a group says of itself', { conv: 'd:1', seq: 13, sys: true }],
])('for %s the list has to be asked', async (_, event) => {
  const chats = openChats()
  await chats.refreshConversations()
  expect(chats.noteArrival(event)).toBe(false)
})

test('the longer the list, the longer it rests; out of sight it serves notifications only', async () => {
  let isHidden = false
  rows = Array.from({ length: 300 }, (_, at) => row({ id: `g:${at}`, unread: Number(at === 0) }))
  const surroundings = testSurroundings(clock, { keyValue, isHidden: () => isHidden })
  const chats = new Chats({ me: 'ann', isCurrent: () => true, ask }, surroundings)
  await chats.refreshConversations()
  const loadsAfter = async (ms: number, news: () => void) => {
    asked = []
    news()
    await clock.advance(ms)
    return asked.length
  }
  expect(await loadsAfter(2900, () => chats.refreshSoon())).toBe(0)
  expect(await loadsAfter(100, () => {})).toBe(1)
  expect(await loadsAfter(29_000, () => chats.refreshSoon({ isRoutine: true }))).toBe(0)
  expect(await loadsAfter(3000, () => chats.refreshSoon())).toBe(1)
  expect(await loadsAfter(30_000, () => {})).toBe(1)
  for (const loads of [0, 1, 0, 1]) {
    await clock.advance(30_000)
    expect(await loadsAfter(0, chats.check.bind(chats))).toBe(loads)
  }
  isHidden = true
  expect(await loadsAfter(60_000, () => chats.refreshSoon({ conv: 'g:1' }))).toBe(0)
  expect(await loadsAfter(20_000, () => chats.refreshSoon({ conv: 'g:0' }))).toBe(1)
})

test('what was read stays read, whatever older lists say', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  let answer = () => {}
  held = new Promise<void>((resolve) => {
    answer = resolve
  })
  const older = chats.refreshConversations()
  const told = chats.markConversationRead('d:1', 12)
  expect(unreadOf(chats)).toEqual([0, 2])
  answer()
  expect(await told).toBe(true)
  await older
  expect(unreadOf(chats)).toEqual([0, 2])
  rows = [row({ id: 'd:1', unread: 1, lastSeq: 13 }), rows[1]]
  await chats.refreshConversations()
  expect(unreadOf(chats)).toEqual([1, 2])
})

test('a list that comes while the relay hears of a reading counts, and shows it as read', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  rows = [row({ id: 'd:1', unreadMark: true, lastSeq: 12 }), row({ id: 'g:new', lastSeq: 1 })]
  let answer = () => {}
  held = new Promise<void>((resolve) => {
    answer = resolve
  })
  const refreshed = chats.refreshConversations()
  held = Promise.resolve()
  expect(await chats.markConversationRead('d:1', 12)).toBe(true)
  answer()
  expect(await refreshed).toMatchObject([{ id: 'd:1', unreadMark: false }, { id: 'g:new' }])
})

test('the relay hears of the last place, one request at a time', async () => {
  const chats = openChats()
  await Promise.all([8, 9, 10, 7, 10].map((seq) => chats.markConversationRead('d:1', seq)))
  expect(asked.filter((request) => request.startsWith('read'))).toEqual(['read d:1 8', 'read d:1 10'])
  await chats.markConversationRead('d:1', 9)
  expect(asked.filter((request) => request.startsWith('read'))).toHaveLength(2)
})

test('a place that the relay has not heard of is told when the link is back', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  refused = ['read']
  expect(await chats.markConversationRead('d:1', 12)).toBe(false)
  await chats.refreshConversations()
  expect(unreadOf(chats)).toEqual([0, 2])
  refused = []
  asked = []
  chats.submitMarks()
  await settled()
  chats.submitMarks()
  expect(asked.filter((request) => request.startsWith('read'))).toEqual(['read d:1 12'])
})

test('a chat that was marked unread on another device shows it, and can be read again', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  await chats.markConversationRead('d:1', 12)
  rows = [row({ id: 'd:1', lastSeq: 12, unreadMark: true })]
  await chats.refreshConversations()
  expect(chats.find('d:1')?.unreadMark).toBe(true)
  asked = []
  const told = chats.markConversationRead('d:1', 12)
  rows = [row({ id: 'd:1', lastSeq: 12 })]
  await told
  expect(asked).toContain('read d:1 12')
  expect(chats.find('d:1')?.unreadMark).toBe(false)
})

test('a mark comes after the reading that was under way, and goes when it is refused', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  asked = []
  void chats.markConversationRead('d:1', 12)
  await Promise.resolve()
  const marking = chats.setUnreadMark('d:1', true)
  expect(chats.find('d:1')?.unreadMark).toBe(true)
  rows = [row({ id: 'd:1', lastSeq: 12, unreadMark: true })]
  expect(await marking).toBeUndefined()
  expect(asked.filter((request) => request !== 'conversations')).toEqual([
    'read d:1 12',
    'mark-unread d:1 true',
  ])
  await settled()
  expect(chats.find('d:1')?.unreadMark).toBe(true)

  refused = ['mark-unread', 'conversations']
  expect(await chats.setUnreadMark('d:1', false)).toBe('no')
  expect(chats.find('d:1')?.unreadMark).toBe(true)
})

test('pinning shows at once, and is taken back when the relay refuses', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  refused = ['pin', 'conversations']
  const pinning = chats.setPinned('d:1', true)
  expect(chats.find('d:1')?.pinned).toBe(true)
  expect(await pinning).toBe('no')
  expect(chats.find('d:1')?.pinned).toBe(false)
})

test.each<[string, (chats: Chats) => unknown, Partial<ImConversation>]>([
  ['a pinned chat', (chats) => chats.setPinned('d:1', true), { pinned: true }],
  ['a chat marked unread', (chats) => chats.setUnreadMark('d:1', true), { unreadMark: true }],
  [
    'a mark that was read away',
    async (chats) => {
      await chats.setUnreadMark('d:1', true)
      await chats.markConversationRead('d:1', 12)
    },
    { unreadMark: false },
  ],
])('%s stays so while lists are late', async (_, change, now) => {
  const chats = openChats()
  await chats.refreshConversations()
  await change(chats)
  await chats.refreshConversations()
  expect(chats.find('d:1')).toMatchObject(now)
  rows = [row({ id: 'd:1', lastSeq: 12, ...now })]
  await chats.refreshConversations()
  // Then it counts what the relay says, be it changed elsewhere.
  await clock.advance(lateMs)
  rows = [row({ id: 'd:1', lastSeq: 12, pinned: false, unreadMark: true })]
  await chats.refreshConversations()
  expect(chats.find('d:1')).toMatchObject({ pinned: false, unreadMark: true })
})

/** A list takes a moment to be read, so time must not jump. */
async function pass(ms: number) {
  for (let passed = 0; passed < ms; passed += 50) await clock.advance(50)
}

test.each([
  ['a message in a chat', { conv: 'd:1', seq: 14 }],
  ['the first message of a new one', { conv: 'd:9', seq: 1 }],
])('%s is asked for until the late list has it, and then no more', async (_, { conv, seq }) => {
  const chats = openChats()
  await chats.refreshConversations()
  chats.noteArrival({ conv, seq, from: 'lin' })
  chats.refreshSoon({ conv, seq })
  await pass(8000)
  expect(chats.find('d:1')?.unread).toBe(conv === 'd:1' ? 4 : 3)
  rows = [row({ id: conv, lastSeq: seq, unread: 5, last: words(seq, '在吗') })]
  await pass(4000)
  expect(chats.find(conv)).toMatchObject({ unread: 5, last: { body: '在吗' } })
  expect(asked.length).toBeLessThan(9)
  asked = []
  await pass(60_000)
  expect(asked).toEqual([])
})

test('a chat that was deleted from the list doesn’t come back with a late one, but with a new message', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  chats.noteUnlisted(chats.find('g:1')!)
  await chats.refreshConversations()
  expect(chats.snapshot().rows.map(({ id }) => id)).toEqual(['d:1'])
  rows = [row({ id: 'g:1', lastSeq: 6 })]
  await chats.refreshConversations()
  expect(chats.find('g:1')?.lastSeq).toBe(6)
})

const own = (seq: number) => ({ ...words(seq, '周日见'), sender: 'Ann' })

test('somebody who answers may not have read what was there: the relay is asked', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  chats.noteAnswer('d:1', [own(12), words(13, '[视频]')])
  expect(chats.find('d:1')?.peerReadSeq).toBe(0)
  rows = [row({ id: 'd:1', lastSeq: 13, peerReadSeq: 12 })]
  await pass(2000)
  expect(chats.find('d:1')?.peerReadSeq).toBe(12)
})

test('whoever writes on and on without having read leads to no more requests than with one message', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  const said = [own(12)]
  const loadsAfter = async (...next: ImMessage[]) => {
    asked = []
    for (const message of next) {
      said.push(message)
      chats.noteAnswer('d:1', said)
      await clock.advance(3000)
    }
    await clock.advance(lateMs)
    return asked.length
  }
  const once = await loadsAfter(words(13, '1'))
  expect(once).toBeGreaterThan(0)
  expect(await loadsAfter(words(14, '2'), words(15, '3'), own(16))).toBe(0)
  expect(await loadsAfter(words(17, '4'), words(18, '5'), words(19, '6'))).toBe(once)
})

test('of several own messages that come to unread ones only the first calls for the list', async () => {
  const chats = openChats()
  await chats.refreshConversations()
  const isTold = (message: ImMessage) => {
    const told = chats.noteArrival({ conv: 'd:1', seq: message.seq, from: message.sender })
    chats.noteWords('d:1', [message])
    return told
  }
  const all = [own(13), own(14), own(15), words(16, '在吗'), own(17), own(18)]
  expect(all.map(isTold)).toEqual([false, true, true, true, false, true])
})

test.each([
  [{ lastSeq: 40, unread: 5 }, 36],
  [{ lastSeq: 40, unread: 5, firstUnreadSeq: 30 }, 30],
  [{ lastSeq: 40, unread: 5, firstUnreadSeq: 50 }, 36],
  [{ lastSeq: 2, unread: 5 }, 1],
  [{ lastSeq: 40, unread: 0, firstUnreadSeq: 30 }, undefined],
])('reading of %j goes on at %s', (fields, seq) => {
  expect(firstUnreadSeqOf(fields as ImConversation)).toBe(seq)
})

test('muted chats count for nothing, a mark counts for one', () => {
  const counted = { muted: false, unread: 0, unreadMark: false }
  const all = [
    { ...counted, unread: 119, unreadMark: true },
    { ...counted, unreadMark: true },
    { ...counted, muted: true, unread: 50 },
  ]
  expect(totalUnread(all)).toBe(120)
})
