/*
 * Sends payslips from the manager's page and checks on the phones of the staff who gets to see
 * what. The first test goes from sending to recall with one colleague; the second has three people
 * of the same name, whom the payroll can't tell apart until each is bound to an account. The
 * phones are opened before anything is sent, so the slips have to arrive while the page is
 * showing.
 */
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
  // Two months are ready, but only the later one is expected to go out, which the check for
  // 2026-04 below relies on.
  for (const month of ['2026-04', '2026-05']) sandbox.control({ action: 'payroll', org, month })
  const theirs = await onAnotherPhone(colleague)
  await openPayslips(theirs)
  await expect(theirs.getByText('还没有发给你的工资条')).toBeVisible()

  await openPayslips(page)
  await page.getByRole('radio', { name: '发放管理' }).check()
  // A double click stands for an impatient thumb; it must still end in one report and one slip.
  await page.getByRole('button', { name: /^一键推送全部/ }).dblclick()
  await expect(page.getByText(/^已推送 \d 人/)).toBeVisible()
  const slip = theirs.getByRole('button', { name: /^2026-05/ })
  // The new slip unfolds without a tap.
  await expect(slip).toHaveAttribute('aria-expanded', 'true')
  await expect(theirs.getByRole('button', { name: /^2026-04/ })).toHaveCount(0)

  await button(page, '撤回').last().click()
  await page.getByRole('alertdialog').getByRole('button', { name: '撤回' }).click()
  await expect(slip).toHaveCount(0)
  await expect(theirs.getByText('还没有发给你的工资条')).toBeVisible()
})

test('of three people of one name each gets their own payslip, and nobody else waits for that', async ({
  account,
  onAnotherPhone,
  sandbox,
  signedIn: page,
}) => {
  const { org } = sandbox.control({ action: 'organisation', account: account.username, people: 6 }) as {
    org: string
  }
  const namesakes = ['staff3', 'staff4', 'staff5']
  // The same real name for all three, so a name from the payroll fits three accounts and decides
  // nothing.
  for (const staff of namesakes) sandbox.control({ action: 'employ', account: staff, org, realName: '王伟' })
  sandbox.control({ action: 'payroll', org, month: '2026-07' })
  const phoneOf = async (username: string) => {
    const theirs = await onAnotherPhone({ username, password: `sandbox-${username}` })
    await openPayslips(theirs)
    return theirs
  }
  // Promise.all keeps the order of the names, whichever phone is ready first. "staff4" gets no
  // phone, so its slip isn't looked at.
  const [other, first, last] = await Promise.all(['staff1', 'staff3', 'staff5'].map(phoneOf))

  await openPayslips(page)
  await page.getByRole('radio', { name: '发放管理' }).check()
  await page.getByRole('button', { name: /^一键推送全部/ }).click()
  // Those whose names are clear get their slips at once; the three in doubt are named and don't
  // hold up the rest.
  await expect(page.getByText('已推送 2 人 · 3 人没推出去:王伟、王伟、王伟')).toBeVisible()
  await expect(other!.getByRole('button', { name: /^2026-07/ })).toBeVisible()
  await expect(first!.getByRole('button', { name: /^2026-07/ })).toHaveCount(0)

  for (const staff of namesakes) {
    // The first row is the user's own, whose name nobody goes by.
    await button(page, '绑定').nth(1).click()
    await page
      .getByRole('dialog')
      .getByRole('button', { name: new RegExp(staff) })
      .click()
    await expect(page.getByText(`王伟(${staff})`)).toBeVisible()
  }
  await page.getByRole('button', { name: /^一键推送全部/ }).click()
  // The amounts differ, so a slip handed to the wrong namesake would be noticed.
  for (const [theirs, basePay] of [
    [first!, '13,350.00'],
    [last!, '14,250.00'],
  ] as const) {
    await expect(theirs.getByRole('button', { name: /^2026-07/ })).toHaveCount(1)
    // The slip is drawn inside a frame, which has to be entered before its text can be found.
    await expect(theirs.frameLocator('iframe').getByText(basePay, { exact: true }).first()).toBeVisible()
  }
})
