/*
 * Plays the approval inbox with fixed sandbox people instead of the fresh account of the other
 * journeys. The first test brings two approvers to the same open confirmation on separate phones
 * and then lets them confirm one after the other, so that the second acts on a state that has
 * passed. The second test exports the records and holds the file against the number that the page
 * reports.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'

const person = (username: string) => ({ username, password: `sandbox-${username}` })

async function openInbox(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: /^组织审批/ }).click()
  await expect(page.getByRole('article').first()).toBeVisible()
}

test('two decide about a claim at once: one opinion counts, and the other reads why theirs doesn’t', async ({
  onAnotherPhone,
}) => {
  const [demo, zhou] = await Promise.all([onAnotherPhone(person('demo')), onAnotherPhone(person('zhou'))])
  await Promise.all([demo, zhou].map(openInbox))
  // The number is read on one phone and looked up on both, so that both approvers are sure to open
  // the same claim whatever the order of their lists.
  const number = (await demo.getByRole('article').getByText(/^BX-/).first().textContent())!
  const question = (page: Page) => page.getByRole('alertdialog')
  for (const page of [demo, zhou]) {
    await page.getByRole('article').filter({ hasText: number }).getByRole('button').first().click()
    await page.getByRole('textbox', { name: '审批意见(选填)' }).fill('发票齐全')
    // Changing the tab with an opinion half written raises a question. Cancelling it has to leave
    // the opinion in place, which the 发票齐全 at the end depends on.
    await page.getByRole('tab', { name: '我已审批' }).click()
    await question(page).getByRole('button', { name: '取消' }).click()
    await page.getByRole('button', { name: '同意', exact: true }).click()
    // Both confirmations must be open before either is answered. Otherwise the second phone could
    // learn of the decision early, and the conflict wouldn’t come about.
    await expect(question(page)).toBeVisible()
  }
  await question(demo).getByRole('button', { name: '确认' }).click()
  await expect(demo.getByText('已同意', { exact: true })).toBeVisible()
  await question(zhou).getByRole('button', { name: '确认' }).click()
  await expect(question(zhou)).toContainText('审批状态或权限已变化，请刷新后重试')
  await question(zhou).getByRole('button', { name: '取消' }).click()
  const claim = zhou.getByRole('article').filter({ hasText: number })
  await expect(claim).toContainText('已通过')
  // The assertion accepts just one matching list item, so it would also fail if both opinions had
  // been recorded.
  await expect(claim.getByRole('listitem')).toContainText('发票齐全')
})

test('an admin saves all approvals as one table', async ({ onAnotherPhone }) => {
  const demo = await onAnotherPhone(person('demo'))
  await openInbox(demo)
  await demo.getByRole('button', { name: '审批中心菜单' }).click()
  await demo.getByRole('button', { name: '全部单据' }).click()
  // Listening starts before the tap, since a download that begins earlier than the wait would be
  // missed.
  const saving = demo.waitForEvent('download')
  await demo.getByRole('button', { name: '导出 CSV' }).click()
  const file = await saving
  expect(file.suggestedFilename()).toBe('审批导出-all.csv')
  const lines = (await readFile(await file.path(), 'utf8')).split('\n')
  // One line isn’t counted as a record, so 61 lines have to read as 60 单. A line break at the end
  // of the file or within a cell would upset this sum.
  await expect(demo.getByText(`已导出 ${lines.length - 1} 单`)).toBeVisible()
  expect(lines.length).toBeGreaterThan(60)
})
