import { beforeEach, expect, test, vi } from 'vitest'
import { type FriendRequest, readUnreadRows, type UnreadRow } from '#im/data/chats/unreadChats.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { type ImSurroundings, imOutcome } from './imNotices.ts'
import { MessagingCounts } from './MessagingCounts.ts'
import { type ResultNotification, resultNotificationPump } from './resultNotices.ts'

const tr = (text: string) => text

const around: ImSurroundings = {
  hidden: true,
  username: 'ann',
  isMuted: (conv) => conv === 'muted',
  isBlocked: (username) => username === 'spam',
  labelOf: (conv) => ({ 'g:1': '周会', 'd:bob': 'bob' })[conv] ?? '',
  isRecent: (conv) => conv === 'recent',
  tr,
}
const message: ImEvent = { event: 'message', conv: 'g:1', from: 'bob' }

test.each<[string, ImEvent, string | undefined]>([
  ['a message in a group', message, 'bob · 周会 | 发来新消息,点开查看'],
  ['a direct message', { ...message, conv: 'd:bob' }, 'bob | 发来新消息,点开查看'],
  ['an AI colleague in a group', { event: 'message', conv: 'g:1' }, 'AI同事 · 周会 | 在群里回帖了,点开查看'],
  [
    'a private system message',
    { event: 'message', conv: 'p:1', sys: true, privateMessage: true },
    'AI同事 | 发来新消息,点开查看',
  ],
  [
    'a mention, muted or not',
    { ...message, conv: 'muted', mentioned: true },
    '有人@你 | 在群里@了你,点开查看',
  ],
  ['a muted conversation', { ...message, conv: 'muted' }, undefined],
  ['the second message within seconds', { ...message, conv: 'recent' }, undefined],
  ['another system message', { ...message, sys: true }, undefined],
  ["the user's own message", { ...message, from: 'Ann' }, undefined],
  ['a blocked account', { ...message, from: 'spam', mentioned: true }, undefined],
  ['the end of an agent run', { ...message, completion: { kind: 'im-agent' } }, undefined],
  ['typing', { event: 'typing', conv: 'g:1' }, undefined],
  [
    'a request to an AI colleague',
    { event: 'agent-approval', conv: 'g:1' },
    '有人想请你的 AI 同事帮忙 | 点开看看,同意后她才会开工',
  ],
])('%s', (_, event, shown) => {
  const { notice } = imOutcome(event, around)
  expect(notice && `${notice.title} | ${notice.body}`).toBe(shown)
  expect(imOutcome(event, { ...around, hidden: false }).notice).toBeUndefined()
})

const chat = (id: string, unread: number, more: Partial<UnreadRow> = {}): UnreadRow => ({
  id,
  label: id,
  unread,
  unreadMark: false,
  muted: false,
  atMe: false,
  ...more,
})

let clock: ManualClock
beforeEach(() => {
  clock = new ManualClock()
})

function setUp() {
  const it = {
    session: 's1' as string | undefined,
    hidden: true,
    rows: [] as UnreadRow[] | undefined,
    requests: [] as FriendRequest[],
    moments: 0,
  }
  const told = { notify: vi.fn(), withdraw: vi.fn(), badge: vi.fn() }
  const counts = new MessagingCounts({
    clock,
    tr,
    username: () => 'ann',
    isHidden: () => it.hidden,
    session: () => it.session,
    fetchUnread: async () => it.rows,
    fetchFriendRequests: async () => it.requests,
    fetchMomentsNews: async () => it.moments,
    fetchBlocked: async () => [],
    notify: ({ tag }) => told.notify(tag),
    withdraw: told.withdraw,
    setAppBadge: told.badge,
    configureBackground: () => {},
  })
  return { it, told, counts }
}

