import { beforeEach, expect, test } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { Thread } from './Thread.ts'
import { memoryThreads, TestConversation } from './testConversation.ts'

let chat: TestConversation
let clock: ManualClock
let kept: ReturnType<typeof memoryThreads>
let isSignedIn: boolean
let requested: string[]
beforeEach(() => {
  requested = []
  chat = new TestConversation()
  clock = new ManualClock()
  kept = memoryThreads()
  isSignedIn = true
})

const openThread = () =>
  new Thread('d:lin', {
    signIn: { me: 'ann', isCurrent: () => isSignedIn, ask: chat.ask },
    clock,
    kept,
    onPulled: () => {},
    requestCatchUp: (conv) => requested.push(conv),
  })

const seqs = (thread: Thread) => thread.snapshot().rows.map(({ seq }) => seq)
const from = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, at) => first + at)

test('it opens with the newest messages, and older ones follow page by page', async () => {
  chat.postMany(120)
  const thread = openThread()
  expect(thread.snapshot()).toMatchObject({ isKnown: false, rows: [] })
  expect(await thread.catchUpConversation()).toMatchObject({ complete: true, cursor: 120, incoming: 0 })
  expect(seqs(thread)).toEqual(from(71, 120))
  await Promise.all([thread.loadOlderMessages(), thread.loadOlderMessages()])
  expect(seqs(thread)).toEqual(from(21, 120))
  expect(thread.snapshot()).toMatchObject({ hasEarlier: true, isLoadingEarlier: false })
  await thread.loadOlderMessages()
  expect(thread.snapshot()).toMatchObject({ hasEarlier: false, rows: { length: 120 } })
  await thread.loadOlderMessages()
  expect(chat.asked).toHaveLength(3)
})

test('a copy that can’t be read keeps no message back', async () => {
  chat.postMany(3)
  kept.read = () => new Promise(() => {})
  const thread = openThread()
  void thread.catchUpConversation()
  await clock.advance(2000)
  expect(seqs(thread)).toEqual([1, 2, 3])
})

test('after a start it shows its copy at once, then all that came since, and nothing that was taken back', async () => {
  chat.postMany(60)
  await openThread().catchUpConversation()
  await clock.advance(1000)
  chat.hide(40)
  chat.revoke(30)
  chat.postMany(300)
  chat.asked.length = 0

  const thread = openThread()
  await thread.ready
  expect(seqs(thread)).toEqual(from(11, 60))
  expect(await thread.catchUpConversation()).toMatchObject({ complete: true, incoming: 300 })
  expect(thread.snapshot().rows).toEqual(chat.shown.filter(({ seq }) => seq > 10))
  expect(chat.asked).toHaveLength(2)
})

test('what was deleted elsewhere goes here too, the last messages as well', async () => {
  chat.postMany(60)
  const thread = openThread()
  await thread.catchUpConversation()
  chat.hide(60)
  thread.doubt()
  await thread.catchUpConversation()
  expect(seqs(thread)).toEqual(from(11, 59))
  await clock.advance(1000)

  chat.rows = []
  const next = openThread()
  await next.catchUpConversation()
  expect(seqs(next)).toEqual([])
  chat.post()
  await next.catchUpConversation()
  expect(seqs(next)).toEqual([61])
})

test('a long conversation that was emptied elsewhere is empty here too', async () => {
  chat.postMany(170)
  const thread = openThread()
  await thread.catchUpConversation()
  while (thread.snapshot().hasEarlier) await thread.loadOlderMessages()
  chat.rows = []
  thread.doubt()
  await thread.catchUpConversation()
  expect(seqs(thread)).toEqual([])
  // Nothing is missing: nobody has to ask again.
  expect(await thread.catchUpConversation()).toMatchObject({ complete: true, failed: false })
})

