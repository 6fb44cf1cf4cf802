/*
 * Runs the paged list against a fake relay whose ids and times are plain descending numbers, so a
 * gap or a duplicate shows at once.
 */
import { expect, test } from 'vitest'
import type { Asker } from '#relay/http/SignedIn.ts'
import { MomentNotices } from './MomentNotices.ts'

const notice = (at: number) => ({ id: `${at}`, actor: 'lin', momentId: 'm', createdAt: at, seen: true })

test('a like that comes while earlier ones load stays, and those are still there afterwards', async () => {
  let newest = 120
  const ask = async (_: string, path: string) => {
    const before = Number(new URL(path, 'https://relay').searchParams.get('before') ?? newest + 1)
    // Before 121 gives 120 to 71; before 21 gives only 20 rows, a short last page.
    const items = Array.from({ length: Math.min(50, before - 1) }, (__, at) => notice(before - 1 - at))
    return { ok: { items }, status: 200 }
  }
  const news = { markNoticesSeen() {}, onChanged: () => () => {} }
  const notices = new MomentNotices({ ask } as unknown as Asker, news)
  const shown = () => notices.snapshot().rows.map(({ createdAt }) => createdAt)
  await notices.refresh()
  // Started before newest changes, so it asks for 70 to 21 while the refresh brings 121 to 72.
  const loading = notices.loadMore()
  newest = 121
  await Promise.all([notices.refresh(), loading])
  // 121 down to 21 is 101 rows.
  expect([shown()[0], shown().length, notices.snapshot().more]).toEqual([121, 101, true])
  await notices.loadMore()
  newest = 122
  await notices.refresh()
  expect(shown()).toEqual(Array.from({ length: 122 }, (_, at) => 122 - at))
  expect(notices.snapshot().more).toBe(false)
})
