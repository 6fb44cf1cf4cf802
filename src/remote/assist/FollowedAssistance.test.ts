/*
 * Checks how two records of a session are merged, which records are refused, and above all when
 * `FollowedAssistance` opens the computer by itself. `follow` sets up a session on a fake relay,
 * whose `current` a test swaps between reads. Time passes by hand: `clock.advance(0)` lets the
 * first answer in and `clock.advance(3000)` the next. The clock is shared, so it runs on from one
 * test to the next.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import {
  mergeAssistanceSession,
  type RemoteAssistanceSession,
  validateAssistanceSession,
} from './assistanceRecord.ts'
import { FollowedAssistance } from './FollowedAssistance.ts'

const clock = new ManualClock()

/**
 * `Lin` and `Me ` differ from the names in the chat id by case and a trailing space, and the
 * expiry is a minute ago; the tests expect the session to be followed all the same.
 */
const record = (more: Partial<RemoteAssistanceSession> = {}): RemoteAssistanceSession => ({
  id: 's',
  direction: 'request',
  state: 'pending',
  creatorUsername: 'me',
  ownerUsername: 'Lin',
  controllerUsername: 'Me ',
  conv: 'd:lin+me',
  // By a clock that is fast.
  expiresAt: clock.now() - 60_000,
  ...more,
})

test.each<[string, Partial<RemoteAssistanceSession>, Partial<RemoteAssistanceSession>, 'old' | 'next']>([
  ['a later state counts', { state: 'pending' }, { state: 'accepted' }, 'next'],
  ['what is over stays over', { state: 'ended' }, { state: 'active' }, 'old'],
  ['a connection stays', { state: 'active', connectedAt: 1 }, { state: 'active' }, 'old'],
  ['an older record doesn’t count', { updatedAt: 2 }, { updatedAt: 1, state: 'accepted' }, 'old'],
  ['nor does one of another chat', {}, { conv: 'd:chen+me', state: 'accepted' }, 'old'],
  ['another session does', { state: 'ended' }, { id: 'other' }, 'next'],
])('%s', (_, before, after, kept) => {
  const [old, next] = [record(before), record(after)]
  // `toBe` asks for the very object: the merge picks one of the two records and doesn't mix their
  // fields.
  expect(mergeAssistanceSession(old, next)).toBe(kept === 'old' ? old : next)
})

test.each([
  ['no record', undefined],
  ['an unknown state', { ...record(), state: 'lost' }],
  ['a nameless owner', { ...record(), ownerUsername: '' }],
  ['a group', { ...record(), conv: 'g:1' }],
  ['another session', { ...record(), id: 'other' }],
])('%s is refused', (_, value) => {
  expect(() => validateAssistanceSession(value, 's')).toThrow('无法读取协助状态，请刷新重试。')
})

/** One that a card shows, whose relay answers with whatever is `current`. */
function follow(conv = 'd:lin+me', isAskedHere = true) {
  const relay = { current: record() as RemoteAssistanceSession | Error }
  const read = vi.fn(async () => {
    if (relay.current instanceof Error) throw relay.current
    return relay.current
  })
  const openComputer = vi.fn()
  // `read` and `take` are one mock, so its calls include the steps as well as the plain reads.
  // Nothing comes from news or from the page being seen again; reads come from looking, the clock,
  // `refresh` and `act`.
  const session = new FollowedAssistance('s', {
    me: 'me',
    requests: { read, take: read },
    onNews: () => () => {},
    openComputer,
    clock,
    isHidden: () => false,
    onSeen: () => () => {},
  })
  session.isAskedHere = isAskedHere
  // To look takes both a card shown in the chat and a listener. The function it returns ends both.
  const look = () => {
    const stops = [session.show(conv), session.subscribe(() => {})]
    return () => {
      for (const stop of stops) stop()
    }
  }
  return { relay, read, openComputer, session, look }
}

const agreed = { state: 'accepted', hostDevice: 'pc' } as const

test('the computer opens by itself, once, when the friend agrees while the user looks', async () => {
  const { look, openComputer, relay } = follow()
  // Two cards look at the same session, and still it may open just once.
  const leave = [look(), look()]
  await clock.advance(0)
  relay.current = record(agreed)
  await clock.advance(3000)
  // The step from accepted to active is news as well, but mustn't open the computer again.
  relay.current = record({ ...agreed, state: 'active' })
  await clock.advance(6000)
  expect(openComputer).toHaveBeenCalledTimes(1)
  for (const stop of leave) stop()
})

test.each<[string, Partial<RemoteAssistanceSession>, string?, boolean?]>([
  ['an invitation of the user’s', { direction: 'invite', controllerUsername: 'lin', ownerUsername: 'me' }],
  ['one that was asked for on another device', {}, undefined, false],
  ['one in another chat', {}, 'd:chen+me'],
])('%s opens nothing', async (_, traits, conv, isAskedHere) => {
  // An `undefined` in a row takes the default of `follow`, so the second row keeps the right chat
  // and the third still counts as asked for here.
  const { look, openComputer, relay } = follow(conv, isAskedHere)
  relay.current = record(traits)
  const leave = look()
  await clock.advance(0)
  relay.current = record({ ...agreed, ...traits })
  await clock.advance(3000)
  expect(openComputer).not.toHaveBeenCalled()
  leave()
})

