/*
 * Drives `ClaudeConversation` through whole turns against a `TestMac`, which stands in for the
 * computer, its link and the clock. A test opens a chat, writes into the draft and sends; then it
 * lets the Mac speak, finish, refuse or drop the line. `mac.begun` tells which prompts started
 * there, and `mac.asked` which orders were made, so a message sent twice or lost shows up in one
 * of them. Chats opened on the same Mac share what was kept for them, which is how closing and
 * reopening is tested.
 */
import { expect, test } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import type { ClaudeConversation } from './ClaudeConversation.ts'
import { TestMac, words } from './testMac.ts'

const texts = (chat: ClaudeConversation) => chat.snapshot().messages.map(({ text }) => text)
const typed = (chat: ClaudeConversation) => chat.outbox.snapshot().draft.snapshot().text
const queued = (chat: ClaudeConversation) =>
  chat.outbox
    .snapshot()
    .queue.snapshot()
    .entries.map(({ text }) => text)
const write = (chat: ClaudeConversation, text: string) => chat.outbox.snapshot().draft.write(text)

/**
 * Ends long before the turn does: the short advance only lets the first steps after sending
 * settle. The turn runs until the test calls `mac.finish`.
 */
async function send(mac: TestMac, chat: ClaudeConversation, text: string) {
  write(chat, text)
  await chat.send()
  await mac.clock.advance(10)
}

/**
 * Without arguments it opens a session that exists. An empty session with a folder opens a new
 * chat there.
 */
async function opened(...place: Parameters<TestMac['open']>) {
  const mac = new TestMac()
  const chat = mac.open(...place)
  await mac.clock.advance(10)
  return { mac, chat }
}

test('a turn is shown while it runs, and then as the transcript has it; what was sent meanwhile follows in order', async () => {
  const { mac, chat } = await opened()
  await send(mac, chat, ' first ')
  mac.turn!.say({ type: 'stream_event', event: { delta: { type: 'text_delta', text: 'Hel' } } })
  await mac.clock.advance(50)
  // The spaces around " first " are gone from what was sent, and the piece that streamed is shown
  // before the transcript has it.
  expect(chat.run.snapshot()).toMatchObject({ running: true, text: 'Hel', sent: { text: 'first' } })
  await send(mac, chat, 'second')
  await send(mac, chat, 'third')
  write(chat, 'being typed')
  // Only sent messages queue. The words still being typed stay in the draft through all three
  // turns.
  expect(queued(chat)).toEqual(['second', 'third'])

  await mac.finish('Hello')
  expect(texts(chat)).toEqual(['first', 'Hello'])
  // The transcript has the first turn now, so its entries are cleared; otherwise the reply would
  // be shown twice. The next message has left by itself.
  expect(chat.run.snapshot()).toMatchObject({ running: true, entries: [], sent: { text: 'second' } })
  expect(queued(chat)).toEqual(['third'])
  await mac.finish()
  await mac.finish()
  expect(mac.begun).toEqual(['first', 'second', 'third'])
  expect(chat.run.snapshot()).toMatchObject({ running: false, sent: undefined })
  expect(typed(chat)).toBe('being typed')
  expect([...mac.addressees]).toEqual(['mac'])
})

test('a turn that fails is told of once, in the transcript', async () => {
  const { mac, chat } = await opened()
  await send(mac, chat, 'first')
  mac.turn!.say(words('working'))
  await mac.finish('working', new HostReplyError('额度已用完'))
  expect(texts(chat)).toEqual(['first', 'working', '额度已用完'])
  // The failure already stands in the transcript as its last text. An error in the chat as well
  // would tell of it twice.
  expect(chat.snapshot().error).toBeUndefined()
  expect(chat.run.snapshot().running).toBe(false)
})