test('everything new adds up; muted chats do not count', async () => {
  const { it, told, counts } = setUp()
  it.rows = [chat('a', 119), chat('b', 0, { unreadMark: true }), chat('c', 50, { muted: true })]
  it.requests = [
    { username: 'bob', at: 1 },
    { username: 'eve', at: 2 },
  ]
  it.moments = 1
  await counts.refresh()
  expect(counts.snapshot()).toEqual({ count: 123, view: 'chats' })
  expect(told.badge).toHaveBeenLastCalledWith(123)
  expect(told.notify).not.toHaveBeenCalled()

  it.rows = []
  await counts.refresh()
  expect(counts.snapshot()).toEqual({ count: 3, view: 'contacts' })
  it.rows = undefined
  await counts.refresh()
  expect(counts.snapshot().count).toBe(3)
})

test('news since the last look is notified once, and withdrawn when read', async () => {
  const { it, told, counts } = setUp()
  await counts.refresh()
  it.rows = [chat('a', 1)]
  it.requests = [{ username: 'bob', at: 5 }]
  await counts.refresh()
  it.rows = [chat('a', 2)]
  await counts.refresh()
  expect(told.notify.mock.calls).toEqual([['im-friend-request-bob'], ['im-a']])

  it.rows = [chat('a', 0)]
  it.requests = []
  told.withdraw.mockClear()
  await counts.refresh()
  expect(told.withdraw.mock.calls.flat()).toEqual(['im-friend-request-bob', 'im-friend-request', 'im-a'])
})

test('events notify at once and count a moment later', async () => {
  const { it, told, counts } = setUp()
  await counts.refresh()
  it.rows = [chat('a', 3)]
  for (const seq of [1, 2, 3]) counts.handle({ event: 'message', conv: 'a', from: 'bob', seq })
  expect(told.notify).toHaveBeenCalledOnce()
  await clock.advance(399)
  expect(counts.snapshot().count).toBe(0)
  await clock.advance(1)
  expect(counts.snapshot().count).toBe(3)
})

test('what was read counts at once, and an older answer does not undo it', async () => {
  const { it, counts } = setUp()
  it.rows = [chat('a', 5)]
  await counts.refresh()
  const older = counts.refresh()
  it.rows = undefined
  counts.onUnreadMaybeChanged({ conv: 'a', seq: 9, unreadDelta: -5 })
  expect(counts.snapshot()).toEqual({ count: 0, view: undefined })
  await older
  await settled()
  expect(counts.snapshot().count).toBe(0)
})

test('the list of conversations is read with its names', () => {
  const conversations = [
    { id: 's:ann', kind: 'self', system: 'file-transfer' },
    { id: 'g:1', kind: 'group', unread: 2, atMe: true },
    { id: 'd:1', kind: 'direct', peer: 'bob', muted: 1 },
    { kind: 'direct' },
  ]
  const rows = readUnreadRows({ conversations })
  expect(rows?.map(({ label, unread, muted, atMe }) => [label, unread, muted, atMe])).toEqual([
    ['文件传输助手', 0, false, false],
    ['群聊', 2, false, true],
    ['bob', 0, true, false],
  ])
  expect(readUnreadRows({})).toBeUndefined()
})

test('each result notification is shown once, also over a start and a failure', async () => {
  const store = memoryKeyValue()
  const all = Array.from(
    { length: 130 },
    (_, at): ResultNotification => ({ seq: at + 1, kind: 'reply', conv: 'g' }),
  )
  const fetchPage = async (since: number) => all.filter(({ seq }) => seq > since).slice(0, 100)
  const shown: number[] = []
  let fails = true
  const handle = ({ seq }: ResultNotification) => {
    if (seq === 120 && fails) throw new Error('no')
    shown.push(seq)
  }
  const start = () => resultNotificationPump(store, 'ann', fetchPage, handle, () => true)
  await expect(start()()).rejects.toThrow('no')
  fails = false
  const pump = start()
  await Promise.all([pump(), pump()])
  expect(shown).toEqual(all.map(({ seq }) => seq))
})

test('a sequence that does not rise stops the pump', async () => {
  const page = [{ seq: 0, kind: 'reply', conv: 'g' }]
  const pump = resultNotificationPump(
    memoryKeyValue(),
    'ann',
    async () => page,
    vi.fn(),
    () => true,
  )
  await expect(pump()).rejects.toThrow('Invalid result notification sequence')
})
