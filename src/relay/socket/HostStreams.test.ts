/*
 * Checks commands that are answered by a stream of events: runs, session subscriptions, terminals
 * and coding agents. The tests drive a `Controller` over a scripted relay and move the clock by
 * hand to the exact millisecond at which a silent stream is given up. Others make sure that a run
 * stopped before it leaves sends nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Controller } from '../controller.ts'
import { isLinkDownError } from '../errors.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'

let relay: ScriptedRelay
let ctl: Controller

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  ctl = new Controller(relay.adapters)
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'))
  ctl.host = 'mac'
})

/**
 * Handles the rejection at once, so that it is not reported as unhandled, and lets a test ask at
 * any moment whether the promise has failed yet.
 */
const silence = (promise: Promise<unknown>) => {
  const failed = vi.fn()
  promise.catch(failed)
  return failed
}

test('a run brings its events in order and ends', async () => {
  const events: unknown[] = []
  const run = ctl.run({ sessionId: 's', text: 'hi' }, (event) => events.push(event))
  const { id } = await relay.command('agent.run')
  const pieces = [1, 2, 3, 4].map((piece) => ({ type: 'text', piece }))
  // The first takes longest to decrypt.
  const payloads = await Promise.all(
    pieces.map((event, at) => relay.seal({ id, event }, at === 0 ? new Uint8Array(4_000_000) : undefined)),
  )
  for (const payload of payloads) relay.socket.deliver({ t: 'from-host', host: 'mac', payload })
  await relay.say('mac', { id, done: true })
  // The end of a run on a computer carries no result; what matters came as events.
  expect(await run).toBeUndefined()
  expect(events).toEqual(pieces)
})

test('a run that nobody wants any more stays on the phone', async () => {
  // This choice of model stays unsaved until the relay answers, and the run for the same session
  // has to wait for it.
  const choice = ctl.selectSessionModel({ host: 'mac', sessionId: 's' }, { model: 'm' })
  const leaving = vi.fn(() => {
    throw new Error('stopped')
  })
  // The expectation is attached right away, because the run fails while the test is still waiting
  // for other things.
  const run = expect(ctl.runOn('mac', { sessionId: 's' }, () => {}, { leaving })).rejects.toThrow('stopped')
  const { id } = await relay.command('session.setModel')
  // `leaving` must come after the wait for the model, not when the run is asked for.
  expect(leaving).not.toHaveBeenCalled()
  await relay.say('mac', { id, ok: true, result: {} })
  await Promise.all([choice, run])
  // The one frame sent is `session.setModel`; the run itself never went out.
  expect(relay.socket.sent).toHaveLength(1)
})

test('only silence ends a run, not its length', async () => {
  const run = ctl.runOn('mac', { sessionId: 's' }, () => {})
  const failed = silence(run)
  const { id } = await relay.command('agent.run')
  // Five pauses of 170,000 ms make 850,000 in total, far beyond the limit of 180,000, yet no
  // single one reaches it.
  for (let piece = 0; piece < 5; piece++) {
    await relay.clock.advance(170_000)
    await relay.say('mac', { id, event: { type: 'text' } })
  }
  await relay.clock.advance(170_000)
  // Sets the time back to the full 180,000 although 170,000 have passed, so the run fails after
  // 179,999 + 1 and not 10,000 later.
  ctl.rearmRuns()
  await relay.clock.advance(179_999)
  expect(failed).not.toHaveBeenCalled()
  await relay.clock.advance(1)
  await expect(run).rejects.toThrow('电脑端长时间无响应')
  await expect(run).rejects.toSatisfy(isLinkDownError)
})

test('while the user is asked, no time runs', async () => {
  const failed = silence(ctl.run({}, () => {}))
  const { id } = await relay.command('agent.run')
  // The question stops the clock, and `rearmRuns` must not start it again. The next event does,
  // with the full time.
  await relay.say('mac', { id, event: { type: 'permission-ask' } })
  ctl.rearmRuns()
  await relay.clock.advance(600_000)
  await relay.say('mac', { id, event: { type: 'text' } })
  await relay.clock.advance(179_999)
  expect(failed).not.toHaveBeenCalled()
  await relay.clock.advance(1)
  expect(failed).toHaveBeenCalled()
})

test('a run whose account changes before it is sent goes nowhere', async () => {
  ctl = new Controller({ ...relay.adapters, aiGate: async () => {} })
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'))
  const { waitForPermissionModeSave } = ctl.parts.settings
  // Switches the account at the end of the last wait, just before the run compares accounts.
  ctl.parts.settings.waitForPermissionModeSave = async (host) => {
    await waitForPermissionModeSave.call(ctl.parts.settings, host)
    ctl.account = 'another'
  }
  await expect(ctl.runOn('mac', {}, () => {})).rejects.toThrow('账号已切换，请重新发送')
  expect(relay.socket.sent).toEqual([])
})

// A computer is told neither the world nor the colleague. `lean` travels as 1 when set and is left
// out when false.
test.each([
  [{ world: 'workspace', colleagueId: 'c', lean: false } as const, { sessionId: 's' }],
  [{ lean: true }, { sessionId: 's', lean: 1 }],
])('a computer is asked for a session with %j as %j', async (options, params) => {
  const subscription = ctl.subscribe('s', () => {}, options)
  const { id, ...sent } = await relay.command('agent.subscribe')
  expect(sent.params).toEqual(params)
  await relay.say('mac', { id, ok: true, result: 'x' })
  expect(await subscription).toBeUndefined()
})

test('other streams live as long as the link', async () => {
  const failed = silence(ctl.streamOn('mac', 'terminal.attach', {}, () => {}))
  await relay.command('terminal.attach')
  // An hour of silence, which would have ended a run twenty times over.
  await relay.clock.advance(3_600_000)
  expect(failed).not.toHaveBeenCalled()
  relay.socket.cut()
  // Moves no time, but lets the work set off by the cut finish.
  await relay.clock.advance(0)
  expect(failed).toHaveBeenCalledWith(expect.objectContaining({ message: '连接已断开' }))
})

test('a coding agent hands over its last word, or is given up as such', async () => {
  const created = ctl.createClaude('mac', { prompt: 'x' }, () => {})
  await relay.answer('claude.create', { runId: 'r' })
  // Unlike `runClaude`, creating a session passes on the answer, because the caller needs the run
  // id.
  expect(await created).toEqual({ runId: 'r' })
  const run = ctl.runClaude('mac', {}, () => {})
  // Attached before the clock moves, so the rejection finds a handler.
  const failure = expect(run).rejects.toThrow('电脑端 Claude 长时间无响应')
  await relay.command('claude.run')
  await relay.clock.advance(180_000)
  await failure
})

test('an abort says what it knows and never fails', async () => {
  ctl.abortOn('mac', 'r', { holdQueue: false })
  const { params } = await relay.refuse('agent.abort', 'no such run')
  expect(params).toEqual({ runId: 'r', holdQueue: false })
  // With no computer selected the abort has nowhere to go. Nothing is awaited here: a rejection
  // that escaped would surface as an unhandled error.
  ctl.host = undefined
  ctl.abort('r')
  ctl.abortClaude('mac', 'r')
})
