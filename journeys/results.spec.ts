import { chatNamed } from '../sandbox/services/messaging/orders.ts'
import { workbenchOf } from '../sandbox/services/workbench/state.ts'
import { buildResultShareLink } from '../src/shared/results/resultShare.ts'
import { expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('what was said in a group becomes a result: a message, its link, a part of it', async ({
  account,
  app,
  sandbox,
}) => {
  const { username } = account
  const { conv } = sandbox.control({
    action: 'group',
    account: username,
    title: '徒步',
    members: ['lin'],
  }) as { conv: string }
  const text = '集合地点改了 https://maps.example.cn/gate 早点到'
  const { seq } = sandbox.control({ action: 'message', account: username, from: 'lin', conv, text }) as {
    seq: number
  }
  await signIn(app, account)
  const chat = new Messenger(app)
  await chat.open(/徒步/)
  const results = () => {
    const { world } = sandbox
    const bench = workbenchOf(chatNamed(world, world.accounts.get(username.toLowerCase())!, conv))
    return bench.results.map(({ sourceSeq, versions }) => ({ sourceSeq, text: versions[0]!.text }))
  }

  await chat.message('集合地点').getByText('集合地点').click({ button: 'right' })
  await app.getByRole('button', { name: '加入成果' }).dblclick()
  await expect(app.getByText('已加入成果')).toBeVisible()
  expect(results()).toEqual([{ sourceSeq: seq, text }])

  await chat.message('集合地点').getByRole('link').first().click({ button: 'right' })
  await app.getByRole('dialog', { name: '消息操作' }).getByRole('button', { name: '更多' }).click()
  await app.getByRole('button', { name: '将链接加入成果' }).click()
  await expect.poll(() => results()[0]).toEqual({ sourceSeq: seq, text: 'https://maps.example.cn/gate' })

  await chat.message('集合地点').getByText('早点到').click({ button: 'right' })
  await app.getByRole('button', { name: '划词' }).click()
  await app.getByRole('group', { name: '选择文字' }).getByRole('button', { name: '加入成果' }).click()
  await expect.poll(results).toHaveLength(3)
  expect(text).toContain(results()[0]!.text)
})

test('a result of another group can be read without its keys', async ({ account, sandbox, signedIn }) => {
  const text = '照片在 https://files.example.cn/a.zip?token=9f2c41，密码见公告'
  const share = { resultId: 'r1', conv: 'g:elsewhere', kind: 'text', title: '门店照片', text } as const
  const link = buildResultShareLink({ ...share, groupName: '门店群' })
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: link })
  const chat = new Messenger(signedIn)
  await chat.open(/林夏/)
  await signedIn.getByRole('button', { name: '工作台成果：门店照片' }).click()
  const preview = signedIn.getByRole('dialog', { name: '门店照片' })
  await expect(preview).toContainText('照片在 files.example.cn，密码见公告')
  await expect(preview).toContainText('来自 门店群')
  await signedIn.keyboard.press('Escape')
  await expect(preview).toBeHidden()
})
