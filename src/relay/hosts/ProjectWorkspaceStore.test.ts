/*
 * Drives the project folder calls of `Controller` against a scripted relay and checks the phase,
 * snapshot and errors that come out. A test starts a call without awaiting it, plays the
 * computer's answer through `relay`, and only then awaits the result. Revisions and storage
 * generations decide which folders win, so the fixtures vary just those. The relay, the controller
 * and its entries are rebuilt before each test, so nothing carries over from one to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Controller } from '../controller.ts'
import { ProjectWorkspaceNotSentError } from '../errors.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'

let relay: ScriptedRelay
let ctl: Controller
const scope = { host: 'mac', sessionId: 's' }

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  ctl = new Controller(relay.adapters)
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'))
})

/**
 * The path carries the revision, as in `/2` for revision 2, so equal snapshots also prove that the
 * folders came from the right reply.
 */
const folders = (path: string) => [{ id: 'a', path }]
const reply = (revision: number, more: object = {}) => ({
  sessionId: 's',
  workspace: { version: 2, id: 'w', revision, folders: folders(`/${revision}`) },
  cwd: '/',
  storageGeneration: 'one',
  ...more,
})
/**
 * Expects revision 1, the one that `load(reply(1))` leaves behind. It names no storage generation,
 * which the store has to fill in.
 */
const request = { sessionId: 's', requestId: 'r1', expectedRevision: 1, folders: folders('/new') }
/**
 * A receipt counts only with `saved: true` and the id of the save, here `r1`.
 */
const receipt = (revision: number) => reply(revision, { saved: true, requestId: 'r1' })

const state = () => ctl.projectWorkspaceState(scope)
const shown = () => [state().phase, state().snapshot?.workspace.revision]
/**
 * Handles the rejection at once, so a call may fail while the test is still busy with the relay. A
 * call that succeeds gives undefined, which matches no expected message.
 */
const failureOf = (promise: Promise<unknown>) =>
  promise.then(
    () => undefined,
    (error: Error) => error.message,
  )

/**
 * Runs up to the request before it returns its promise, which lets a test see the `loading` phase
 * by not awaiting it yet.
 */
async function load(answer: unknown) {
  const loaded = ctl.loadProjectWorkspace(scope)
  await relay.answer('sessions.project.get', answer)
  return loaded
}

/** Leaves a save of which nobody knows whether the computer took it. */
async function loseSave() {
  await load(reply(1))
  const lost = failureOf(ctl.saveProjectWorkspace(scope, request))
  await relay.command('sessions.project.save')
  // Exactly the time limit of a request. A timeout proves neither success nor refusal, so the
  // phase becomes `unknown` and not `error`.
  await relay.clock.advance(45_000)
  await lost
}

test('folders are loaded and saved, from the storage that the edit started from', async () => {
  const changed = vi.fn()
  ctl.onProjectWorkspacesChanged(changed)
  expect(state()).toEqual({ phase: 'idle' })
  const loaded = load(reply(1))
  expect(shown()).toEqual(['loading', undefined])
  expect(await loaded).toMatchObject({ cwd: '/' })
  expect(shown()).toEqual(['saved', 1])
  // Once for `loading` and once for `saved`.
  expect(changed).toHaveBeenCalledTimes(2)

  const saved = ctl.saveProjectWorkspace(scope, request)
  expect(state()).toMatchObject({ phase: 'saving', requestId: 'r1' })
  // The second attempt fails before it touches the entry, so the first save still gets its receipt
  // below.
  expect(await failureOf(ctl.saveProjectWorkspace(scope, request))).toBe('项目文件夹正在保存，请等待回执')
  const { params } = await relay.answer('sessions.project.save', receipt(2))
  // `one` comes from the loaded snapshot, since the request brought no generation itself.
  expect(params).toEqual({ ...request, expectedGeneration: 'one' })
  expect(await saved).toMatchObject({ saved: true })
  expect(state()).toEqual({ phase: 'saved', snapshot: receipt(2) })
})

test('a session without folders is missing them, unless they are just being made', async () => {
  expect(await load(null)).toBeNull()
  expect(shown()).toEqual(['missing', undefined])
  // While a save with `create` is pending, a load that finds nothing is expected and must not turn
  // the entry to `missing`, which would drop the save.
  const saved = ctl.saveProjectWorkspace(scope, { ...request, create: { cwd: '/' } })
  await load(null)
  expect(state().phase).toBe('saving')
  await relay.answer('sessions.project.save', receipt(1))
  await saved
  expect(shown()).toEqual(['saved', 1])
})

test('a refused save leaves the folders as they were', async () => {
  await load(reply(1))
  const refused = failureOf(ctl.saveProjectWorkspace(scope, request))
  await relay.refuse('sessions.project.save', 'read-only')
  expect(await refused).toBe('read-only')
  // Equality is exact: no `requestId` is left, so the next save isn't blocked, and the snapshot is
  // still revision 1.
  expect(state()).toEqual({ phase: 'error', error: 'read-only', snapshot: reply(1) })
})

test('a save that never left the phone may simply be repeated', async () => {
  await load(reply(1))
  relay.socket.cut()
  await expect(ctl.saveProjectWorkspace(scope, request)).rejects.toBeInstanceOf(ProjectWorkspaceNotSentError)
  expect(state().phase).toBe('error')
})

