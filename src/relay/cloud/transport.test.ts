/*
 * Drives the transport and its parsers against a fake relay. The fake files each POST, gives a
 * receipt for it, and answers the GETs that follow with pages picked by the test. What counts is
 * which replies reach the handler, which error ends the call, and which commands were really
 * posted. Tests that go through retries or outages run on fake timers, because the transport waits
 * between its tries.
 */
import { describe, expect, test, vi } from 'vitest'
import { isLinkDownError } from '../errors.ts'
import { normalizeCloudCommand } from './normalize.ts'
import { CloudRpcTransport } from './transport.ts'
import {
  CloudHttpError,
  decodeCloudRpcBinary,
  type HostReply,
  NetworkFailure,
  parseCloudRpcResponse,
} from './wire.ts'

const workspaceId = '0b6c2f1e-5d3a-4c7b-9e21-8f4a6d2c1b90'
/**
 * The constructor wants the cloud- prefix and a generation of at least 1. Generation 2 is also
 * what the notice pages below must carry to be accepted.
 */
const identity = {
  kind: 'cloud-nimbra',
  workspaceId,
  hostDeviceId: `cloud-${workspaceId}`,
  generation: 2,
} as const

interface Sent {
  requestId: string
  command: { id: string; method: string; params: Record<string, unknown> }
}

type Page = Record<string, unknown>
/**
 * The transport demands that nextSeq equals the last sequence number it took, so that is the
 * default, and 0 for an empty page. The extra fields come last and can break the rule on purpose.
 */
const page = (responses: unknown[], more: Page = {}): Page => {
  const seqs = responses.map((item) => (item as { seq: number }).seq)
  return { responses, state: 'running', done: false, nextSeq: Math.max(0, ...seqs), ...more }
}

/** A cloud host that answers each command with the pages that the test gives for its method. */
function cloudHost(pages: (command: Sent['command'], asked: number) => Page | Error) {
  const posts: Sent[] = []
  const asked = new Map<string, number>()
  const request = vi.fn(async (path: string, method: string, body: string | undefined): Promise<unknown> => {
    if (method === 'POST') {
      const sent = JSON.parse(body ?? '') as Sent
      posts.push(sent)
      return { rpcId: `rpc/${posts.length}`, requestId: sent.requestId }
    }
    // The receipt id holds a slash, so it must arrive encoded: /cloud/rpc/rpc%2F1?after=0 gives
    // rpc%2F1 as its fourth part, then rpc/1, then 1, which is posts[0]. Without the encoding no
    // number would be found here.
    const at = Number(decodeURIComponent(path.split('/')[3]?.split('?')[0] ?? '').split('/')[1])
    const command = posts[at - 1]!.command
    const count = asked.get(path.split('?')[0]!) ?? 0
    asked.set(path.split('?')[0]!, count + 1)
    const answer = pages(command, count)
    if (answer instanceof Error) throw answer
    return answer
  })
  return { posts, request, transport: new CloudRpcTransport(identity, request) }
}

const config = (id: string) => ({ id, method: 'config.get', params: { world: 'workspace' } })
const ok = (id: string, result: unknown = { a: 1 }) => ({ seq: 1, response: { id, ok: true, result } })

async function collect(
  transport: CloudRpcTransport,
  command: Parameters<CloudRpcTransport['execute']>[0],
  signal?: AbortSignal,
) {
  const replies: HostReply[] = []
  await transport.execute(command, (reply) => replies.push(reply), undefined, signal)
  return replies
}

test('a stream is followed page by page; repeated answers and those after the end are not told', async () => {
  const event = (seq: number, text: string) => ({
    seq,
    response: { id: 'c1', event: { type: 'text-delta', text } },
  })
  // The first page moves the cursor to 1. The second repeats number 1, which is skipped, then
  // brings b and the end; number 4 is still read and moves the cursor, but is no longer handed on.
  const { transport } = cloudHost((_, asked) =>
    asked === 0
      ? page([event(1, 'a')])
      : page([
          event(1, 'a'),
          event(2, 'b'),
          { seq: 3, response: { id: 'c1', done: true } },
          event(4, 'late'),
        ]),
  )
  const run = { id: 'c1', method: 'agent.run', params: { world: 'workspace', sessionId: 'workspace-main' } }
  const replies = await collect(transport, run)
  expect(replies.map((reply) => (reply.event as { text: string })?.text ?? 'done')).toEqual([
    'a',
    'b',
    'done',
  ])
})

