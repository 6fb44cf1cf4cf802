/*
 * Drives a MultiNodeController over scripted sockets for two relay regions, and in the last group
 * over a scripted cloud transport as well. Before each test a new relay and a new controller with
 * its own store are made. connect opens a socket per region, greet then takes one of them through
 * its opening frames, and the tests read the merged state or the frames that were sent. connect
 * has to come before greet, which looks for a socket that already exists. Work that involves
 * sealed payloads or the clock is asynchronous and is waited for before it is checked.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import { CloudRpcTransport } from './cloud/transport.ts'
import { relayNodes } from './http/relayNodes.ts'
import { MultiNodeController } from './multiNodeController.ts'
import { computer, ScriptedRelay, type ScriptedSocket } from './scriptedRelay.ts'
import type { HostRow } from './socket/frames.ts'

/**
 * This relies on the order of relayNodes: 'cn' first, 'intl' second.
 */
const [cnUrl, intlUrl] = relayNodes.map((node) => node.ws) as [string, string]
const workspaceId = '0b6c2f1e-5d3a-4c7b-9e21-8f4a6d2c1b90'
/**
 * Each call makes a new object, so targets are compared by value. The 'cloud-' prefix matters, as
 * the controller tells assistants from computers by it.
 */
const identity = (generation = 2) =>
  ({ kind: 'cloud-nimbra', workspaceId, hostDeviceId: `cloud-${workspaceId}`, generation }) as const

let relay: ScriptedRelay
let ctl: MultiNodeController
let store: ReturnType<typeof memoryKeyValue>

/**
 * The newest socket is taken because signing in again opens further ones to the same address. The
 * address is matched by its beginning, as a query follows it.
 */
const socketOf = (url: string) =>
  relay.sockets.findLast((socket) => socket.url.startsWith(url)) as ScriptedSocket
/**
 * Without hosts an empty list is still delivered, so the region has answered and is not merely
 * silent.
 */
const greet = (url: string, ...hosts: HostRow[]) => {
  socketOf(url).open()
  socketOf(url).deliver({ t: 'ready', account: 'mia' })
  socketOf(url).deliver({ t: 'hosts', hosts })
}
/**
 * The key is handed over directly, so nothing is fetched and the sockets exist as soon as this
 * returns.
 */
const connect = (url = cnUrl, token = 't') =>
  ctl.connectWithKey(url, token, 'Mia', relay.key, 'm-1', 'key text')

/**
 * The preference has to be in the store beforehand, since the constructor reads it. A test may
 * call this again: the controller it replaces has not connected yet.
 */
function create(preference?: string) {
  store = memoryKeyValue(preference ? { 'tovra.node': preference } : {})
  ctl = new MultiNodeController(relay.adapters, store)
}

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  create()
})

