/*
 * Renders the quota panel in a browser against a test office and checks that the year of the
 * loaded list reaches the sheet for giving leave.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { testOffice } from '../../testOffice.ts'
import { LeaveQuotaPanel } from './LeaveQuotaPanel.tsx'

test('whoever gives leave in December sees for which year', async () => {
  const { organisation, path, replies } = testOffice({})
  // The year has to come with the list, as the sheet has no subtitle without it; an empty list is
  // enough to enable the button.
  replies[`GET ${path}/leave-quota`] = { unit: 'hours', year: 2026, quotas: [] }
  const page = await render(<LeaveQuotaPanel admin organisation={organisation} say={() => {}} />)
  await page.getByRole('button', { name: '配额度' }).click()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('2026年')
})
