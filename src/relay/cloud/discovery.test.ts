/*
 * Runs a MultiNodeController against a scripted relay and a fake fetch, to check which cloud
 * workspaces it finds and what becomes of views and commands when a workspace, the sign-in or the
 * connection changes. The tests reassign `list` and `info` and ask again; the fake reads both at
 * request time, so a new value acts like news from the relay. A command takes two steps: its POST
 * stores the result in `answers` under the request id, and a later GET fetches it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import { relayNodes } from '../http/relayNodes.ts'
import { MultiNodeController } from '../multiNodeController.ts'
import { ScriptedRelay } from '../scriptedRelay.ts'

const workspaceIds = [1, 2, 3].map((digit) => `0b6c2f1e-5d3a-4c7b-9e21-8f4a6d2c1b9${digit}`)
/**
 * A row as the relay lists it; `more` comes last, so it can override any field, such as the
 * generation.
 */
const workspace = (place: number, more: object = {}) => {
  const workspaceId = workspaceIds[place]!
  return { workspaceId, hostDeviceId: `cloud-${workspaceId}`, generation: 1, state: 'ready', ...more }
}
const identity = (place: number, generation = 1) =>
  ({ kind: 'cloud-nimbra', ...workspaceOf(place), generation }) as const
const workspaceOf = (place: number) => ({
  workspaceId: workspaceIds[place]!,
  hostDeviceId: `cloud-${workspaceIds[place]}`,
})

interface Command {
  id: string
  method: string
  params: Record<string, unknown>
}

/** What the relay lists, and what each cloud host answers; an error stands for a lost one. */
let list: object[]
let info: (workspaceId: string) => object | Error
let commands: Command[]
/**
 * The authorization header of each request in order of arrival, null where there was none.
 */
let tokens: (string | null)[]
/** Sends a notice of the host that was found last. */
let tell: (notice: object) => void
let ctl: MultiNodeController
let relay: ScriptedRelay

const listing = '/cloud/workspaces'
/**
 * Replies by path. The map outlives a test, so whoever sets the listing's reply has to delete it
 * again.
 */
const answers = new Map<string, () => Response | Promise<Response>>()

const cloud: typeof fetch = async (input, init) => {
  const { pathname, searchParams } = new URL(String(input))
  tokens.push(new Headers(init?.headers).get('authorization'))
  if (pathname === listing) return answers.get(listing)?.() ?? Response.json({ workspaces: list })
  if (pathname === '/cloud/rpc/notices') {
    // A look for notices stays open, as a long poll does, until its signal aborts. Only the one
    // that starts at 0 can be answered, through `tell`; a later one just waits.
    return new Promise((resolve, reject) => {
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason))
      if (searchParams.get('after') !== '0') return
      tell = (response) =>
        resolve(Response.json({ generation: 1, responses: [{ seq: 1, response }], nextSeq: 1 }))
    })
  }
  if (init?.method !== 'POST') return answers.get(pathname)?.() ?? new Response(null, { status: 404 })
  const { workspaceId, requestId, command } = JSON.parse(String(init.body))
  commands.push(command)
  // The result is settled when the command arrives, so side effects of `info` happen during the
  // POST. An Error still lets the POST succeed and shows only as a 502 when the answer is fetched.
  const result = command.method === 'system.info' ? info(workspaceId) : 'done'
  answers.set(`/cloud/rpc/${requestId}`, () => {
    if (result instanceof Error) return new Response(null, { status: 502 })
    const response = { id: command.id, ok: true, result }
    return Response.json({ responses: [{ seq: 1, response }], state: 'done', done: true, nextSeq: 1 })
  })
  return Response.json({ rpcId: requestId, requestId })
}

/**
 * The same user with another token is a renewed sign-in; another user is a change of account.
 */
const connect = (token = 't', user = 'mia') =>
  ctl.connectWithKey(relayNodes[0]!.ws, token, user, relay.key, 'm-1', 'key text')
/**
 * Cuts the six characters of "cloud-" off the device id, which leaves the workspace id, and gives
 * its place in `workspaceIds`: the first workspace, online, becomes [0, true].
 */
const found = async () =>
  (await ctl.cloudModuleHosts()).map(({ device, online }) => [workspaceIds.indexOf(device.slice(6)), online])

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  list = [workspace(0), workspace(1)]
  info = () => ({ cloudCode: 1 })
  commands = []
  tokens = []
  ctl = new MultiNodeController({ ...relay.adapters, fetch: cloud }, memoryKeyValue())
  connect()
  relay.greet()
})

// The second workspace belongs to the account and has to be found, so finding nothing at all
// doesn't pass for passing one over.
test.each([
  ['about to be deleted', { desiredState: 'deleted' }],
  ['deleted', { state: 'deleted' }],
  ["someone else's", { ownerAccountId: 'tom' }],
  ['at odds with its identity', { identity: identity(1) }],
  ['of a generation that is none', { generation: 0 }],
])('a workspace that is %s is passed over', async (_, more) => {
  ctl.account = 'mia'
  list = [workspace(0, more), workspace(2, { ownerAccountId: 'mia' })]
  expect(await found()).toEqual([[2, true]])
})