describe('what breaks the rules ends the call', () => {
  const event = { seq: 4, response: { id: 'c1', event: {} } }
  // Each page breaks a single rule. In the first, the last answer has number 4 while nextSeq says
  // 5, so an answer in between would be lost. The 1025 copies are one over the limit for a page,
  // and in the last, number 1 lies beyond nextSeq 0.
  test.each<[string, Page, string]>([
    ['a cursor that skips', page([event], { nextSeq: 5 }), '云 RPC 分页游标不匹配'],
    ['an unknown outcome', page([], { state: 'unknown' }), '云 RPC 执行结果未知，不会自动重放'],
    ['an end without an answer', page([], { done: true }), '云 RPC 已结束但缺少终止响应'],
    ['too many answers', page(Array(1025).fill(event)), '无效云 RPC 分页'],
    ['an answer to someone else', page([ok('c2')]), '云 RPC 响应编号不匹配'],
    ['bytes without a record', page([{ ...ok('c1', null), binaryBase64: 'AA==' }]), '云 RPC 二进制结果缺失'],
    ['a sequence number past the end', page([ok('c1')], { nextSeq: 0 }), '无效云 RPC 序号'],
  ])('%s', async (_, answer, text) => {
    const { transport, posts } = cloudHost(() => answer)
    await expect(collect(transport, { ...config('c1'), method: 'tasks.list' })).rejects.toThrow(text)
    expect(posts).toHaveLength(1)
  })
})

test('only a failed network is tried again, with the same request id', async () => {
  vi.useFakeTimers()
  const { transport, posts, request } = cloudHost(({ id }) => page([ok(id)]))
  const ids: string[] = []
  const lost = async (_: string, __: string, body?: string) => {
    ids.push((JSON.parse(body ?? '') as Sent).requestId)
    throw new NetworkFailure('lost')
  }
  // Two losses use up two of the three tries, and the third reaches the fake host. The lost tries
  // note their request ids themselves, as they never get into posts.
  request.mockImplementationOnce(lost).mockImplementationOnce(lost)
  const reply = collect(transport, config('c1'))
  await vi.advanceTimersByTimeAsync(800)
  expect((await reply)[0]).toMatchObject({ ok: true })
  expect(new Set([...ids, posts[0]?.requestId]).size).toBe(1)
  vi.useRealTimers()

  // One rejection is enough: if this error were retried, the second try would succeed and the call
  // would not reject.
  request.mockRejectedValueOnce(new Error('HTTP 500'))
  await expect(collect(transport, config('c2'))).rejects.toThrow('HTTP 500')
})

// The first two leave open whether the command arrived, so they come out as a link that went down.
// A 403 is a clear refusal and keeps its own error.
test.each<[string, Error, boolean]>([
  ['a lost network', new NetworkFailure('lost'), true],
  ['a relay in trouble', new CloudHttpError(502), true],
  ['a relay that refuses the command', new CloudHttpError(403), false],
])('after %s the host may have the command: %s', async (_, failure, mayHaveIt) => {
  vi.useFakeTimers()
  const { transport, request } = cloudHost(({ id }) => page([ok(id)]))
  request.mockImplementation(async () => {
    throw failure
  })
  const outcome = collect(transport, config('c1')).catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  expect(isLinkDownError(await outcome)).toBe(mayHaveIt)
})

test('what goes wrong once the host has a command is no refusal', async () => {
  // The POST succeeds and only the GET for the answers gets the 404. The same status on the POST
  // would have counted as a refusal.
  const { transport } = cloudHost(() => new CloudHttpError(404))
  await expect(collect(transport, config('c1'))).rejects.toSatisfy(isLinkDownError)
})

