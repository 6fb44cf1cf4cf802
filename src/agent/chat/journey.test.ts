/*
 * Plays whole conversations against a running sandbox, from sign-in to the last reply. Each test
 * signs in a new account, opens a coordinator on one of its computers, waits for the first sync
 * and then writes, answers or stops as a person would. Time is real here, so the tests wait for
 * states they can observe and not for fixed spans. Several cut the link through the sandbox's
 * control, and then judge by the transcript whether each message arrived once and in order.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testPhone } from '#relay/testPhone.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import { assistantOf } from '../../../sandbox/assistant/assistantOf.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { ConversationCoordinator } from './ConversationCoordinator.ts'
import { memoryOutbox, noColleagues, said } from './testComputer.ts'
import { earlierMessages } from './transcript/paging.ts'

const phone = testPhone(startSandbox, { speed: 20 })

async function signIn() {
  const account = phone.newAccount()
  const ctl = await phone.signIn(account)
  // The computers may not be known yet when the sign-in resolves, so the host is chosen once it is
  // in the list.
  await vi.waitFor(() => expect(ctl.hosts.some(({ device }) => device === 'pc-studio')).toBe(true))
  ctl.selectHost('pc-studio')
  return { ctl, username: account.username! }
}

/**
 * Needs a host to be selected already. Storage is new at each call, so opening the same
 * conversation twice gives two coordinators that share nothing kept on the phone.
 */
function open(ctl: MultiNodeController, id = 'workspace-main', world: 'code' | 'workspace' = 'workspace') {
  const storage = memoryKeyValue()
  const chat = new ConversationCoordinator(
    ctl,
    { id, world, host: ctl.host! },
    {
      storage,
      outbox: memoryOutbox(storage),
      nextFrame(action) {
        // About one frame at 60 a second; the returned function calls it off.
        const timer = setTimeout(action, 16)
        return () => clearTimeout(timer)
      },
      consents: async () => true,
      onAppActive: () => () => {},
      onDraftMove: () => () => {},
      onStorageChange: () => () => {},
      onOnboardingChanged: () => () => {},
      rosterFor: () => noColleagues,
    },
  )
  return { chat, close: chat.start() }
}

const texts = (chat: ConversationCoordinator) => chat.transcript.snapshot().messages.map(visibleText)

const idle = (chat: ConversationCoordinator) => vi.waitFor(() => expect(chat.run.running).toBe(false))

/**
 * Returns when the run has begun, not when it is over. Without that wait, a following idle could
 * take the moment before the run for its end.
 */
async function say(chat: ConversationCoordinator, text: string) {
  chat.draft.write(text)
  void chat.send()
  await vi.waitFor(() => expect(chat.run.running).toBe(true))
}

/**
 * Blocks without text count as empty, and without a live run the result is an empty string, so its
 * length can be compared at any time.
 */
const streamed = (chat: ConversationCoordinator) =>
  (chat.run.snapshot().live?.blocks ?? []).map((block) => ('text' in block ? block.text : '')).join('')

test('a person asks, answers back, stops, and the phone shows what the computer has', async () => {
  const { ctl } = await signIn()
  const { chat, close } = open(ctl)
  await vi.waitFor(() => expect(chat.sync.snapshot().syncing).toBe(false))
  const before = texts(chat).length
  expect(before).toBeGreaterThan(2)

  await say(chat, 'permission')
  await vi.waitFor(() => expect(chat.run.snapshot().asks.permission).toBeDefined())
  const { permissionId } = chat.run.snapshot().asks.permission!
  void chat.answers.answerPermission(permissionId, { behavior: 'allow', scope: 'once' })
  await idle(chat)
  expect(chat.run.snapshot()).toMatchObject({ asks: {}, retained: [] })

  await say(chat, 'question')
  await vi.waitFor(() => expect(chat.run.snapshot().asks.question).toBeDefined())
  const [option] = chat.run.snapshot().asks.question!.request.options
  void chat.answerQuestion({ selected: [option!.value] })
  await idle(chat)
  expect(texts(chat).join()).toContain(option!.label)

  await say(chat, 'long')
  // Makes sure that the stop comes in the middle of a reply, with another message already sent
  // behind it.
  await vi.waitFor(() => expect(streamed(chat).length).toBeGreaterThan(100))
  chat.draft.write('and one thing more')
  await chat.send()
  await chat.stop()
  expect(chat.run.running).toBe(false)
  await vi.waitFor(() => expect(chat.run.snapshot().retained).toEqual([]))
  // A second coordinator with empty storage can show only what the computer has. Equal texts mean
  // that the first one neither lost nor invented anything.
  const other = open(ctl)
  await vi.waitFor(() => expect(other.chat.sync.snapshot().syncing).toBe(false))
  expect(texts(other.chat)).toEqual(texts(chat))
  other.close()
  close()
})

