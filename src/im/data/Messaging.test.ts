import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import type { Messaging } from './Messaging.ts'
import { followRelay } from './news/followRelay.ts'
import { OpenChat } from './OpenChat.ts'
import { signInTo } from './testSignIn.ts'
import { memoryPhone } from './testSurroundings.ts'
import { ChatGallery } from './threads/ChatGallery.ts'

vi.stubGlobal('window', new EventTarget())

const phones = testPhone(startSandbox)
let account: Record<string, string>
let conv: string
const stops: (() => void)[] = []

beforeEach(async () => {
  account = phones.newAccount()
  const group = { action: 'group', account: account.username, title: '徒步', members: ['lin', 'yuan'] }
  conv = (phones.sandbox.control(group) as { conv: string }).conv
  return () => {
    for (const stop of stops.splice(0)) stop()
  }
})

const order = (action: string, more: object) =>
  phones.sandbox.control({ action, account: account.username, ...more })
const write = (text: string, from = 'lin') => order('message', { from, text, conv })
const bodies = ({ threads }: Messaging) =>
  threads
    .of(conv)
    .snapshot()
    .rows.map(({ body }) => body)
const numbers = (last: number) => Array.from({ length: last }, (_, at) => `${at + 1}`)

async function start(phone = memoryPhone()) {
  const it = await signInTo(phones, account, phone)
  stops.push(followRelay(it.messaging), it.close)
  await vi.waitFor(() => expect(it.messaging.chats.find(conv)).toBeDefined())
  return it
}

test('whoever has written isn’t writing any more; others still are', async () => {
  const { messaging } = await start()
  const { openChat } = messaging
  openChat.loadOpenedThread(conv)
  openChat.isTyping(conv, 'lin')
  write('1', 'yuan')
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1']))
  expect(openChat.snapshot().typing).toBe('lin')
  write('2')
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1', '2']))
  expect(openChat.snapshot().typing).toBeUndefined()
})

test('what others write is there, counts as read when it is seen, and as new below when it is not', async () => {
  const { messaging } = await start()
  const { chats, openChat } = messaging
  write('1')
  await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(1))
  openChat.attend({ isVisible: true })
  openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1']))
  await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(0))

  openChat.attend({ isAtEnd: false })
  write('2')
  await vi.waitFor(() => expect(openChat.snapshot().newBelow).toBe(1))
  expect(openChat.followed?.conv).toBe(conv)
  await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(1))
  openChat.attend({ isAtEnd: true })
  await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(0))

  for (const [text, cover] of [
    ['3', 'obscured'],
    ['4', 'isCovered'],
    ['5', 'isSelecting'],
  ] as const) {
    openChat.attend({ [cover]: true })
    expect(openChat.followed).toBeUndefined()
    write(text)
    await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(1))
    openChat.attend({ [cover]: false })
    await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(0))
  }
  await chats.refreshConversations()
  expect(chats.find(conv)).toMatchObject({ unread: 0, lastSeq: 5 })
})

test('an own message that was long on its way leaves others’ unread, until one of the user’s devices shows them', async () => {
  const { messaging } = await start()
  const { chats, signIn } = messaging
  write('改到周日')
  await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(1))
  await signIn.ask('POST', '/app/im/send', { body: { id: 'message-1', conv, body: '我出发了' } })
  await vi.waitFor(() => expect(chats.find(conv)?.lastSeq).toBe(2))
  expect(chats.find(conv)?.unread).toBe(1)
  await chats.refreshConversations()
  expect(chats.find(conv)?.unread).toBe(1)
  await signIn.ask('POST', '/app/im/read', { body: { conv, seq: 2 } })
  await vi.waitFor(() => expect(chats.find(conv)?.unread).toBe(0))
})

test('what comes in while a notification leads elsewhere isn’t read before that has had time to show', async () => {
  const { messaging } = await start()
  const { chats, surroundings, threads } = messaging
  const clock = new ManualClock()
  const openChat = new OpenChat(chats, threads, { ...surroundings, clock })
  openChat.attend({ isVisible: true })
  openChat.loadOpenedThread(conv)
  const unread = () => chats.find(conv)?.unread

  let arrive = () => {}
  const leadAway = () => {
    const way = new Promise<void>((resolve) => {
      arrive = resolve
    })
    return openChat.leadAway(way)
  }

  const first = leadAway()
  write('1')
  await vi.waitFor(() => expect(unread()).toBe(1))
  arrive()
  await first
  await clock.advance(900)
  const second = leadAway()
  await clock.advance(900)
  arrive()
  await second
  await clock.advance(900)
  expect(unread()).toBe(1)
  await clock.advance(100)
  expect(unread()).toBe(0)
})

test('however much others write, the relay is asked now and then, and nothing is missing', async () => {
  const { messaging } = await start()
  messaging.openChat.loadOpenedThread(conv)
  write('1')
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1']))
  const ask = vi.spyOn(messaging.signIn, 'ask')
  const began = performance.now()
  for (let number = 2; number <= 40; number++) {
    write(`${number}`)
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(numbers(40)))
  const halfSeconds = (performance.now() - began) / 500
  expect(ask.mock.calls.filter(([, path]) => path.includes('/pull?')).length).toBeLessThan(halfSeconds + 3)
})