test('a message that came while nobody looked goes when it is deleted', async () => {
  chat.postMany(4)
  const thread = openThread()
  await thread.catchUpConversation()
  chat.post()
  const last = chat.post()
  thread.showAhead(last)
  expect(seqs(thread)).toEqual([1, 2, 3, 4, 6])
  thread.remove(6)
  thread.showAhead(last)
  expect(seqs(thread)).toEqual([1, 2, 3, 4])
})

test('only the end of a conversation is kept on the phone', async () => {
  chat.postMany(120)
  const thread = openThread()
  await thread.catchUpConversation()
  await thread.loadOlderMessages()
  thread.local.add({ id: 'new', sender: 'ann', body: 'hi', at: 1, local: 'sending' })
  await clock.advance(1000)
  expect(kept.stored.get('ann d:lin')).toMatchObject({ from: 71, through: 120, rows: { length: 50 } })
})

test('a message on its way gives way to the copy of the relay', async () => {
  chat.postMany(49)
  const thread = openThread()
  await thread.catchUpConversation()
  for (const [id, at] of [
    ['m50', 9],
    ['later', 8],
  ] as const)
    thread.local.add({ id, sender: 'ann', body: 'hi', at, local: 'sending' })
  expect(
    thread
      .snapshot()
      .rows.slice(-2)
      .map(({ id }) => id),
  ).toEqual(['later', 'm50'])
  chat.post({ sender: 'ann' })
  await thread.catchUpConversation()
  expect(thread.snapshot().rows.slice(-2)).toMatchObject([
    { id: 'm50', seq: 50 },
    { id: 'later', seq: 0 },
  ])
})

test('a message on its way gives way to the relay’s copy of it also in a chat that nobody looks at', async () => {
  chat.postMany(3)
  const thread = openThread()
  await thread.catchUpConversation()
  thread.local.add({ id: 'm5', sender: 'ann', body: 'hi', at: 9, local: 'sending' })
  chat.post()
  const sent = chat.post({ sender: 'ann' })
  thread.showAhead(sent)
  expect(thread.snapshot().rows.slice(3)).toEqual([sent])
  expect(requested).toEqual(['d:lin'])
})

test('a message that the relay has taken counts as sent, and goes if the chat is known to be empty by then', async () => {
  const thread = openThread()
  await thread.catchUpConversation()
  const row = { id: 'new', sender: 'ann', body: 'hi', at: 1 }
  thread.local.add({ ...row, local: 'sending' })
  chat.post({ id: 'new' })
  thread.settle('new', [{ seq: 1, at: 2 }])
  expect(thread.snapshot().rows).toEqual([{ ...row, type: 'text', seq: 1, at: 2 }])
  chat.rows = []
  await thread.catchUpConversation()
  expect(seqs(thread)).toEqual([])
  thread.local.add({ ...row, local: 'sending' })
  thread.settle('new', [{ seq: 1, at: 2 }])
  expect(seqs(thread)).toEqual([])
})

test('what I withdrew can be written anew for two minutes', async () => {
  chat.post({ sender: 'ann', body: 'typo' })
  chat.post({ body: 'not mine' })
  const thread = openThread()
  await thread.catchUpConversation()
  chat.revoke(1)
  chat.revoke(2)
  await thread.catchUpConversation()
  expect(thread.snapshot().rows).toMatchObject([{ type: 'revoked', body: '' }, { type: 'revoked' }])
  expect([thread.withdrawnText(1), thread.withdrawnText(2)]).toEqual(['typo', undefined])
  await clock.advance(120_000)
  expect(thread.withdrawnText(1)).toBeUndefined()
})