test('a refused message returns to the composer, unless somebody writes there already', async () => {
  const { mac, chat } = await opened()
  mac.refuse['claude.run'] = new HostReplyError('额度已用完')
  await send(mac, chat, 'first ')
  // The draft gets back exactly what was typed, with the space at its end that sending would trim.
  expect(typed(chat)).toBe('first ')
  expect(chat.snapshot().error).toBe('额度已用完')
  expect(chat.run.snapshot()).toMatchObject({ running: false, sent: undefined })

  await send(mac, chat, 'first')
  await send(mac, chat, 'second')
  await send(mac, chat, 'third')
  write(chat, 'new words')
  // A refusal set here meets the next order only, which is that of "second". The composer holds
  // "new words" by then, so "second" goes back to the head of the queue, before "third".
  mac.refuse['claude.run'] = new HostReplyError('额度已用完')
  await mac.finish()
  expect(queued(chat)).toEqual(['second', 'third'])
  expect(typed(chat)).toBe('new words')
  // A refused message in the queue isn't tried again at once. Here it leaves after the link has
  // come back, and the order is kept.
  await mac.cutLink()
  await mac.restoreLink()
  await mac.finish()
  await mac.finish()
  expect(mac.begun).toEqual(['first', 'second', 'third'])
})

test('over an outage a turn goes on, and what waits behind it waits for its end', async () => {
  const { mac, chat } = await opened()
  await send(mac, chat, 'first')
  mac.turn!.say(words('working'))
  await send(mac, chat, 'second')
  await mac.cutLink()
  await send(mac, chat, 'third')
  expect(chat.run.snapshot()).toMatchObject({ running: true, entries: ['working'] })

  await mac.restoreLink()
  // The first turn still runs at the computer. Sending "second" on reconnecting would start it
  // beside that turn.
  expect(mac.begun).toEqual(['first'])
  await mac.finish('all done')
  expect(texts(chat)).toEqual(['first', 'all done'])
  await mac.finish()
  await mac.finish()
  expect(mac.begun).toEqual(['first', 'second', 'third'])
  expect(chat.snapshot().error).toBeUndefined()
})

const lineBroke = () => new RelayLinkError('连接已断开')

test.each([
  ['the computer began it', 'lost', 2],
  ['the computer begins it late', 'late', 2],
  ['it never arrived', lineBroke(), 3],
] as const)(
  'a message whose answer stays away leaves again only if need be: %s',
  async (_, refusal, orders) => {
    const { mac, chat } = await opened()
    // The same words are sent twice on purpose. The first "go on" is in the transcript already, so
    // looking for the words alone would take the second for arrived. `fateIn` avoids that by
    // looking only behind the last message known before.
    await send(mac, chat, 'go on')
    await mac.finish()
    mac.refuse['claude.run'] = refusal
    await send(mac, chat, 'go on')
    await mac.clock.advance(12_000)
    expect(chat.run.snapshot()).toMatchObject({ running: true })
    await mac.finish()
    await mac.clock.advance(12_000)
    expect(mac.begun).toEqual(['go on', 'go on'])
    // Two orders are the two messages. The third one, when the line broke, is the repeat of a
    // message that never arrived.
    expect(mac.asked('claude.run')).toHaveLength(orders)
    expect([queued(chat), typed(chat), chat.snapshot().error]).toEqual([[], '', undefined])
  },
)

test.each([undefined, '/projects/new'])(
  'the computer keeps a lost message in other words: only the user sends it again (%s)',
  async (folder) => {
    // Without a folder this opens the existing session; with one, a new chat, whose message leaves
    // through `claude.create`.
    const { mac, chat } = await opened(folder && '', folder)
    mac.trusted.add('/projects/new')
    // The transcript will have "<b>first</b>", which doesn't equal "first". For `fateIn` that is a
    // user's message of unknown origin, so the fate is "unclear" and not "missing".
    mac.wording = (prompt) => `<b>${prompt}</b>`
    mac.refuse[folder ? 'claude.create' : 'claude.run'] = 'lost'
    await send(mac, chat, 'first')
    await mac.finish()
    await mac.clock.advance(20_000)
    // Sending again by itself could start the same work twice, so the message goes to the composer
    // and the user decides.
    expect(mac.begun).toEqual(['first'])
    expect([typed(chat), chat.snapshot().error]).toEqual(['first', '不确定送到没有'])
  },
)