test('equal reads share one call until something may have changed', async () => {
  const { transport, posts } = cloudHost(({ id }) => page([ok(id)]))
  const given = new AbortController()
  const leaving = collect(transport, config('a'), given.signal)
  const staying = [
    collect(transport, config('b')),
    collect(transport, { ...config('c'), params: { world: 'workspace' } }),
  ]
  given.abort(new Error('gone'))
  await expect(leaving).rejects.toThrow('gone')
  expect((await Promise.all(staying)).map(([reply]) => reply?.id)).toEqual(['b', 'c'])
  expect(posts).toHaveLength(1)

  // The write makes the transport forget the read in progress, so the later read may not join the
  // early one. With the call from the first half that makes three reads and one write; a joined
  // read would leave only three posts.
  const early = collect(transport, config('d'))
  const write = collect(transport, { id: 'w', method: 'persona.save', params: { text: 'x' } })
  const later = collect(transport, config('e'))
  await Promise.all([early, write, later])
  expect(posts.map((post) => post.command.method)).toEqual([
    'config.get',
    'config.get',
    'persona.save',
    'config.get',
  ])
})

test('calls count only when their route answers', async () => {
  // The host claims calls in system.info, and the transport checks that with call.briefing. When
  // the briefing answers 0, the claim is taken out before the flags are built, and the flag for
  // code calls goes with it.
  const info = { cloudCode: 1, cloudCalls: 1, codeCalls: 1, sessionsDelta: 1 }
  const host = (confirmed: boolean) =>
    cloudHost(({ id, method }) =>
      page([ok(id, method === 'call.briefing' ? { cloudCalls: confirmed ? 1 : 0 } : { ...info })]),
    )
  const signal = new AbortController().signal
  await expect(host(true).transport.probeModules(signal)).resolves.toEqual({
    cloudCode: 1,
    cloudCalls: 1,
    cloudCodeCalls: 1,
    sessionsDelta: 1,
  })
  const { transport } = host(false)
  await expect(transport.probeModules(signal)).resolves.toEqual({ cloudCode: 1, sessionsDelta: 1 })
  const [reply] = await collect(transport, { id: 'i', method: 'system.info', params: {} })
  expect(reply?.result).not.toHaveProperty('cloudCalls')
})

test.each<[string, Page, string]>([
  [
    'another generation',
    { generation: 3, responses: [], nextSeq: 0 },
    '云 Nimbra 环境已更换，请重新领取身份',
  ],
  ['one without a number', { generation: 2, responses: [{}], nextSeq: 1 }, '无效云 RPC 通知序号'],
])('notices end with %s, and the transport with them', async (_, notices, text) => {
  const transport = new CloudRpcTransport(identity, async () => notices)
  await expect(transport.notices(() => {})).rejects.toThrow(text)
  await expect(collect(transport, config('c1'))).rejects.toThrow('云 Nimbra 连接已关闭')
})

test('a notice that this app does not know is passed over, and comes once', async () => {
  const run = { id: '__run__', event: { type: 'started' } }
  // In order: an id that is not on the list, another one without an event, a listed id without its
  // event, no object at all, and the single notice to be told. All five still move the cursor to
  // 5.
  const sent = [{ id: '__ws__', event: {} }, { id: '__later__', moved: 1 }, { id: '__run__' }, null, run]
  const cursors: (string | null)[] = []
  const transport = new CloudRpcTransport(identity, async (path) => {
    cursors.push(new URLSearchParams(path.split('?')[1]).get('after'))
    // Polling has no end of its own, so the second request closes the transport. Its page arrives
    // after the abort and is dropped, which is why the notice is heard once.
    if (cursors.length > 1) transport.close()
    return { generation: 2, nextSeq: 5, responses: sent.map((response, at) => ({ seq: at + 1, response })) }
  })
  const heard: unknown[] = []
  await expect(transport.notices((notice) => heard.push(notice))).rejects.toThrow('云 Nimbra 连接已关闭')
  expect({ cursors, heard }).toEqual({ cursors: ['0', '5'], heard: [run] })
})