test.each([
  ['far away', 1000, from(976, 1025), true],
  ['near the first one', 1180, from(1156, 1250), false],
  ['near the end of all', 1245, from(1201, 1250), false],
])('a message %s is shown among its neighbours', async (_, seq, shown, isInPast) => {
  chat.postMany(1250)
  const thread = openThread()
  await thread.catchUpConversation()
  expect(await thread.jumpToMessage(seq)).toBe(seq)
  expect(seqs(thread)).toEqual(shown)
  expect(thread.snapshot().isInPast).toBe(isInPast)
  thread.backToLatest()
  await thread.catchUpConversation()
  expect(thread.snapshot()).toMatchObject({ isInPast: false, rows: { length: isInPast ? 50 : shown.length } })
  expect(seqs(thread).at(-1)).toBe(1250)
})

test('whoever reads on from an old message gets to the newest one, with nothing left out', async () => {
  chat.postMany(400)
  const thread = openThread()
  await thread.catchUpConversation()
  await thread.jumpToMessage(290)
  await Promise.all([thread.loadNewerMessages(), thread.loadNewerMessages()])
  expect(seqs(thread)).toEqual(from(266, 365))
  chat.network = async () => ({ status: 503 })
  await thread.loadNewerMessages()
  expect(thread.snapshot()).toMatchObject({ hasFailed: true, isInPast: true, rows: { length: 100 } })
  chat.network = async () => undefined
  chat.postMany(20)
  await thread.loadNewerMessages()
  expect([thread.snapshot().isInPast, requested]).toEqual([true, []])
  await thread.loadNewerMessages()
  expect(thread.snapshot()).toMatchObject({ hasFailed: false, isInPast: false })
  expect(requested).toEqual(['d:lin'])
  chat.post()
  await thread.catchUpConversation()
  expect(seqs(thread)).toEqual(from(266, 421))
})

test('whoever returns to the past at once keeps what they read there', async () => {
  chat.postMany(400)
  const thread = openThread()
  await thread.catchUpConversation()
  await thread.jumpToMessage(100)
  thread.backToLatest()
  await thread.jumpToMessage(330)
  await thread.loadNewerMessages()
  await thread.catchUpConversation()
  expect(seqs(thread)).toEqual(from(306, 400))
})

test('what is read on after another jump comes from there', async () => {
  chat.postMany(900)
  const thread = openThread()
  await thread.catchUpConversation()
  await thread.jumpToMessage(100)
  const reading = thread.loadNewerMessages()
  await thread.jumpToMessage(500)
  await reading
  await thread.loadNewerMessages()
  expect(seqs(thread)).toEqual(from(476, 575))
})

test('a chat that opens at an old message doesn’t take those around it for the latest', async () => {
  chat.postMany(400)
  const thread = openThread()
  const opening = thread.catchUpConversation()
  await thread.jumpToMessage(100)
  await opening
  expect(thread.snapshot()).toMatchObject({ isInPast: true, rows: { length: 50 } })
  thread.backToLatest()
  await thread.catchUpConversation()
  expect(seqs(thread).at(-1)).toBe(400)
})

test('whoever looks for a message that has gone is led to the next one', async () => {
  chat.postMany(500)
  for (const seq of [100, 470]) chat.hide(seq)
  const thread = openThread()
  await thread.catchUpConversation()
  expect(await thread.jumpToMessage(470)).toBe(471)
  expect(await thread.jumpToMessage(100)).toBe(101)
  chat.network = async () => ({ status: 503 })
  expect(await thread.jumpToMessage(300)).toBeUndefined()
})

test('a chat that opens at a message that can’t be had gets its newest ones all the same', async () => {
  chat.postMany(400)
  const thread = openThread()
  const opening = thread.catchUpConversation()
  chat.network = async () => ({ status: 503 })
  expect(await thread.jumpToMessage(100)).toBeUndefined()
  expect([await opening, requested]).toEqual([undefined, ['d:lin']])
})

test('old messages on screen never get into the copy', async () => {
  chat.postMany(500)
  const thread = openThread()
  await thread.catchUpConversation()
  await thread.jumpToMessage(100)
  await clock.advance(1000)
  expect(kept.stored.get('ann d:lin')?.through ?? 500).toBe(500)
  thread.leavePast()
  await thread.catchUpConversation()
  expect(seqs(thread).at(-1)).toBe(500)
})

