/*
 * Renders the banner against a test office, sends it `att-notice` frames through `tellOa`, and
 * checks what can be read and what is announced. The visible text depends on the organisations, so
 * both tests wait for their store to load before a frame is sent.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { testOffice } from '#oa/testOffice.ts'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import type { OaEvent } from '#relay/socket/frames.ts'
import { announce } from '#ui/announce.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { AttendanceBanner } from './AttendanceBanner.tsx'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

const north = { id: 'o1', name: '南山咨询' }
const south = { id: 'o2', name: '云杉连锁' }

// Each row gives the organisations, the title that is sent and the text that must show. The second
// title already holds 南山咨询, so no name goes in front.
test.each([
  [
    'tells whoever works for two which one it means',
    [north, south],
    '该打上班卡了',
    '南山咨询 · 该打上班卡了',
  ],
  ['doesn’t repeat what it says itself', [north, south], '南山咨询该打卡了', '南山咨询该打卡了'],
  ['says nothing of the only one', [north], '该打上班卡了', '该打上班卡了'],
])('a reminder %s', async (_, orgs, title, shown) => {
  const { ctl, tellOa } = testOffice({}, { 'GET /app/oa/orgs': { orgs } })
  const page = await render(<AttendanceBanner ctl={ctl} />)
  const about = { org: 'o1', day: '2026-12-24', route: 'oa-att:o1:2026-12-24' }
  await expect.poll(() => oaOrgStoreFor(ctl).snapshot().loaded).toBe(true)
  tellOa({ t: 'oa', event: 'att-notice', kind: 'pre_in', title, body: '09:00 上班', ...about } as OaEvent)
  // `exact` makes a needless name in front of the title fail the test.
  await expect.element(page.getByText(shown, { exact: true })).toBeVisible()
})

test('a reminder that comes beneath a sheet is heard all the same', async () => {
  const { ctl, tellOa } = testOffice({}, { 'GET /app/oa/orgs': { orgs: [north] } })
  const banner = <AttendanceBanner ctl={ctl} />
  const page = await render(banner)
  const remind = (day: string) => {
    const about = { org: 'o1', day, route: `oa-att:o1:${day}` }
    const words = { title: '该打上班卡了', body: '09:00 上班' }
    tellOa({ t: 'oa', event: 'att-notice', kind: 'pre_in', ...words, ...about } as OaEvent)
  }
  await expect.poll(() => oaOrgStoreFor(ctl).snapshot().loaded).toBe(true)
  await page.rerender(
    <>
      {banner}
      <Sheet title="类型" close={closeWith(() => {})}>
        年假
      </Sheet>
    </>,
  )
  // Forgets what was announced up to here, so the list below holds the calls of this reminder
  // alone.
  vi.mocked(announce).mockClear()
  remind('2026-12-24')
  // Comparing the whole list also proves that it is announced just once, title and body parted by
  // a line break.
  await expect.poll(() => vi.mocked(announce).mock.calls).toEqual([['该打上班卡了\n09:00 上班']])
})
