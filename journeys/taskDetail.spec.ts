import { agreeToAi, expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const text = (name: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(name) })

test('a note to a task outlives an outage, arrives once with its files, and the colleague goes on', async ({
  signedIn,
  account,
  sandbox,
}) => {
  test.slow()
  const whose = { account: account.username }
  const { conv } = sandbox.control({ action: 'busyWorkbench', ...whose }) as { conv: string }
  sandbox.control({ action: 'holdWork', ...whose, conv, on: true })
  await new Messenger(signedIn).open(/门店月报/)
  await signedIn.getByRole('button', { name: '工作台', exact: true }).click()
  await signedIn.getByRole('button', { name: /^任务/ }).first().click()
  await signedIn.getByRole('button', { name: /写一封给供应商的邮件/ }).click()
  const task = signedIn.getByRole('article', { name: '任务详情' })
  await expect(task.getByText('待回复').first()).toBeVisible()
  await task.getByText('回复', { exact: true }).last().click()
  const field = task.getByRole('textbox', { name: '任务批注' })
  await field.fill('用中文，照附件写')
  const chooser = signedIn.waitForEvent('filechooser')
  await task.getByRole('button', { name: '添加附件' }).click()
  await (await chooser).setFiles([text('要点.txt'), text('地址.txt')])

  const send = task.getByRole('button', { name: '发送回复' })
  await signedIn.context().setOffline(true)
  await send.click()
  await agreeToAi(signedIn)
  await expect(task.getByRole('alert')).toBeVisible()
  await expect(field).toHaveValue('用中文，照附件写')
  await signedIn.context().setOffline(false)
  await send.click()

  const talk = task.getByRole('region', { name: '讨论与进度' })
  await expect(talk.getByText('用中文，照附件写')).toHaveCount(1)
  await expect(talk.getByRole('button', { name: /^打开文件/ })).toHaveCount(2)
  await expect(task.getByText('执行中').first()).toBeVisible()
  await expect(task.getByRole('button', { name: '补充' })).toBeVisible()

  // A word far above or below is found without scrolling.
  await task.getByRole('button', { name: '搜索讨论' }).click()
  await task.getByRole('searchbox', { name: '搜索讨论' }).fill('附件')
  await task.getByRole('list', { name: '匹配的讨论' }).getByRole('button').click()
  await expect(task.getByRole('search').getByText('1/1')).toBeVisible()
  await expect(talk.getByText('用中文，照附件写')).toBeInViewport()
})
