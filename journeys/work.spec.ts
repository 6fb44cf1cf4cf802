import { assistantOf } from '../sandbox/assistant/assistantOf.ts'
import { Conversation } from './Conversation.ts'
import { expect, tapUntil, test } from './fixture.ts'

const studio = 'pc-studio'

test('a finger on the navigator finds a question from far back, and leads there', async ({
  signedIn,
  sandbox,
  account,
}) => {
  await sandbox.control({ action: 'past', account: account.username, device: studio, exchanges: 300 })
  const chat = await new Conversation(signedIn).open()
  await signedIn.getByRole('button', { name: '展开消息导航' }).click()
  const rail = signedIn.getByRole('group', { name: '消息导航' })
  const { x, y, height } = (await rail.boundingBox())!
  await signedIn.mouse.move(x + 16, y + height * 0.7)
  await signedIn.mouse.down()
  await expect(async () => {
    await signedIn.mouse.move(x + 16, y + height * 0.3)
    await signedIn.mouse.move(x + 16, y + 1)
    await expect(rail).toContainText('第 1 问', { timeout: 300 })
  }).toPass()
  await signedIn.mouse.up()
  await expect(chat.text(/^第 1 问$/)).toBeInViewport()
  await expect(chat.text(/^第 2 答$/)).toBeInViewport()
})

test('what goes on in the background is followed and stopped', async ({ signedIn, sandbox, account }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('后台')
  const { tasks } = assistantOf(sandbox.world.accounts.get(account.username)!.computerOf(studio)!)
  const isAtWork = () => tasks.list.rows.some(({ status }) => status === 'running')
  await expect.poll(isAtWork, { intervals: [50] }).toBe(true)
  const goOn = sandbox.world.clock.hold()
  await signedIn.getByRole('button', { name: '任务 1', exact: true }).click()
  const sheet = signedIn.getByRole('dialog', { name: '后台任务' })
  await expect(sheet).toContainText('整理 notes-app 的文档')
  await expect(sheet.getByRole('progressbar')).toBeVisible()
  await sheet.getByRole('button', { name: '取消' }).click()
  await expect(sheet).toContainText('当前没有后台任务')
  goOn()

  await sheet.getByRole('button', { name: /^npm start/ }).click()
  await expect(sheet).toContainText('notes-app listening on 3000')
  await sandbox.control({ action: 'online', account: account.username, device: studio, online: false })
  await expect(sheet).toContainText('电脑已离线')
  await sandbox.control({ action: 'online', account: account.username, device: studio, online: true })
  await expect(sheet).not.toContainText('电脑已离线')
  await tapUntil(sheet.getByRole('button', { name: '停止' }), sheet.getByText('运行中 0'))
})

test('several models deliberate before one of them answers with a page', async ({ signedIn }) => {
  await signedIn.getByRole('button', { name: /^Studio Mac/ }).click()
  await signedIn.getByRole('button', { name: /^projects\/website/ }).click()
  await signedIn.getByRole('button', { name: /^Home page headline/ }).click()
  const chat = new Conversation(signedIn)
  await signedIn.getByTitle('命令 / 图片 / 融合').click()
  await signedIn.getByText('融合商议', { exact: true }).click()
  const sheet = signedIn.getByRole('dialog', { name: 'Quorvane 融合商议' })
  await sheet.getByRole('switch').click()
  await sheet.getByRole('button', { name: /^玉衡 Large/ }).click()
  await expect(sheet).toContainText('至少选择 2 个模型才会生效。')
  await sheet
    .getByRole('button', { name: /^Lumen 4/ })
    .first()
    .click()
  await sheet.getByRole('button', { name: '关闭' }).click()

  await chat.sayFirst('小页面')
  const deliberation = signedIn.getByRole('button', { name: /^Quorvane 已达成共识/ })
  await deliberation.click()
  await expect(signedIn.getByRole('heading', { name: '最终共识' })).toBeVisible()
  await deliberation.click()
  await expect(
    signedIn.frameLocator('iframe').last().frameLocator('iframe').getByText('预读 · 35 ms'),
  ).toBeVisible()
  await expect(chat.text('最大的一步是加索引。')).toBeVisible()
})

test('the next message is suggested, and taken over by hand', async ({ signedIn }) => {
  await signedIn.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await signedIn.getByRole('button', { name: /^偏好/ }).click()
  await signedIn.getByRole('button', { name: /^聊天设置/ }).click()
  await signedIn.getByRole('switch', { name: /下一句建议/ }).click()
  await signedIn.getByRole('button', { name: '返回' }).click()
  await signedIn.getByRole('button', { name: '返回' }).click()
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('谢谢')
  await signedIn.getByRole('button', { name: '填入' }).click()
  await expect(chat.field).not.toHaveText('')
  await expect(signedIn.getByRole('button', { name: '填入' })).toBeHidden()
})
