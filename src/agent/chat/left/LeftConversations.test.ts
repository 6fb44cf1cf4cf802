/*
 * Tests what becomes of messages, corrections and stops once their conversation is no longer on
 * screen: LeftConversations carries them on in coordinators nobody sees. Many tests let somebody
 * act without a link and leave, then bring the link back, move a manual clock and compare what the
 * computer was told. Storage and locks outlive a restart of the app, while the sign-in and the
 * window are made anew. Each message must leave at most once, and none may leave that was stopped,
 * taken back or belongs elsewhere.
 */
import { expect, test, vi } from 'vitest'
import { keptMeetings } from '#media/audio/meeting/keptMeetings.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { sleep } from '#platform/clock.ts'
import { settled } from '#platform/manualClock.ts'
import { TestLocks } from '#platform/testLocks.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import { NewSession } from '../../sessions/list/NewSession.ts'
import type { ConversationCoordinator, ConversationOptions } from '../ConversationCoordinator.ts'
import { forgetConversations } from '../forgetConversations.ts'
import { said, type TestComputer, TestPhone } from '../testComputer.ts'
import { LeftConversations } from './LeftConversations.ts'
import type { OfficeLease } from './officeLease.ts'
import { noteUnfinished } from './unfinished.ts'

/**
 * Doesn't wait for the sending, so that a test can move the clock, cut the link or leave while it
 * is under way.
 */
const say = (chat: ConversationCoordinator, text: string) => {
  chat.draft.write(text)
  void chat.send()
}

/** A phone whose screens show conversations as the app's do. */
class PhoneInUse extends TestPhone {
  signIn = { isCurrent: true }
  /**
   * Tests push into this array while the app runs; the roster hands out the array itself, so its
   * next snapshot has the new row.
   */
  readonly roster: object[] = []
  /** Where the office's assistant works. */
  lease: OfficeLease | undefined
  readonly locks = new TestLocks()
  /**
   * Read when LeftConversations is made, as isAlone is, so a test that changes either must restart
   * the app for it to count.
   */
  hasLocks = true
  /** An old phone has no locks, and no other window. */
  isAlone = false
  /**
   * Must stay below the fields above and before left: fields are set in order, and starting reads
   * the window, the sign-in and both switches.
   */
  #window = this.locks.open()
  left = this.#start()

  /** The app is closed, and opened again. */
  restart() {
    // Ends the old sign-in first and lets the old instance look, so that it finds itself out of
    // date. Only then does its window close and a new one open, and two instances never work for
    // the same sign-in.
    this.signIn.isCurrent = false
    this.left.look()
    this.signIn = { isCurrent: true }
    this.#window.close()
    this.#window = this.locks.open()
    this.left = this.#start()
  }

  #start() {
    // Keeps this very object. A restart puts another in the field, and the instance started here
    // goes on seeing its own, which stays ended.
    const { signIn } = this
    return new LeftConversations({
      ctl: this.computer.ctl,
      storage: this.storage,
      clock: this.clock,
      locks: this.hasLocks
        ? this.isAlone
          ? { ...this.#window, hold: async () => () => {} }
          : this.#window
        : undefined,
      windows: { isAwake: async () => true },
      rosterFor: () => rosterOf(this.roster),
      // Asked for at each call, so a test can change the lease without a restart.
      officeLease: async () => this.lease,
      isCurrent: () => signIn.isCurrent,
      create: (ctl, place) => this.create(place, { isUnseen: true, ctl }),
    })
  }