describe('regions', () => {
  // A stored region beats the address of the sign-in. 'eu' is no known region, so it counts as no
  // choice and the address decides.
  test.each([
    [undefined, cnUrl, 'cn'],
    [undefined, intlUrl, 'intl'],
    ['cn', intlUrl, 'cn'],
    ['intl', cnUrl, 'intl'],
    ['eu', cnUrl, 'cn'],
  ])('with the stored choice %s, a sign-in at %s makes %s the first', (stored, url, primary) => {
    create(stored)
    connect(url)
    expect(ctl.primaryNode).toBe(primary)
    // Both regions are connected whichever is first, in the order of relayNodes.
    expect(relay.sockets.map((socket) => socket.url.split('/?')[0])).toEqual([cnUrl, intlUrl])
  })

  test('each computer belongs to the region that has it online', async () => {
    connect()
    const [both, laptop, old] = ['both', 'laptop', 'old'].map((name) => computer(name))
    // 'cloud-x' is listed by the relay too, yet must not turn up among the computers below.
    greet(cnUrl, both!, { ...laptop!, online: false }, { ...old!, online: false }, computer('cloud-x'))
    greet(intlUrl, both!, laptop!, { ...old!, online: false })
    expect(['both', 'laptop', 'old'].map(ctl.nodeOf)).toEqual(['cn', 'intl', 'cn'])
    expect(ctl.hosts.map((row) => `${row.device} ${row.online}`)).toEqual([
      'both true',
      'laptop true',
      'old false',
    ])

    // Nobody answers this command; the test looks only at which socket carried it, and the catch
    // keeps a late failure from counting as unhandled.
    void ctl.command('system.info', {}, undefined, 'laptop').catch(() => {})
    await vi.waitFor(() => expect(socketOf(intlUrl).sent.some((frame) => frame.host === 'laptop')).toBe(true))
    // The catalog needs a region that has the computer online. 'old' is off in both, so the
    // command fails instead of falling back to the primary.
    await expect(ctl.command('skills.storeCatalog', {}, undefined, 'old')).rejects.toThrow('所选电脑已离线')

    // Both regions list 'old'; had just one been told, the merged list would still show it.
    ctl.forgetHost('old')
    expect(ctl.hosts.map(({ device }) => device)).toEqual(['both', 'laptop'])
  })

  test('how a computer reads aloud counts, whichever region it is on', async () => {
    connect()
    greet(cnUrl)
    greet(intlUrl, computer('laptop'))
    ctl.selectHost('laptop')
    const event = { ttsVoice: 'warm', ttsPlaybackRate: 1.5 }
    const payload = await relay.seal({ id: '__config__', event })
    socketOf(intlUrl).deliver({ t: 'from-host', host: 'laptop', payload })
    await vi.waitFor(() => expect([ctl.ttsVoice, ctl.ttsPlaybackRate]).toEqual(['warm', 1.5]))
  })

  // 'laptop' and 'gone' are both unknown while intl is silent, so neither is sent. Once intl has
  // listed its computers, 'laptop' goes there, and 'gone', listed nowhere, falls to the primary
  // region cn. The 60 second timeout outlasts the 10 seconds that the clock moves on.
  test('an order waits until it is known where its computer is, but not for a region that can’t be reached', async () => {
    connect()
    greet(cnUrl)
    const ordered = (url: string) =>
      socketOf(url).sent.flatMap(({ t, host }) => (t === 'to-host' ? [host] : []))
    for (const device of ['laptop', 'gone'])
      void ctl.command('system.info', {}, 60_000, device).catch(() => {})
    // Pending work is given its chance first, so that an empty list means held back and not just
    // late.
    await settled()
    expect(ordered(cnUrl)).toEqual([])
    socketOf(intlUrl).open()
    socketOf(intlUrl).deliver({ t: 'ready', account: 'mia' })
    socketOf(intlUrl).deliver({ t: 'hosts', hosts: [computer('laptop')] })
    await vi.waitFor(() => expect([ordered(cnUrl), ordered(intlUrl)]).toEqual([['gone'], ['laptop']]))
    socketOf(intlUrl).cut()
    await relay.clock.advance(5000)
    void ctl.command('system.info', {}, 60_000, 'new').catch(() => {})
    await relay.clock.advance(5000)
    await vi.waitFor(() => expect(ordered(cnUrl)).toEqual(['gone', 'new']))
  })

  test('a selected computer that moves to the other region has to be selected there', async () => {
    connect()
    greet(cnUrl, computer('laptop'))
    greet(intlUrl)
    ctl.selectHost('laptop')
    expect(ctl.host).toBe('laptop')
    socketOf(cnUrl).deliver({ t: 'hosts', hosts: [computer('laptop', { online: false })] })
    socketOf(intlUrl).deliver({ t: 'hosts', hosts: [computer('laptop')] })
    // The selection still names 'laptop', but its owner is now the intl controller, which has no
    // selected host, so the getter answers undefined.
    expect(ctl.host).toBeUndefined()

    const runs: unknown[] = []
    ctl.onRun((notice) => runs.push(notice.runId))
    ctl.selectHost('laptop')
    expect(ctl.host).toBe('laptop')
    // A run notice over intl shows that selecting again reached that region's controller, not just
    // the shared state.
    const payload = await relay.seal({ id: '__run__', event: { kind: 'start', runId: 'r1', sessionId: 's' } })
    socketOf(intlUrl).deliver({ t: 'from-host', host: 'laptop', payload })
    await vi.waitFor(() => expect(runs).toEqual(['r1']))
  })

  // Before cn answers, 'laptop' has no region and falls to the primary, cn, which isn't online:
  // hence 'no link' although the combined status is 'online'.
  test('a computer is within reach only over its own region', () => {
    connect()
    greet(intlUrl)
    expect(ctl.status).toBe('online')
    expect(ctl.reachOf('laptop')).toBe('no link')
    greet(cnUrl, computer('laptop'), computer('old', { online: false }))
    expect(['laptop', 'old'].map((device) => ctl.reachOf(device))).toEqual(['there', 'away'])
    socketOf(cnUrl).cut()
    expect(ctl.reachOf('laptop')).toBe('no link')
  })

  test('a computer that left a region which can’t be reached is asked over its new one', () => {
    connect()
    greet(cnUrl, computer('laptop'))
    greet(intlUrl)
    socketOf(cnUrl).cut()
    socketOf(intlUrl).deliver({ t: 'hosts', hosts: [computer('laptop')] })
    expect([ctl.nodeOf('laptop'), ctl.reachOf('laptop')]).toEqual(['intl', 'there'])
  })

  // cn keeps an offline row for 'laptop'. Once intl reports it off as well, the merged row may
  // come from either region, so the rename must have reached both.
  test('a new name stays when a computer that has moved to the other region is off', () => {
    connect()
    const laptop = computer('laptop')
    greet(cnUrl, { ...laptop, online: false })
    greet(intlUrl, laptop)
    ctl.renameHost('laptop', 'Studio')
    socketOf(intlUrl).deliver({ t: 'hosts', hosts: [{ ...laptop, name: 'Studio', online: false }] })
    expect(ctl.hosts.map(({ name }) => name)).toEqual(['Studio'])
  })

  test('one status for all, told when it changes', () => {
    connect()
    const told: string[] = []
    ctl.onStatus((status) => told.push(status))
    greet(cnUrl)
    greet(intlUrl)
    socketOf(cnUrl).cut()
    // 'online' is told once: the second greeting and the cut leave the combined status as it was.
    // imStatus follows cn alone and is offline.
    expect([told, ctl.status, ctl.imStatus]).toEqual([['online'], 'online', 'offline'])
    socketOf(intlUrl).deliver({ t: 'error', code: 'password_changed' })
    expect([ctl.status, ctl.authProblem]).toEqual(['disconnected', 'password_changed'])
  })

  // 'b' comes from the region that isn't first, 'c' from the one that no longer is, and 'e' after
  // the listener has stopped, which leaves 'a' and 'd'.
  test('messaging is heard from the first region only, and moves with it', async () => {
    connect()
    greet(cnUrl)
    greet(intlUrl)
    const heard: unknown[] = []
    const stop = ctl.onIm((event) => heard.push(event.id))
    const push = (url: string, id: string) => socketOf(url).deliver({ t: 'im', event: 'message', id })
    push(cnUrl, 'a')
    push(intlUrl, 'b')
    await ctl.setPreferredNode('intl')
    push(cnUrl, 'c')
    push(intlUrl, 'd')
    stop()
    push(intlUrl, 'e')
    await settled()
    expect([heard, store.get('tovra.node')]).toEqual([['a', 'd'], 'intl'])
  })

  test('a region chosen while the fastest is still looked for stays chosen', async () => {
    // The promise's executor runs at once, so answer is the real resolver before anyone calls it.
    let answer = () => {}
    const intlAnswers = new Promise<Response>((resolve) => {
      answer = () => resolve(Response.json({}))
    })
    vi.stubGlobal('fetch', (url: string) =>
      url.startsWith('https://intl') ? intlAnswers : Promise.reject(new TypeError('lost')),
    )
    // Not awaited, because the probe stays open until answer is called. By then 'cn' is the
    // preference, and the late result for intl must not replace it.
    const automatic = ctl.setPreferredNode()
    await ctl.setPreferredNode('cn')
    answer()
    await automatic
    // Restored ahead of the assertion, so that a failing one doesn't leave the stub to later
    // tests.
    vi.unstubAllGlobals()
    expect(ctl.primaryNode).toBe('cn')
  })

  test('signing out leaves listeners and the chosen region for the next sign-in', async () => {
    await ctl.setPreferredNode('intl')
    const runs: unknown[] = []
    ctl.onRun((notice) => runs.push(notice.runId))
    connect()
    greet(intlUrl, computer('laptop'))
    ctl.host = 'laptop'
    ctl.close()
    expect([ctl.status, ctl.host, ctl.hosts, ctl.primaryNode, ctl.httpAuth()]).toEqual([
      'disconnected',
      undefined,
      [],
      'intl',
      null,
    ])
    // The sign-in uses the cn address, yet intl stays first because close keeps the preference.
    // The run listener was added once, before the first sign-in; the host has to be set anew.
    connect()
    greet(intlUrl, computer('laptop'))
    ctl.host = 'laptop'
    const payload = await relay.seal({ id: '__run__', event: { kind: 'start', runId: 'r1', sessionId: 's' } })
    socketOf(intlUrl).deliver({ t: 'from-host', host: 'laptop', payload })
    await vi.waitFor(() => expect(runs).toEqual(['r1']))
  })
})

