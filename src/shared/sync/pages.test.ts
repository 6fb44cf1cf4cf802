/*
 * Exercises Pages against a small fake server, and in the last two tests against fetches that are
 * answered by hand to put replies out of order. A refresh reads the top and joins it with the rows
 * already there, loadMore goes on below, a reload reads again as far as before, and retry repeats
 * what failed. What comes of it is read from the snapshot.
 */
import { expect, test } from 'vitest'
import { Pages } from './Pages.ts'

/** A server with numbered rows, newest first, three a page. */
function served(...numbers: number[]) {
  // While `trouble` isn't empty, fetch fails with it as the message.
  const server = { rows: numbers, trouble: '' }
  const kept: (readonly number[])[] = []
  const pages = new Pages<number, number>({
    idOf: (row) => row,
    fetch: async (below = Number.POSITIVE_INFINITY) => {
      if (server.trouble) throw new Error(server.trouble)
      // `below` is exclusive, and without it the reading starts at the top.
      const rest = server.rows.filter((row) => row < below)
      // `next` is the last row of this page and is there only if more rows follow: of 9 to 3 the
      // first page is 9, 8, 7 with `next` 7, and the page after it starts at 6.
      return { rows: rest.slice(0, 3), ...(rest.length > 3 && { next: rest[2]! }) }
    },
    keep: (rows) => kept.push(rows),
  })
  return { server, pages, kept, rows: () => pages.snapshot().rows }
}

test('it grows page by page; news comes on top, what was deleted goes, and nothing is twice', async () => {
  const { server, pages, kept, rows } = served(9, 8, 7, 6, 5, 4, 3)
  await pages.refresh()
  await pages.loadMore()
  expect([rows(), pages.snapshot().more]).toEqual([[9, 8, 7, 6, 5, 4], true])
  // 10 is new and 8 is deleted, so the first page is now 10, 9, 7. As it spans the place of 8,
  // that row must go, while 6, 5 and 4 below it stay.
  server.rows = [10, 9, 7, 6, 5, 4, 3]
  await pages.refresh()
  expect(rows()).toEqual([10, 9, 7, 6, 5, 4])
  await pages.loadMore()
  expect([rows(), pages.snapshot().more]).toEqual([[10, 9, 7, 6, 5, 4, 3], false])
  expect(kept.at(-1)).toEqual(rows())
})

test('rows that the first page no longer reaches make room, for between them others may be missing', async () => {
  const { server, pages, rows } = served(3, 2, 1)
  await pages.refresh()
  // The first page is now 9, 8, 7 and no longer touches 3, 2, 1. Keeping those would hide that 6,
  // 5 and 4 are missing between them.
  server.rows = [9, 8, 7, 6, 5, 4, 3, 2, 1]
  await pages.refresh()
  expect(rows()).toEqual([9, 8, 7])
  await pages.loadMore()
  await pages.loadMore()
  expect(rows()).toEqual(server.rows)
})

test('a reload reads as far as before, and what is gone from the middle goes', async () => {
  const { server, pages, rows } = served(7, 6, 5, 4, 3, 2, 1)
  await pages.refresh()
  await pages.loadMore()
  // The first page is now 7, 6, 3, which shows that 5 and 4 are gone; 2 stays from the page loaded
  // earlier.
  server.rows = [7, 6, 3, 2, 1]
  await pages.refresh()
  expect(rows()).toEqual([7, 6, 3, 2])
  // The change lies below the first page 7, 6, 4, so it takes the second one, 3 and 1, to learn
  // that 2 is gone.
  server.rows = [7, 6, 4, 3, 1]
  await pages.reload()
  expect([rows(), pages.snapshot().more]).toEqual([[7, 6, 4, 3, 1], false])
})

test('a reload still has the last row when new ones have pushed it down', async () => {
  const { server, pages, rows } = served(5, 4, 3, 2, 1)
  await pages.refresh()
  // With 6 on top the first page ends at 4, so reading as many pages as before would lose 3.
  server.rows = [6, 5, 4, 3, 2, 1]
  await pages.reload()
  expect(rows()).toContain(3)
})

test('a page that comes while all is read again stays', async () => {
  const { pages, rows } = served(7, 6, 5, 4, 3, 2, 1)
  await pages.refresh()
  await Promise.all([pages.loadMore(), pages.reload()])
  expect(rows()).toEqual([7, 6, 5, 4, 3, 2])
})

test('an error takes nothing away, and "again" asks for what didn’t come', async () => {
  const { server, pages, rows } = served(5, 4, 3, 2, 1)
  server.trouble = '连不上服务器'
  await pages.refresh()
  expect(pages.snapshot()).toMatchObject({ isLoaded: false, isLoading: false, error: '连不上服务器' })
  server.trouble = ''
  await pages.retry()
  server.trouble = '请求超时'
  await pages.loadMore()
  // The failed read was the one for the next page, so retry goes on below 3 and not from the top.
  expect(pages.snapshot()).toMatchObject({ rows: [5, 4, 3], error: '请求超时', isNextMissing: true })
  server.trouble = ''
  await pages.retry()
  expect([rows(), pages.snapshot().error]).toEqual([[5, 4, 3, 2, 1], ''])
})

test.each(['refresh', 'reload'] as const)(
  'after a failed %s, "again" reads what is new, not what is older',
  async (read) => {
    const { server, pages, rows } = served(5, 4, 3, 2, 1)
    await pages.refresh()
    server.rows = [6, 5, 4, 3, 2, 1]
    server.trouble = '请求超时'
    await pages[read]()
    server.trouble = ''
    await pages.loadMore()
    // Asking for older rows neither clears the error nor changes what retry will read, which is
    // the top with the new 6.
    expect(pages.snapshot()).toMatchObject({ error: '请求超时', isNextMissing: false })
    await pages.retry()
    expect([rows()[0], pages.snapshot().error]).toEqual([6, ''])
  },
)

test('a late answer to an earlier question changes nothing', async () => {
  const answers: ((rows: string[]) => void)[] = []
  const pages = new Pages<string>({
    idOf: (row) => row,
    fetch: () => new Promise((resolve) => answers.push((rows) => resolve({ rows }))),
  })
  const first = pages.refresh()
  const second = pages.restart()
  // The answers stand in the order of the questions, so the restart is answered before the refresh
  // that it overtook.
  answers[1]!(['new'])
  answers[0]!(['old'])
  await Promise.all([first, second])
  expect(pages.snapshot().rows).toEqual(['new'])
})

test('rows stay until another question is answered, and what was asked before it comes too late', async () => {
  const answers: ((rows: number[]) => void)[] = []
  const pages = new Pages<number, number>({
    idOf: (row) => row,
    fetch: () => new Promise((resolve) => answers.push((rows) => resolve({ rows, next: 1 }))),
  })
  const rows = () => pages.snapshot().rows
  const first = pages.refresh()
  answers[0]!([1, 2])
  await first
  const late = pages.loadMore()
  pages.askOther()
  expect([rows(), pages.snapshot().isLoaded]).toEqual([[1, 2], false])
  const other = pages.refresh()
  // The third question is the refresh after askOther; the second, from loadMore, is still open and
  // is answered last, when its 3 must not be added.
  answers[2]!([2, 7])
  await other
  answers[1]!([3])
  await late
  expect(rows()).toEqual([2, 7])
})
