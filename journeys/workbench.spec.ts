import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('a group’s workbench shows who is at work, and Back leads out of it step by step', async ({
  signedIn,
  account,
  sandbox,
}) => {
  test.slow()
  const { username } = account
  const { conv } = sandbox.control({ action: 'busyWorkbench', account: username }) as { conv: string }
  await new Messenger(signedIn).open(/门店月报/)
  await signedIn.getByRole('button', { name: '工作台', exact: true }).click()
  const bench = signedIn.getByRole('region', { name: '工作台', exact: true })
  await expect(bench.getByText('任务执行中')).toBeVisible()

  // Several things lie over one another, and close one by one.
  await bench.getByRole('button', { name: /^成果/ }).click()
  const drawer = signedIn.getByRole('dialog', { name: '工作台面板切换' })
  await drawer.getByText('门店客流周报').first().click()
  const result = signedIn.getByRole('article', { name: '成果详情' })
  await expect(result.getByRole('heading', { name: '门店客流周报' }).first()).toBeVisible()
  // The keys are there too, and reach nothing that lies beneath.
  await expect(signedIn.locator(':focus')).toContainText('成果详情')
  const newTask = bench.getByRole('button', { name: '记任务' })
  await newTask.focus()
  await expect(newTask).not.toBeFocused()
  await signedIn.keyboard.press('Escape')
  await expect(result).toBeHidden()
  await expect(bench.getByRole('button', { name: /^成果/ })).toBeFocused()
  await bench.getByRole('button', { name: '群成员' }).click()
  await expect(signedIn.getByRole('dialog', { name: '群成员' })).toBeVisible()
  await signedIn.keyboard.press('Escape')
  await expect(signedIn.getByRole('dialog', { name: '群成员' })).toBeHidden()

  // Whoever makes a space is in it, whatever the others do meanwhile, and so is what they add next.
  await bench.getByRole('button', { name: /^切换工作台/ }).click()
  await signedIn.getByRole('button', { name: '新建工作台' }).click()
  await signedIn.getByRole('textbox', { name: '在本群新建工作台' }).fill('周年庆')
  sandbox.control({ action: 'work', account: username, conv, op: 'finish' })
  await signedIn.getByRole('button', { name: '创建并进入' }).click()
  await expect(bench.getByRole('button', { name: '切换工作台：周年庆' })).toBeVisible()

  await signedIn.keyboard.press('Escape')
  await expect(signedIn.getByRole('textbox', { name: '发消息' })).toBeVisible()
  await signedIn.getByRole('button', { name: '工作台', exact: true }).click()
  await expect(bench.getByRole('button', { name: '切换工作台：周年庆' })).toBeVisible()
})

test('the hub finds the workbenches of all groups', async ({ signedIn, account, sandbox }) => {
  sandbox.control({ action: 'busyWorkbench', account: account.username })
  const messenger = new Messenger(signedIn)
  await messenger.tab('我的').click()
  await signedIn.getByRole('button', { name: /^工作台/ }).click()
  await signedIn.getByRole('searchbox', { name: '搜索群聊或工作台' }).fill('开新店')
  await signedIn.getByRole('button', { name: /开新店/ }).click()
  await expect(signedIn.getByRole('button', { name: '切换工作台：开新店' })).toBeVisible()
  await signedIn
    .getByRole('region', { name: '工作台', exact: true })
    .getByRole('button', { name: '返回' })
    .click()
  await signedIn.getByRole('region', { name: '门店月报' }).getByRole('button', { name: '去群聊' }).click()
  await expect(signedIn.getByRole('textbox', { name: '发消息' })).toBeVisible()
})
