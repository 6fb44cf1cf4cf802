import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { type BriefingRequest, fetchCallBriefing } from './callBriefing.ts'

const facts = { own: 1, omitted: 2, unreadable: 0 }
const reply = {
  v: 1,
  background: '爱喝茶',
  history: [
    { role: 'user', text: 'a' },
    { role: 'assistant', text: 'b' },
  ],
  facts,
}

async function asked(request: Partial<BriefingRequest>) {
  const lines: string[] = []
  const clock = new ManualClock()
  const fetch = vi.fn(async (): Promise<unknown> => reply)
  const outcome = fetchCallBriefing({
    cloud: false,
    cloudCalls: false,
    capable: false,
    timeoutMs: 3000,
    fetch,
    clock,
    log: (line) => lines.push(line),
    ...request,
  })
  await clock.advance(3000)
  const settled = await outcome
  expect(clock.pending).toBe(0)
  expect(lines).toHaveLength(1)
  return { outcome: settled, line: lines[0], isFetched: fetch.mock.calls.length > 0 }
}

const never = () => new Promise<never>(() => {})
const refuse = async () => {
  throw new Error('no\n token=abc')
}

test.each<[string, Partial<BriefingRequest>, object, string]>([
  [
    'in the cloud without its calls',
    { cloud: true, version: '9' },
    { version: '9', cloud: true },
    'v=9 cloud',
  ],
  ['too old to be asked', { version: ' 3.0.2 ' }, { version: '3.0.2' }, 'v=3.0.2'],
  [
    'unable',
    { version: '3.0.2', capabilities: async () => ({}) },
    { version: '3.0.2', capability: 'absent' },
    'v=3.0.2 cap=absent',
  ],
  ['unable to say so', { capabilities: refuse }, { capability: 'unread' }, 'v=unknown cap=unread'],
  ['slow to say so', { capabilities: never }, { capability: 'timeout' }, 'v=unknown cap=timeout'],
])('a computer that is %s is not asked for a briefing', async (_, request, outcome, line) =>
  expect(await asked(request)).toEqual({
    outcome: { kind: 'old-host', ...outcome },
    line: `[call-briefing] old-host ${line}`,
    isFetched: false,
  }),
)

test.each<[Partial<BriefingRequest>, string]>([
  [{ capable: true }, 'v=unknown'],
  [{ version: '3.0.3' }, 'v=3.0.3'],
  [{ cloud: true, cloudCalls: true }, 'v=unknown'],
  [{ capabilities: async () => ({ callBriefing: 1 }) }, 'v=unknown cap=1'],
])('one that can tell is asked: %o', async (request, line) => {
  const { outcome, line: logged } = await asked(request)
  expect(outcome).toMatchObject({ kind: 'host', briefing: { background: '爱喝茶' } })
  expect(logged).toBe(`[call-briefing] host ${line} own=1 omitted=2 unreadable=0 pairs=1`)
})

test.each<[BriefingRequest['fetch'], string, string]>([
  [never, 'timeout', ' ms=3000'],
  [async () => ({ ...reply, v: 2 }), 'invalid', ''],
  [refuse, 'error', ' cause="no token=[credential omitted]"'],
])('a briefing that fails is no failure of the call', async (fetch, reason, detail) =>
  expect(await asked({ capable: true, fetch })).toMatchObject({
    outcome: { kind: 'failed', reason },
    line: `[call-briefing] failed reason=${reason}${detail}`,
  }),
)

test('both questions share one wait', async () => {
  const clock = new ManualClock()
  const capabilities = () => new Promise((resolve) => clock.after(2000, () => resolve({ callBriefing: 1 })))
  const outcome = fetchCallBriefing({
    cloud: false,
    cloudCalls: false,
    capable: false,
    timeoutMs: 3000,
    capabilities,
    fetch: never,
    clock,
    log: () => {},
  })
  await clock.advance(3000)
  expect(await outcome).toEqual({ kind: 'failed', reason: 'timeout' })
})

test.each([
  [{ basis: 'recall', facts: { ...facts, recalled: 3 } }, ' basis=recall recalled=3'],
  [{ facts: { ...facts, identity: 'missing' } }, ' identity=missing'],
])('the log tells what the briefing is made of', async (fields, line) => {
  const { line: logged } = await asked({ capable: true, fetch: async () => ({ ...reply, ...fields }) })
  expect(logged).toBe(`[call-briefing] host v=unknown${line} own=1 omitted=2 unreadable=0 pairs=1`)
})