test('nobody knows yet whether it began, and the user stops it: it never leaves again', async () => {
  const { mac, chat } = await opened()
  mac.refuse['claude.run'] = lineBroke()
  // The order fails, and so does the look into the transcript that would settle its fate. Until
  // that is known, the turn counts as running.
  mac.refuse['claude.sessions.get'] = lineBroke()
  await send(mac, chat, 'first')
  expect(chat.run.snapshot()).toMatchObject({ running: true, sent: { text: 'first' } })
  chat.run.stop()
  await mac.clock.advance(12_000)
  expect(mac.begun).toEqual([])
  expect(typed(chat)).toBe('first')
  expect(chat.run.snapshot()).toMatchObject({ running: false, sent: undefined })
})

test.each(['s1', ''])(
  'a message waits for the consent to AI, however long the Mac is away meanwhile, and leaves once (%s)',
  async (session) => {
    const { mac, chat } = await opened(session)
    let answer = (_: boolean) => {}
    const question = new Promise<boolean>((resolve) => {
      answer = resolve
    })
    // The promise stays open while the Mac goes away and comes back, so the message is held for
    // the whole time without being taken for lost.
    mac.consents = () => question
    await send(mac, chat, 'first')
    await mac.goAway()
    await mac.clock.advance(6000)
    await mac.restoreLink()
    await mac.clock.advance(12_000)
    expect(mac.begun).toEqual([])
    answer(true)
    await mac.clock.advance(10)
    await mac.finish()
    await mac.clock.advance(12_000)
    expect(mac.begun).toEqual(['first'])
    expect([queued(chat), typed(chat), chat.snapshot().error]).toEqual([[], '', undefined])
  },
)

test('what began at the Mac while the user was asked goes first', async () => {
  const { mac, chat } = await opened()
  let answer = (_: boolean) => {}
  const question = new Promise<boolean>((resolve) => {
    answer = resolve
  })
  mac.consents = () => question
  await send(mac, chat, 'here')
  await mac.writeThere('there')
  answer(true)
  await mac.clock.advance(10)
  // Consent has come, but the turn begun at the Mac is running. The message has to queue behind it
  // although it was sent earlier.
  expect(mac.asked('claude.run')).toEqual([])
  await mac.finish()
  expect(mac.begun).toEqual(['there', 'here'])
  expect([queued(chat), typed(chat), chat.snapshot().error]).toEqual([[], '', undefined])
})

test('whoever doesn’t agree to AI has the message in the composer', async () => {
  const { mac, chat } = await opened()
  mac.consents = async () => false
  await send(mac, chat, 'first')
  expect(typed(chat)).toBe('first')
  expect(chat.run.snapshot()).toMatchObject({ running: false, sent: undefined })
  expect(mac.asked('claude.run')).toEqual([])
})

test('stopped before anybody knew of it, a late turn is stopped again', async () => {
  const { mac, chat } = await opened()
  // The computer begins this turn only after the chat has been left without a reply. The stop
  // therefore comes when no turn is known, and must be repeated once the turn speaks.
  mac.refuse['claude.run'] = 'late'
  await send(mac, chat, 'first')
  chat.run.stop()
  await mac.clock.advance(6000)
  mac.turn!.say(words('working'))
  expect(mac.asked('claude.abort').at(-1)).toEqual({ runId: 'run' })
})

test('an outage before the message leaves is no failure', async () => {
  const { mac, chat } = await opened('', '/projects/notes')
  // A new chat reads the list of sessions before its message leaves, to tell a new session from
  // known ones later. As nothing has left when this fails, trying again can't double the message.
  mac.refuse['claude.sessions.list'] = lineBroke()
  await send(mac, chat, 'first')
  expect(mac.begun).toEqual(['first'])
  expect(chat.snapshot().error).toBeUndefined()
})

