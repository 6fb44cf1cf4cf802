/*
 * Follows a phone call the assistant makes for the user, from the proposal to the record that is
 * left after a reload. The sandbox plays the person called, so each stage on the screen is set off
 * by an order from the test, and the orders must come in the sequence of a real call.
 */
import { Conversation } from './Conversation.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

test('the assistant phones somebody once the user agrees, and tells what came of it', async ({
  app,
  sandbox,
  account,
}) => {
  const order = (action: string, more: object = {}) =>
    sandbox.control({ action, account: account.username, ...more })
  // Keeps the people called from acting by themselves; the test picks up, asks and hangs up for
  // them.
  order('callees', { awake: false })
  await signIn(app, account, { remember: true })
  const chat = await new Conversation(app).open()
  await chat.sayFirst('打电话')
  const proposal = app.getByRole('dialog', { name: '要替你打这通电话吗？' })
  await expect(proposal.getByText('0571-87654321')).toBeVisible()
  await expect(proposal.getByText(/AI助理，想订两束花/)).toBeVisible()
  // Nothing may ring before the user agrees, so there is no call to pick up yet.
  expect(() => order('pickUp')).toThrow('there is no such call')

  const press = proposal.getByRole('button', { name: '拨打' })
  // A trial click waits until the button can be pressed without pressing it, so that both clicks
  // of the double click count.
  await press.click({ trial: true })
  await press.dblclick()
  await expect(chat.text('拨号中…')).toBeVisible()
  order('pickUp')
  await expect(chat.text('通话中')).toBeVisible()

  // Whoever asks on the phone waits for a minute.
  sandbox.world.clock.speed = 1
  order('expire')
  order('calleeAsks', { question: '什么颜色？' })
  const question = chat.message('AI 正在电话里等你的回答')
  await question.getByRole('textbox', { name: '回答' }).fill('白色')
  await question.getByRole('button', { name: '回答', exact: true }).click()
  await expect(chat.text('已转给电话里的 AI 「白色」')).toBeVisible()
  await expect(app.getByRole('log')).toContainText('白色')
  order('calleeHangsUp')
  // A second call, started by the double click, would still be there to hang up.
  expect(() => order('calleeHangsUp')).toThrow('there is no such call')
  await expect(chat.text('通话结果')).toBeVisible()
  await expect(chat.text('已打完')).toBeVisible()

  await reloadSignedIn(app)
  await expect(chat.text('已打完')).toBeVisible()
  // After the call the transcript is folded away and has to be opened from the details.
  await expect(app.getByRole('log')).toBeHidden()
  await app.getByRole('button', { name: /查看详情 · 通话记录/ }).click()
  await expect(app.getByRole('list', { name: '通话记录' })).toContainText('白色')
})
