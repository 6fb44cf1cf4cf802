import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { testOffice } from '../../testOffice.ts'
import { AttendanceGroupsScreen } from './AttendanceGroupsScreen.tsx'

afterEach(() => vi.unstubAllGlobals())

const settings = {
  statsSince: '2026-01-01',
  require: 'none',
  mobileOnly: false,
  remindEmployees: true,
  digestTo: [],
  ips: [],
  geo: null,
}

test('nothing is changed on the strength of people who are not there, or of what was saved over', async () => {
  const { organisation, path, replies } = testOffice({ members: [{ username: 'ann', memberId: 'm1' }] })
  const groups = `GET ${path}/attendance/groups`
  const members = [{ memberId: 'm1', username: 'ann', group: { id: 'default' }, exempt: true }]
  const detail = replies[`GET ${path}`]!
  Object.assign(replies, {
    [`GET ${path}`]: 503,
    [groups]: { groups: [{ id: 'default', isDefault: true }], members, settings },
    [`POST ${path}/attendance/roster`]: (body: unknown) => {
      expect(body).toMatchObject({ exemptMemberIds: ['m1'] })
      replies[groups] = 503
      return {}
    },
  })
  const page = await render(
    <AttendanceGroupsScreen
      organisation={organisation}
      admin
      day="2026-05-04"
      capabilities={{}}
      say={() => {}}
    />,
  )
  const roster = page.getByRole('button', { name: /^确认考勤名单/ })
  const retry = page.getByRole('button', { name: '重试' })
  await expect.element(retry).toBeVisible()
  await expect.element(roster).not.toBeInTheDocument()
  // The people are asked for again by themselves, too.
  retry.element().addEventListener('pointerdown', () => (replies[`GET ${path}`] = detail))
  await retry.click()
  await roster.click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect.element(retry).toBeVisible()
  // Out of reach until the new state is there.
  expect(roster.element().matches('[inert] *')).toBe(true)
})
