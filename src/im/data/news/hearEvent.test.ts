/*
 * Checks what `hearEvent` asks for again after each kind of event, and how soon the stores show
 * it. `outcome` serves the table: it opens a group, lets the first requests pass, and then records
 * both requests and told topics in one list. The two later tests use the messaging's own `News`
 * and move the clock step by step to check delays.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { Messaging } from '../Messaging.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import { testSurroundings } from '../testSurroundings.ts'
import { hearEvent } from './hearEvent.ts'
import { News, type NewsTopic } from './News.ts'

/**
 * 'groupChange' is left out, so the table wouldn't show it if it were told.
 */
const topics: NewsTopic[] = ['group', 'cards', 'tasks', 'reactions', 'reads', 'todos', 'systemCards', 'bots']

/** What is asked for again after an event, while the group "g:1" is open. */
async function outcome(event: ImEvent) {
  const clock = new ManualClock()
  const asked: string[] = []
  // Keeps only the last part of the path, without its query, and answers undefined, so no list
  // ever gets loaded.
  const ask = async (_: string, path: string) => void asked.push(path.split('?')[0]!.split('/').at(-1)!)
  const signIn = {
    me: 'ann',
    isCurrent: () => true,
    onRelayKnown: () => () => {},
    ask,
  } as unknown as MessagingSignIn
  const messaging = new Messaging(signIn, testSurroundings(clock))
  messaging.openChat.loadOpenedThread('g:1')
  await clock.advance(20_000)
  // Opening the chat has caused requests of its own; from here on only those due to the event
  // count.
  asked.length = 0
  // A `News` apart from the messaging's own. Its topics are recorded by name and don't rouse the
  // stores, so 'reads' in a result means the topic was told, while 'conversations' and 'pull' are
  // requests.
  const news = new News(() => 'g:1')
  for (const topic of topics) news.on(topic, () => asked.push(topic))
  const { chats, openChat, threads } = messaging
  hearEvent({ chats, news, openChat, signIn, threads }, event)
  await clock.advance(500)
  // Sorted, so the table lists names alphabetically and says nothing of their order. A request
  // made twice would show up twice.
  return asked.sort().join(' ')
}

// As no list was loaded, "g:1" is open but unknown to `chats`. A 'conv' event therefore refreshes
// the list and tells 'reads', which it wouldn't do for a known group. The last row shows that an
// unfamiliar event is treated like a message.
test.each<[string, ImEvent, string]>([
  ['a message in the open chat', { event: 'message', conv: 'g:1', seq: 5 }, 'conversations pull reads'],
  ['a message elsewhere', { event: 'message', conv: 'd:2', seq: 5 }, 'conversations'],
  ['somebody has read the open chat', { event: 'conv', conv: 'g:1' }, 'conversations reads systemCards'],
  ['another model', { event: 'conv', conv: 'g:1', op: 'model' }, 'conversations'],
  ['another colleague in the group', { event: 'group-agents', conv: 'g:1' }, 'cards conversations group'],
  ['a colleague with another model', { event: 'group-agents', conv: 'g:1', op: 'model' }, 'cards group'],
  ['work in the open group', { event: 'agent-status', conv: 'g:1' }, 'tasks'],
  ['work in another group', { event: 'agent-status', conv: 'g:2' }, ''],
  ['work in a private chat', { event: 'agent-status', conv: 'p:1' }, 'conversations'],
  ['a reaction', { event: 'react', conv: 'g:1' }, 'reactions'],
  ['a reaction elsewhere', { event: 'react', conv: 'g:2' }, ''],
  ['a to-do', { event: 'todo', conv: 'g:1' }, 'todos'],
  ['an assistant with a new face', { event: 'avatar', username: 'agent:assistant:pc' }, 'conversations'],
  ['a colleague with a new face', { event: 'avatar', username: 'agent:mia' }, 'conversations group'],
  ['a friend with a new face', { event: 'avatar', username: 'lin' }, 'conversations'],
  ['a bot at work', { event: 'bot-runtime' }, 'bots'],
  ['a new nickname', { event: 'nickname', username: 'lin' }, ''],
  ['something of a newer relay', { event: 'hologram', conv: 'g:1' }, 'conversations pull reads'],
])('%s', async (_, event, asked) => expect(await outcome(event)).toBe(asked))

test('what changed about a group is told within seconds, and for little while others read on', async () => {
  const clock = new ManualClock()
  // `ask` reads this at each request, so changing a number below is the same as somebody reading
  // on.
  const reads = { ann: 3, lin: 3 }
  const groups = Array.from({ length: 300 }, (_, at) => {
    // With 8 as the last message and ann at 3, 5 are unread.
    return { id: `g:${at}`, kind: 'group', title: '徒步', unread: 5, lastSeq: 8 }
  })
  const asked: string[] = []
  const ask = async (_: string, path: string) => {
    const what = path.split('?')[0]!.split('/').at(-1)!
    asked.push(what)
    const positions = Object.entries(reads).map(([username, seq]) => ({ username, seq }))
    // Cloned, so that a title changed below reaches the chats only through a new request.
    return { ok: what === 'reads' ? { reads: positions } : { conversations: structuredClone(groups) } }
  }
  const signIn = {
    me: 'ann',
    isCurrent: () => true,
    onRelayKnown: () => () => {},
    ask,
  } as unknown as MessagingSignIn
  const messaging = new Messaging(signIn, testSurroundings(clock))
  const { chats } = messaging
  await chats.refreshConversations()
  // Sends one event and tells what was requested in the given time, in order.
  const askedAfter = async (ms: number) => {
    asked.length = 0
    hearEvent(messaging, { event: 'conv', conv: 'g:1' })
    await clock.advance(ms)
    return asked.join(' ')
  }
  // Lets the first event run its course, so that the next ones are measured from a quiet state.
  await askedAfter(10_000)
  reads.lin = 8
  // Only lin has read on, so the positions are enough: the long list isn't loaded and ann's 5
  // unread stay.
  expect(await askedAfter(10_000)).toBe('reads')
  expect(chats.find('g:1')?.unread).toBe(5)
  reads.ann = 8
  // Once ann's own position is 8, nothing is unread, and that shows without any time passing.
  expect(await askedAfter(0)).toBe('reads')
  expect(chats.find('g:1')?.unread).toBe(0)
  await clock.advance(5000)
  groups[1]!.title = '骑车'
  // The positions explain nothing new this time, so the list and then the group itself are asked
  // for within 5 seconds.
  expect(await askedAfter(5000)).toBe('reads conversations g%3A1')
  expect(chats.find('g:1')?.title).toBe('骑车')
})

test('the line about who is writing goes a while after the last sign of it', async () => {
  const clock = new ManualClock()
  const messaging = new Messaging(
    {
      me: 'ann',
      isCurrent: () => true,
      onRelayKnown: () => () => {},
      ask: async () => undefined,
    } as unknown as MessagingSignIn,
    testSurroundings(clock, { isHidden: () => true }),
  )
  const { openChat } = messaging
  openChat.loadOpenedThread('d:1')
  const typing = { event: 'typing', conv: 'd:1', from: 'lin' }
  hearEvent(messaging, typing)
  await clock.advance(3000)
  hearEvent(messaging, typing)
  // The second sign starts the wait again: 6999 ms after the first and 3999 ms after the second
  // the line still stands, and it goes at 4000.
  await clock.advance(3999)
  expect(openChat.snapshot().typing).toBe('lin')
  await clock.advance(1)
  expect(openChat.snapshot().typing).toBeUndefined()
})