test('a lost save blocks the next one until the computer has shown its receipt', async () => {
  await loseSave()
  expect(state()).toMatchObject({ phase: 'unknown', requestId: 'r1' })
  expect(await failureOf(ctl.saveProjectWorkspace(scope, request))).toBe(
    '请先核对上一次保存结果，不能重复提交',
  )
  const settled = ctl.reconcileProjectWorkspace(scope)
  // Joins the lookup that is already running. One scripted answer is enough for both callers, and
  // they get the same object.
  const same = ctl.reconcileProjectWorkspace(scope)
  expect((await relay.answer('sessions.project.receipt', receipt(2))).params).toEqual({
    sessionId: 's',
    requestId: 'r1',
  })
  expect(await settled).toBe(await same)
  expect(shown()).toEqual(['saved', 2])
  // Nothing is open any more, so this returns null without asking the computer.
  expect(await ctl.reconcileProjectWorkspace(scope)).toBeNull()
})

test('a save that the computer never got is sent again on request, under the same id', async () => {
  await loseSave()
  // `canRetry` is asked only after the computer has said that it has no receipt. Its no leaves the
  // save open, so a later call can still send it.
  const looked = ctl.reconcileProjectWorkspace(scope, { retry: true, canRetry: () => false })
  await relay.answer('sessions.project.receipt', null)
  expect([await looked, state().phase]).toEqual([null, 'unknown'])
  const repeated = ctl.reconcileProjectWorkspace(scope, { retry: true })
  await relay.answer('sessions.project.receipt', null)
  expect((await relay.answer('sessions.project.save', receipt(2))).params.requestId).toBe('r1')
  await repeated
  expect(shown()).toEqual(['saved', 2])
})

// The save expected revision 1 of storage `one`. Revision 5 ends the edit with an error, no
// folders at all give `missing`, and an unchanged revision 1 explains nothing, so the outcome
// stays `unknown`. The conflict message is kept in all three cases.
test.each([
  ['have changed', reply(5), ['error', 5]],
  ['are gone', null, ['missing', undefined]],
  ['are the same', reply(1, { storageGeneration: 'one' }), ['unknown', 1]],
])('a repeated save meets folders that %s', async (_, now, expected) => {
  await loseSave()
  const repeated = failureOf(ctl.reconcileProjectWorkspace(scope, { retry: true }))
  await relay.answer('sessions.project.receipt', null)
  await relay.refuse('sessions.project.save', 'PROJECT_WORKSPACE_CONFLICT: changed')
  await relay.answer('sessions.project.get', now)
  expect(await repeated).toBe('PROJECT_WORKSPACE_CONFLICT: changed')
  expect(shown()).toEqual(expected)
  expect(state().error).toBe('PROJECT_WORKSPACE_CONFLICT: changed')
})

test('news count unless they are old or from storage that was replaced', async () => {
  await load(reply(3, { sessionRevision: 4 }))
  const observe = (...args: Parameters<typeof reply>) => ctl.observeProjectWorkspace(scope, reply(...args))
  // Known are revision 3 and session revision 4 of storage `one`. The first has a lower revision,
  // the second a lower session revision, and the third names other storage without a session
  // revision to prove that it is newer.
  expect([observe(2), observe(4, { sessionRevision: 3 }), observe(1, { storageGeneration: 'two' })]).toEqual([
    false,
    false,
    false,
  ])
  // Session revision 5 is above 4, so storage `two` takes over although its workspace revision
  // falls from 3 to 1.
  expect(observe(1, { storageGeneration: 'two', sessionRevision: 5 })).toBe(true)
  // Storage `one` is retired by now, so even its higher numbers don't count.
  expect(observe(9, { sessionRevision: 9 })).toBe(false)
  expect(shown()).toEqual(['saved', 1])
  expect(ctl.observeProjectWorkspace({ ...scope, sessionId: 'other' }, reply(9))).toBe(false)
})

test('new storage ends a save of unknown outcome', async () => {
  await loseSave()
  const event = { world: 'code', ...reply(1, { storageGeneration: 'two', sessionRevision: 5 }) }
  await relay.say('mac', { id: '__sessions__', event })
  // No `requestId` is left: the save was meant for storage that is gone, so there is nothing to
  // look up.
  expect(state()).toEqual({ phase: 'saved', snapshot: expect.objectContaining({ storageGeneration: 'two' }) })
})

test('a load that is overtaken by news does not undo them', async () => {
  const loaded = ctl.loadProjectWorkspace(scope)
  const { id } = await relay.command('sessions.project.get')
  ctl.observeProjectWorkspace(scope, reply(2))
  // Taken at its word, this null would turn the entry to `missing`. The news moved the generation
  // on, so the load leaves the state alone and returns the newer snapshot.
  await relay.say('mac', { id, ok: true, result: null })
  expect(await loaded).toMatchObject({ workspace: { revision: 2 } })
  expect(shown()).toEqual(['saved', 2])
})

test('when the link is back, a lost save is looked up and the folders are read again', async () => {
  await loseSave()
  relay.socket.cut()
  await relay.clock.advance(1000)
  relay.greet(computer('mac'))
  // The receipt comes first and settles the save at revision 2; the load after it brings revision
  // 3.
  await relay.answer('sessions.project.receipt', receipt(2))
  await relay.answer('sessions.project.get', reply(3))
  expect(shown()).toEqual(['saved', 3])
})

test('an older computer is told apart, a stranger to the session too', async () => {
  const failed = failureOf(ctl.loadProjectWorkspace(scope))
  await relay.refuse('sessions.project.get', 'Unknown method: sessions.project.get')
  // The caller gets the computer's own words, while the state holds the text meant for the user.
  expect(await failed).toContain('Unknown method')
  expect(state()).toEqual({ phase: 'error', error: '这台电脑尚不支持项目文件夹，请先更新电脑客户端' })
  expect(await failureOf(ctl.saveProjectWorkspace({ ...scope, sessionId: 'x' }, request))).toBe(
    '项目目录保存的会话不匹配',
  )
  expect(await failureOf(ctl.loadProjectWorkspace({ sessionId: 's' }))).toBe('请选择项目所属的电脑')
})
