/*
 * Checks GroupBook without a page, over a fetch that answers from a table. setUp builds the book
 * with two groups and records what was sent, so the tests can compare both the state on show and
 * the requests behind it. They cover trimming, replies without content, refusals, overlapping
 * calls and lost answers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { GroupBook } from './GroupBook.ts'

const design = { id: 'g1', name: '设计', position: 0, updatedAt: 0 }
const sales = { id: 'g2', name: '销售', position: 1, updatedAt: 0 }

// A bare EventTarget takes listeners on document but has no elements, which is enough without a
// browser.
beforeEach(() => void vi.stubGlobal('document', new EventTarget()))
afterEach(() => vi.unstubAllGlobals())

/** A book over a relay that answers from a table: a record, or the number of a refusal. */
function setUp(replies: Record<string, object | number>, chosen = '') {
  const asked: [request: string, body?: unknown][] = []
  vi.stubGlobal('fetch', async (url: string, { body, method }: RequestInit) => {
    const request = `${method} ${new URL(url).pathname}`
    // Reads are left out, because the book reloads the groups and the roster by itself; only
    // changes are compared.
    if (method !== 'GET') asked.push([request, body && JSON.parse(String(body))])
    // What isn't in the table fails with 500. A reload of the groups then changes nothing, so
    // tests without a GET entry see the book's own list.
    const reply = replies[request] ?? 500
    if (typeof reply !== 'number') return Response.json(reply)
    // A Response with status 204 must not have a body; the constructor throws if it gets one.
    return new Response(reply === 204 ? null : '{"error":"不行"}', { status: reply })
  })
  const ctl = {
    account: 'ann',
    username: 'ann',
    status: 'offline',
    httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
  } as unknown as MultiNodeController
  // The slash in the id shows that it is encoded in the path, as a%2Fb.
  return { asked, book: new GroupBook(ctl, 'a/b', [design, sales], chosen) }
}

const names = (book: GroupBook) => book.snapshot().groups.map(({ name }) => name)

test('a new group is chosen, also one that the relay had already', async () => {
  const { asked, book } = setUp({ 'POST /app/colleague-groups': { group: sales } })
  expect(await book.create('  ')).toBe(false)
  // The spaces are cut off before sending, and since g2 is already listed the list keeps its two
  // names.
  expect(await book.create(' 销售 ')).toBe(true)
  expect(book.snapshot()).toMatchObject({ chosen: 'g2', isBusy: false, error: '' })
  expect([names(book), asked]).toEqual([['设计', '销售'], [['POST /app/colleague-groups', { name: '销售' }]]])
})

test('a new name shows although the relay doesn’t repeat it; the same name isn’t sent', async () => {
  const { asked, book } = setUp({ 'PATCH /app/colleague-groups/g1': 204 })
  expect(await book.rename(design, ' 设计 ')).toBe(true)
  expect(asked).toEqual([])
  // The relay answers 204 with no group, so the name shown comes from what was typed.
  expect(await book.rename(design, '视觉')).toBe(true)
  expect(names(book)).toEqual(['视觉', '销售'])
})

test('who was in a deleted group is in none, and is saved so', async () => {
  const { asked, book } = setUp(
    {
      'GET /app/colleague-groups': 204,
      'POST /app/colleague-groups': {},
      'DELETE /app/colleague-groups/g1': {},
      'PATCH /app/colleagues/a%2Fb': {},
    },
    'g1',
  )
  // Not awaited on purpose: the next call has to arrive while this one is still running.
  const removing = book.remove(design)
  // The table would accept this group; it is the busy book that says no, and the list of requests
  // below has no POST.
  expect(await book.create('另一个')).toBe(false)
  expect(await removing).toBe(true)
  expect([names(book), book.snapshot().chosen]).toEqual([['销售'], ''])
  expect(await book.save()).toBe(true)
  expect(asked).toEqual([
    ['DELETE /app/colleague-groups/g1', undefined],
    ['PATCH /app/colleagues/a%2Fb', { groupId: '' }],
  ])
})

test.each([
  ['design', 'g1', true],
  ['no group', '', false],
])('a place whose answer got lost is told by the roster: they are in %s', async (_, groupId, isSaved) => {
  // The PATCH isn't in the table and fails with 500, so the roster decides. With g1 chosen, a row
  // in 'g1' means saved, and a row in '' brings back the error of the PATCH.
  const { book } = setUp({ 'GET /app/colleagues': { colleagues: [{ id: 'a/b', hostId: 'mac', groupId }] } })
  book.choose('g1')
  expect([await book.save(), book.snapshot().error]).toEqual([isSaved, isSaved ? '' : '不行'])
})

test('a refusal is told in the relay’s words and changes nothing', async () => {
  const { book } = setUp({ 'DELETE /app/colleague-groups/g1': 409 }, 'g1')
  // The group is still listed after the failure, so the refusal stands and the choice of g1 is
  // kept.
  expect(await book.remove(design)).toBe(false)
  expect(book.snapshot()).toMatchObject({ error: '不行', chosen: 'g1', isBusy: false })
  expect(names(book)).toEqual(['设计', '销售'])
})