test('whether it began can’t be found out: the message returns to the composer', async () => {
  const { mac, chat } = await opened()
  mac.refuse['claude.run'] = lineBroke()
  // With no session left there is no transcript to look into, so the fate of the message stays
  // unknown.
  mac.sessions.length = 0
  await send(mac, chat, 'first')
  await mac.clock.advance(12_000)
  expect(mac.begun).toEqual([])
  expect(typed(chat)).toBe('first')
  expect(chat.run.snapshot().running).toBe(false)
})

test('the app ends before the computer has said anything: opened again, the chat asks before it sends', async () => {
  const { mac, chat } = await opened()
  await send(mac, chat, 'first')
  await send(mac, chat, 'second')
  // Stands for the end of the app: the first message has begun, but the chat never heard so. The
  // next chat must find it in the transcript before it sends anything.
  chat.close()
  const again = mac.open()
  await mac.clock.advance(10)
  expect(mac.begun).toEqual(['first'])
  await mac.finish()
  await mac.finish()
  expect(mac.begun).toEqual(['first', 'second'])
  expect(queued(again)).toEqual([])
})

test('a turn that began at the Mac is followed, and a stop that the line lost is repeated', async () => {
  const { mac, chat } = await opened()
  await mac.writeThere('there')
  mac.turn!.say(words('working'))
  expect(chat.run.snapshot()).toMatchObject({ running: true, entries: ['working'] })
  expect(texts(chat)).toEqual(['there'])
  await mac.finish()

  await send(mac, chat, 'here')
  await mac.cutLink()
  // The link is down, so this stop can't reach the Mac. It is due again when the turn is heard of
  // after the outage.
  chat.run.stop()
  await mac.restoreLink()
  mac.turn!.say(words('still at it'))
  expect(mac.asked('claude.abort').at(-1)).toEqual({ runId: 'run' })
})

const question = {
  type: 'control_request',
  request_id: 'q1',
  request: { subtype: 'can_use_tool', tool_name: 'Bash', input: { command: 'ls' } },
}

test('a lost answer leaves the question open; answered elsewhere it closes', async () => {
  const { mac, chat } = await opened()
  await send(mac, chat, 'first')
  mac.turn!.say(question)
  expect(chat.run.snapshot().request).toMatchObject({ runId: 'run', requestId: 'q1', toolName: 'Bash' })
  mac.refuse['claude.permission'] = 'lost'
  await chat.run.answer(true)
  // The question is free to be answered again, with the error beside it. Reconnecting then clears
  // the error but keeps the question.
  expect(chat.run.snapshot().request).toMatchObject({ requestId: 'q1', isBusy: false, error: '连接已断开' })
  await mac.cutLink()
  await mac.restoreLink()
  expect(chat.run.snapshot().request).toMatchObject({ requestId: 'q1', error: undefined })
  await chat.run.answer(false, 'no')
  expect(mac.asked('claude.permission').at(-1)).toEqual({ answer: ['run', 'q1', false, 'no'] })
  expect(chat.run.snapshot().request).toBeUndefined()

  mac.turn!.say({ ...question, request_id: 'q2' })
  mac.turn!.say({ type: 'control_answered', request_id: 'q2' })
  expect(chat.run.snapshot().request).toBeUndefined()
  mac.turn!.say({ ...question, request_id: 'q3' })
  // The end of a turn also closes a question that nobody answered.
  await mac.finish()
  expect(chat.run.snapshot().request).toBeUndefined()
})

/**
 * This folder isn't trusted at the start, unlike /projects/notes. Tests that don't care for the
 * question add it to `mac.trusted`.
 */
const newChat = ['', '/projects/new'] as const

