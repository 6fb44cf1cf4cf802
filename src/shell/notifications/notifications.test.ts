/*
 * Checks what messaging notifies of, in two layers. imOutcome is called directly with fixed
 * surroundings, for what a single event leads to. MessagingCounts runs with spies in place of the
 * platform and a manual clock, for totals, withdrawals and pauses over several steps. Order
 * matters in those steps: the first list of chats or requests only sets what is known, and later
 * additions are news.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { type ImConversation, readConversation } from '#shared/im/conversations.ts'
import { friendRequestTag, type ImSurroundings, imOutcome, messageTag } from './imNotices.ts'
import { MessagingCounts } from './MessagingCounts.ts'

const tr = (text: string) => text

/**
 * Certain ids and names work as switches: the conversations muted and recent and the account spam
 * each make one of these checks answer true.
 */
const around: ImSurroundings = {
  hidden: true,
  username: 'ann',
  isConvMuted: (conv) => conv === 'muted',
  isBlockedAccount: (username) => username === 'spam',
  convLabelOf: (conv) => ({ 'g:1': '周会', 'd:bob': 'bob' })[conv] ?? '',
  nameOf: (username) => username,
  isRecent: (conv) => conv === 'recent',
  tr,
}
const message: ImEvent = { event: 'message', conv: 'g:1', from: 'bob' }

// The last column is title and body, or undefined where nothing is told. Pairs of cases fix which
// rule wins: a mention gets through in a muted conversation but not from a blocked account. The
// user's own name matches in any case, as Ann does with ann.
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
  // The same event with the app in view must give no notice, also where the hidden app would tell
  // of it.
  expect(imOutcome(event, { ...around, hidden: false }).notice).toBeUndefined()
})

/**
 * What is passed in more comes last, so it can replace the kind and peer given here as well as the
 * unread count.
 */
const chat = (id: string, unread: number, more: Partial<ImConversation> = {}): ImConversation => ({
  ...readConversation({ id, kind: 'direct', peer: id })!,
  unread,
  ...more,
})

let clock: ManualClock
beforeEach(() => {
  clock = new ManualClock()
})

function setUp() {
  // The services below read this object at each call, so a test can still change it after setUp.
  const it = { hidden: true, shownRequests: [] as string[] }
  const told = { notify: vi.fn(), title: vi.fn(), withdraw: vi.fn(), badge: vi.fn(), background: vi.fn() }
  const counts = new MessagingCounts({
    clock,
    tr,
    username: () => 'ann',
    isHidden: () => it.hidden,
    notify({ tag, title }) {
      told.notify(tag)
      told.title(title)
    },
    withdraw: told.withdraw,
    withdrawMessages(convs) {
      for (const conv of convs) told.withdraw(messageTag(conv))
    },
    withdrawFriendRequest: (username) => told.withdraw(friendRequestTag(username)),
    shownFriendRequests: () => it.shownRequests,
    setAppBadge: told.badge,
    configureBackground: told.background,
    names: () => ({ bob: '小波' }),
  })
  /** The relay tells of all conversations. */
  const fetched = (...rows: ImConversation[]) => {
    // showChats alone stands for a list the phone had kept, which may be old; announceChats adds
    // that the relay has just sent it. Only the two together let read chats lose their
    // notifications.
    counts.showChats(rows)
    counts.announceChats(rows)
  }
  const asked = (...requests: { username: string; at: number }[]) =>
    counts.showContacts(requests, new Set(['spam']))
  return { it, told, counts, fetched, asked }
}

test('everything new adds up; muted chats do not count', () => {
  const { told, counts, fetched, asked } = setUp()
  fetched(chat('a', 119), chat('b', 0, { unreadMark: true }), chat('c', 50, { muted: true }))
  asked({ username: 'bob', at: 1 }, { username: 'eve', at: 2 })
  counts.showMoments(1)
  // 119 unread in a, 1 for the mark on b, 2 requests and 1 from moments make 123; the 50 of the
  // muted c are left out.
  expect(counts.snapshot()).toEqual({ count: 123, view: 'chats' })
  expect(told.badge).toHaveBeenLastCalledWith(123)
  expect(told.notify).not.toHaveBeenCalled()

  fetched()
  // With the chats gone, 2 requests and 1 from moments remain, and the view moves on to the
  // contacts.
  expect(counts.snapshot()).toEqual({ count: 3, view: 'contacts' })
})