test('a run goes on while the link is away, and the phone picks it up', async () => {
  const { ctl, username } = await signIn()
  const { chat, close } = open(ctl)
  await vi.waitFor(() => expect(chat.sync.snapshot().syncing).toBe(false))
  await say(chat, 'long')
  await vi.waitFor(() => expect(streamed(chat).length).toBeGreaterThan(200))
  phone.sandbox.control({ action: 'cut', account: username, ms: 500 })
  // Waits until the phone has noticed the cut, so that the next message is really written without
  // a link.
  await vi.waitFor(() => expect(ctl.status).not.toBe('online'))
  chat.draft.write('are you still there?')
  void chat.send()

  await vi.waitFor(() => expect(chat.run.phase).toBe('followed'))
  await vi.waitFor(() => expect(chat.notices.snapshot().run).toBeUndefined())
  // Text that grows beyond this length shows that the reply is streaming again, and that not just
  // the part from before the cut is on screen.
  const seen = streamed(chat).length
  await vi.waitFor(() => expect(streamed(chat).length).toBeGreaterThan(seen))
  await idle(chat)
  await vi.waitFor(() => expect(chat.pending.snapshot().items).toEqual([]))
  const all = texts(chat)
  // Sending again after a cut must not double the message, nor the one that began the run.
  expect(all.filter((text) => text === 'are you still there?')).toHaveLength(1)
  expect(all.filter((text) => text === 'long')).toHaveLength(1)
  expect(chat.run.snapshot()).toMatchObject({ live: undefined, retained: [] })
  close()
})

test('what is sent while the link is away arrives once', async () => {
  const { ctl, username } = await signIn()
  const { chat, close } = open(ctl)
  await vi.waitFor(() => expect(chat.sync.snapshot().syncing).toBe(false))
  phone.sandbox.control({ action: 'cut', account: username, ms: 1500 })
  await vi.waitFor(() => expect(ctl.status).not.toBe('online'))
  chat.draft.write('hello from a tunnel')
  void chat.send()
  await vi.waitFor(() => expect(ctl.status).toBe('online'))
  await vi.waitFor(() => expect(texts(chat)).toContain('hello from a tunnel'))
  await idle(chat)
  await vi.waitFor(() => expect(chat.pending.snapshot().items).toEqual([]))
  expect(texts(chat).filter((text) => text === 'hello from a tunnel')).toHaveLength(1)
  expect(texts(chat).at(-1)).toContain('Hello!')
  close()
})

// Cuts the link at the very calls that bring a message or ask what became of it, so that the phone
// can't know whether the computer has it.
test('messages keep their order although the link goes again while they are brought', async () => {
  const { ctl, username } = await signIn()
  const { chat, close } = open(ctl)
  await vi.waitFor(() => expect(chat.sync.snapshot().syncing).toBe(false))
  const cut = (ms: number) => phone.sandbox.control({ action: 'cut', account: username, ms })
  let asked = 0
  for (const name of ['deliverUserMessage', 'deliveryStatus'] as const) {
    const usual = ctl[name].bind(ctl) as (...args: unknown[]) => unknown
    const value = (...args: unknown[]) => {
      // The first three calls, of either method, each cut the link for 300 ms before they go out;
      // later ones pass undisturbed.
      if (asked++ < 3) cut(300)
      return usual(...args)
    }
    // Puts the wrapper on the object itself, where it hides the usual method, which was bound
    // above.
    Object.defineProperty(ctl, name, { value })
  }
  cut(300)
  await vi.waitFor(() => expect(ctl.status).not.toBe('online'))
  const sent = ['one', 'two', 'three', 'four']
  for (const text of sent) {
    chat.draft.write(text)
    // Each send is awaited before the next text is written, which fixes the order that the
    // transcript must show.
    await chat.send()
  }
  await vi.waitFor(() => expect(texts(chat)).toContain('four'))
  await idle(chat)
  expect(texts(chat).filter((text) => sent.includes(text))).toEqual(sent)
  // Four messages need at least four calls, so more than four show that some were tried or asked
  // about again.
  expect(asked).toBeGreaterThan(4)
  close()
})

