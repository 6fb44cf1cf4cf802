import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { visibleText } from '#agent/render/messages.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { type Sandbox, startSandbox } from '../../../sandbox/server.ts'
import { ConversationCoordinator } from './ConversationCoordinator.ts'
import { memoryOutbox } from './testComputer.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 20 })
})

afterAll(() => sandbox.close())

/** The relay's regions are those of the sandbox. */
const inSandbox = (address: string) =>
  address.replace(
    /^(ws|http)s?:\/\/(cn|intl)\.relay\.invalid(:\d+)?/,
    (_, scheme, region) => `${sandbox.url.replace('http', scheme)}/${region}`,
  )

class SandboxSocket extends WebSocket {
  constructor(address: string) {
    super(inSandbox(address))
  }
}

async function signIn() {
  const { username, password } = sandbox.control({ action: 'account' }) as Record<string, string>
  const ctl = new MultiNodeController(
    {
      WebSocket: SandboxSocket,
      fetch: (input, init) => fetch(typeof input === 'string' ? inSandbox(input) : input, init),
    },
    memoryKeyValue(),
  )
  const url = 'wss://cn.relay.invalid:6868'
  const { token } = await ctl.login(url, username!, password!, false)
  await ctl.connect(url, token!, username!, password!, 'm-journey')
  await vi.waitFor(() => expect(ctl.hosts.some(({ device }) => device === 'pc-studio')).toBe(true))
  ctl.selectHost('pc-studio')
  return { ctl, username: username! }
}

function open(ctl: MultiNodeController, id = 'workspace-main', world: 'code' | 'workspace' = 'workspace') {
  const storage = memoryKeyValue()
  const chat = new ConversationCoordinator(
    ctl,
    { id, world },
    {
      storage,
      outbox: memoryOutbox(storage),
      nextFrame(action) {
        const timer = setTimeout(action, 16)
        return () => clearTimeout(timer)
      },
      consents: async () => true,
      onAppActive: () => () => {},
      onDraftMove: () => () => {},
    },
  )
  return { chat, close: chat.start() }
}

const texts = (chat: ConversationCoordinator) => chat.transcript.snapshot().messages.map(visibleText)

const idle = (chat: ConversationCoordinator) =>
  vi.waitFor(() => expect(chat.run.running).toBe(false), { timeout: 20_000 })

async function say(chat: ConversationCoordinator, text: string) {
  chat.draft.write(text)
  void chat.send()
  await vi.waitFor(() => expect(chat.run.running).toBe(true))
}

const streamed = (chat: ConversationCoordinator) =>
  (chat.run.snapshot().live?.blocks ?? []).map((block) => ('text' in block ? block.text : '')).join('')

test('a person asks, answers back, stops, and the phone shows what the computer has', async () => {
  const { ctl, username } = await signIn()
  const { chat, close } = open(ctl)
  await vi.waitFor(() => expect(chat.sync.snapshot().syncing).toBe(false))
  const before = texts(chat).length
  expect(before).toBeGreaterThan(2)

  await say(chat, 'permission')
  await vi.waitFor(() => expect(chat.run.snapshot().asks.permission).toBeDefined())
  void chat.answerPermission({ behavior: 'allow', scope: 'once' })
  await idle(chat)
  expect(chat.run.snapshot()).toMatchObject({ asks: {}, retained: [] })

  await say(chat, 'question')
  await vi.waitFor(() => expect(chat.run.snapshot().asks.question).toBeDefined())
  const [option] = chat.run.snapshot().asks.question!.request.options
  void chat.answerQuestion({ selected: [option!.value] })
  await idle(chat)
  expect(texts(chat).join()).toContain(option!.label)

  await say(chat, 'long')
  await vi.waitFor(() => expect(streamed(chat).length).toBeGreaterThan(100))
  chat.draft.write('and one thing more')
  await chat.send()
  await chat.stop()
  expect(chat.run.running).toBe(false)
  await vi.waitFor(() => expect(chat.run.snapshot().retained).toEqual([]))
  const other = open(ctl)
  await vi.waitFor(() => expect(other.chat.sync.snapshot().syncing).toBe(false))
  expect(texts(other.chat)).toEqual(texts(chat))
  other.close()
  close()
  ctl.close()
  expect(sandbox.faults(username)).toEqual([])
}, 60_000)

test('a run goes on while the link is away, and the phone picks it up', async () => {
  const { ctl, username } = await signIn()
  const { chat, close } = open(ctl)
  await vi.waitFor(() => expect(chat.sync.snapshot().syncing).toBe(false))
  await say(chat, 'long')
  await vi.waitFor(() => expect(streamed(chat).length).toBeGreaterThan(200))
  sandbox.control({ action: 'cut', account: username, ms: 500 })
  await vi.waitFor(() => expect(chat.notices.snapshot().run).toBe('连接已断开'))
  chat.draft.write('are you still there?')
  void chat.send()

  await vi.waitFor(() => expect(chat.run.phase).toBe('followed'), { timeout: 10_000 })
  await vi.waitFor(() => expect(chat.notices.snapshot().run).toBeUndefined())
  const seen = streamed(chat).length
  await vi.waitFor(() => expect(streamed(chat).length).toBeGreaterThan(seen))
  await idle(chat)
  await vi.waitFor(() => expect(chat.pending.snapshot().items).toEqual([]))
  const all = texts(chat)
  expect(all.filter((text) => text === 'are you still there?')).toHaveLength(1)
  expect(all.filter((text) => text === 'long')).toHaveLength(1)
  expect(chat.run.snapshot()).toMatchObject({ live: undefined, retained: [] })
  close()
  ctl.close()
  expect(sandbox.faults(username)).toEqual([])
}, 60_000)
