import { expect, onTestFinished, test, vi } from 'vitest'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import type { Group } from '../groups/Group.ts'
import { memoryPhone } from '../testSurroundings.ts'
import { submitComposer } from './submitComposer.ts'
import { type Line, type TestPage, TestRelayLine } from './testRelayLine.ts'

vi.stubGlobal('window', new EventTarget())
vi.stubGlobal('fetch', async () => new Response('{}', { status: 404 }))

const file = (name: string) => new File(['%PDF'], name, { type: 'application/pdf' })

/** What somebody sends, and what the chat has of it. */
const kinds: Record<string, { send: (page: TestPage, conv: string) => Promise<unknown>; says: string[] }> = {
  words: { says: ['走吧'], send: (page, conv) => write(page, conv, '走吧') },
  'a file with words': {
    says: ['a.pdf', '看看'],
    send(page, conv) {
      page.messaging.sending.composers.of(conv).addToAttachmentTray([file('a.pdf')])
      return write(page, conv, '看看')
    },
  },
  'a voice message': {
    says: ['voice'],
    send: (page, conv) =>
      page.messaging.sending.sendVoiceRecording(conv, { blob: new Blob(['sound']), durationMs: 2000 }),
  },
  'a place': {
    says: ['{"name":"山顶"}'],
    send: (page, conv) =>
      page.messaging.sending.sendChatMessage(conv, { type: 'location', body: '{"name":"山顶"}' }),
  },
}

function write({ messaging }: TestPage, conv: string, text: string) {
  messaging.sending.composers.of(conv).write(text)
  return submitComposer(messaging, conv)
}

/** Taps whatever has failed, the oldest first. */
async function sendAgain({ messaging }: TestPage, conv = 'd:1') {
  for (const row of messaging.threads.of(conv).snapshot().rows)
    if (row.local === 'failed') await messaging.sending.retryFailedMessage(row, async () => true)
}

interface Scene {
  relay: TestRelayLine
  page: TestPage
  /** Sends the message, and words after it. */
  send(page?: TestPage, conv?: string): Promise<unknown>
  openAnother(isFound?: boolean): Promise<TestPage>
  pass(ms: number): Promise<void>
}

const minute = 60_000

const broken = (line: Line, ms: number) => async (scene: Scene) => {
  const { page, pass, relay, send } = scene
  relay.change(line)
  await send()
  await pass(ms)
  relay.change('open')
  await pass(minute)
  if (ms > minute) await sendAgain(page)
}

/** Afterwards all windows that are still open show the same. */
const events: Record<string, (scene: Scene) => Promise<void>> = {
  'while all is well': async ({ send }) => {
    await send()
  },
  'just before leaving the chat': async ({ page, send }) => {
    page.messaging.openChat.loadOpenedThread('d:1')
    void send()
    page.messaging.openChat.close()
  },
  'without a line for 5 s': broken('cut', 5000),
  'without a line for 5 min': broken('cut', 5 * minute),
  'over a line that is silent for 5 s': broken('silent', 5000),
  'over a line that is silent for 5 min': broken('silent', 5 * minute),
  'while answers are lost for 5 s': broken('deaf', 5000),
  'while answers are lost for 5 min': broken('deaf', 5 * minute),
  'before the app is killed': async ({ openAnother, page, pass, send }) => {
    await send()
    await pass(10)
    page.close()
    await openAnother()
  },
  'without a line, before the app is killed for 5 min': async (scene) => {
    const { openAnother, page, pass, relay, send } = scene
    relay.change('cut')
    await send()
    page.close()
    await pass(5 * minute)
    relay.change('open')
    await openAnother()
  },
  'before the phone is put away for 5 min': async ({ page, pass, send }) => {
    await send()
    page.putAway()
    await pass(5 * minute)
    page.takeUp()
  },
  'without a line, before the phone is put away for 5 min': async ({ page, pass, relay, send }) => {
    relay.change('cut')
    await send()
    await pass(5000)
    page.putAway()
    await pass(5 * minute)
    relay.change('open')
    page.takeUp()
  },
  'without a line, before another app is looked at for 5 min': async ({ page, pass, relay, send }) => {
    relay.change('cut')
    await send()
    page.putAway('awake')
    await pass(5 * minute)
    page.takeUp()
    await pass(5000)
    relay.change('open')
  },
  'in a window that is closed, while another is open': async ({ openAnother, page, pass, relay, send }) => {
    await openAnother()
    relay.change('cut')
    await send()
    await pass(1000)
    page.close()
    relay.change('open')
  },
  'in a window that has failed and sleeps, and again in another': async (scene) => {
    const { openAnother, page, pass, relay, send } = scene
    const other = await openAnother()
    relay.change('cut')
    await send()
    await pass(2 * minute)
    page.putAway()
    relay.change('open')
    await pass(1000)
    await sendAgain(other)
  },
  'in a window that sleeps soon after, and again in another': async (scene) => {
    const { openAnother, page, pass, relay, send } = scene
    const other = await openAnother()
    relay.change('cut')
    await send()
    await pass(1000)
    page.putAway()
    await pass(2 * minute)
    relay.change('open')
    await sendAgain(other)
  },
  'before the relay is found, when the app is killed': async ({ openAnother, page, send }) => {
    page.close()
    const early = await openAnother(false)
    await send(early)
    early.close()
    await openAnother()
  },
  'while the sign-in is renewed': async ({ relay, send }) => {
    relay.renewSignIn()
    await send()
  },
  'while one looks at old messages': async ({ page, pass, relay, send }) => {
    const thread = page.messaging.threads.of('d:1')
    relay.change('deaf')
    await send()
    await pass(10)
    relay.change('open')
    void thread.jumpToMessage(3)
    await pass(minute)
    expect([thread.snapshot().isInPast, page.shown()]).toEqual([true, []])
    thread.backToLatest()
  },
  'to somebody new': async ({ page, relay, send }) => {
    relay.isBegun = false
    await send(page, 'new:lin')
  },
}

