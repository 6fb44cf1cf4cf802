/*
 * Checks how RemoteDesktopController changes display, quality and frame rate, against the played
 * computer of lookAtDesktop. The common rules run once for each kind, driven by switchKinds; the
 * later tests cover late answers, new connections and changes that queue up. Two probes recur:
 * whether a key press is accepted, which tells if input is paused, and changesOf, which lists the
 * commands that really went out. Time moves only when a test advances the manual clock, so a test
 * that waits for a timeout or a reconnection has to play it out step by step.
 */
import { describe, expect, test } from 'vitest'
import { friendLinkIsGone } from '../protocol/remoteDesktop.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import { switchKinds } from './switchKinds.ts'
import { lookAtDesktop, silence } from './testDesktop.ts'

/**
 * Serves as a probe: input returns true if it was taken and false while it is held back.
 */
const key: RemoteInput = { type: 'key', code: 'KeyA', down: true }

type Desktop = ReturnType<typeof lookAtDesktop>

async function connected() {
  const desktop = lookAtDesktop()
  await desktop.connect()
  return desktop
}

/**
 * Shortens the commands that change something to one line each and leaves out the session. For
 * example, set-quality with { sessionId: 'session-1', quality: 'high' } becomes "set-quality
 * high", while status, open, exchange and close are dropped.
 */
const changesOf = ({ asked }: Desktop) =>
  asked
    .filter(({ method }) => /^se(?:t|lect)-/.test(method))
    .map(({ method, params: { sessionId: _, ...params } }) => [method, ...Object.values(params)].join(' '))

/**
 * The values must differ from what the played computer starts with (left, auto, 30), because
 * choosing what is already there sends no command.
 */
const kinds = [
  {
    kind: 'display',
    method: 'select-display',
    value: 'right',
    choose: ({ controller }: Desktop) => controller.selectDisplay('right'),
  },
  {
    kind: 'quality',
    method: 'set-quality',
    value: 'high',
    choose: ({ controller }: Desktop) => controller.setQuality('high'),
  },
  {
    kind: 'frameRate',
    method: 'set-frame-rate',
    value: 60,
    choose: ({ controller }: Desktop) => controller.setFrameRate(60),
  },
] as const