describe('a cloud assistant', () => {
  const commands: { method: string; params: Record<string, unknown> }[] = []
  // Plays the cloud side: a POST notes which command belongs to a request id, and the first poll
  // for that id reports it done.
  const transport = (generation = 2) => {
    const posts = new Map<string, string>()
    return new CloudRpcTransport(identity(generation), async (path, method, body, signal) => {
      if (path.startsWith('/cloud/rpc/notices')) {
        // The wait for notices stays open until it is aborted; an immediate answer could set off
        // the next request without end.
        return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
      }
      if (method === 'POST') {
        const { requestId, command } = JSON.parse(body ?? '')
        commands.push(command)
        posts.set(requestId, command.id)
        return { rpcId: requestId, requestId }
      }
      // For '/cloud/rpc/abc?x=1' the fourth part is 'abc?x=1', and cutting the query leaves the id
      // 'abc'.
      const id = posts.get(path.split('/')[3]!.split('?')[0]!)
      return {
        responses: [{ seq: 1, response: { id, ok: true, result: 'done' } }],
        state: 'done',
        done: true,
        nextSeq: 1,
      }
    })
  }

  beforeEach(() => {
    // The array is shared by the group, so it is emptied in place before each test.
    commands.length = 0
    connect()
    greet(cnUrl, computer('laptop'))
  })

  test('answers through its own view, which reaches nothing else', async () => {
    expect(() => ctl.cloudScope(identity())).toThrow('云 Nimbra 尚未注册')
    ctl.registerCloudTarget(identity(), transport())
    const scope = ctl.cloudScope(identity())
    await expect(scope.command('sessions.list', { limit: 5 })).resolves.toBe('done')
    // The caller passed only a limit; the world was added on the way by the scoped view.
    expect(commands[0]).toMatchObject({ method: 'sessions.list', params: { limit: 5, world: 'workspace' } })
    await expect(scope.personaGet()).resolves.toBe('done')
    expect([scope.host, scope.hosts.length, scope.status, ctl.hosts.length]).toEqual([
      identity().hostDeviceId,
      1,
      'online',
      1,
    ])
    expect(() => scope.owner('laptop')).toThrow('云 Nimbra 不能访问电脑')
    expect(() => scope.selectHost('laptop')).toThrow('云 Nimbra 不能切换为电脑')
    expect(scope.httpAuth()).toEqual(ctl.httpAuth())
  })

  // The view is bound to the identity, not to the transport: registering generation 2 again keeps
  // it valid, generation 3 ends it and takes the old target's place.
  test('a new generation ends the old view, a new transport does not', async () => {
    ctl.registerCloudTarget(identity(), transport())
    const scope = ctl.cloudScope(identity())
    ctl.registerCloudTarget(identity(), transport())
    expect(scope.boundCloudCurrent).toBe(true)
    ctl.registerCloudTarget(identity(3), transport(3))
    expect(scope.boundCloudCurrent).toBe(false)
    // The async wrapper turns an error thrown straight away into a rejection, so the check holds
    // either way.
    await expect(async () => scope.command('sessions.list')).rejects.toThrow('云 Nimbra 身份已变化')
    expect(ctl.cloudAssistTargets).toEqual([identity(3)])
  })

  test('outlives the relay, and goes with the account', async () => {
    ctl.registerCloudTarget(identity(), transport())
    // Commands to the assistant travel over its own transport, so losing the relay socket doesn't
    // stop them.
    socketOf(cnUrl).cut()
    await expect(ctl.cloudScope(identity()).command('sessions.list')).resolves.toBe('done')
    ctl.close()
    expect(ctl.cloudAssistTargets).toEqual([])
    const { hostDeviceId } = identity()
    // After sign-out a cloud id must fail rather than fall back to the primary region, as an
    // unknown computer would.
    expect(() => ctl.owner(hostDeviceId)).toThrow('云 Nimbra 尚未注册')
    const asked = ctl.skillsListPackages({ world: 'workspace' }, hostDeviceId)
    await expect(asked).rejects.toThrow('云 Nimbra 尚未注册')
  })
})
