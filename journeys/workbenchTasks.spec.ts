/*
 * One journey through the workbench's tasks. It writes a task down with a file attached, assigns
 * it while adding it, and finds both in the task's details. Then it picks several tasks in the
 * drawer, leaves the picking with Escape, and starts again to hand two of them to one colleague.
 */
import { agreeToAi, expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('a task is written down and given away; several go to one colleague, and Back ends only that', async ({
  signedIn,
  account,
  sandbox,
}) => {
  test.slow()
  sandbox.control({ action: 'busyWorkbench', account: account.username })
  await new Messenger(signedIn).open(/门店月报/)
  await signedIn.getByRole('button', { name: '工作台', exact: true }).click()
  const bench = signedIn.getByRole('region', { name: '工作台', exact: true })
  const drawer = signedIn.getByRole('dialog', { name: '工作台面板切换' })
  const field = drawer.getByRole('textbox', { name: '新任务' })

  await bench.getByRole('button', { name: '记任务' }).click()
  await expect(field).toBeFocused()
  await field.fill('把周报发给何青')
  // The wait begins before the click, since a chooser that opens earlier would be missed.
  const choosing = signedIn.waitForEvent('filechooser')
  await drawer.getByRole('button', { name: '添加附件' }).click()
  const file = { name: '周报.txt', mimeType: 'text/plain', buffer: Buffer.from('周报') }
  await (await choosing).setFiles([file])
  // Without exact, this name would also match the button 添加附件.
  await drawer.getByRole('button', { name: '添加', exact: true }).click()
  const creation = signedIn.getByRole('dialog', { name: '添加任务' })
  await creation.getByRole('checkbox', { name: /小满/ }).check()
  await creation.getByRole('button', { name: '添加并指派' }).click()
  await agreeToAi(signedIn)
  const detail = bench.getByRole('article', { name: '任务详情' })
  await expect(detail.getByRole('heading', { name: '把周报发给何青' })).toBeVisible()
  await expect(detail.getByText('周报.txt')).toBeVisible()

  await detail.getByRole('button', { name: '返回' }).click()
  await bench.getByRole('button', { name: /^任务/ }).click()
  await expect(field).toHaveValue('')
  await drawer.getByRole('button', { name: '批量委派' }).click()
  await drawer.getByRole('checkbox', { name: /订下周的会议室/ }).click()
  // Escape ends only the picking: the drawer is still open and offers 批量委派 again.
  await signedIn.keyboard.press('Escape')
  await expect(drawer.getByRole('button', { name: '批量委派' })).toBeVisible()

  await drawer.getByRole('button', { name: '批量委派' }).click()
  // The first pick must have been forgotten. Had it stayed, this click would untick the task, and
  // the button below would count 1 instead of 2.
  await drawer.getByRole('checkbox', { name: /订下周的会议室/ }).click()
  await drawer.getByRole('checkbox', { name: /整理门店照片/ }).click()
  await drawer.getByRole('button', { name: '指定 AI 同事 (2)' }).click()
  const handOver = signedIn.getByRole('dialog', { name: '批量委派给 AI 同事' })
  await handOver.getByRole('radio', { name: /小满/ }).check()
  await handOver.getByRole('button', { name: '委派 2 项任务' }).click()
  await expect(handOver).toBeHidden()
  await expect(drawer.getByText('批次 2/2')).toBeVisible()
})
