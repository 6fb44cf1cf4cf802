import { beforeEach, expect, test, vi } from 'vitest'
import { type KeyValueStore, memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import type { ImSendResult } from '#relay/socket/ImSends.ts'
import { createOutboxStorage, type OutboxStorage } from '#shared/outboxStorage.ts'
import { Courier, type HttpSendResult } from './Courier.ts'
import { imSendQueueKey, KeptQueue, wipeSendQueue } from './KeptQueue.ts'
import { queuedRows, type SendQueueEntry, withSentFile } from './queuedMessages.ts'
import { SendingTime } from './SendingTime.ts'
import { SendQueue } from './SendQueue.ts'
import { TestWindow } from './testWindow.ts'

const relay = 'https://relay.example.org'
const ack = (seq: number) => ({ conv: 'd:1', seq, at: 1 })

let clock: ManualClock
let storage: OutboxStorage
let small: KeyValueStore
/** What the relay has, each message once however often it came. */
let received: string[]
/** How often each way was tried. */
let tried: { http: number; socket: number }
let base: string | undefined
let isSignedIn: boolean
let isHidden: boolean
/** Whatever the ways to the relay do; they take what they are given unless a test says otherwise. */
let overSocket: (id: string) => Promise<ImSendResult>
let overHttp: (id: string) => Promise<HttpSendResult>
let outcomes: string[]
/** Reads a conversation anew. */
let readAgain: () => Promise<boolean>

const take = (id: string) => ack((received.includes(id) || received.push(id)) && received.indexOf(id) + 1)

beforeEach(() => {
  clock = new ManualClock()
  small = memoryKeyValue()
  storage = createOutboxStorage(small)
  received = []
  tried = { http: 0, socket: 0 }
  base = relay
  isSignedIn = true
  isHidden = false
  overSocket = async (id) => ({ kind: 'ack', ...take(id) })
  overHttp = async (id) => ({ ack: take(id) })
  outcomes = []
  readAgain = async () => true
})

function open(window = new TestWindow()) {
  const queue = new SendQueue({
    clock,
    windows: window,
    kept: new KeptQueue(storage, 'ann', clock, small),
    courier: new Courier({
      clock,
      wsSend: ({ id }) => {
        tried.socket++
        return overSocket(id)
      },
      httpSend: ({ id }) => {
        tried.http++
        return overHttp(id)
      },
    }),
    time: new SendingTime({ clock, isHidden: () => isHidden }),
    relayBase: () => base,
    signedInBase: () => base ?? relay,
    finish: async ({ args }) => args,
    readAgain: () => readAgain(),
    isCurrent: () => isSignedIn,
    currentId: (conv) => (conv === 'new:lin' ? 'd:1' : conv),
    onSettled: ({ clientId }) => outcomes.push(`${clientId} sent`),
    onFailed: ({ clientId }, error) => outcomes.push(`${clientId}: ${error}`),
    onGone: ({ clientId }) => outcomes.push(`${clientId} gone`),
  })
  return queue
}

function message(id: string, more: Partial<SendQueueEntry> = {}): SendQueueEntry {
  const at = clock.now()
  return {
    convKey: 'd:1',
    clientId: id,
    queuedAt: at,
    pendingSince: at,
    args: { id, to: 'lin', body: id },
    ...more,
  }
}

const photo = (id: string) =>
  message(id, {
    args: { id, to: 'lin', type: 'file' },
    localBody: JSON.stringify({ fileId: `local:${id}`, name: 'a.png' }),
    held: true,
  })
const uploaded = (queue: SendQueue, id: string) =>
  queue.edit(id, (entry) => withSentFile(entry, id, { fileId: `f-${id}`, name: 'a.png', size: 1 }))

const ids = (queue: SendQueue) => queue.items().map(({ clientId }) => clientId)
const never = new Promise<never>(() => {})
const later = (ms: number) => new Promise<void>((resolve) => clock.after(ms, resolve))
const closed = async (): Promise<ImSendResult> => ({ kind: 'undelivered', wsOpen: false })
const silent = async (): Promise<ImSendResult> => {
  await later(2500)
  return { kind: 'undelivered', wsOpen: true }
}
const refuses = (status: number) => async () => ({ error: `HTTP ${status}`, status })

test('messages go out one after the other, over the socket alone when that answers', async () => {
  const queue = open()
  for (const id of ['a', 'b', 'c']) expect(await queue.enqueue(message(id))).toBe(true)
  await clock.advance(0)
  expect([received, tried, queue.items(), outcomes]).toEqual([
    ['a', 'b', 'c'],
    { http: 0, socket: 3 },
    [],
    ['a sent', 'b sent', 'c sent'],
  ])
})

test('a socket that stays silent is left alone until the link is new', async () => {
  overSocket = silent
  const queue = open()
  await queue.enqueue(message('a'))
  await clock.advance(699)
  expect(tried.http).toBe(0)
  await clock.advance(1)
  expect([tried.http, queue.items()]).toEqual([1, []])
  // Only an answer that came after the socket's own time is proof against it.
  overHttp = async (id) => (tried.http < 4 ? { error: 'busy', status: 503 } : { ack: take(id) })
  await queue.enqueue(message('b'))
  await clock.advance(5000)
  expect([received, tried.socket]).toEqual([['a', 'b'], 2])
  await queue.enqueue(message('c'))
  await clock.advance(0)
  expect([received, tried.socket]).toEqual([['a', 'b', 'c'], 2])
  queue.flush({ wsRecovered: true })
  await queue.enqueue(message('d'))
  await clock.advance(0)
  expect(tried.socket).toBe(3)
})

test.each<[string, { http?: typeof overHttp; socket?: typeof overSocket }, string, number]>([
  ['no network at all', { http: async () => ({ error: 'offline' }) }, '发送失败', 30_000],
  ['a relay that wants to be asked less', { http: refuses(429) }, '发送失败', 30_000],
  ['an old token', { http: refuses(401) }, '发送失败', 30_000],
  ['a slow line', { http: refuses(408) }, '发送失败', 30_000],
  ['a refusal', { http: refuses(403) }, 'HTTP 403', 0],
  [
    'a refusal over the socket',
    { socket: async () => ({ kind: 'err', error: '会话不存在', retryable: false }) },
    '会话不存在',
    0,
  ],
  ['an answer that never comes', { http: () => never, socket: () => never }, '发送失败', 30_000],
])('%s ends with a reason, and another try sends it once', async (_, trouble, reason, after) => {
  overSocket = trouble.socket ?? closed
  overHttp = trouble.http ?? overHttp
  const queue = open()
  await queue.enqueue(message('a'))
  await clock.advance(Math.max(0, after - 1))
  expect(outcomes).toEqual(after ? [] : [`a: ${reason}`])
  await clock.advance(1)
  expect(queue.items()).toMatchObject([{ error: reason }])
  overHttp = async (id) => ({ ack: take(id) })
  overSocket = closed
  expect([await queue.retry('a'), await queue.retry('b')]).toEqual([true, false])
  await clock.advance(0)
  expect([received, queue.items()]).toEqual([['a'], []])
})

test('a text waits for the photos before it, and has all its time once they are there', async () => {
  const queue = open()
  await queue.enqueue(photo('1'), photo('2'), message('text'))
  await queue.enqueue(message('elsewhere', { convKey: 'd:2' }))
  const sticker = { id: 'sticker', to: 'lin', type: 'file', fileId: 's' } as const
  await queue.enqueue(message('sticker', { args: sticker }))
  await clock.advance(60_000)
  expect(received).toEqual(['elsewhere', 'sticker'])
  await uploaded(queue, '1')
  await clock.advance(0)
  expect(received.slice(2)).toEqual(['1'])
  overSocket = closed
  overHttp = async () => ({ error: 'offline' })
  await queue.fail('2', '上传失败')
  await clock.advance(29_000)
  expect(outcomes.filter((outcome) => outcome.startsWith('text'))).toEqual([])
  overHttp = async (id) => ({ ack: take(id) })
  queue.flush()
  await clock.advance(0)
  expect([received.slice(3), queue.items().map(({ clientId }) => clientId)]).toEqual([['text'], ['2']])
})

test.each([
  ['that was sent before the chat had its id', 'new:lin', ['elsewhere']],
  ['of this chat', 'd:1', ['elsewhere']],
  ['that only another window can send', 'd:1', ['elsewhere', 'text']],
  ['for another relay', 'd:1', ['elsewhere', 'text']],
])('a text waits for a photo before it, if it is on its way: one %s', async (which, convKey, expected) => {
  if (which.includes('relay')) base = 'https://other.example.org'
  const first = open()
  await first.enqueue({ ...photo('1'), convKey })
  base = relay
  const queue = which.includes('window') ? open() : first
  await queue.refresh()
  await queue.enqueue(message('text'), message('elsewhere', { convKey: 'd:2' }))
  await clock.advance(1000)
  expect(received.sort()).toEqual(expected)
})

const film = (id: string, name = 'a.mp4', size = 80_000_000) => {
  const body = JSON.stringify({ fileId: `local:${id}`, name, size })
  return { ...photo(id), localBody: body }
}
const voice = (id: string) => {
  const body = JSON.stringify({ fileId: `local:${id}`, name: 'a.webm', size: 9000, voice: true })
  return { ...photo(id), localBody: body }
}
const toAssistant = (entry: SendQueueEntry): SendQueueEntry => {
  const { clientId: id, localBody: body = '', queuedAt: at } = entry
  return { ...entry, args: { id, privateRows: [{ id, type: 'file', body, at }] } }
}

test.each([
  ['a film', () => [film('1')], ['later']],
  ['an app, whose size only the phone knows', () => [film('1', '地图.apk', 0)], ['later']],
  ['a photo that waits for a film', () => [film('1'), photo('2')], ['later']],
  ['a recording, which waits for no film', () => [film('1'), voice('2')], []],
  ['a photo on its way, with a film behind it', () => [photo('1'), film('2')], []],
  ['a film for an assistant', () => [toAssistant(film('1'))], []],
])(
  'words that were sent with files arrive behind them, later ones before %s at most',
  async (_, files, expected) => {
    const queue = open()
    await queue.enqueue(...files(), message('with it'))
    await clock.advance(1000)
    await queue.enqueue(message('later'))
    await clock.advance(1000)
    expect(received).toEqual(expected)
    await queue.remove(...files().map(({ clientId }) => clientId))
    await clock.advance(0)
    expect(received).toEqual([...new Set([...expected, 'with it', 'later'])])
  },
)

test('a relay that wants to be asked less is, also while a text waits for its photo', async () => {
  overSocket = closed
  overHttp = () => later(100).then(refuses(429))
  const queue = open()
  await queue.enqueue(photo('1'), message('text'))
  await clock.advance(40_000)
  await queue.enqueue(message('elsewhere', { convKey: 'd:2' }))
  await clock.advance(30_000)
  expect(tried.http).toBe(5)
})

test('what the relay has already, or nobody wants sent any more, isn’t sent', async () => {
  overSocket = () => never
  overHttp = () => never
  const queue = open()
  await queue.enqueue(message('a'), message('b'), message('c'))
  overSocket = async (id) => ({ kind: 'ack', ...take(id) })
  await queue.remove('a', 'b')
  await clock.advance(0)
  expect([received, queue.items(), outcomes]).toEqual([['c'], [], ['c sent']])
})

function fill() {
  const spies = [
    vi.spyOn(storage, 'change').mockRejectedValue(new Error('QuotaExceededError')),
    vi.spyOn(small, 'set').mockReturnValue(false),
  ]
  return () => {
    for (const spy of spies) spy.mockRestore()
  }
}

/** The phone's database doesn't open. */
function shut() {
  const spies = (['change', 'get'] as const).map((method) =>
    vi.spyOn(storage, method).mockRejectedValue(new Error('UnknownError')),
  )
  return () => {
    for (const spy of spies) spy.mockRestore()
  }
}

test('messages leave also while the database doesn’t open, and none in it is lost or comes back', async () => {
  const stored = async (queue = open()) => {
    await queue.ready
    return ids(queue)
  }
  const first = open()
  await first.enqueue(photo('old'), photo('unwanted'))
  const reopen = shut()
  expect(await first.enqueue(message('a', { convKey: 'd:2' }), photo('b'))).toBe(true)
  await first.remove('unwanted')
  await clock.advance(0)
  expect([received, await stored(first), await stored()]).toEqual([['a'], ['old', 'b'], ['b']])
  const isNamed = (id: string) =>
    new KeptQueue(storage, 'ann', clock, small).finder().then((find) => find(id))
  await expect(isNamed('local:b')).rejects.toThrow('UnknownError')
  reopen()
  expect([await stored(), await isNamed('local:b')]).toEqual([['old', 'b'], true])
  const next = open()
  await next.enqueue(photo('c'))
  await next.remove('b')
  await clock.advance(0)
  expect([await stored(), small.keys()]).toEqual([['old', 'c'], [imSendQueueKey('ann')]])
})

test('what an earlier run has left is sent as soon as the database opens', async () => {
  await leave([message('old'), 0])
  const reopen = shut()
  const queue = open()
  await clock.advance(60_000)
  expect([await queue.ready, queue.items(), received]).toEqual([true, [], []])
  reopen()
  await clock.advance(10_000)
  expect([received, outcomes]).toEqual([['old'], ['old sent']])
})

test('a window without the database keeps its own when another one stores them', async () => {
  const [first, second] = [open(), open()]
  await second.ready
  const reopen = shut()
  await first.enqueue(photo('a'), photo('b'))
  reopen()
  await second.enqueue(photo('c'))
  const reopenLater = shut()
  await clock.advance(0)
  expect([ids(first), outcomes]).toEqual([['a', 'b'], []])
  await first.remove('a')
  reopenLater()
  await second.refresh()
  expect(ids(second)).toEqual(['b', 'c'])
})

test('what one window lays apart while another stores the list isn’t lost', async () => {
  const refuse = async () => Promise.reject(new Error('UnknownError'))
  const other = new KeptQueue({ change: refuse, get: refuse, set: refuse }, 'ann', clock, small)
  await other.change((entries) => [...entries, photo('a')])
  const { change } = storage
  vi.spyOn(storage, 'change').mockImplementationOnce(async (key, edit) => {
    await change(key, edit)
    await other.change((entries) => [...entries, photo('b')])
  })
  const queue = open()
  await queue.enqueue(photo('c'))
  await queue.refresh()
  expect(ids(queue)).toEqual(['a', 'c', 'b'])
})

test('nothing is sent that the phone can’t keep', async () => {
  const queue = open()
  await queue.ready
  fill()
  expect(await queue.enqueue(message('a'))).toBe(false)
  expect([received, queue.items()]).toEqual([[], []])
})

test('a phone that fills up meanwhile forgets neither what was sent nor what was deleted', async () => {
  const queue = open()
  await queue.enqueue(photo('deleted'), message('sent', { convKey: 'd:2' }))
  const full = fill()
  await clock.advance(0)
  await queue.remove('deleted')
  await queue.refresh()
  await clock.advance(60_000)
  expect([received, outcomes, queue.items()]).toEqual([['sent'], ['sent sent'], []])
  full()
  await queue.enqueue(photo('next'))
  const next = open()
  await next.ready
  expect(next.items().map(({ clientId }) => clientId)).toEqual(['next'])
})

test('an outbox that can’t be read is laid aside with the next message, and its files with it', async () => {
  await storage.set(imSendQueueKey('ann'), '[{"args":{"type":"file"},"localBody":"local:file-1"')
  const queue = open()
  expect(await queue.ready).toBe(false)
  expect(await queue.enqueue(message('a'))).toBe(true)
  await clock.advance(0)
  expect([received, await open().ready]).toEqual([['a'], true])
  const isNamed = await new KeptQueue(storage, 'ann', clock, small).finder()
  expect(['file-1', 'file-2'].map(isNamed)).toEqual([true, false])
  await wipeSendQueue(storage, 'ann')
  expect((await new KeptQueue(storage, 'ann', clock, small).finder())('file-1')).toBe(false)
})

test.each([
  ['between two tries', async () => ({ error: 'offline' }), 500],
  ['while one is under way', () => later(900).then(() => ({ error: 'offline' })), 500],
  ['after its time', async () => ({ error: 'offline' }), 30_100],
])('a message that is deleted %s isn’t tried again', async (_, http, ms) => {
  overSocket = closed
  overHttp = http
  const queue = open()
  await queue.enqueue(message('a'))
  await clock.advance(ms)
  const before = tried.http
  await queue.remove('a')
  await clock.advance(60_000)
  expect([tried.http, queue.items()]).toEqual([before, []])
})

test('another window can delete it in the middle of a try, and its own while the phone still stores it', async () => {
  overSocket = closed
  overHttp = async () => ({ error: 'offline' })
  const [first, second] = [open(), open()]
  await first.enqueue(message('a'))
  await clock.advance(500)
  await second.remove('a')
  await clock.advance(60_000)
  expect([tried.http, first.items()]).toEqual([1, []])

  const stored = first.enqueue(message('b'))
  await first.remove('b')
  expect(await stored).toBe(true)
  await clock.advance(60_000)
  expect([tried.http, first.items(), await storage.get(imSendQueueKey('ann'))]).toEqual([1, [], undefined])
})

test('once its time is over nothing goes on trying behind the user’s back', async () => {
  overSocket = closed
  overHttp = () => later(1000).then(() => ({ error: 'offline' }))
  const queue = open()
  await queue.enqueue(message('a'))
  await clock.advance(30_000)
  const before = tried.http
  overHttp = async (id) => ({ ack: take(id) })
  await clock.advance(60_000)
  expect([tried.http, received, outcomes]).toEqual([before, [], ['a: 发送失败']])
})

test('what was written before the relay is known, or for its other region, leaves through the one in use', async () => {
  const [one, other] = relayNodes.map(({ ws }) => normalizeRelayUrl(ws))
  base = one
  overSocket = () => never
  overHttp = () => never
  const window = new TestWindow()
  await open(window).enqueue(message('a'))
  window.close()
  base = undefined
  overSocket = async (id) => ({ kind: 'ack', ...take(id) })
  const queue = open()
  await clock.advance(100)
  expect([received, queue.items().map(queue.isElsewhere)]).toEqual([[], [false]])
  base = other
  queue.flush()
  await clock.advance(0)
  expect(received).toEqual(['a'])
})

test('a message stays with the relay that it was written for', async () => {
  overSocket = () => never
  overHttp = () => never
  const window = new TestWindow()
  await open(window).enqueue(message('a'))
  window.close()
  overSocket = async (id) => ({ kind: 'ack', ...take(id) })
  base = 'https://other.example.org'
  const elsewhere = open()
  await clock.advance(0)
  expect([received, elsewhere.items().map(elsewhere.isElsewhere)]).toEqual([[], [true]])
  base = relay
  elsewhere.flush()
  await clock.advance(0)
  expect(received).toEqual(['a'])
})

const hour = 3_600_000

/** Leaves messages on the phone that an earlier run of the app has written so many hours ago. */
const leave = (...entries: readonly (readonly [entry: SendQueueEntry, hours: number])[]) =>
  storage.set(
    imSendQueueKey('ann'),
    JSON.stringify(
      entries.map(([entry, hours]) => ({
        ...entry,
        relayBase: relay,
        pendingSince: clock.now() - hours * hour,
      })),
    ),
  )

const states = (queue: SendQueue) => queue.items().map(({ clientId, error }) => `${clientId} ${error}`)

test('a message that has to wait holds up no other chat', async () => {
  overSocket = closed
  overHttp = async (id) => (id === 'limited' ? { error: 'HTTP 429', status: 429 } : { ack: take(id) })
  await leave([message('limited'), 1], [message('behind'), 1], [message('elsewhere', { convKey: 'd:2' }), 1])
  const queue = open()
  await clock.advance(0)
  expect(received).toEqual(['elsewhere'])
  overHttp = async (id) => ({ ack: take(id) })
  await clock.advance(2000)
  expect([received.slice(1), queue.items()]).toEqual([['limited', 'behind'], []])
})

test('a message that is sent again gets no busier when the time of one behind it is over', async () => {
  overSocket = closed
  overHttp = () => later(100).then(refuses(429))
  const queue = open()
  await queue.enqueue(message('a'))
  await clock.advance(20_000)
  await queue.enqueue(message('b'))
  await clock.advance(15_000)
  expect(states(queue)).toEqual(['a 发送失败', 'b undefined'])
  const before = tried.http
  await queue.retry('a')
  await clock.advance(40_000)
  expect(states(queue)).toEqual(['a 发送失败', 'b 发送失败'])
  expect(tried.http - before).toBeLessThan(10)
})

test('a message that is sent again after a long trouble is tried soon and often', async () => {
  overSocket = closed
  overHttp = refuses(429)
  const queue = open()
  await queue.enqueue(message('a'))
  await clock.advance(40_000)
  await queue.retry('a')
  await clock.advance(5000)
  overHttp = async (id) => ({ ack: take(id) })
  await clock.advance(5000)
  expect(received).toEqual(['a'])
})

test('words that have waited for long leave only when the user still wants them, and in their order', async () => {
  const sticker = JSON.stringify({ fileId: 's', name: '表情.gif', sticker: { id: 's' } })
  const picture = { id: 'order', type: 'file', body: '{"fileId":"f","name":"午饭.png"}', at: 1 }
  await leave(
    [message('old'), 6.1],
    [message('next'), 5.9],
    [message('elsewhere', { convKey: 'd:2' }), 5.9],
    [message('sticker', { convKey: 'd:3', args: { id: 'sticker', type: 'file' }, localBody: sticker }), 7],
    [message('future', { convKey: 'd:4' }), -7],
    [message('order', { convKey: 'd:5', args: { id: 'order', privateRows: [picture] } }), 7],
  )
  const queue = open()
  await queue.ready
  await queue.enqueue(message('fresh'))
  await clock.advance(1000)
  const failed = ['old', 'next', 'sticker', 'future', 'order']
  expect([received, states(queue)]).toEqual([['elsewhere', 'fresh'], failed.map((id) => `${id} 发送失败`)])
  for (const id of failed) expect(await queue.retry(id)).toBe(true)
  await clock.advance(0)
  expect([received.slice(2), queue.items()]).toEqual([failed, []])
})

test('nor do they leave when the phone has slept for long in the middle of a try', async () => {
  overSocket = closed
  let fail = () => {}
  overHttp = () =>
    new Promise((resolve) => {
      fail = () => resolve({ error: 'offline' })
    })
  const queue = open()
  await queue.enqueue(message('a'))
  await clock.advance(1000)
  overHttp = async (id) => ({ ack: take(id) })
  const { now } = clock
  vi.spyOn(clock, 'now').mockImplementation(() => now() + 7 * hour)
  queue.returned()
  fail()
  await clock.advance(10_000)
  expect([received, states(queue)]).toEqual([[], ['a 发送失败']])
})

test('a clock that is put back gives a message no more time', async () => {
  overSocket = closed
  overHttp = async () => ({ error: 'offline' })
  const queue = open()
  await queue.enqueue(message('a'))
  const { now } = clock
  vi.spyOn(clock, 'now').mockImplementation(() => now() - hour)
  await clock.advance(65_000)
  expect(states(queue)).toEqual(['a 发送失败'])
})

test('nor do they leave an app that is out of sight', async () => {
  await leave([message('a'), 7], [message('elsewhere', { convKey: 'd:2' }), 1])
  isHidden = true
  readAgain = async () => !isHidden
  const queue = open()
  await clock.advance(60_000)
  expect([received.splice(0), states(queue)]).toEqual([['elsewhere'], ['a undefined']])
  isHidden = false
  queue.returned()
  await clock.advance(0)
  expect([received, states(queue)]).toEqual([[], ['a 发送失败']])
})

test.each([
  [5, ['before', 'photo', 'words', 'more'], []],
  [700, ['photo'], ['before', 'words', 'more']],
])('files leave after %s hours, words only while they are timely', async (hours, out, left) => {
  await leave(
    [message('before'), hours],
    [photo('photo'), hours],
    [message('words'), hours],
    [message('more'), hours],
  )
  readAgain = async () => false
  const queue = open()
  await clock.advance(1000)
  await uploaded(queue, 'photo')
  readAgain = async () => true
  await clock.advance(5000)
  expect([received, states(queue)]).toEqual([out, left.map((id) => `${id} 发送失败`)])
  for (const id of left) await queue.retry(id)
  await clock.advance(0)
  expect(received).toEqual([...out, ...left])
})

test('words whose last try has arrived without an answer aren’t said to have failed', async () => {
  await leave([message('arrived'), 24], [message('lost'), 24])
  const queue = open()
  let isThere = false
  readAgain = async () => {
    if (isThere) await queue.remove('arrived')
    return isThere
  }
  await clock.advance(3000)
  expect([received, states(queue)]).toEqual([[], ['arrived undefined', 'lost undefined']])
  isThere = true
  await clock.advance(4000)
  expect([received, states(queue), outcomes]).toEqual([[], ['lost 发送失败'], ['lost: 发送失败']])
})

test('a field of the wrong type costs only itself', async () => {
  const odd = {
    body: { text: 'hi' },
    to: 'lin',
    mentions: ['lin', null],
    quote: 5,
    type: [],
    privateRows: {},
  }
  const entry = { ...message('a'), relayBase: relay, args: odd, localBody: 7 }
  await storage.set(imSendQueueKey('ann'), JSON.stringify([entry]))
  const [read] = await new KeptQueue(storage, 'ann', clock, small).read()
  expect(read).toEqual({ ...message('a'), relayBase: relay, args: { id: 'a', to: 'lin', mentions: ['lin'] } })
  expect(queuedRows(read!)).toEqual([{ id: 'a', type: 'text', body: '', at: read!.queuedAt }])
})

test('what an earlier version has left is read, and none of it sent anywhere by guess', async () => {
  const args = { body: 'hi', to: 'lin' }
  const common = { convKey: 'd:1', queuedAt: 1, args }
  const entries = [
    { ...common, clientId: 'a', relayBase: 'wss://relay.example.org/' },
    { ...common, clientId: 'b' },
    {
      ...common,
      clientId: 'c',
      args: { ...args, _privateTarget: { baseUrl: relay } },
      held: true,
      state: 'failed',
    },
    { ...common, clientId: 'd', relayBase: relay, state: 'failed', error: 'HTTP 403' },
    { ...common, clientId: '' },
    null,
    { clientId: 'e' },
  ]
  await storage.set(imSendQueueKey('ann'), JSON.stringify(entries))
  const queue = open()
  await queue.ready
  await clock.advance(0)
  expect(received).toEqual(['a'])
  expect(queue.items().map(({ clientId, error }) => `${clientId} ${error}`)).toEqual([
    'b 旧消息未记录服务节点，请核对后重试',
    'c 发送失败',
    'd HTTP 403',
  ])
  expect(await queue.retry('b')).toBe(true)
  await clock.advance(0)
  expect(received).toEqual(['a', 'b'])
})

test('a file that is given up keeps what has waited for it as long, and nothing else', async () => {
  const queue = open()
  await queue.enqueue(photo('a'), photo('b'), message('words'), voice('voice'), {
    ...photo('elsewhere'),
    convKey: 'd:2',
  })
  await clock.advance(40_000)
  await queue.enqueue(message('late'))
  await queue.giveUp('a', '网络错误')
  const failed = queue.items().flatMap(({ clientId, error }) => (error ? `${clientId} ${error}` : []))
  expect(failed).toEqual(['a 网络错误', 'b 发送失败', 'words 发送失败'])
})

const inAiChat = (entry: SendQueueEntry) => ({ ...entry, convKey: 'p:1' })
/** One that was sent again may wait behind those that were written after it. */
const laterFile = (fail: 'giveUp' | 'giveUpFiles') => async (queue: SendQueue) => {
  await clock.advance(20_000)
  await queue[fail]('picture', '发送失败')
}

test.each<[string, (id: string) => SendQueueEntry, (queue: SendQueue) => unknown]>([
  ['found no line', message, () => clock.advance(20_000)],
  [
    'was refused',
    message,
    () => {
      overHttp = async (id) => (id === 'prices' ? { error: 'HTTP 403', status: 403 } : { ack: take(id) })
      return clock.advance(10_000)
    },
  ],
  ['has lost its file', photo, (queue) => queue.fail('prices', '原文件已不在')],
  ['couldn’t bring its file', photo, (queue) => queue.giveUp('prices', '网络错误')],
  ['came when no files were taken', photo, (queue) => queue.giveUpFiles('prices', '上传失败')],
  ['had its time as a later file found no line', photo, laterFile('giveUp')],
  ['had its time as a later file wasn’t taken', photo, laterFile('giveUpFiles')],
])('an assistant gets no order without the message before it, which %s', async (_, first, fail) => {
  overSocket = closed
  overHttp = async () => ({ error: 'offline' })
  const queue = open()
  await queue.enqueue(inAiChat(first('prices')))
  await clock.advance(10_000)
  await queue.enqueue(inAiChat(message('order')), inAiChat(photo('picture')), message('friend'))
  await fail(queue)
  overHttp = async (id) => ({ ack: take(id) })
  await clock.advance(60_000)
  const reasons = queue.items().map(({ error }) => error)
  expect([received, reasons]).toEqual([['friend'], [expect.any(String), '发送失败', '发送失败']])
  for (const id of ['prices', 'order', 'picture']) expect(await queue.retry(id)).toBe(true)
  for (const id of ['prices', 'picture']) await uploaded(queue, id)
  await clock.advance(0)
  expect(received).toEqual(['friend', 'prices', 'order', 'picture'])
})

test('a lost file keeps from an assistant nothing that was written before it', async () => {
  overSocket = closed
  overHttp = async () => ({ error: 'offline' })
  const queue = open()
  await queue.enqueue(inAiChat(message('hello')), inAiChat(photo('lost')))
  await queue.fail('lost', '原文件已不在')
  await clock.advance(10_000)
  overHttp = async (id) => ({ ack: take(id) })
  await clock.advance(10_000)
  expect(received).toEqual(['hello'])
})

test('all windows show what is unsent, and each sends its own', async () => {
  const [one, other] = [new TestWindow(), new TestWindow()]
  const [first, second] = [open(one), open(other)]
  overSocket = () => never
  overHttp = () => never
  await first.enqueue(message('a', { args: { id: 'a', to: 'lin', body: 'a', mentions: [] } }), photo('b'))
  await second.enqueue(message('c', { convKey: 'd:2' }))
  await clock.advance(0)
  expect([ids(first), ids(second), tried.socket]).toEqual([['a', 'b', 'c'], ['a', 'b', 'c'], 2])
  await second.remove('b')
  await clock.advance(0)
  expect([ids(first), outcomes, tried.socket]).toEqual([['a', 'c'], ['b gone'], 2])

  one.close()
  overSocket = async (id) => ({ kind: 'ack', ...take(id) })
  await clock.advance(0)
  expect(second.items().map(second.isOwn)).toEqual([true, true])
})

test('what another window uploads may take its time, unless that window sleeps', async () => {
  const window = new TestWindow()
  const [first, second] = [open(window), open()]
  const errors = () => second.items().map(({ error }) => error)
  await first.enqueue(photo('1'), message('text'))
  await clock.advance(90_000)
  expect(errors()).toEqual([undefined, undefined])
  window.isAsleep = true
  await clock.advance(30_000)
  expect(errors()).toEqual(['发送失败', '发送失败'])
  window.isAsleep = false
  await clock.advance(60_000)
  expect(received).toEqual([])
})

test('signing out ends it all, also for what comes back late', async () => {
  let answer = (_: ImSendResult) => {}
  overSocket = () =>
    new Promise((resolve) => {
      answer = resolve
    })
  const queue = open()
  await queue.enqueue(message('a'), message('b'))
  isSignedIn = false
  await wipeSendQueue(storage, 'ann')
  answer({ kind: 'err', error: 'no', retryable: false })
  await clock.advance(60_000)
  expect([outcomes, tried.socket, await storage.get(imSendQueueKey('ann'))]).toEqual([[], 1, undefined])
})