test('one broken message costs only itself', async () => {
  chat.postMany(30)
  for (const seq of [1, 15, 30]) chat.damaged.add(seq)
  const thread = openThread()
  await thread.catchUpConversation()
  expect(seqs(thread)).toEqual(from(2, 29).filter((seq) => seq !== 15))
  chat.postMany(3)
  await thread.catchUpConversation()
  expect(seqs(thread).at(-1)).toBe(33)
})

test('an answer for somebody else changes nothing', async () => {
  chat.postMany(3)
  const thread = openThread()
  const running = thread.catchUpConversation()
  isSignedIn = false
  expect(await running).toBeUndefined()
  await clock.advance(1000)
  expect([thread.snapshot().rows, kept.stored.size]).toEqual([[], 0])
})

/** The same random numbers at each run. */
function seeded(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
}

test.each(from(1, 40))('whatever happens, in the end everything is there once (%i)', async (seed) => {
  const random = seeded(seed)
  let thread = openThread()
  chat.network = async () => {
    for (let turns = random(4); turns > 0; turns--) await Promise.resolve()
    return random(5) === 0 ? {} : undefined
  }
  const anySeq = () => 1 + random(Math.max(1, chat.rows.length))
  const actions = [
    () => chat.postMany(random(90)),
    () => chat.postMany(random(400)),
    () => chat.revoke(anySeq()),
    () => {
      const { seq } = chat.rows[random(chat.rows.length)] ?? {}
      if (!seq) return
      chat.hide(seq)
      void thread.ready.then(() => thread.remove(seq))
    },
    () => thread.catchUpConversation(),
    () => thread.catchUpConversation(),
    () => thread.loadOlderMessages(),
    () => thread.jumpToMessage(anySeq()),
    () => thread.loadNewerMessages(),
    () => thread.loadNewerMessages(),
    () => thread.backToLatest(),
    () => thread.leavePast(),
    () => thread.reread(anySeq()),
    async () => {
      await clock.advance(1000)
      thread = openThread()
    },
  ]
  for (let step = 0; step < 60; step++) {
    const running = actions[random(actions.length)]!()
    if (random(2)) await running
    const places = seqs(thread)
    expect(places).toEqual([...new Set(places)].sort((a, b) => a - b))
  }
  await settled()
  chat.network = async () => undefined
  thread.backToLatest()
  thread.doubt()
  for (let tries = 0; tries < 9 && !(await thread.catchUpConversation())?.complete; tries++);
  while (thread.snapshot().hasEarlier) await thread.loadOlderMessages()
  expect(seqs(thread)).toEqual(chat.shown.map(({ seq }) => seq))
})

test('a message from before all that is known is looked up once, and again until there is an answer', async () => {
  chat.postMany(60)
  chat.hide(4)
  const thread = openThread()
  await thread.catchUpConversation()
  const found = (seq: number) => thread.answered.snapshot().found.get(seq)
  const look = async (seq: number) => {
    await thread.answered.look(seq)
    return found(seq)
  }
  chat.network = async () => ({ status: 500 })
  expect(await look(3)).toBeUndefined()
  chat.network = async () => undefined
  await clock.advance(800)
  expect(found(3)).toMatchObject({ seq: 3, body: '3' })
  chat.network = async () => ({ status: 500 })
  expect(await look(6)).toBeUndefined()
  await clock.advance(60_000)
  chat.network = async () => undefined
  await clock.advance(60_000)
  expect(found(6)).toBeUndefined()
  await thread.catchUpConversation()
  await settled()
  expect(found(6)).toMatchObject({ seq: 6 })
  expect(await look(4)).toBeNull()
  chat.asked.length = 0
  await look(3)
  expect(chat.asked).toEqual([])
  expect(seqs(thread)).toEqual(from(11, 60))
})
