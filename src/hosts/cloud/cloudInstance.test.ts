/*
 * Drives CloudInstance against a faked relay: window and fetch are stubbed, while the controllers,
 * CloudClients and RequestKeys are the real ones. A test sets what the relay lists, queues answers
 * to orders, calls look, claim or restart, and then reads the snapshot and the request keys that
 * were sent. The variables below are shared by the tests and the fake fetch, and beforeEach resets
 * them, so a test fills them before the call that is to see them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Controller } from '#relay/controller.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { CloudClients } from '#relay/nodes/cloudClients.ts'
import { RequestKeys } from '#shared/RequestKeys.ts'
import { CloudInstance, isCloudKept } from './CloudInstance.ts'
import { LastCloud } from './LastCloud.ts'

const workspaceId = '11111111-1111-4111-8111-111111111111'
/**
 * A ready workspace of generation 1 unless told otherwise; the changes are spread last, so they
 * win.
 */
const row = (changes: object = {}) => ({
  workspaceId,
  hostDeviceId: `cloud-${workspaceId}`,
  generation: 1,
  state: 'ready',
  ...changes,
})

let listed: object[]
/** What the relay answers to the next order; a text is its refusal. */
let answers: (object | string)[]
/**
 * The bodies of the orders sent, oldest first, also of those whose answer is lost or a refusal.
 */
let orders: Record<string, unknown>[]
/**
 * An HTTP status that every request gets while it is set, before anything is listed or recorded.
 */
let refusal: number | undefined

beforeEach(() => {
  listed = []
  refusal = undefined
  answers = []
  orders = []
  const signedIn = {
    account: 'demo',
    username: 'demo',
    httpAuth: () => ({ base: 'https://relay', token: 't' }),
    state: { selectedHost: undefined },
    // The wrapper looks up the global fetch at each call, so a stub that a test puts in later also
    // reaches controllers made earlier.
    spawn: () => new Controller({ fetch: (...request) => fetch(...request) }),
    detach: () => {},
    changed: () => {},
  }
  // Object.assign returns signedIn itself, so the CloudClients and the tests hold the same
  // controller object.
  ctl = Object.assign(signedIn, { cloud: new CloudClients(signedIn) }) as unknown as MultiNodeController
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
    if (refusal) return Response.json({ error: 'refused' }, { status: refusal })
    if (method === 'GET')
      return Response.json(
        url.endsWith('/config') ? { claimsEnabled: true, claimStatus: 'open' } : { workspaces: listed },
      )
    // Recorded before the answer is chosen, so that keys() also sees an order whose answer gets
    // lost.
    orders.push(JSON.parse(String(body)))
    // With nothing queued an order succeeds with an empty object. "lost" rejects as a broken
    // connection does, any other text becomes a 409 with that text as its error, and an object is
    // a success.
    const answer = answers.shift() ?? {}
    if (answer === 'lost') throw new TypeError('Failed to fetch')
    return typeof answer === 'string'
      ? Response.json({ error: answer }, { status: 409 })
      : Response.json(answer)
  })
})

/**
 * Declared below beforeEach, which only assigns it when a test starts, after the whole module has
 * run.
 */
let ctl: MultiNodeController
/**
 * Each call has a key store of its own in memory, so no request key is carried from one instance
 * to another.
 */
const open = () => new CloudInstance(ctl, new RequestKeys({ store: memoryKeyValue() }))
const keys = () => orders.map(({ requestKey }) => requestKey)

test('claiming again after a lost answer asks for the same one, after a deletion for another', async () => {
  const cloud = open()
  await cloud.look()
  answers.push('lost')
  await cloud.claim()
  expect(cloud.snapshot().workError).toBeDefined()
  await cloud.claim()
  listed = [row({ state: 'deleted' })]
  await cloud.look()
  await cloud.claim()
  // The second claim repeats the first key, because the first may have been carried out though its
  // answer was lost. The deleted row then ends that claim, so the third needs a new key.
  const [first, second, third] = keys()
  expect([second === first, third === first]).toEqual([true, false])
})

test.each([
  ['with the look that follows', false],
  ['with a later look', true],
])(
  'a claim whose answer got lost is no trouble any more once the assistant is there, %s',
  async (_, isLate) => {
    const cloud = open()
    await cloud.look()
    answers.push('lost')
    // In the early case the row is listed before the claim, so the look that follows it already
    // clears the error; in the late case the error stays until the look below.
    if (!isLate) listed = [row()]
    await cloud.claim()
    expect(cloud.snapshot().workError !== undefined).toBe(isLate)
    listed = [row()]
    await cloud.look()
    expect(cloud.snapshot()).toMatchObject({ workspace: { state: 'ready' }, workError: undefined })
  },
)

