import { expect, test } from 'vitest'
import type { AiColleague } from '#people/roster/colleague.ts'
import { settled } from '#platform/manualClock.ts'
import { TestLocks } from '#platform/testLocks.ts'
import type { ConversationCoordinator, ConversationOptions } from '../ConversationCoordinator.ts'
import { said, type TestComputer, TestPhone } from '../testComputer.ts'
import { LeftConversations } from './LeftConversations.ts'

const say = (chat: ConversationCoordinator, text: string) => {
  chat.draft.write(text)
  void chat.send()
}

/** A phone whose screens show conversations as the app's do. */
class PhoneInUse extends TestPhone {
  signIn = { isCurrent: true }
  readonly roster: object[] = []
  readonly locks = new TestLocks()
  #window = this.locks.open()
  left = this.#start()

  /** The app is closed, and opened again. */
  restart() {
    this.signIn.isCurrent = false
    this.left.look()
    this.signIn = { isCurrent: true }
    this.#window.close()
    this.#window = this.locks.open()
    this.left = this.#start()
  }

  #start() {
    const { signIn } = this
    return new LeftConversations({
      ctl: this.computer.ctl,
      storage: this.storage,
      clock: this.clock,
      locks: this.#window,
      rosterFor: () => rosterOf(this.roster),
      isCurrent: () => signIn.isCurrent,
      create: (place) => this.create(place),
    })
  }

  async show(options: Partial<ConversationOptions> = {}) {
    const place = { id: 's1', host: 'pc', ...options }
    this.left.release(place)
    const chat = await this.open(place)
    const leave = this.left.show(place)
    return {
      chat,
      leave() {
        chat.close()
        leave()
      },
    }
  }
}

const rosterOf = (rows: object[]) => ({
  subscribe: () => () => {},
  snapshot: () => ({
    rows: rows as AiColleague[],
    groups: [],
    loading: false,
    errored: false,
    signedOut: false,
  }),
  refreshColleagueList: async () => {},
})

/** Somebody does something in a conversation whose computer is out of reach, and leaves it. */
async function leftInTunnel(
  act: (chat: ConversationCoordinator) => void = (chat) => say(chat, 'hello'),
  { runId, ...options }: Partial<ConversationOptions> & { runId?: string } = {},
) {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  if (options.isNew) computer.answers['sessions.get'] = () => null
  else computer.write(said('m1', 'before'))
  computer.runId = runId
  const { chat, leave } = await phone.show(options)
  computer.cutLink()
  act(chat)
  await clock.advance(1000)
  leave()
  await clock.advance(60_000)
  return { phone, computer, clock }
}

const heard = ({ delivered, runs }: TestComputer) => [
  ...delivered.map(({ text }) => text),
  ...runs.map(({ params }) => params.prompt),
]

test('what was written without a link leaves once there is one, though its conversation was left', async () => {
  const { phone, computer, clock } = await leftInTunnel()
  computer.restoreLink()
  await clock.advance(5000)
  expect(heard(computer)).toEqual(['hello'])
  // Then nobody asks for the conversation any more.
  const { length } = computer.calls
  computer.cutLink()
  computer.restoreLink()
  await clock.advance(60_000)
  expect(computer.calls).toHaveLength(length)
  expect(phone.storage.keys().filter((key) => key.includes('unfinished'))).toEqual([])
})

test('the first message of a session begins it in its folder, also after a restart of the app', async () => {
  const { phone, computer, clock } = await leftInTunnel(undefined, {
    isNew: true,
    initialCwd: '/home/demo/a',
  })
  phone.restart()
  computer.restoreLink()
  await clock.advance(3000)
  expect(computer.runs.map(({ params }) => params)).toMatchObject([{ prompt: 'hello', cwd: '/home/demo/a' }])
  computer.runs[0]?.emit({ type: 'message-start', messageId: 'a1' })
  await clock.advance(60_000)
  expect(heard(computer)).toEqual(['hello'])
})

test.each<[string, (phone: PhoneInUse) => void]>([
  ['whose session was deleted meanwhile', ({ computer }) => (computer.answers['sessions.get'] = () => null)],
  ['of somebody who has signed out', ({ signIn }) => (signIn.isCurrent = false)],
  [
    'to a colleague who has moved',
    ({ computer, roster }) => {
      computer.answers['sessions.get'] = () => ({ id: 's1', colleagueId: 'ada' })
      roster.push({ id: 'ada', sessionId: 's1', hostId: 'mac' })
    },
  ],
])('a message %s doesn’t leave by itself', async (_, change) => {
  const { phone, computer, clock } = await leftInTunnel()
  change(phone)
  computer.restoreLink()
  await clock.advance(60_000)
  expect(heard(computer)).toEqual([])
})

test('a message that was taken back doesn’t leave', async () => {
  const { computer, clock } = await leftInTunnel(async (chat) => {
    say(chat, 'hello')
    await settled()
    chat.takeBack(chat.pending.snapshot().items[0]!.id)
  })
  computer.restoreLink()
  await clock.advance(60_000)
  expect(heard(computer)).toEqual([])
})

test.each([
  ['a known', {}],
  ['a new', { isNew: true }],
])('whoever opens %s session while its message is on its way doesn’t send it twice', async (_, options) => {
  const { phone, computer, clock } = await leftInTunnel(undefined, options)
  computer.delayMs = 300
  const { runOn } = computer.ctl
  const takeDown = (host: string, params: Record<string, unknown>, onEvent: () => void) =>
    runOn(host, params, onEvent, {
      leaving() {
        delete computer.answers['sessions.get']
        computer.write(said(String(params.clientMessageId), 'hello'))
      },
    })
  Object.assign(computer.ctl, { runOn: takeDown })
  computer.restoreLink()
  for (let visit = 0; visit < 8; visit++) {
    await clock.advance(170)
    const { leave } = await phone.show(options)
    await clock.advance(130)
    leave()
  }
  await clock.advance(10_000)
  expect(heard(computer)).toEqual(['hello'])
})

test('a conversation that another window shows is left to it', async () => {
  const { phone, computer, clock } = await leftInTunnel()
  const other = phone.locks.open()
  phone.restart()
  await other.hold('tovra-chat|["pc","code","s1"]')
  computer.restoreLink()
  await clock.advance(10_000)
  expect(heard(computer)).toEqual([])
  other.close()
  await clock.advance(10_000)
  expect(heard(computer)).toEqual(['hello'])
})

test.each([
  ['is stopped', 'r1', undefined],
  ['goes on when it began later', 'r2', 'r2'],
])('after a stop without a link and a restart of the app, a run %s', async (_, runId, left) => {
  const { phone, computer, clock } = await leftInTunnel((chat) => void chat.stop(), { runId: 'r1' })
  phone.restart()
  computer.runId = runId
  computer.restoreLink()
  await clock.advance(10_000)
  expect(computer.runId).toBe(left)
  const orders = left ? [] : [{ runId: 'r1', holdQueue: true }]
  expect(computer.asked('agent.abort')).toMatchObject([{ runId: 'r1' }, ...orders])
})