test('a new session begins after the question of trust and takes over what was written meanwhile', async () => {
  const { mac, chat } = await opened(...newChat)
  await send(mac, chat, 'first')
  expect(chat.trust.snapshot().isAsking).toBe(true)
  chat.trust.answer(false)
  await mac.clock.advance(10)
  expect(typed(chat)).toBe('first')
  // Refusing trust returns the message before any order was made; the second try asks again.
  expect(mac.asked('claude.create')).toEqual([])

  await send(mac, chat, 'first')
  chat.trust.answer(true)
  await mac.clock.advance(10)
  expect(mac.asked('claude.create')).toMatchObject([
    {
      cwd: '/projects/new',
      prompt: 'first',
      images: [],
      permissionMode: 'bypassPermissions',
      ultracode: false,
    },
  ])
  await send(mac, chat, 'second')
  write(chat, 'being typed')
  await mac.finish()
  expect(chat.snapshot()).toMatchObject({ id: 's2', cwd: '/projects/new' })
  // "second" was written when the session had no id. It leaves as a normal run under s2, and the
  // draft moves there too, so the new chat is empty afterwards.
  expect(mac.asked('claude.run')).toMatchObject([{ sessionId: 's2', prompt: 'second' }])
  expect(typed(chat)).toBe('being typed')
  await mac.finish()
  chat.close()
  const again = mac.open('s2')
  await mac.clock.advance(10)
  expect(typed(again)).toBe('being typed')
  expect(typed(mac.open(...newChat))).toBe('')
})

test('who leaves a new chat and comes back to its session finds there what waited', async () => {
  const { mac, chat } = await opened('', '/projects/notes')
  await send(mac, chat, 'first')
  await send(mac, chat, 'second')
  chat.close()
  const again = mac.open('s2')
  await mac.clock.advance(10)
  expect(again.run.snapshot()).toMatchObject({ running: false })
  mac.turn!.say(words('working'))
  expect(again.run.snapshot()).toMatchObject({ running: true })
  await mac.finish()
  expect(mac.begun).toEqual(['first', 'second'])
  expect(again.run.snapshot()).toMatchObject({ running: true, sent: { text: 'second' } })
})

test.each(['before it was heard of', 'after'])(
  'a new session is found when the line broke %s',
  async (when) => {
    const { mac, chat } = await opened('', '/projects/notes')
    await send(mac, chat, 'first')
    // In this case the turn has spoken before the break. In the other the chat has heard nothing
    // and must still find s2 afterwards.
    if (when === 'after') mac.turn!.say(words('working'))
    await mac.cutLink()
    await mac.restoreLink()
    expect(chat.snapshot().id).toBe('s2')
    await mac.finish()
    expect(texts(chat)).toEqual(['first', 'done'])
    expect(mac.begun).toEqual(['first'])
  },
)

test('what waited for a new session that never came is no message to the next one', async () => {
  const { mac, chat } = await opened('', '/projects/notes')
  await mac.cutLink()
  await send(mac, chat, 'first')
  await send(mac, chat, 'second')
  expect(queued(chat)).toEqual(['first', 'second'])
  chat.close()
  await mac.restoreLink()
  const next = mac.open(...newChat)
  await mac.clock.advance(10)
  expect(mac.begun).toEqual([])
  // The session they waited for never came, and this chat is for another folder. Both texts land
  // in its composer, with an empty line between them, and nothing leaves unasked.
  expect(typed(next)).toBe('first\n\nsecond')
  expect(queued(next)).toEqual([])
})

test('a new chat that was closed before its message arrived leaves that to the next one’s composer', async () => {
  const { mac, chat } = await opened('', '/projects/notes')
  mac.refuse['claude.create'] = lineBroke()
  await send(mac, chat, 'first')
  chat.outbox.snapshot().draft.attach(picture(1536 * 1024))
  await send(mac, chat, 'with a picture')
  chat.close()
  const { get } = mac.outbox
  // Reading a kept picture now takes 20 seconds. The text without one must not wait for it, and
  // the message with the picture follows once it is read.
  mac.outbox = { ...mac.outbox, get: (key) => sleep(20_000, mac.clock).then(() => get(key)) }
  const next = mac.open('', '/projects/notes')
  await mac.clock.advance(12_000)
  expect(typed(next)).toBe('first')
  await send(mac, next, 'third')
  expect(mac.begun).toEqual(['third'])
  await mac.clock.advance(20_000)
  expect(typed(next)).toBe('with a picture')
})