test('nothing opens when the friend agreed while nobody looked', async () => {
  const { look, openComputer, relay } = follow()
  // Looks and leaves at once, before an answer can come in, so that something left over from this
  // look would show up below.
  look()()
  const leave = look()
  await clock.advance(0)
  leave()
  relay.current = record(agreed)
  look()
  await clock.advance(3000)
  expect(openComputer).not.toHaveBeenCalled()
})

test('nor does anything open on the way back to a chat that was out of sight', async () => {
  const { openComputer, relay, session } = follow()
  session.show('d:lin+me')
  // Here the card stays shown and just the listener goes, unlike in the test before.
  const turnAway = session.subscribe(() => {})
  await clock.advance(0)
  turnAway()
  relay.current = record(agreed)
  const leave = session.subscribe(() => {})
  await clock.advance(3000)
  // Shows that the agreement did arrive, so the silence isn't due to a read that never happened.
  expect(session.snapshot()).toMatchObject({ session: { state: 'accepted' } })
  expect(openComputer).not.toHaveBeenCalled()
  leave()
})

test.each([
  ['opens by itself after a short call to the friend', 50_000, 1],
  ['doesn’t open by itself once the phone has slept', 45 * 60_000, 0],
])('the computer %s', async (_, awayMs, times) => {
  const { look, openComputer, relay, session } = follow()
  const leave = look()
  await clock.advance(0)
  // Moves the time of day without running the timers, as when a phone sleeps; the read then comes
  // from `refresh`. 50 seconds away still count as looking on, 45 minutes don't.
  const slept = vi.spyOn(clock, 'now').mockReturnValue(clock.now() + awayMs)
  relay.current = { ...relay.current, ...agreed }
  session.refresh()
  await settled()
  expect(session.snapshot()).toMatchObject({ session: { state: 'accepted' } })
  expect(openComputer).toHaveBeenCalledTimes(times)
  slept.mockRestore()
  leave()
})

test('nor does an answer open it that comes long after the tap', async () => {
  const { look, openComputer, read, relay, session } = follow()
  relay.current = record(agreed)
  const leave = look()
  await clock.advance(0)
  const slept = vi.spyOn(clock, 'now')
  read.mockImplementationOnce(async () => {
    // The leap falls between the tap and its answer, so the answer comes 45 minutes late by the
    // clock.
    slept.mockReturnValue(clock.now() + 45 * 60_000)
    return relay.current as RemoteAssistanceSession
  })
  expect(await session.act('connect', 'd:lin+me')).toEqual({ isOpened: false })
  // The clock now stands still at the later time, so this answer comes at once and may open the
  // computer.
  expect(await session.act('connect', 'd:lin+me')).toEqual({ isOpened: true })
  expect(openComputer).toHaveBeenCalledTimes(1)
  slept.mockRestore()
  leave()
})

test('a failure shows until the relay answers again, and what is over is let rest', async () => {
  const { look, read, relay, session } = follow()
  const leave = look()
  await clock.advance(0)
  relay.current = new Error('连不上服务器')
  await clock.advance(3000)
  // The last known session stays beside the error.
  expect(session.snapshot()).toMatchObject({ error: '连不上服务器', session: { state: 'pending' } })
  relay.current = record({ state: 'declined' })
  await clock.advance(3000)
  expect(session.snapshot()).toMatchObject({ error: undefined, session: { state: 'declined' } })
  const asked = read.mock.calls.length
  // A declined session can't change any more, so a whole minute brings no further read.
  await clock.advance(60_000)
  expect(read).toHaveBeenCalledTimes(asked)
  leave()
})

test('an answer for another chat is refused, and a step opens the computer only for its user', async () => {
  const { look, openComputer, relay, session } = follow(undefined, false)
  const leave = look()
  await clock.advance(0)
  relay.current = record({ conv: 'd:chen+me' })
  expect(await session.act('cancel', 'd:lin+me')).toEqual({ error: '请回到双方原始私聊中的邀请处理。' })
  relay.current = record({ ...agreed, creatorUsername: 'lin' })
  // It opens although `isAskedHere` is false: that flag holds back the opening by itself, not one
  // that the user's own step brings about.
  expect(await session.act('accept', 'd:lin+me')).toEqual({ isOpened: true })
  expect(openComputer).toHaveBeenCalledTimes(1)
  leave()
})

test.each([
  ['ends if the friend has just agreed to it', 'accepted', ['cancel', 'end'], {}],
  ['stays if it couldn’t be', 'pending', ['cancel'], { error: '连不上服务器' }],
] as const)('what is taken back %s', async (_, state, steps, outcome) => {
  const { read, relay, session } = follow()
  relay.current = record({ state })
  // Just the first call fails, the cancel itself. The next one reads how the session stands, and
  // an accepted one is then ended instead.
  read.mockRejectedValueOnce(new Error('连不上服务器'))
  expect(await session.act('cancel', 'd:lin+me')).toMatchObject(outcome)
  // Steps are the calls with a second argument; plain reads have none and drop out.
  expect(read.mock.calls.flatMap(([, step]: unknown[]) => step ?? [])).toEqual(steps)
})