test('an outage ends neither the notices nor the transport, and is told', async () => {
  vi.useFakeTimers()
  let failure: Error | undefined
  const transport = new CloudRpcTransport(identity, async () => {
    if (failure) throw failure
    return { generation: 2, responses: [], nextSeq: 0 }
  })
  const reach: boolean[] = []
  const ended = transport.notices(
    () => {},
    () => reach.push(transport.isReachable),
  )
  ended.catch(() => {})
  // Many looks fail within the 60 seconds, yet only the change is reported. The 5 seconds
  // afterwards outlast the longest wait of 4 seconds, so a look falls into the good time before
  // the next outage begins.
  for (const outage of [new NetworkFailure('lost'), new CloudHttpError(502)]) {
    failure = outage
    await vi.advanceTimersByTimeAsync(60_000)
    failure = undefined
    await vi.advanceTimersByTimeAsync(5000)
  }
  vi.useRealTimers()
  expect(reach).toEqual([false, true, false, true])
  transport.close()
})

describe('normalising a command', () => {
  const command = (method: string, params: Record<string, unknown> = {}) => ({ id: 'c1', method, params })
  test.each([
    [
      'a code command before any probe',
      command('sessions.list', { world: 'code' }),
      '云 Nimbra 尚未确认支持此模块',
    ],
    ['a session command without a world', command('sessions.list'), '必须明确指定会话世界'],
    [
      'skills of another world',
      command('skills.install', { source: 's', worlds: ['workspace', 'code'] }),
      '云 Nimbra 技能仅支持 Workspace',
    ],
    ['a phone', command('agent.run', { phoneDeviceId: 'p' }), '云 Nimbra 不支持手机控制'],
    ['an unknown method', command('host.maintenance'), '云 Nimbra 不支持此命令'],
    ['a colleague', command('colleagues.list'), '云 Nimbra 不支持此命令'],
    ['a call', command('call.lease', { world: 'workspace' }), '当前云宿主尚未提供通话功能'],
  ])('%s is refused', (_, sent, text) => expect(() => normalizeCloudCommand(sent)).toThrow(text))

  test('the world is filled in, and what the host does not know is left out', () => {
    expect(normalizeCloudCommand(command('agent.abort', { runId: 'r' })).params).toEqual({
      runId: 'r',
      world: 'workspace',
    })
    const get = command('sessions.get', {
      id: 'workspace-main',
      world: 'workspace',
      sync: {},
      lean: 1,
      tail: 80,
    })
    const sent = normalizeCloudCommand(get)
    expect(sent.params).toEqual({ id: 'workspace-main', world: 'workspace', tail: 80 })
    // Normalising twice must change nothing more, since a shared read is normalised before it is
    // joined and again when it is sent.
    expect(normalizeCloudCommand(sent)).toEqual(sent)
    expect(normalizeCloudCommand(get, { cloudWorkspaceSessionsDelta: 1 }).params).toEqual(get.params)
  })
})

// The three bad texts fail for different reasons: a length of 3 is no multiple of four, three
// padding signs are one too many, and padding may not stand in the middle.
test.each([
  ['QQ==', 1],
  ['', 0],
  ['QUI', undefined],
  ['Q===', undefined],
  ['Q=Q=', undefined],
])('base64 %j holds %s bytes', (text, length) => {
  if (length === undefined) expect(() => decodeCloudRpcBinary(text)).toThrow('无效云 RPC 二进制')
  else expect(decodeCloudRpcBinary(text)).toHaveLength(length)
})

// In order: a success without a result, an error that is no string, two kinds of answer at once,
// an empty id, an end that is not true, and no kind at all.
test.each([
  [{ id: 'a', ok: true }],
  [{ id: 'a', ok: false, error: {} }],
  [{ id: 'a', ok: true, result: 1, done: true }],
  [{ id: '', done: true }],
  [{ id: 'a', done: false }],
  [{ id: 'a' }],
])('%j is no answer', (value) => expect(() => parseCloudRpcResponse(value)).toThrow('无效云 RPC 响应'))