describe.each(kinds)('a change of $kind', ({ kind, method, value, choose }) => {
  const { field, switching, error, ability, unsupported, unconfirmed, failed } = switchKinds[kind]

  test('holds input back until the computer has confirmed it', async () => {
    const desktop = await connected()
    const { controller } = desktop
    const done = choose(desktop)
    // The wish is visible at once, before any answer, since the choice has not been awaited yet.
    expect(controller.snapshot[switching]).toBe(value)
    expect(controller.input(key)).toBe(false)
    // A release goes through even during a change, so keys that are down don't stay down on the
    // computer.
    expect(controller.input({ type: 'release' })).toBe(true)
    expect(await done).toBe(true)
    expect(controller.snapshot).toMatchObject({ [field]: value, [switching]: undefined })
    expect(controller.input(key)).toBe(true)
    // One of the releases is the explicit one above; the controller sends the other two itself.
    // The only key is the one accepted after the confirmation, so the refused one was not kept for
    // later.
    expect(desktop.inputs.map(({ type }) => type)).toEqual(['release', 'release', 'release', 'key'])
    // The value is already in place, so this succeeds without a second command.
    expect(await choose(desktop)).toBe(true)
    expect(changesOf(desktop)).toEqual([`${method} ${value}`])
  })

  test.each([
    ['with its words', { ok: false, code: 'BUSY', message: '电脑正忙' }, { said: '电脑正忙' }],
    ['without a word', { ok: false, code: 'BUSY' }, failed],
    [
      'because the link to a friend’s computer is gone',
      { ok: false, code: 'ASSISTANCE_ENDED', message: friendLinkIsGone },
      failed,
    ],
  ])('leaves everything as it was when refused %s', async (_, reply, message) => {
    const desktop = await connected()
    const before = desktop.controller.snapshot[field]
    desktop.answer(method, () => reply)
    expect(await choose(desktop)).toBe(false)
    expect(desktop.controller.snapshot).toMatchObject({
      [field]: before,
      [switching]: undefined,
      [error]: message,
    })
    // A refusal is a certain answer: the old picture is still there and input can go on.
    expect(desktop.controller.input(key)).toBe(true)
  })

  test('pauses input when nobody knows what became of it, until the next choice is confirmed', async () => {
    const desktop = await connected()
    const { controller, clock } = desktop
    // Both halves matter: the text tells the user, and the refused key shows that input really
    // stops.
    const isPaused = () => controller.snapshot[error] === unconfirmed && !controller.input(key)
    desktop.answer(method, silence)
    const done = choose(desktop)
    // Pongs keep arriving during these 19 seconds, so what runs out is the wait for the answer and
    // not the connection. One more second completes the 20 after which the change counts as
    // unconfirmed.
    await desktop.stay(19_000)
    expect(controller.snapshot[error]).toBeUndefined()
    await clock.advance(1000)
    expect(await done).toBe(false)
    expect(isPaused()).toBe(true)
    // This refusal settles only the second attempt. Whether the first one was carried out is still
    // open, so input stays paused.
    desktop.answer(method, () => ({ ok: false, code: 'BUSY', message: '电脑正忙' }))
    expect(await choose(desktop)).toBe(false)
    expect(isPaused()).toBe(true)
    const { displays } = controller.snapshot
    // For a display, the computed field is displayId, but a reply names it selectedDisplayId; that
    // is why the answer below overrides it for this kind.
    const shown = { displays, selectedDisplayId: 'left', [field]: value }
    desktop.answer(method, ({ sessionId }) => ({
      ok: true,
      sessionId,
      ...shown,
      ...(kind === 'display' && { selectedDisplayId: value }),
    }))
    expect(await choose(desktop)).toBe(true)
    expect(controller.snapshot[error]).toBeUndefined()
    expect(controller.input(key)).toBe(true)
    // The unanswered, the refused and the confirmed attempt were all sent, although they ask for
    // the same value.
    expect(changesOf(desktop)).toHaveLength(3)
  })

  test('is not tried on a computer that can’t', async () => {
    const desktop = lookAtDesktop()
    // Leaves out the three supports… flags, which the snapshot then shows as false.
    desktop.answer('status', () => ({ ok: true, available: true, enabled: true }))
    await desktop.connect()
    expect(desktop.controller.snapshot[ability]).toBe(false)
    expect(await choose(desktop)).toBe(false)
    expect(desktop.controller.snapshot[error]).toBe(unsupported)
    expect(changesOf(desktop)).toEqual([])
  })
})

describe('an answer that nobody can be sure of', () => {
  test.each([
    ['names something else', { ok: true, quality: 'standard' }],
    ['is none', undefined],
    ['comes from the friend’s link', { ok: false, code: 'ASSISTANCE_TIMEOUT', message: '远程协助响应超时' }],
  ])('pauses input when it %s', async (_, reply) => {
    const desktop = await connected()
    const { displays } = desktop.controller.snapshot
    // The guard passes undefined on as it is; otherwise the spread would turn "no answer" into an
    // object.
    desktop.answer('set-quality', () => reply && { displays, selectedDisplayId: 'left', ...reply })
    expect(await desktop.controller.setQuality('high')).toBe(false)
    // The wish stays in switchingQuality, and that keeps input back.
    expect(desktop.controller.snapshot).toMatchObject({ quality: 'auto', switchingQuality: 'high' })
    expect(desktop.controller.input(key)).toBe(false)
  })
})

