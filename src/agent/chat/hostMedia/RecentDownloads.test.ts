/*
 * Takes the conditions for serving a download again and breaks them in turn, with a clock, a last
 * message and a set of copies that the test controls.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { RecentDownloads } from './RecentDownloads.ts'

test('what came a moment ago serves again, unless it has changed, gone or grown old', async () => {
  const clock = new ManualClock()
  const copies = new Set(['download-1/a.pdf'])
  let lastMessage = 'm1'
  const downloads = new RecentDownloads(
    () => clock.now(),
    () => lastMessage,
    async (path) => copies.has(path),
  )
  const found = {
    file: { kind: 'cache', path: 'download-1/a.pdf' } as const,
    name: 'a.pdf',
    mediaType: '',
    size: 5,
  }
  const find = (size: number | undefined = 5) => downloads.find('/a.pdf', async () => size)
  expect(await find()).toBeUndefined()
  downloads.keep('/a.pdf', found)
  expect(await find()).toMatchObject(found)
  // A miss drops nothing: after size 6 has failed, undefined falls back to the default of 5 and
  // finds the same entry.
  expect([await find(6), await find(undefined)]).toMatchObject([undefined, found])
  lastMessage = 'm2'
  expect(await find()).toBeUndefined()
  lastMessage = 'm1'
  copies.clear()
  expect(await find()).toBeUndefined()
  copies.add('download-1/a.pdf')
  // Exactly the limit, which already counts as too old.
  await clock.advance(10 * 60_000)
  expect(await find()).toBeUndefined()
})