const cells = Object.entries(events).flatMap(([event, play]) =>
  Object.entries(kinds).map(([kind, given]) => ({ event, play, kind, ...given })),
)

test.each(cells)('$kind $event: once, whole, and in its place', async ({ play, says, send }) => {
  const relay = new TestRelayLine()
  relay.chat.postMany(300)
  const phone = memoryPhone()
  const pages: TestPage[] = []
  const doubles = new Set<string>()
  const openAnother = async (isFound?: boolean) => {
    const page = await relay.open(phone, isFound)
    pages.push(page)
    page.messaging.threads.of('d:1').subscribe(() => {
      const words = page.shown().map((text) => text.split(' ')[0]!)
      for (const [at, word] of words.entries()) if (words.indexOf(word) !== at) doubles.add(word)
    })
    return page
  }
  const page = await openAnother()
  await play({
    relay,
    page,
    openAnother,
    pass: (ms) => relay.clock.advance(ms),
    async send(from = page, conv = 'd:1') {
      const sent = Promise.all([send(from, conv), write(from, conv, '好吗')])
      await relay.clock.advance(0)
      return sent
    },
  })
  await relay.clock.advance(minute)
  const all = [...says, '好吗']
  expect([relay.received, [...doubles]]).toEqual([all, []])
  for (const { messaging, shown, state, takeUp } of pages) {
    if (state === 'closed') continue
    if (state === 'asleep') takeUp()
    void messaging.threads.catchUp('d:1')
    await relay.clock.advance(1000)
    expect([shown(), messaging.outbox.queue.items()]).toEqual([all, []])
  }
})

test.each<[string, Line, number]>([
  ['without a line', 'cut', 33_000],
  ['over a silent line', 'silent', 70_000],
])('photos that have waited in vain %s stay together, and so do the words', async (_, line, ms) => {
  const relay = new TestRelayLine()
  const page = await relay.open()
  const names = ['a.pdf', 'b.pdf', 'c.pdf']
  relay.change(line)
  page.messaging.sending.composers.of('d:1').addToAttachmentTray(names.map(file))
  await write(page, 'd:1', '看看')
  await relay.clock.advance(1000)
  page.messaging.sending.composers.of('d:1').addToAttachmentTray([file('d.pdf')])
  await write(page, 'd:1', '还有')
  const all = [...names, '看看', 'd.pdf', '还有']
  const haveFailed = all.map((words) => `${words} failed`)
  await relay.clock.advance(ms)
  relay.change('open')
  await relay.clock.advance(5 * minute)
  expect([relay.received, page.shown()]).toEqual([[], haveFailed])
  await sendAgain(page)
  await relay.clock.advance(minute)
  expect([relay.received, page.shown()]).toEqual([all, all])
})