test.each([
  ['answer', () => Response.json({ workspaces: [] })],
  ['failure', () => new Response(null, { status: 503 })],
])('a late %s from before a claim doesn’t undo it', async (_, reply) => {
  const cloud = open()
  let tell = (_: Response) => {}
  // Keeps the fake from beforeEach, which the stub below passes other requests to and which is put
  // back for the claim.
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    url.endsWith('/workspaces') ? new Promise((resolve) => (tell = resolve)) : fetch(url, init),
  )
  const older = cloud.look()
  await vi.waitFor(() => expect(tell.length).toBe(1))
  vi.stubGlobal('fetch', fetch)
  listed = [row({ state: 'provisioning' })]
  await cloud.claim()
  // The older look gets its reply only after the claim: neither an empty list nor a 503 may
  // replace the newer "provisioning" or leave a connection error.
  tell(reply())
  await older
  const { workspace, connectionError } = cloud.snapshot()
  expect([workspace?.state, connectionError]).toEqual(['provisioning', undefined])
})

test('a restart is followed until the new generation is ready', async () => {
  listed = [row()]
  const cloud = open()
  await cloud.look()
  answers.push({ generation: 2 })
  await cloud.restart()
  // The restart's own answer gives the first "running". Generation 2 in "provisioning" keeps it,
  // generation 2 ready makes it "done", and a late row of generation 1 changes nothing.
  const phases = [cloud.snapshot().restart?.phase]
  for (const change of [{ generation: 2, state: 'provisioning' }, { generation: 2 }, { generation: 1 }]) {
    listed = [row(change)]
    await cloud.look()
    phases.push(cloud.snapshot().restart?.phase)
  }
  expect(phases).toEqual(['running', 'running', 'done', 'done'])
  // The last answer was older than what is known.
  expect(cloud.snapshot().workspace?.generation).toBe(2)
})

test.each([
  ['lost', 'uncertain', true],
  ['CLOUD_UPSTREAM_UNAVAILABLE', 'uncertain', true],
  ['CLOUD_RESTART_IN_PROGRESS', 'running', false],
  ['CLOUD_NODE_OFFLINE', 'failed', false],
])('a restart answered with %s is %s', async (answer, phase, keepsKey) => {
  listed = [row()]
  const cloud = open()
  await cloud.look()
  answers.push(answer)
  await cloud.restart()
  expect(cloud.snapshot().restart?.phase).toBe(phase)
  await cloud.restart()
  // An uncertain restart may have been carried out, so the next try repeats its key; after a
  // definite answer, be it "running" or "failed", the next try has a new one.
  const [first, second] = keys()
  expect(first === second).toBe(keepsKey)
})

test('an uncertain restart turns out to have happened', async () => {
  listed = [row()]
  const cloud = open()
  await cloud.look()
  answers.push('lost')
  await cloud.restart()
  // Generation 2 is above the 1 known when the restart was ordered, which proves that it happened.
  listed = [row({ generation: 2 })]
  await cloud.look()
  expect(cloud.snapshot().restart?.phase).toBe('done')
})

test.each([
  ['halts', 'error', true],
  ['is started anew', 'provisioning', true],
  ['is being deleted', 'deleting', false],
])('the list alone tells whether one that %s (%s) is kept: %s', async (_, state, isKept) => {
  listed = [row({ state })]
  // Looks through ctl.cloud without making a CloudInstance here, so the answer rests on the list.
  await ctl.cloud.look()
  expect(isCloudKept(ctl, `cloud-${workspaceId}`)).toBe(isKept)
})

test('the assistant whose conversation can be read is the last that was ready', async () => {
  const store = memoryKeyValue()
  const start = () =>
    new CloudInstance(ctl, new RequestKeys({ store: memoryKeyValue() }), new LastCloud(ctl, store))
  const cloud = start()
  const lastAfter = async (...rows: object[]) => {
    listed = rows
    await cloud.look()
    return cloud.snapshot().last?.generation
  }
  expect(await lastAfter(row())).toBe(1)
  // Generation 2 isn't ready yet, so LastCloud goes on answering with 1, whose workspaceId is the
  // same.
  expect(await lastAfter(row({ generation: 2, state: 'provisioning' }))).toBe(1)
  expect(await lastAfter(row({ generation: 2 }))).toBe(2)

  // A second instance on the same store stands for a restart of the app; its only look fails, so
  // generation 2 can only come from the store.
  const offline = start()
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await offline.look()
  expect(offline.snapshot().last?.generation).toBe(2)
})

test.each([
  ['is being deleted', [row({ state: 'deleting' })]],
  ['is gone', []],
])('nothing is left to read of one that %s', async (_, rows) => {
  const store = memoryKeyValue()
  const cloud = new CloudInstance(
    ctl,
    new RequestKeys({ store: memoryKeyValue() }),
    new LastCloud(ctl, store),
  )
  listed = [row()]
  await cloud.look()
  listed = rows
  await cloud.look()
  // The stored entry has to be gone too, or the next start would offer the conversation again.
  expect([cloud.snapshot().last, store.keys()]).toEqual([undefined, []])
})

test.each([
  ['a session that is being renewed leaves the assistant as it was', 401, workspaceId],
  ['an account that may not see it has none', 403, undefined],
])('%s', async (_, status, left) => {
  listed = [row()]
  const cloud = open()
  await cloud.look()
  refusal = status
  await cloud.look()
  // A 401 keeps the workspace known from the first look, a 403 drops it; both leave a connection
  // error.
  expect(cloud.snapshot().workspace?.workspaceId).toBe(left)
  expect(cloud.snapshot().connectionError).toBeDefined()
})
