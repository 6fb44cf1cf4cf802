import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

async function openPayslips(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await page.getByRole('button', { name: /^组织 / }).click()
  await button(page, '工资条').click()
}

test('a payslip is seen by whom it is for, from its sending to its recall', async ({
  account,
  onAnotherPhone,
  sandbox,
  signedIn: page,
}) => {
  const colleague = sandbox.control({ action: 'account' }) as typeof account
  const founding = { action: 'organisation', account: account.username }
  const { org } = sandbox.control(founding) as { org: string }
  sandbox.control({ action: 'employ', account: colleague.username, org, realName: '夏禾' })
  for (const month of ['2026-04', '2026-05']) sandbox.control({ action: 'payroll', org, month })
  const theirs = await onAnotherPhone(colleague)
  await openPayslips(theirs)
  await expect(theirs.getByText('还没有发给你的工资条')).toBeVisible()

  await openPayslips(page)
  await page.getByRole('radio', { name: '发放管理' }).check()
  await page.getByRole('button', { name: /^一键推送全部/ }).dblclick()
  await expect(page.getByText(/^已推送 \d 人/)).toBeVisible()
  const slip = theirs.getByRole('button', { name: /^2026-05/ })
  await expect(slip).toHaveAttribute('aria-expanded', 'true')
  await expect(theirs.getByRole('button', { name: /^2026-04/ })).toHaveCount(0)

  await button(page, '撤回').last().click()
  await page.getByRole('alertdialog').getByRole('button', { name: '撤回' }).click()
  await expect(slip).toHaveCount(0)
  await expect(theirs.getByText('还没有发给你的工资条')).toBeVisible()
})