/** Loses the answers to everything that is asked of a kind; the answer ends that. */
function loseAnswers({ signIn }: Messaging, path: string) {
  const { ask } = signIn
  signIn.ask = (...request) => (request[1].includes(path) ? new Promise(() => {}) : ask(...request))
  return () => {
    signIn.ask = ask
  }
}

test('whoever opens a chat in a tunnel has read the new message that shows there', async () => {
  const { messaging } = await start()
  const { chats, openChat } = messaging
  openChat.attend({ isVisible: true })
  openChat.loadOpenedThread(conv)
  write('1')
  await vi.waitFor(() => expect(messaging.threads.of(conv).lastServerSeq).toBe(1))
  openChat.close()
  write('2')
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1', '2']))
  expect(chats.find(conv)?.unread).toBe(1)
  loseAnswers(messaging, '/pull?')
  openChat.loadOpenedThread(conv)
  expect(chats.find(conv)?.unread).toBe(0)
})

test('an answer that is lost with the line holds up no later news', async () => {
  const { messaging } = await start()
  messaging.openChat.loadOpenedThread(conv)
  write('1')
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1']))
  const findAnswers = loseAnswers(messaging, '/pull?')
  const ask = vi.spyOn(messaging.signIn, 'ask')
  await new Promise((resolve) => setTimeout(resolve, 600))
  write('2')
  await vi.waitFor(() => expect(ask.mock.calls.some(([, path]) => path.includes('/pull?'))).toBe(true))
  findAnswers()
  order('cut', {})
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1', '2']))
  write('3')
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1', '2', '3']))
})

test('what comes in at the end that is in sight never counts as unread, unless it wasn’t shown in time', async () => {
  const { messaging } = await start()
  const { chats, openChat } = messaging
  openChat.attend({ isVisible: true })
  openChat.loadOpenedThread(conv)
  loseAnswers(messaging, '/pull?')
  write('1')
  await vi.waitFor(() => expect(chats.find(conv)).toMatchObject({ lastSeq: 1, unread: 0 }))
  openChat.close()
  await vi.waitFor(() => expect(chats.find(conv)).toMatchObject({ lastSeq: 1, unread: 1 }))
})

test('after a cut with much news everything is there, in its order, once', async () => {
  const { messaging } = await start()
  order('messages', { conv, count: 30 })
  messaging.openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(bodies(messaging)).toHaveLength(30))
  order('stutter', { on: true })
  order('cut', { ms: 2000 })
  order('messages', { conv, count: 2500 })
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(numbers(2530)))
})

test.each([
  ['late', { action: 'delay', ms: 500 }],
  ['twice', { action: 'stutter', on: true }],
])('news that comes %s changes nothing', async (_, trouble) => {
  const { messaging } = await start()
  messaging.openChat.loadOpenedThread(conv)
  phones.sandbox.control({ ...trouble, account: account.username })
  for (const text of numbers(20)) write(text, Number(text) % 2 ? 'lin' : 'yuan')
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(numbers(20)))
})

test('a chat that the user marks unread while it is open stays so', async () => {
  const { messaging } = await start()
  const { chats, openChat, threads } = messaging
  write('1')
  openChat.attend({ isVisible: true })
  openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(threads.of(conv).lastServerSeq).toBe(1))
  expect(chats.find(conv)?.unread).toBe(0)
  expect(await chats.setUnreadMark(conv, true)).toBeUndefined()
  await threads.catchUp(conv)
  openChat.attend({ isAtEnd: true })
  await chats.refreshConversations()
  expect(chats.find(conv)?.unreadMark).toBe(true)
  openChat.close()
  openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(chats.find(conv)?.unreadMark).toBe(false))
})

test('news that never came is there when the user looks again', async () => {
  const { hide, messaging } = await start()
  messaging.openChat.loadOpenedThread(conv)
  await messaging.threads.catchUp(conv)
  order('silence', { ms: 60_000 })
  write('1')
  hide(true)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(bodies(messaging)).toEqual([])
  hide(false)
  await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1']))
})

test('what was sent from a chat that was left at once shows as sent when it is opened, whatever the list knows', async () => {
  const { hide, messaging } = await start()
  const { openChat, outbox, sending, threads } = messaging
  write('1')
  await threads.catchUp(conv)
  await messaging.chats.refreshConversations()
  await messaging.chats.markConversationRead(conv, 1)
  loseAnswers(messaging, '/conversations?')
  order('silence', { ms: 60_000 })
  hide(true)
  await sending.sendChatMessage(conv, { type: 'code', body: '{"code":"2"}' })
  await vi.waitFor(() => expect(outbox.queue.items()).toEqual([]))
  hide(false)
  const states = () =>
    threads
      .of(conv)
      .snapshot()
      .rows.map(({ local }) => local)
  expect(states()).toEqual([undefined, undefined])
  openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(threads.of(conv).find(2)).toBeDefined())
  expect(states()).toEqual([undefined, undefined])
})