describe('an answer that comes late', () => {
  // Withholds the answer to a change of quality until the 20 seconds are over, lets something
  // happen in between if asked to, and only then delivers it.
  async function late(reply: object, meanwhile: (desktop: Desktop) => unknown = () => {}) {
    const desktop = await connected()
    const { displays } = desktop.controller.snapshot
    let answer = (_: object) => {}
    // The resolver is caught when the command arrives, so answer does nothing before setQuality
    // has been asked.
    desktop.answer('set-quality', () => new Promise((resolve) => (answer = resolve)))
    void desktop.controller.setQuality('high')
    await desktop.stay(20_000)
    await meanwhile(desktop)
    answer({ displays, selectedDisplayId: 'left', ...reply })
    // Gives the promise callbacks a turn, so the late answer has reached the controller before
    // anything is checked.
    await desktop.clock.advance(0)
    return desktop.controller
  }

  // The first two answers are certain and end the pause, even though they come late. A timeout
  // reported by the link says nothing about the computer, so the last case stays paused.
  test.each([
    ['confirms', { ok: true, quality: 'high' }, { quality: 'high', qualityError: undefined }, true],
    [
      'refuses',
      { ok: false, code: 'BUSY', message: '电脑正忙' },
      { quality: 'auto', qualityError: { said: '电脑正忙' } },
      true,
    ],
    [
      'says that there was none',
      { ok: false, code: 'ASSISTANCE_TIMEOUT', message: '远程协助响应超时' },
      { quality: 'auto', switchingQuality: 'high' },
      false,
    ],
  ])('counts when it %s', async (_, reply, fields, takesInput) => {
    const controller = await late(reply)
    expect(controller.snapshot).toMatchObject(fields)
    expect(controller.input(key)).toBe(takesInput)
  })

  test('is nothing any more once something else was chosen', async () => {
    const controller = await late({ ok: true, quality: 'high' }, ({ controller }) =>
      controller.setFrameRate(60),
    )
    // The confirmed frame rate came after the quality had timed out. From then on the late
    // confirmation is ignored, and the open question about the quality still pauses input.
    expect(controller.snapshot).toMatchObject({ frameRate: 60, quality: 'auto', switchingQuality: 'high' })
    expect(controller.input(key)).toBe(false)
  })
})

test('what the computer confirmed last comes back with a new connection, and only with that', async () => {
  const desktop = await connected()
  const { controller, clock } = desktop
  await controller.setQuality('high')
  let answer = () => {}
  desktop.answer('set-quality', ({ quality }) => {
    const { displays } = controller.snapshot
    const reply = { ok: true, displays, selectedDisplayId: 'left', quality }
    return new Promise((resolve) => (answer = () => resolve(reply)))
  })
  // Confirmed only after its time was up, and yet it replaces "high" as the quality to be
  // restored.
  void controller.setQuality('original')
  await desktop.stay(20_000)
  answer()
  await clock.advance(0)
  // The computer can't have both.
  desktop.answer('set-frame-rate', ({ frameRate }) => {
    const { displays } = controller.snapshot
    // The computer grants the frame rate but lowers the quality by itself. The snapshot has to
    // show "standard", while the wish to restore remains "original".
    return { ok: true, displays, selectedDisplayId: 'left', frameRate, quality: 'standard' }
  })
  await controller.setFrameRate(120)
  await desktop.stay(2000)
  const asked = changesOf(desktop)
  // The same peer recovers, so its session still has its settings and nothing is asked again.
  desktop.peer.become('disconnected')
  desktop.peer.become('connected')
  expect(controller.snapshot).toMatchObject({ phase: 'connected', quality: 'standard' })
  expect(changesOf(desktop)).toEqual(asked)
  // A failed peer is replaced after a delay; the new session starts with default settings.
  desktop.peer.become('failed')
  await clock.advance(1200)
  await desktop.arrive()
  // Neither the outdated "high" nor the computer's own "standard" is asked for. The answer to this
  // command is left pending, and no frame rate has been sent yet at this point.
  expect(changesOf(desktop).slice(asked.length)).toEqual(['set-quality original'])
})

test('a new connection takes input, whatever becomes of what was chosen in the old one', async () => {
  const desktop = await connected()
  const { controller, clock } = desktop
  await controller.setQuality('high')
  await controller.setFrameRate(60)
  // Only the restoring of the quality in the next connection meets this silence; both changes
  // above were confirmed.
  desktop.answer('set-quality', silence)
  desktop.peer.become('failed')
  await clock.advance(1200)
  await desktop.arrive()
  expect(controller.input(key)).toBe(true)
  await desktop.stay(20_000)
  // The quality shown is the one the new session opened with. A wish that could not be restored
  // leaves no error and doesn't pause input, and the frame rate is restored all the same.
  expect(controller.snapshot).toMatchObject({ quality: 'auto', frameRate: 60, qualityError: undefined })
  expect(controller.input(key)).toBe(true)
})