test('words go on once a relay that answers has taken no photos for long', async () => {
  const relay = new TestRelayLine()
  const page = await relay.open()
  relay.takesFiles = false
  const names = ['a.pdf', 'b.pdf']
  page.messaging.sending.composers.of('d:1').addToAttachmentTray(names.map(file))
  await write(page, 'd:1', '看看')
  await relay.clock.advance(3000)
  await write(page, 'd:1', '到了')
  await relay.clock.advance(40_000)
  relay.takesFiles = true
  await relay.clock.advance(minute)
  const words = ['看看', '到了']
  expect([relay.received, page.shown()]).toEqual([words, [...words, 'a.pdf failed', 'b.pdf failed']])
  await sendAgain(page)
  await relay.clock.advance(minute)
  expect(relay.received).toEqual([...words, ...names])
})

const silence = new Promise<never>(() => {})

test.each<[string, (group: Group) => unknown]>([
  ['a group that takes long to load', (group) => vi.spyOn(group, 'loadRoster').mockReturnValue(silence)],
  [
    'a relay that doesn’t say whether the user agrees to AI',
    (group) => {
      const told = { voiceAutoAgent: true, agents: [{ colleagueId: 'col-mia' }], members: [] }
      vi.spyOn(group, 'askForInfo').mockResolvedValue({ ok: told })
      const refresh = vi.spyOn(aiConsentStore, 'refresh').mockReturnValue(silence)
      onTestFinished(() => refresh.mockRestore())
    },
  ],
])('words to a friend don’t wait for %s', async (_, fallSilent) => {
  const relay = new TestRelayLine()
  const page = await relay.open()
  fallSilent(page.messaging.groups.of('g:1'))
  await kinds['a voice message']!.send(page, 'g:1')
  await relay.clock.advance(1000)
  await write(page, 'd:1', '走吧')
  await relay.clock.advance(5000)
  expect(relay.received).toEqual(['走吧'])
})

test.each(Object.entries(kinds))(
  '%s, in a chat that is cleared before the answer, doesn’t stay',
  async (_, { send }) => {
    const relay = new TestRelayLine()
    const page = await relay.open()
    vi.spyOn(relay.chat, 'rows', 'get').mockImplementation(() => [])
    void send(page, 'd:1')
    await relay.clock.advance(minute)
    expect(relay.chat.latest).toBeGreaterThan(0)
    expect(page.shown()).toEqual([])
  },
)

test('a reply that leaves late repeats nothing that was withdrawn since', async () => {
  const relay = new TestRelayLine()
  const { sender, seq } = relay.chat.post({ body: '密码是 1234' })
  const page = await relay.open()
  relay.change('cut')
  page.messaging.sending.composers.of('d:1').setQuoteDraft({ seq, sender, excerpt: '密码是 1234' })
  await write(page, 'd:1', '好')
  await relay.clock.advance(6000)
  relay.chat.revoke(seq)
  relay.change('open')
  await relay.clock.advance(minute)
  expect(relay.chat.rows.at(-1)).toMatchObject({ body: '好', quote: { seq, excerpt: '[已撤回]' } })
})

test('a failed message that is deleted is withdrawn if it had arrived', async () => {
  const relay = new TestRelayLine()
  const phone = memoryPhone()
  const page = await relay.open(phone)
  relay.change('deaf')
  await write(page, 'd:1', '走吧')
  await relay.clock.advance(minute)
  expect(page.shown()).toEqual(['走吧 failed'])
  const [row] = page.messaging.threads.of('d:1').snapshot().rows
  await page.messaging.sending.discardLocalMessage('d:1', row!)
  page.close()
  relay.change('open')
  const next = await relay.open(phone)
  next.messaging.openChat.loadOpenedThread('d:1')
  await relay.clock.advance(minute)
  expect(relay.chat.shown).toMatchObject([{ id: row!.id, type: 'revoked' }])
  expect(next.messaging.outbox.queue.wasDeleted(row!.id)).toBe(false)
})

test('what another window has deleted isn’t sent by one that slept meanwhile', async () => {
  const relay = new TestRelayLine()
  const phone = memoryPhone()
  const [page, other] = [await relay.open(phone), await relay.open(phone)]
  relay.change('cut')
  await write(page, 'd:1', '走吧')
  await relay.clock.advance(7000)
  page.putAway()
  await relay.clock.advance(minute)
  expect(other.shown()).toEqual(['走吧 failed'])
  const [row] = other.messaging.threads.of('d:1').snapshot().rows
  await other.messaging.sending.discardLocalMessage('d:1', row!)
  relay.change('open')
  await relay.clock.advance(minute)
  page.takeUp()
  await relay.clock.advance(minute)
  expect([relay.chat.rows, page.shown()]).toEqual([[], []])
})
