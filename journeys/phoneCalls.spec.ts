import { Conversation } from './Conversation.ts'
import { expect, signIn, test } from './fixture.ts'

test('the assistant phones somebody once the user agrees, and tells what came of it', async ({
  app,
  sandbox,
  account,
}) => {
  const order = (action: string, more: object = {}) =>
    sandbox.control({ action, account: account.username, ...more })
  order('callees', { awake: false })
  await signIn(app, account, { remember: true })
  const chat = await new Conversation(app).open()
  await chat.sayFirst('打电话')
  const proposal = app.getByRole('dialog', { name: '要替你打这通电话吗？' })
  await expect(proposal.getByText('0571-87654321')).toBeVisible()
  await expect(proposal.getByText(/AI助理，想订两束花/)).toBeVisible()
  expect(() => order('pickUp')).toThrow('there is no such call')

  const press = proposal.getByRole('button', { name: '拨打' })
  await press.click({ trial: true })
  await press.dblclick()
  await expect(chat.text('拨号中…')).toBeVisible()
  order('pickUp')
  await expect(chat.text('通话中')).toBeVisible()

  order('expire')
  order('calleeAsks', { question: '什么颜色？' })
  await expect(chat.text('什么颜色？').first()).toBeVisible()
  order('calleeHangsUp')
  expect(() => order('calleeHangsUp')).toThrow('there is no such call')
  await expect(chat.text('通话结果')).toBeVisible()
})