test('a broken message costs only itself, a deleted one goes from all phones', async () => {
  const [one, other] = [await start(), await start()]
  for (const text of numbers(3)) write(text)
  order('damage', { conv, seq: 2 })
  for (const { messaging } of [one, other]) {
    messaging.openChat.loadOpenedThread(conv)
    await vi.waitFor(() => expect(bodies(messaging)).toEqual(['1', '3']))
  }
  await one.messaging.signIn.ask('POST', '/app/im/hide', { body: { conv, seq: 1 } })
  await vi.waitFor(() => expect(bodies(other.messaging)).toEqual(['3']))
})

test('a chat that was emptied on another device is empty here too, also one that is closed', async () => {
  const [one, other] = [await start(), await start()]
  order('messages', { conv, count: 120 })
  const { openChat, threads } = other.messaging
  openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(bodies(other.messaging)).toHaveLength(50))
  await threads.of(conv).loadOlderMessages()
  openChat.close()
  await one.messaging.signIn.ask('POST', '/app/im/conversations/clear', { body: { conv } })
  await vi.waitFor(() => expect(bodies(other.messaging)).toEqual([]))
  expect(threads.of(conv).snapshot().hasEarlier).toBe(false)
  write('121')
  openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(bodies(other.messaging)).toEqual(['121']))
})

test('the next start shows what is kept before it has asked anybody', async () => {
  const { messaging, phone } = await start()
  order('messages', { conv, count: 80 })
  messaging.openChat.loadOpenedThread(conv)
  await vi.waitFor(() => expect(phone.keptThreads.stored.size).toBe(1))
  const { messaging: next } = await signInTo(phones, account, phone)
  expect(next.chats.find(conv)).toMatchObject({ title: '徒步' })
  await next.threads.of(conv).ready
  expect(bodies(next)).toEqual(numbers(80).slice(30))
})

test('a new chat takes its messages along when the relay names it', async () => {
  // Whoever follows the relay may have heard the name before the answer.
  const { close, messaging } = await signInTo(phones, account, memoryPhone())
  stops.push(close)
  const { openChat, threads } = messaging
  openChat.loadOpenedThread('new:lin')
  threads.of('new:lin').local.add({ id: 'message-1', sender: 'me', body: 'hi', at: 1, local: 'sending' })
  const reply = await messaging.signIn.ask('POST', '/app/im/send', {
    body: { id: 'message-1', to: 'lin', body: 'hi' },
  })
  const direct = String(reply?.ok?.conv)
  messaging.rename('new:lin', direct)
  expect(openChat.snapshot().conv).toBe(direct)
  // Lin answers soon.
  const rows = () =>
    threads
      .of('new:lin')
      .snapshot()
      .rows.filter(({ sender }) => sender !== 'lin')
  expect(rows()).toMatchObject([{ id: 'message-1', seq: 0 }])
  await vi.waitFor(() => expect(rows()).toMatchObject([{ id: 'message-1', seq: 1 }]))
})

test('a new chat gets its name also when the other one writes first', async () => {
  const { messaging } = await start()
  const { openChat, sending } = messaging
  openChat.loadOpenedThread('new:yuan')
  sending.composers.of('new:yuan').write('在吗')
  const { conv: direct } = order('message', { from: 'yuan', text: '你好' }) as { conv: string }
  await vi.waitFor(() => expect(openChat.snapshot().conv).toBe(direct))
  expect(sending.composers.of(direct).snapshot().text).toBe('在吗')
})

test('pictures go back to the first one of the conversation', async () => {
  const { messaging } = await start()
  const { signIn, threads } = messaging
  const upload = await fetch(`${phones.sandbox.url}/cn/app/im/upload?name=a.png`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${signIn.ctl.httpAuth()!.token}`,
      'content-type': 'application/octet-stream',
    },
    body: 'picture',
  })
  const { id: fileId } = await upload.json()
  const send = (id: number) => ({ id: `picture-${id}`, conv, type: 'file', fileId })
  for (let id = 1; id <= 60; id++) await signIn.ask('POST', '/app/im/send', { body: send(id) })
  await threads.catchUp(conv)
  const { rows } = threads.of(conv).snapshot()
  const gallery = ChatGallery.around(signIn.ctl, conv, rows, rows[20]!)!
  expect(gallery.snapshot()).toMatchObject({ images: { length: 50 }, index: 20, hasOlder: true })
  await Promise.all([gallery.loadOlderViewerImages(), gallery.loadOlderViewerImages()])
  expect(gallery.snapshot()).toMatchObject({ images: { length: 60 }, index: 30, hasOlder: false })
  expect(gallery.snapshot().images.map(({ message }) => message.seq)).toEqual(numbers(60).map(Number))
  const [first] = gallery.snapshot().images
  const gone = { ...first!.message, mediaExpired: true }
  expect(ChatGallery.around(signIn.ctl, conv, rows, gone)).toBeUndefined()
  expect(ChatGallery.around(signIn.ctl, conv, [], first!.message)?.snapshot()).toMatchObject({
    hasOlder: false,
  })
})