test('news since the last look is notified once, and withdrawn when read', () => {
  const { told, fetched, asked } = setUp()
  fetched()
  asked()
  asked({ username: 'bob', at: 5 })
  fetched(chat('a', 1))
  fetched(chat('a', 2))
  // Chat a goes from 1 to 2 unread while the clock stands still, and is told once.
  expect(told.notify.mock.calls).toEqual([['im-friend-request-bob'], ['im-a']])

  told.withdraw.mockClear()
  asked()
  fetched(chat('a', 0))
  // Bob's was the last request, so the tag without a name is withdrawn along with his own.
  expect(told.withdraw.mock.calls.flat()).toEqual(['im-friend-request-bob', 'im-friend-request', 'im-a'])
})

test('what the phone has notified of by itself goes when the relay says that it was read', () => {
  const { told, counts, fetched } = setUp()
  // The phone's own list may be older than the notification.
  counts.showChats([chat('a', 0), chat('b', 0), chat('c', 2)])
  expect(told.withdraw).not.toHaveBeenCalled()
  fetched(chat('a', 0), chat('b', 1), chat('c', 0))
  expect(new Set(told.withdraw.mock.calls.flat())).toEqual(new Set(['im-a', 'im-c']))

  told.withdraw.mockClear()
  // Chat a was withdrawn before and has had nothing new, so it isn't withdrawn again. Chat c still
  // has 0 unread, but its new lastSeq means that a message came and was read in between, and the
  // phone may have told of it.
  fetched(chat('a', 0), chat('b', 0), chat('c', 0, { lastSeq: 5 }))
  expect(told.withdraw.mock.calls.flat()).toEqual(['im-b', 'im-c'])
})

test('a friend request that an earlier run of the app has told goes once it is answered', () => {
  const { it, told, asked } = setUp()
  it.shownRequests = ['bob', 'eve']
  asked({ username: 'eve', at: 2 })
  // Bob was in no list given to these counts; he is known only from what the phone shows. Eve
  // still asks, so hers stays.
  expect(told.withdraw.mock.calls).toEqual([['im-friend-request-bob']])
})

test('notifications call people as the user does', async () => {
  const { told, counts, fetched, asked } = setUp()
  asked()
  fetched(chat('bob', 0), chat('g:1', 0, { kind: 'group', title: '周会' }))
  // The events say Bob while the names are kept under bob, so the titles below also show that case
  // doesn't matter.
  for (const conv of ['bob', 'g:1']) counts.handle({ event: 'message', conv, from: 'Bob' })
  asked({ username: 'bob', at: 5 })
  // Gets past the pause between notices of one chat, so that the silence about the next list can't
  // be due to it.
  await clock.advance(4000)
  // What an event has told isn't news in the list, however late that comes.
  fetched(chat('bob', 1))
  expect(told.title.mock.calls.flat()).toEqual(['小波', '小波 · 周会', '小波'])
  // One unread message was covered by the event; the second is news.
  fetched(chat('bob', 2))
  expect(told.title.mock.calls.flat()).toEqual(['小波', '小波 · 周会', '小波', '小波'])
})

test('events notify at once, the next one of the same chat after a pause', async () => {
  const { told, counts, fetched, asked } = setUp()
  asked()
  fetched(chat('a', 0), chat('b', 0, { muted: true }))
  for (const conv of ['a', 'a', 'b']) counts.handle({ event: 'message', conv, from: 'bob' })
  counts.handle({ event: 'message', conv: 'c', from: 'Spam' })
  // One notice out of four events: the second for a falls into the pause, b is muted, and Spam is
  // blocked although the set holds spam in small letters. The set came with asked, which therefore
  // has to run before the events.
  expect(told.notify.mock.calls).toEqual([['im-a']])
  await clock.advance(4000)
  counts.handle({ event: 'message', conv: 'a', from: 'bob' })
  expect(told.notify).toHaveBeenCalledTimes(2)
})

test('the phone learns what it may notify of by itself, whenever that changes', () => {
  const { told, fetched } = setUp()
  const group = chat('g:1', 0, { kind: 'group', title: '周会', muted: true })
  fetched(chat('a', 1), group)
  // Only the unread count differs, which is no part of the setup, so nothing is sent to the phone
  // again.
  fetched(chat('a', 2), group)
  expect(told.background.mock.calls).toEqual([
    [{ muted: ['g:1'], labels: { a: 'a', 'g:1': '周会' }, names: { bob: '小波' } }],
  ])
  fetched(chat('a', 2), { ...group, muted: false })
  expect(told.background).toHaveBeenCalledTimes(2)
})
