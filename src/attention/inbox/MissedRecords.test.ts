/*
 * Checks the paging of `MissedRecords` against a stubbed `fetch` that knows a fixed set of URLs.
 * Since `after` is part of each URL, a wrong cursor finds no page and its records go missing from
 * `told`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { MissedRecords } from './MissedRecords.ts'

afterEach(() => vi.unstubAllGlobals())

const record = (id: string) => ({ t: 'attention', attention: { host: 'pc', id, state: 'pending' } })

test('each relay is read page by page, from where its last good answer ended', async () => {
  // The first relay goes from 0 to 2 to 3 in one read; the page at 3 serves the second read. An
  // `undefined` page is answered with a 502.
  const pages: Record<string, object | undefined> = {
    'https://one/app/attentions?after=0&limit=100': {
      records: [record('a'), null],
      nextAfter: 2,
      hasMore: true,
    },
    'https://one/app/attentions?after=2&limit=100': { records: [record('b')], nextAfter: 3 },
    'https://one/app/attentions?after=3&limit=100': { records: [], nextAfter: 3 },
    'https://other/app/attentions?after=0&limit=100': undefined,
  }
  vi.stubGlobal('fetch', async (url: string, { headers }: { headers: { authorization: string } }) => {
    // Each token equals its relay's host name, so a token sent to the wrong relay fails here.
    expect(headers.authorization).toBe(`Bearer ${new URL(url).host}`)
    const page = pages[url]
    return page ? Response.json(page) : new Response('<html>', { status: 502 })
  })
  const told: string[] = []
  const sources = ['one', 'other'].map((token) => ({ base: `https://${token}`, token }))
  const missed = new MissedRecords(
    { account: 'ann', username: 'ann', attentionSources: () => sources },
    (records) => told.push(...records.map(({ item }) => item.id)),
  )
  await missed.read()
  expect(told).toEqual(['a', 'b'])
  // Still asked from 0, because the failed read left this relay's cursor where it was.
  pages['https://other/app/attentions?after=0&limit=100'] = { records: [record('c')], nextAfter: 1 }
  await missed.read()
  expect(told).toEqual(['a', 'b', 'c'])
})
