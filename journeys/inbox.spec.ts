/*
 * Settles an assistant's request away from its conversation, in the inbox that the 代码 tab offers.
 * Both tests wait until the request is in the conversation before they change tabs, so that the
 * inbox has its one item to count. In the first the answer is given there and its effect is found
 * in the chat; in the second another device answers while the details are open.
 */
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'

test('what an assistant waits for is answered from another tab', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('权限')
  await expect(signedIn.getByRole('region', { name: '删除文件夹' })).toBeVisible()
  await signedIn.getByRole('navigation').getByRole('button', { name: '代码' }).click()
  await signedIn.getByRole('button', { name: '待处理，1 项' }).click()
  const inbox = signedIn.getByRole('dialog')
  await inbox
    .getByRole('listitem')
    .getByRole('button', { name: /需要操作确认/ })
    .click()
  const allow = inbox.getByRole('button', { name: '允许一次' })
  await allow.click({ trial: true })
  await allow.click()
  // This sentence also appears when another device has answered, so the chat is checked afterwards
  // for what the permission led to.
  await expect(inbox.getByText('这条请求已经结束，各端无需再回答。')).toBeVisible()
  await inbox.getByRole('button', { name: '关闭' }).click()
  await expect(chat.text(/删掉了，腾出/)).toBeVisible()
})

test('a question that another device answered first says so', async ({ signedIn, sandbox, account }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('提问')
  await expect(signedIn.getByRole('button', { name: '跳过' })).toBeVisible()
  await signedIn.getByRole('navigation').getByRole('button', { name: '代码' }).click()
  await signedIn.getByRole('button', { name: '待处理，1 项' }).click()
  const inbox = signedIn.getByRole('dialog')
  await inbox
    .getByRole('listitem')
    .getByRole('button', { name: /需要你回答/ })
    .click()
  // The details have to be open before the other device answers, or the item might leave the list
  // before it is tapped.
  await expect(inbox.getByRole('button', { name: '取消这次请求' })).toBeVisible()
  sandbox.control({ action: 'answerElsewhere', account: account.username, device: 'pc-studio' })
  await expect(inbox.getByText('这条请求已经结束，各端无需再回答。')).toBeVisible()
})