test('a host without modules is none; one that falls silent stays listed, offline', async () => {
  // A sessions delta alone is no module: the probe wants code, colleagues or assistant calls
  // before it makes a row.
  info = (id) => (id === workspaceIds[1] ? { cloudWorkspaceSessionsDelta: 1 } : { cloudCode: 1 })
  expect(await found()).toEqual([[0, true]])
  const { hostDeviceId } = identity(0)
  expect(ctl.owner(hostDeviceId).cloudTargets.has(hostDeviceId)).toBe(true)

  // Both hosts fail now, but only the first has a row from before, which is repeated as offline.
  info = () => new Error('silent')
  expect(await found()).toEqual([[0, false]])
  expect(() => ctl.owner(hostDeviceId)).toThrow('云 Nimbra 已离线')

  // With the first workspace off the list its row is pruned. The second never had one, so nothing
  // is found and the failure itself is reported.
  list = [workspace(1)]
  await expect(ctl.cloudModuleHosts()).rejects.toThrow('暂时无法连接云 Nimbra')
})

test('one without modules can be opened, one that rests is still listed, and an outage changes neither', async () => {
  info = () => ({})
  // The state "error" makes the second workspace not ready: it is listed but never probed.
  list = [workspace(0, { name: ' 书房 ' }), workspace(1, { state: 'error' })]
  expect(await found()).toEqual([])
  const { hostDeviceId } = identity(0)
  const listed = () => [...(ctl.cloud.listed?.values() ?? [])].map(({ name, ready }) => [name, ready])
  const openable = () => ctl.cloud.hosts.map(({ device, online }) => [device, online])
  ctl.selectHost(hostDeviceId)
  expect(ctl.host).toBe(hostDeviceId)
  const scope = ctl.cloudScope(identity(0))
  await expect(scope.command('sessions.list')).resolves.toBe('done')
  info = () => new Error('silent')
  // The failed probe returns before it touches `plain`, so the assistant stays openable although
  // the search as a whole fails.
  await expect(found()).rejects.toThrow()
  expect(scope.boundCloudCurrent).toBe(true)
  expect([listed(), openable()]).toEqual([
    [
      ['书房', true],
      [undefined, false],
    ],
    [[hostDeviceId, true]],
  ])
  // Once it offers a module, the assistant moves from the plain ones to the registered targets.
  // That ends the view opened before, while the host remains openable.
  info = () => ({ cloudCode: 1 })
  expect(await found()).toEqual([[0, true]])
  expect([scope.boundCloudCurrent, openable()]).toEqual([false, [[hostDeviceId, true]]])
})

test('one that was selected and lost has to be selected again once it is back', async () => {
  const { hostDeviceId } = identity(0)
  await found()
  ctl.selectHost(hostDeviceId)
  expect(ctl.host).toBe(hostDeviceId)
  // As after an outage that the notices didn't outlive.
  ctl.owner(hostDeviceId).removeCloudTarget(hostDeviceId)
  // Removing a target also clears the selection if it pointed there; registering the target anew
  // doesn't bring it back.
  expect(ctl.host).toBeUndefined()
  await found()
  expect(ctl.host).toBeUndefined()
  commands = []
  ctl.selectHost(hostDeviceId)
  expect(ctl.host).toBe(hostDeviceId)
  await vi.waitFor(() => expect(commands.map(({ method }) => method)).toContain('config.get'))
})

test('a view of one world sends every command there, until the workspace is replaced', async () => {
  const scope = await ctl.callScope(identity(0), 'code')
  await expect(scope.command('sessions.list', { world: 'workspace' })).resolves.toBe('done')
  // The scope's world wins over the one that the caller passed: "workspace" went in, "code"
  // arrives.
  expect(commands.at(-1)).toMatchObject({ method: 'sessions.list', params: { world: 'code' } })
  expect(() => scope.owner('laptop')).toThrow('云 Nimbra 不能访问电脑')

  // Generation 2 under the same device id is another assistant: the target of generation 1 is
  // pruned, and identities of generation 1 are refused from then on.
  list = [workspace(0, { generation: 2 })]
  await ctl.cloudModuleHosts()
  await expect(scope.command('sessions.list')).rejects.toThrow('云 Nimbra 身份已变化')
  await expect(ctl.callScope(identity(0), 'code')).rejects.toThrow('云 Nimbra 身份已变化')
  await expect(ctl.callScope(identity(0, 2), 'code')).resolves.toHaveProperty('boundCloudCurrent', true)
})