  async show(options: Partial<ConversationOptions> = {}) {
    const place = { id: 's1', host: 'pc', ...options }
    // The place is released before the screen opens it, so that an unseen coordinator and a seen
    // one don't both send what is waiting. Showing it is announced once the chat is open.
    this.left.release(place)
    const chat = await this.open(place)
    const leave = this.left.show(place)
    return {
      chat,
      leave() {
        // Closes the coordinator before the place is given back, so whoever takes over unseen
        // doesn't run beside it.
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
  // A new session is unknown to the computer, which therefore answers null; any other has a
  // message from before.
  if (options.isNew) computer.answers['sessions.get'] = () => null
  else computer.write(said('m1', 'before'))
  // With a run id the computer is busy with a turn from the start.
  computer.runId = runId
  const { chat, leave } = await phone.show(options)
  computer.cutLink()
  act(chat)
  // Gives the phone a second to store what was done before the screen is left, and then a minute
  // without a link.
  await clock.advance(1000)
  leave()
  await clock.advance(60_000)
  return { phone, computer, clock }
}

/**
 * A message reaches the computer either as a delivery or as the prompt of a new run, so both are
 * gathered. Deliveries come first whatever the real order was.
 */
const heard = ({ delivered, runs }: TestComputer) => [
  ...delivered.map(({ text }) => text),
  ...runs.map(({ params }) => params.prompt),
]

const busy = () => {
  throw new Error('busy')
}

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
  // A link that goes and comes back draws no more calls, because nothing is left to do and the
  // note of it is gone from storage.
  expect(computer.calls).toHaveLength(length)
  expect(phone.storage.keys().filter((key) => key.includes('unfinished'))).toEqual([])
})

test('the first message of a session begins it in its folder, also after a restart of the app', async () => {
  const { phone, computer, clock } = await leftInTunnel(undefined, {
    isNew: true,
    initialCwd: '/home/demo/a',
  })
  // The new instance has nothing but storage to go by, so the folder and the fact that the session
  // is new must both have been kept there.
  phone.restart()
  computer.restoreLink()
  await clock.advance(3000)
  expect(computer.runs.map(({ params }) => params)).toMatchObject([{ prompt: 'hello', cwd: '/home/demo/a' }])
  computer.runs[0]?.emit({ type: 'message-start', messageId: 'a1' })
  // Once the reply has begun, a further minute must not send the prompt a second time.
  await clock.advance(60_000)
  expect(heard(computer)).toEqual(['hello'])
})

test.each<[string, (phone: PhoneInUse) => void]>([
  ['whose session was deleted meanwhile', ({ computer }) => (computer.answers['sessions.get'] = () => null)],
  ['of somebody who has signed out', ({ signIn }) => (signIn.isCurrent = false)],
  [
    'to a colleague who has moved',
    ({ computer, roster }) => {
      // The conversation is on pc, but the roster has this colleague on mac, so the message would
      // reach a place where she no longer works.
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

test('a waiting message that was corrected leaves after the turn, though its conversation was left', async () => {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  computer.write(said('m1', 'before'))
  computer.runId = 'r1'
  const { chat, leave } = await phone.show()
  say(chat, 'on Friday')
  await clock.advance(10)
  // Takes the first delivery out of the record, so that what is heard later can only be the
  // corrected message.
  const { id } = computer.delivered.pop()!
  computer.answers['queue.cancel'] = () => null
  await chat.keepQueuedHere(id)
  chat.edits.keep(id, { text: 'on Saturday' })
  await chat.saveQueuedEdit(id)
  leave()
  // Nothing may leave during the turn, even if that lasts 40 minutes.
  await clock.advance(40 * 60_000)
  expect(heard(computer)).toEqual([])
  computer.runId = undefined
  // Goes over a copy, so that the loop isn't disturbed if ending a subscription changes the list.
  for (const { end } of [...computer.subscriptions]) end()
  await clock.advance(4000)
  expect(heard(computer)).toEqual(['on Saturday'])
})

test.each([
  ['there', 'pc'],
  ['on another computer', 'mac'],
])('a message to the office’s assistant leaves once the relay says that it works %s', async (_, host) => {
  const { phone, computer, clock } = await leftInTunnel()
  // The roster says mac in both cases. In the first the lease says pc, and the message must go
  // there: the lease decides, not the roster.
  const colleague = { id: 'oa', kind: 'oa', sessionId: 's1', hostId: 'mac' } as AiColleague
  computer.answers['sessions.get'] = () => ({ id: 's1', colleagueId: 'oa' })
  phone.roster.push(colleague)
  // While the lease isn't ready, the message has to wait although the link is back.
  phone.lease = { colleague, isReady: false }
  computer.restoreLink()
  await clock.advance(5000)
  expect(heard(computer)).toEqual([])
  phone.lease = { colleague, isReady: true, host }
  // Forgets who was addressed so far, so that only the delivery itself is compared below.
  computer.addressees.clear()
  await clock.advance(15_000)
  expect(heard(computer)).toEqual(['hello'])
  expect([...computer.addressees]).toEqual([host])
})

test('what was written to an assistant in the cloud leaves once that is found, for a renewed sign-in again', async () => {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  const { ctl } = computer
  const identity = { kind: 'cloud-nimbra', workspaceId: 'w', hostDeviceId: 'cloud-w', generation: 1 } as const
  /** The sign-in for which it was found; none yet. */
  let found = 0
  const worlds = new Set<string>()
  // Each scope remembers the sign-in for which it was made. When found goes from 1 to 2, the first
  // scope is out of date and says that its computer is away, and a new one has to be asked for.
  const moduleScope = (_: unknown, world: string) => {
    const foundFor = found
    const isCurrent = () => foundFor === found
    // Inherits everything else from the usual controller, so calls made through a scope end up in
    // the same record.
    return Object.create(ctl, {
      boundCloud: { value: identity },
      boundCloudCurrent: { get: isCurrent },
      reachOf: { value: () => (isCurrent() ? ctl.reachOf() : 'away') },
      deliverUserMessage: {
        value(...message: Parameters<typeof ctl.deliverUserMessage>) {
          worlds.add(world)
          return ctl.deliverUserMessage(...message)
        },
      },
    })
  }
  const moduleIdentity = () => (found ? identity : undefined)
  const cloudScope = () => undefined
  Object.assign(ctl, { cloudAssistTargets: [identity], cloudScope, moduleIdentity, moduleScope })
  const { chat, leave } = await phone.show({ id: 'workspace-main', host: 'cloud-w', world: 'workspace' })
  computer.cutLink()
  say(chat, 'hello')
  await clock.advance(1000)
  leave()
  computer.restoreLink()
  await clock.advance(5000)
  expect(heard(computer)).toEqual([])

  // The first scope finds the assistant but can't deliver, which leaves the message waiting for
  // when the sign-in is renewed.
  computer.answers['agent.deliverUserMessage'] = busy
  found = 1
  computer.restoreLink()
  await clock.advance(5000)
  expect(computer.asked('agent.deliverUserMessage')).not.toEqual([])
  delete computer.answers['agent.deliverUserMessage']
  found = 2
  await clock.advance(10_000)
  // The message arrives once, and each scope that delivered was made for the workspace.
  expect([heard(computer), [...worlds]]).toEqual([['hello'], ['workspace']])
})

test('a conversation can be left though its assistant in the cloud was replaced', async () => {
  const phone = new PhoneInUse()
  const { leave } = await phone.show({ id: 's1', host: 'mac' })
  const projectWorkspaceState = () => {
    throw new Error('云 Nimbra 身份已变化')
  }
  // Set after the conversation was opened, so that the error can arise only while it is being
  // left.
  Object.assign(phone.computer.ctl, { boundCloudCurrent: false, projectWorkspaceState })
  expect(leave).not.toThrow()
})

test('a message that was taken back doesn’t leave', async () => {
  const { computer, clock } = await leftInTunnel(async (chat) => {
    say(chat, 'hello')
    // Lets the message get into the pending list first; there would be nothing to take back
    // otherwise.
    await settled()
    chat.takeBack(chat.pending.snapshot().items[0]!.id)
  })
  computer.restoreLink()
  await clock.advance(60_000)
  expect(heard(computer)).toEqual([])
})

// Opens and leaves the conversation again and again while each answer takes 300 ms, so that seen
// and unseen coordinators hand over in the middle of sending.
test.each([
  ['a known', {}],
  ['a new', { isNew: true }],
])('whoever opens %s session while its message is on its way doesn’t send it twice', async (_, options) => {
  const { phone, computer, clock } = await leftInTunnel(undefined, options)
  computer.delayMs = 300
  const { runOn } = computer.ctl
  // Writes the message into the session under its client id as the run goes out, and lets a new
  // session be known from then on. Whoever looks next can thus recognise the message as arrived.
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

test('what arrives after its conversation was left is there when that is opened again without a link', async () => {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  computer.write(said('m1', 'before'))
  const { chat, leave } = await phone.show()
  say(chat, 'hello')
  await clock.advance(10)
  leave()
  // The computer records the message after the screen was left, so only an unseen read can bring
  // it to the phone.
  computer.write(said(String(computer.runs[0]?.params.clientMessageId), 'hello'))
  const { messages, revision } = computer
  computer.answers['sessions.get'] = () => sleep(3000, clock).then(() => ({ id: 's1', revision, messages }))
  // Long enough for the read of 3 seconds to end and be stored. The link is cut afterwards, and
  // the conversation must open from storage.
  await clock.advance(20_000)
  computer.cutLink()
  const next = await phone.show()
  expect(next.chat.transcript.snapshot().messages.map(visibleText)).toEqual(['before', 'hello'])
})

test('what the computer takes only after its conversation was left is in sight when that is opened again', async () => {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  computer.write(said('m1', 'before'))
  const { chat, leave } = await phone.show()
  say(chat, 'hello')
  await clock.advance(10)
  leave()
  const [run] = computer.runs
  computer.write(said(String(run?.params.clientMessageId), 'hello'))
  const { messages, revision } = computer
  computer.answers['sessions.get'] = () => sleep(3000, clock).then(() => ({ id: 's1', revision, messages }))
  run?.emit({ type: 'message-start', id: 'a1' })
  run?.end()
  // Opens the conversation one second into a read that takes three. Until that is done the message
  // must still show as pending, and afterwards it must be in the transcript and no longer pending.
  await clock.advance(1000)
  const next = await phone.show()
  expect(next.chat.pending.snapshot().items).toMatchObject([{ text: 'hello' }])
  await clock.advance(20_000)
  expect(next.chat.pending.snapshot().items).toEqual([])
  expect(next.chat.transcript.snapshot().messages.map(visibleText)).toEqual(['before', 'hello'])
})

test('a conversation that another window shows is left to it', async () => {
  const { phone, computer, clock } = await leftInTunnel()
  const other = phone.locks.open()
  // The restart closes the phone's window before the other one asks for the lock of this
  // conversation.
  phone.restart()
  await other.hold('tovra-chat|["pc","code","s1"]')
  // Notes the work under the other window's name, as if that had left something unfinished as
  // well.
  noteUnfinished(phone.storage, 'demo', { id: 's1', host: 'pc', window: 'other' }, true)
  computer.restoreLink()
  await clock.advance(30_000)
  expect(heard(computer)).toEqual([])
  // Closing frees the lock, and the phone takes the conversation over within ten seconds.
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
  // If r1 still runs, a second order follows after the restart and holds the queue, too. If r2 has
  // taken its place, no further order is given, as the stop was never meant for it.
  const orders = left ? [] : [{ runId: 'r1', holdQueue: true }]
  expect(computer.asked('agent.abort')).toMatchObject([{ runId: 'r1' }, ...orders])
})

test('a message waits when the assistant was stopped after it, and so does what the computer has queued', async () => {
  const { phone, computer, clock } = await leftInTunnel(
    async (chat) => {
      say(chat, 'hello')
      // Without this pause the stop could come before the message is stored, and the order of the
      // two is what the test is about.
      await settled()
      void chat.stop()
    },
    { runId: 'r1' },
  )
  computer.restoreLink()
  await clock.advance(60_000)
  expect(computer.asked('agent.abort').at(-1)).toMatchObject({ runId: 'r1', holdQueue: true })
  expect(heard(computer)).toEqual([])
  const { chat } = await phone.show()
  // The message isn't lost: it waits in the phone's own queue for the person to decide.
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ text: 'hello' }])
})

test('what waited behind a stopped run doesn’t follow another one unseen', async () => {
  const { computer, clock } = await leftInTunnel(
    (chat) => {
      chat.localQueue.add('q1', { text: 'later' })
      void chat.stop()
      chat.draft.write('not sent')
    },
    { runId: 'r1' },
  )
  // Another run is under way when the link returns, and ends at 900 ms. A queue that merely waited
  // for a free computer would now send what stood behind r1.
  computer.runId = 'r2'
  computer.delayMs = 400
  computer.restoreLink()
  await clock.advance(900)
  computer.runId = undefined
  for (const { end } of computer.subscriptions) end()
  await clock.advance(60_000)
  expect(heard(computer)).toEqual([])
})

test.each([
  ['unseen', false],
  ['when somebody opens it', true],
])('a message that was stopped before the app died isn’t sent after all, %s', async (_, isSeen) => {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  const { chat } = await phone.show()
  say(chat, 'hello')
  await clock.advance(10)
  // The run has begun before the stop, so this is the one hello that the last line expects; a
  // second would mean that it was sent again.
  expect(computer.runs).toHaveLength(1)
  computer.hold()
  void chat.stop()
  await settled()
  chat.close()
  computer.hold()()
  phone.restart()
  if (isSeen) await phone.show()
  else phone.left.look()
  await clock.advance(60_000)
  expect(heard(computer)).toEqual(['hello'])
})

test('a computer that can’t tell for a moment is asked again, and one that never hears isn’t asked for ever', async () => {
  const { computer, clock } = await leftInTunnel()
  computer.answers['sessions.get'] = busy
  computer.answers['agent.deliveryStatus'] = busy
  computer.answers['agent.deliverUserMessage'] = busy
  computer.restoreLink()
  await clock.advance(1000)
  // As long as the session can't be read, the phone can't tell whether the message still belongs
  // there, and doesn't try to deliver it.
  expect(computer.asked('agent.deliverUserMessage')).toEqual([])
  delete computer.answers['sessions.get']
  await clock.advance(60_000)
  expect(computer.asked('agent.deliverUserMessage')).toHaveLength(1)
  await clock.advance(3_600_000)
  const { length } = computer.calls
  // After an hour without success it has been given up: even news that the computer is online
  // draws no call.
  computer.setOnline(true)
  await clock.advance(60_000)
  expect(computer.calls).toHaveLength(length)
})

test('without locks nothing goes on unseen, for another window may show it', async () => {
  const { phone, computer, clock } = await leftInTunnel()
  phone.hasLocks = false
  phone.restart()
  computer.restoreLink()
  await clock.advance(10_000)
  // Without locks the phone can't know whether another window has the conversation, so the message
  // waits until somebody opens it here.
  expect(heard(computer)).toEqual([])
  await phone.show()
  expect(heard(computer)).toEqual(['hello'])
})

test('a message that leaves unseen answers no question that nobody has read', async () => {
  const { phone, computer, clock } = await leftInTunnel(
    async (chat) => {
      chat.draft.addFiles([new File(['x'], 'a.txt')])
      say(chat, 'look')
    },
    { runId: 'r1' },
  )
  const [file] = await phone.keptFiles.load('demo|tovra.chat.pending.code.pc.s1')
  // Gives the kept file a place on the computer, so that the message can go without another
  // upload.
  await phone.keptFiles.put('demo|tovra.chat.pending.code.pc.s1', { ...file!, ref: '/inbox/a.txt' }, 0)
  // The consent takes a second and the question comes after half of one, so it is asked while the
  // message is still on its way. The text must arrive as a message and not as the answer.
  phone.consents = () => sleep(1000, clock).then(() => true)
  computer.restoreLink()
  await clock.advance(500)
  computer.subscriptions
    .at(-1)!
    .emit({ type: 'question-ask', questionId: 'q1', question: '?', options: ['a'] })
  await clock.advance(5000)
  expect(heard(computer)).toEqual([expect.stringContaining('look')])
  expect(computer.asked('agent.answer')).toEqual([])
})

test('nothing goes on unseen beside the screen that shows it', async () => {
  const { phone, computer, clock } = await leftInTunnel()
  // Every lock is granted in this mode, so a lock can't keep the unseen coordinator away from the
  // open screen.
  phone.isAlone = true
  phone.restart()
  await phone.show()
  computer.calls.length = 0
  computer.restoreLink()
  await clock.advance(5000)
  expect(heard(computer)).toEqual(['hello'])
  expect(computer.asked('sessions.get').filter(({ tail }) => tail === 1)).toEqual([])
})

test('the first message of a session leaves unseen however slowly the phone stores it', async () => {
  const { phone, computer, clock } = await leftInTunnel(undefined, { isNew: true })
  const { set } = phone.outbox
  // Each write takes 1.4 seconds, and the run may not be given up in the meantime.
  phone.outbox.set = async (key, value) => {
    await sleep(1400, clock)
    await set(key, value)
  }
  computer.restoreLink()
  await clock.advance(4000)
  expect(heard(computer)).toEqual(['hello'])
})

test.each([
  ['with a link', () => {}],
  ['without one', (computer: TestComputer) => computer.cutLink()],
])('a message that is still being stored when its conversation is left leaves, %s', async (_, meet) => {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  computer.write(said('m1', 'before'))
  const { set } = phone.outbox
  phone.outbox.set = async (key, value) => {
    await sleep(300, clock)
    await set(key, value)
  }
  const { chat, leave } = await phone.show()
  meet(computer)
  const text = 'x'.repeat(1_000_001)
  say(chat, text)
  // Leaves after 100 ms of a write that takes 300, when the message isn't in the outbox yet.
  await clock.advance(100)
  leave()
  await clock.advance(1000)
  computer.restoreLink()
  await clock.advance(4000)
  expect(heard(computer)).toEqual([text])
})

test('a computer that goes away again for hours gets the message when it is back', async () => {
  const { computer, clock } = await leftInTunnel()
  computer.answers['agent.deliverUserMessage'] = busy
  computer.restoreLink()
  await clock.advance(1500)
  computer.setOnline(false)
  // Two hours out of reach don't count as failed tries. The phone stays silent while the computer
  // is offline, and delivers once it is back.
  await clock.advance(7_200_000)
  delete computer.answers['agent.deliverUserMessage']
  const { length } = computer.calls
  await clock.advance(60_000)
  expect(computer.calls).toHaveLength(length)
  computer.setOnline(true)
  await clock.advance(10_000)
  expect(heard(computer)).toEqual(['hello'])
})

test('an order from an earlier visit that is refused late keeps no later message back', async () => {
  const phone = new PhoneInUse()
  const { computer, clock } = phone
  computer.write(said('m1', 'before'))
  computer.runId = 'r1'
  // Refuses after three seconds, by which time the first visit is over and the second has a
  // message waiting. The late refusal belongs to the old stop and mustn't hold that message.
  computer.answers['agent.abort'] = async () => {
    await sleep(3000, clock)
    busy()
  }
  computer.answers['agent.deliverUserMessage'] = busy
  const first = await phone.show()
  void first.chat.stop()
  await settled()
  first.leave()
  const second = await phone.show()
  computer.setOnline(false)
  say(second.chat, 'hello')
  await clock.advance(100)
  computer.setOnline(true)
  await clock.advance(10_000)
  second.leave()
  delete computer.answers['agent.deliverUserMessage']
  await clock.advance(10_000)
  expect(heard(computer)).toEqual(['hello'])
})

test('whoever begins a new conversation gets the one before only while its first message hasn’t left, or is back', async () => {
  const phone = new PhoneInUse()
  const { computer, clock, storage } = phone
  const begun = new NewSession('demo', 'pc', storage)
  const { resume } = begun
  const place = { id: begun.begin('/w'), isNew: true, initialCwd: '/w' }
  computer.answers['sessions.get'] = () => null
  const { chat, leave } = await phone.show(place)
  let leaves = () => {}
  // Holds runs back until leaves is called, which gives the test a time in which the first message
  // is on its way.
  computer.beforeRuns = new Promise<void>((resolve) => {
    leaves = resolve
  })
  chat.draft.write('hello')
  expect(resume('/w')).toBe(place.id)
  void chat.send()
  await clock.advance(100)
  const other = resume('/w')
  // While the message is being sent the session counts as begun, so a new conversation gets
  // another id.
  expect(other).not.toBe(place.id)
  void chat.stop()
  await clock.advance(100)
  // The stop came before the run left, so the text is back in the draft and the session can be
  // offered again.
  expect(chat.draft.snapshot().text).toBe('hello')
  expect(resume('/w')).toBe(place.id)

  void chat.send()
  await clock.advance(100)
  leave()
  leaves()
  await clock.advance(1000)
  computer.runs.at(-1)!.emit({ type: 'message-start', messageId: 'a1' })
  await clock.advance(1000)
  // This time the message did leave, and the session stays begun for good. What is offered is the
  // other id from before, not a third.
  expect(resume('/w')).toBe(other)
})

test('a recording that was cut short doesn’t come back while nobody looks', async () => {
  const load = vi.spyOn(keptMeetings, 'load').mockResolvedValue(undefined)
  const { computer, clock } = await leftInTunnel(undefined, { id: 'workspace-main', world: 'workspace' })
  // The one call comes from the visit itself. The unseen coordinator sends the message later
  // without asking for recordings, and the count stays at one.
  expect(load).toHaveBeenCalledOnce()
  computer.restoreLink()
  await clock.advance(5000)
  expect(heard(computer)).toEqual(['hello'])
  expect(load).toHaveBeenCalledOnce()
})

test('what an account has left unfinished is forgotten with it', async () => {
  const { phone } = await leftInTunnel(
    async (chat) => {
      say(chat, 'hello')
      await settled()
      void chat.stop()
    },
    { runId: 'r1' },
  )
  // The message and the stop have left two entries in storage, and forgetting the account must
  // clear both.
  expect(phone.storage.keys()).toHaveLength(2)
  await forgetConversations({ account: 'demo' }, phone.storage, phone.outbox)
  expect(phone.storage.keys()).toEqual([])
})
