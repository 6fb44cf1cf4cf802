/*
 * Runs two phones side by side and checks what a friend can learn about the user. The private
 * remark is put into the sandbox's contacts before the sign-in; then the user mentions the friend
 * in a group, blocks him and writes to him once more. Typing notices are collected from the user's
 * own requests, first to show that they are sent and later that they have stopped.
 */
import { contactsOf } from '../sandbox/services/people/state.ts'
import { expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const lin = { username: 'lin', password: 'sandbox-lin' }
const remark = '欠钱不还'

test('a friend’s phone shows neither what the user calls them nor, once they are blocked, that the user is there', async ({
  app: page,
  sandbox,
  account,
  onAnotherPhone,
}) => {
  const me = contactsOf(sandbox.world.accounts.get(account.username.toLowerCase())!)
  me.remarks.set('lin', remark)
  const order = { account: account.username, title: '夜骑', members: ['lin', 'yuan'] }
  const { conv } = sandbox.control({ action: 'group', ...order }) as { conv: string }
  sandbox.control({ action: 'message', account: account.username, from: 'lin', conv, text: '带灯' })
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '周六去吗？' })
  const typing: string[] = []
  page.on('request', (request) => {
    if (request.url().endsWith('/app/im/typing')) typing.push(request.postData() ?? '')
  })
  await signIn(page, account)
  const [mine, his] = [new Messenger(page), new Messenger(await onAnotherPhone(lin))]
  await his.open(/^夜骑/)
  await mine.open(/^夜骑/)

  await mine.field.pressSequentially('灯带了 @')
  // The picker lists the friend under the private remark, but the message must carry his public
  // name.
  await page.getByRole('dialog').getByRole('button', { name: remark }).click()
  await mine.field.press('Enter')
  await expect(his.message('灯带了 @林夏')).toBeVisible()
  // A press of 600 ms on the picture puts a mention into the field, where a short click opens the
  // profile.
  await page.getByRole('button', { name: '查看资料' }).first().click({ delay: 600 })
  await mine.field.press('Enter')
  // Both messages hold the name: the one with words before it and the bare mention.
  await expect(his.message('@林夏')).toHaveCount(2)
  await expect(his.page.getByText(remark)).toHaveCount(0)
  // Proves that the listener does catch typing notices; without this the empty list at the end
  // would mean nothing.
  expect(typing).not.toEqual([])

  await mine.back()
  await mine.open(new RegExp(`^${remark}`))
  await page.getByRole('button', { name: '查看资料' }).first().click()
  await page.getByRole('button', { name: '拉黑' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '拉黑' }).click()
  await expect(page.getByText('已拉黑')).toBeVisible()
  await mine.back()
  // Emptied after the chat was left, so that notices from before the block are not counted.
  typing.length = 0
  await mine.open(new RegExp(`^${remark}`))
  await mine.say('到此为止')
  await his.back()
  await his.open(new RegExp(account.username, 'i'))
  await expect(his.message('到此为止')).toBeVisible()
  expect(typing).toEqual([])
  await his.say('别呀')
  await expect(his.page.getByText('对方拒收了你的消息')).toBeVisible()
  await expect(mine.message('别呀')).toHaveCount(0)
})