test('where the relay can’t tell for a moment which there are, what is under way with one goes on', async () => {
  const scope = await ctl.callScope(identity(0), 'code')
  // A 502 fails the look before its answer is taken over, so nothing is pruned and the target
  // stays registered.
  answers.set(listing, () => new Response(null, { status: 502 }))
  await expect(ctl.cloudModuleHosts()).rejects.toThrow('HTTP 502')
  answers.delete(listing)
  expect(scope.boundCloudCurrent).toBe(true)
})

test('one that is replaced while it tells what it offers is none', async () => {
  list = [workspace(0)]
  // The list changes while the probe is under way. When the flags arrive, generation 1 is no
  // longer the listed one, so they are discarded without counting as a failure, and the result is
  // empty instead of an error.
  info = () => {
    list = [workspace(0, { generation: 2 })]
    void ctl.cloud.look()
    return { cloudCode: 1 }
  }
  expect(await found()).toEqual([])
  expect(ctl.moduleIdentity(identity(0).hostDeviceId)).toBeUndefined()
})

test('everyone who asks at once gets one answer, and none after a new sign-in', async () => {
  await Promise.all([found(), found()])
  // Two workspaces are listed, so one shared search asks twice; two separate ones would have asked
  // four times.
  expect(commands.filter(({ method }) => method === 'system.info')).toHaveLength(2)

  const asked = ctl.cloudModuleHosts()
  const looked = ctl.cloud.look()
  connect('another token', 'leo')
  await expect(asked).rejects.toThrow('云 Nimbra 账号已变化')
  expect(ctl.moduleHosts).toEqual([])
  // Who only wants the list gets that of now.
  await looked
  expect(ctl.cloud.workspaces).toHaveLength(2)
  expect(await found()).toHaveLength(2)
})

test('a session that is refused while they are asked for leaves them offline, not gone', async () => {
  await found()
  let answerLate = (_: Response) => {}
  // Holds the first listing open until `answerLate` is called, so that newer looks can overtake
  // it.
  answers.set(
    listing,
    () =>
      new Promise((resolve) => {
        answerLate = resolve
      }),
  )
  const asked = found()
  answers.delete(listing)
  // This newer look is answered first, which would make a failure of the held one pass silently.
  // The 401 then clears the session and resets that count, so the held one still fails instead of
  // ending with an empty list.
  await ctl.cloud.look()
  answers.set(listing, () => new Response(null, { status: 401 }))
  await expect(ctl.cloud.look()).rejects.toThrow('HTTP 401')
  answers.delete(listing)
  answerLate(Response.json({ workspaces: list }))
  await expect(asked).rejects.toThrow('云 Nimbra 账号已变化')
  expect(ctl.moduleHosts.map(({ online }) => online)).toEqual([false, false])
})

test('whoever follows the controller hears at once that a view has come to its end', async () => {
  const states: boolean[] = []
  // The listener reads the scope inside the notification, so `states` shows what a follower sees
  // at that very moment and not what holds later.
  const follow = async () => {
    const scope = await ctl.callScope(identity(0), 'workspace')
    return ctl.changes.subscribe(() => states.push(scope.boundCloudCurrent))
  }
  const unfollow = await follow()
  info = () => new Error('silent')
  await ctl.cloudModuleHosts()
  expect(states.at(-1)).toBe(false)
  unfollow()

  info = () => ({ cloudCode: 1 })
  await follow()
  // Emptied so that the last entry can only stem from the new sign-in. Nothing is awaited between
  // `connect` and the check, so the notice has to come synchronously.
  states.length = 0
  connect('t', 'leo')
  expect(states.at(-1)).toBe(false)
})

test('what is under way outlives a renewed sign-in, and goes on with the token of its moment', async () => {
  const scope = await ctl.callScope(identity(0), 'code')
  // The first reply looked up is the one to the command's GET. The sign-in is renewed at that
  // point, so the 401 concerns a token that has been replaced and counts as a network failure, not
  // as the end of the session.
  const isRefused = vi.spyOn(answers, 'get').mockImplementationOnce(() => {
    connect('newer')
    return () => new Response(null, { status: 401 })
  })
  await expect(scope.command('sessions.list')).resolves.toBe('done')
  expect(isRefused).toHaveBeenCalled()
  expect(tokens.at(-1)).toBe('Bearer newer')
  // `answers` is shared by the tests, so the spy must not stay on it.
  isRefused.mockRestore()
})

test("a listener that fails doesn't cost the connection", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { hostDeviceId } = identity(0)
  const heard = vi.fn(() => {
    throw new Error('broken')
  })
  // `tell` reaches the host found last; with a single workspace that is surely this one.
  list = [workspace(0)]
  await found()
  const client = ctl.owner(hostDeviceId)
  client.host = hostDeviceId
  client.onQueueChanged = heard
  tell({ id: '__queue__', event: {} })
  await vi.waitFor(() => expect(heard).toHaveBeenCalled())
  // A target is removed when its notices fail. Waiting here gives such a removal time to happen
  // before the identity is checked.
  await settled()
  expect(ctl.moduleIdentity(hostDeviceId)).toEqual(identity(0))
})