test('what waits for a session that is being made is no matter of a second new chat', async () => {
  const { mac, chat } = await opened('', '/projects/notes')
  await send(mac, chat, 'first')
  await send(mac, chat, 'second')
  chat.close()
  const other = mac.open('', '/projects/notes')
  await mac.clock.advance(10)
  // The session in the making owns what waits behind it. A second new chat in the same folder must
  // not take it over.
  expect([typed(other), queued(other)]).toEqual(['', []])
  await mac.finish()
  expect(queued(mac.open('s2'))).toEqual(['second'])
})

test('what is written in a second new chat outlives it, too', async () => {
  const { mac, chat } = await opened(...newChat)
  mac.trusted.add('/projects/new')
  await send(mac, chat, 'first')
  await send(mac, chat, 'behind it')
  chat.close()
  const other = mac.open(...newChat)
  await mac.goAway()
  await send(mac, other, 'second')
  expect(queued(other)).toEqual(['second'])
  other.close()
  const next = mac.open(...newChat)
  await mac.clock.advance(10)
  expect(typed(next)).toBe('second')
  await mac.restoreLink()
  await mac.finish()
  expect(queued(mac.open('s2'))).toEqual(['behind it'])
})

test('what left before the app ended is not sent again while the phone still looks for pictures', async () => {
  const { mac, chat } = await opened()
  await send(mac, chat, 'first')
  chat.outbox.snapshot().draft.attach(picture(1536 * 1024))
  await send(mac, chat, 'with a picture')
  chat.close()
  await mac.finish()
  // This read never ends. Following the session and checking what has arrived must not depend on
  // it.
  mac.outbox = { ...mac.outbox, get: () => new Promise(() => {}) }
  const again = mac.open()
  await mac.cutLink()
  await mac.restoreLink()
  expect(mac.begun).toEqual(['first'])
  expect(texts(again)).toEqual(['first', 'done'])
})

/**
 * Base64 turns three bytes into four characters: 1536 * 1024 bytes give 2,097,152 of them. `bytes`
 * has to be a multiple of three, or the length would not come out even.
 */
const picture = (bytes: number) =>
  ({ type: 'image', mediaType: 'image/png', dataBase64: 'A'.repeat((bytes / 3) * 4) }) as const

test('a queued picture that the phone has lost keeps its message from leaving by itself', async () => {
  const { mac, chat } = await opened()
  await send(mac, chat, 'first')
  chat.outbox.snapshot().draft.attach(picture(1536 * 1024))
  await send(mac, chat, 'with a picture')
  await send(mac, chat, 'last')
  chat.close()
  mac.outbox = { ...mac.outbox, get: async () => undefined }
  const again = mac.open()
  await mac.clock.advance(10)
  await mac.finish()
  await mac.finish()
  // The message without its picture stays behind and "last" passes it, so one lost picture doesn't
  // block the queue. It leaves only through `sendAsIs`.
  expect(mac.begun).toEqual(['first', 'last'])
  expect(queued(again)).toEqual(['with a picture'])
  again.sendAsIs(again.outbox.snapshot().queue.snapshot().entries[0]!.id)
  await mac.clock.advance(10)
  expect(mac.begun.at(-1)).toBe('with a picture')
})

test('a session that can only be read, or not at all, takes nothing', async () => {
  const { mac, chat } = await opened()
  expect(chat.snapshot().canWrite).toBe(true)
  mac.sessions[0]!.resumable = false
  const closed = mac.open()
  const missing = mac.open('s9')
  await mac.clock.advance(10)
  // Both chats finish loading. Only the missing session has an error to show; the other one can be
  // read.
  expect(closed.snapshot()).toMatchObject({ isLoaded: true, canWrite: false })
  expect(missing.snapshot()).toMatchObject({
    isLoaded: true,
    canWrite: false,
    readError: '没有 claude.sessions.get',
  })
})