test('a long session is read back to its beginning, and a message written anew', async () => {
  const { ctl, username } = await signIn()
  const computer = phone.sandbox.world.accounts
    .get(username)!
    .computers.find(({ device }) => device === 'pc-studio')!
  const messages = Array.from({ length: 200 }, (_, i) =>
    said(`m${i}`, `text ${i}`, i % 2 ? 'assistant' : 'user'),
  )
  // The archive repeats the first 50 texts under ids of its own. They must not appear twice in the
  // transcript, which is expected to hold exactly the 200.
  const archive = messages
    .slice(0, 50)
    .map(({ id, role, content }) => ({ id: `old-${id}`, role, content, ts: 1, text: '' }))
  assistantOf(computer).open({ id: 'long-one', world: 'code', title: 'Long', cwd: '/tmp', messages, archive })
  const { chat, close } = open(ctl, 'long-one', 'code')
  await vi.waitFor(() => expect(chat.sync.snapshot().syncing).toBe(false))
  const hasEarlier = () => earlierMessages(chat.transcript.snapshot(), chat.archive.snapshot()).hasMore
  // The bound of 20 pages lets the test fail at the next line if the beginning is never reached,
  // where it would otherwise loop without end.
  for (let page = 0; page < 20 && hasEarlier(); page++) await chat.loadEarlier()
  expect(hasEarlier()).toBe(false)
  expect(chat.pager.snapshot().error).toBeUndefined()
  expect(texts(chat)).toEqual(messages.map(visibleText))
  expect(chat.archive.snapshot().items).toHaveLength(50)

  const users = chat.transcript.window.messages.filter(({ role }) => role === 'user')
  const { id } = users.at(-1)!
  void chat.editAndResend(id, 'say hello instead')
  await vi.waitFor(() => expect(chat.run.running).toBe(true))
  await idle(chat)
  // Even numbers are the person's, so the last of theirs is m198. Writing it anew drops m198 and
  // m199, and leaves text 197, the new message and the reply, which the slice leaves out.
  expect(texts(chat).slice(-3, -1)).toEqual(['text 197', 'say hello instead'])
  expect(chat.transcript.has(id)).toBe(false)
  expect(texts(chat).at(-1)).toContain('say hello instead')
  close()
})

test('an old computer is talked to in its own way', async () => {
  const { ctl } = await signIn()
  ctl.selectHost('pc-laptop')
  const { chat, close } = open(ctl)
  await vi.waitFor(() =>
    expect(chat.sync.snapshot()).toEqual({ syncing: false, failed: false, retrying: false }),
  )
  await say(chat, 'long')
  await vi.waitFor(() => expect(streamed(chat).length).toBeGreaterThan(100))
  chat.draft.write('hello')
  void chat.send()
  // This computer gets the message at once and queues it itself: it counts as sent on the phone
  // and shows up in the computer's own queue.
  await vi.waitFor(() =>
    expect(chat.pending.snapshot().items).toMatchObject([{ legacy: true, state: 'sent' }]),
  )
  await vi.waitFor(() => expect(chat.hostQueue.snapshot().items).toHaveLength(1))
  await chat.stop()
  // The stop works, but the person is told that the computer's version is old.
  expect(chat.notices.snapshot().screen).toMatch('版本旧')
  await idle(chat)
  close()
})