test('what is chosen in a new connection doesn’t wait for the old wishes, and their late answers undo nothing', async () => {
  const desktop = await connected()
  const { controller, clock } = desktop
  await controller.setQuality('high')
  let answer = (_: object) => {}
  desktop.answer('set-quality', () => new Promise((resolve) => (answer = resolve)))
  desktop.peer.become('failed')
  await clock.advance(1200)
  await desktop.arrive()
  const { displays } = controller.snapshot
  expect(await controller.selectDisplay('right')).toBe(true)
  // Names the display that was selected when the wish was sent. Only its quality may count, or the
  // newer choice of "right" would be undone.
  answer({ ok: true, displays, selectedDisplayId: 'left', quality: 'high' })
  await clock.advance(0)
  expect(controller.snapshot).toMatchObject({ displayId: 'right', quality: 'high' })
  expect(controller.input(key)).toBe(true)
})

test('a late answer to an old wish doesn’t undo a new one of its kind', async () => {
  const desktop = await connected()
  const { controller, clock } = desktop
  await controller.setQuality('high')
  const { displays } = controller.snapshot
  const shown = { ok: true, displays, selectedDisplayId: 'left' }
  let answer = (_: object) => {}
  // Only "high" hangs, which is what the new connection asks for again; the newer "standard" is
  // answered at once and so overtakes it.
  desktop.answer('set-quality', ({ quality }) =>
    quality === 'high' ? new Promise((resolve) => (answer = resolve)) : { ...shown, quality },
  )
  desktop.peer.become('failed')
  await clock.advance(1200)
  await desktop.arrive()
  expect(await controller.setQuality('standard')).toBe(true)
  answer({ ...shown, quality: 'high' })
  await clock.advance(0)
  expect(controller.snapshot.quality).toBe('standard')
})

test('a change that finds the connection jammed leaves nothing behind', async () => {
  const desktop = await connected()
  // One byte more than 128 KiB waiting to be sent.
  desktop.peer.channel.bufferedAmount = 131_073
  expect(await desktop.controller.setQuality('high')).toBe(false)
  expect(desktop.controller.snapshot).toMatchObject({ phase: 'reconnecting', switchingQuality: undefined })
})

test('changes wait for each other, and of one kind only the last waits', async () => {
  const desktop = await connected()
  const { controller } = desktop
  // None is awaited, so they meet in the queue. The display goes first; "high" gives way to
  // "standard" and that to "auto", hence two times false. When its turn comes, "auto" is already
  // in place and succeeds without a command, which leaves the frame rate as the second one sent.
  const done = [
    controller.selectDisplay('right'),
    controller.setQuality('high'),
    controller.setQuality('standard'),
    controller.setQuality('auto'),
    controller.setFrameRate(60),
  ]
  await desktop.clock.advance(0)
  expect(await Promise.all(done)).toEqual([true, false, false, true, true])
  expect(changesOf(desktop)).toEqual(['select-display right', 'set-frame-rate 60'])
  expect(controller.input(key)).toBe(true)
})

// "gone" is not among the displays. The empty id and the one of 129 characters are offered by the
// computer and still must not be chosen.
test.each(['gone', '', 'x'.repeat(129)])('a display "%s" is not chosen', async (id) => {
  const desktop = lookAtDesktop()
  const displays = ['left', '', 'x'.repeat(129)].map((name) => ({ id: name, name, width: 1, height: 1 }))
  desktop.answer('open', () => ({
    ok: true,
    sessionId: 's',
    iceServers: [],
    relayNode: 'cn',
    relayAvailable: false,
    expiresAt: desktop.clock.now() + 1000,
    displays,
    selectedDisplayId: 'left',
  }))
  await desktop.connect()
  expect(await desktop.controller.selectDisplay(id)).toBe(false)
  expect(desktop.controller.snapshot.displayError).toBe('选择的显示器已断开或不可采集。')
  expect(changesOf(desktop)).toEqual([])
})
