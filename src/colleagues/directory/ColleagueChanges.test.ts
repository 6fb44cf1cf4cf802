/*
 * Checks what ColleagueChanges tells the user after a pin, a deletion or a demotion, above all
 * when the relay's answer leaves the outcome open and the roster has to decide. setUp builds a
 * fake relay that records each request, so the tests can compare both the message and the exact
 * order of requests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { normalizeColleague } from '#people/roster/colleague.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ColleagueChanges } from './ColleagueChanges.ts'

beforeEach(() => void vi.stubGlobal('document', new EventTarget()))
afterEach(() => vi.unstubAllGlobals())

/**
 * The slash in the id shows that it is encoded in the path, as a%2Fb.
 */
const mia = normalizeColleague({ id: 'a/b', hostId: 'mac' })

/** The status with which the relay answers a change, whom it lists then, and what it was asked. */
function setUp(
  status: number,
  answer: () => Promise<unknown> = async () => undefined,
  colleagues: readonly object[] = [mia],
) {
  const asked: unknown[] = []
  vi.stubGlobal('fetch', async (url: string, { body, method }: RequestInit) => {
    // Keeps the method, the path without its query and, if there is one, the parsed body, so an
    // entry has two or three parts.
    asked.push([method, new URL(url).pathname, ...(body ? [JSON.parse(String(body))] : [])])
    // The chosen status applies to changes alone; the roster can always be read.
    return method === 'GET' ? Response.json({ colleagues }) : new Response(null, { status })
  })
  const command = vi.fn(answer)
  const ctl = {
    account: 'ann',
    username: 'ann',
    // Status 0 plays a user who isn't signed in; no request may go out then.
    httpAuth: () => (status ? { base: 'https://relay.example.org', token: 'token' } : null),
    command,
    changes: new Changes(),
    reachOf: () => 'there',
  } as unknown as MultiNodeController
  const hosts = [{ device: 'mac', name: 'Mac', online: true, version: '2.0.0' }]
  return { asked, command, changes: new ColleagueChanges(ctl, () => hosts) }
}

const roster = ['GET', '/app/colleagues']

// After a pin that was made the roster is read again. A 404 is a definite refusal, so it is told
// at once and the roster isn't asked.
test.each([
  ['a pin', 200, mia, [['PATCH', '/app/colleagues/a%2Fb', { pinned: true }], roster], undefined],
  [
    'a pin taken away',
    200,
    { ...mia, pinnedAt: 5 },
    [['PATCH', '/app/colleagues/a%2Fb', { pinned: false }], roster],
    undefined,
  ],
  [
    'a pin that the relay refuses',
    404,
    mia,
    [['PATCH', '/app/colleagues/a%2Fb', { pinned: true }]],
    /^置顶没成功/,
  ],
  ['a pin without a sign-in', 0, mia, [], '登录后才能做这件事'],
])('%s', async (_, status, colleague, requests, problem) => {
  const { asked, changes } = setUp(status)
  const told = await changes.togglePin(colleague)
  expect(told).toEqual(problem instanceof RegExp ? expect.stringMatching(problem) : problem)
  expect(asked).toEqual(requests)
})

// For a deletion 404 is as good as 204, even while the roster still lists her. After a 500 the
// roster decides: still listed means failed, no longer listed means done.
test.each([
  [204, [mia], undefined],
  [404, [mia], undefined],
  [500, [mia], expect.stringMatching(/^删除没成功/)],
  [500, [], undefined],
])('the answer %i to a deletion, when the roster has %j', async (status, left, problem) => {
  expect(await setUp(status, undefined, left).changes.remove(mia)).toEqual(problem)
})

// The same 500 both times; pinnedAt in the roster makes the difference.
test.each([
  [[mia], expect.stringMatching(/^置顶没成功/)],
  [[{ ...mia, pinnedAt: 5 }], undefined],
])('a pin whose answer got lost is told by the roster: %j', async (rows, problem) => {
  expect(await setUp(500, undefined, rows).changes.togglePin(mia)).toEqual(problem)
})

test('a computer says itself why it keeps a colleague, unless it is too old to know', async () => {
  const demote = (message: string) =>
    setUp(200, async () => {
      throw new Error(message)
    }).changes.demote(mia)
  // The computer's own words reach the user unchanged. An unknown method is replaced by advice
  // that names the computer and its version.
  expect(await demote('正在工作')).toBe('正在工作')
  expect(await demote('Unknown method: colleagues.demote')).toMatch(
    /^「Mac」\(v2.0.0\)上的 Pemberlo 版本太旧/,
  )
  // A demotion goes to the computer as a command, not to the relay as a request, so the one
  // request recorded is the roster being read afterwards.
  const { asked, changes, command } = setUp(200)
  expect(await changes.demote(mia)).toBeUndefined()
  expect([command.mock.calls, asked]).toEqual([
    [['colleagues.demote', { id: 'a/b' }, undefined, 'mac']],
    [roster],
  ])
})
