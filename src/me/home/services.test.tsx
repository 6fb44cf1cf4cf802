/*
 * Checks which organisation the approvals row opens, by rendering the work group against a test
 * office and reading the rooms that a click has opened.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { testOffice } from '#oa/testOffice.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { openRooms } from '#ui/rooms.ts'
import { MeSectionGroups } from '../sections/MeSectionGroups.tsx'
import { useWorkGroup } from './services.tsx'

const Work = ({ ctl }: { ctl: MultiNodeController }) => (
  <MeSectionGroups groups={[useWorkGroup({ ctl, onOpen: () => {} })]} />
)

// Each row gives the marks of o1, the primary organisation, then those of o2, then the expected
// target. In the second, o1 wins although o2 has more waiting and is listed first.
test.each([
  ['some wait', {}, { todo: 1 }, 'o2'],
  ['the user usually is, if some wait there too', { todo: 1 }, { todo: 2 }, 'o1'],
  ['some went on', {}, { mineUpdated: 1 }, 'o2'],
])('approvals open at the organisation where %s', async (_, usual, other, org) => {
  const orgs = [
    { id: 'o2', ...other },
    { id: 'o1', ...usual },
  ]
  const { ctl } = testOffice({}, { 'GET /app/oa/orgs': { orgs, primaryOrg: 'o1' } })
  await render(<Work ctl={ctl} />)
  // The name must hold a digit or the text of the dot, so the click waits until the organisations
  // have loaded.
  await page.getByRole('button', { name: /^组织审批.*(\d|有新进展)/ }).click()
  expect(openRooms.snapshot().open).toEqual([{ room: 'office', view: 'inbox', target: { org } }])
})
