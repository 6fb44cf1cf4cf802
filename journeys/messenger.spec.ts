import { readFile } from 'node:fs/promises'
import type { Sandbox } from '../sandbox/server.ts'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { landscape } from '../sandbox/services/moments/landscape.ts'
import { momentsOf } from '../sandbox/services/moments/Moments.ts'
import { expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const lin = { username: 'lin', password: 'sandbox-lin' }

function groupOf(sandbox: Sandbox, account: string, title: string) {
  const group = { action: 'group', account, title, members: ['lin', 'yuan'] }
  return (sandbox.control(group) as { conv: string }).conv
}

test('two friends write, quote, react and take back', async ({
  signedIn,
  onAnotherPhone,
  sandbox,
  account,
}) => {
  test.slow()
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '晚上吃什么' })
  const mine = new Messenger(signedIn)
  await mine.open(/林夏/)
  await mine.act('晚上吃什么', '引用')
  await mine.say('火锅')
  await expect(mine.message('火锅')).toContainText('晚上吃什么')

  const page = await onAnotherPhone(lin)
  const his = new Messenger(page)
  await his.open(new RegExp(account.username, 'i'))
  await his.say('太辣了')
  await expect(his.message('太辣了')).toBeVisible()
  await his.say('换一家')
  await expect(mine.message('换一家')).toBeVisible()
  const actions = signedIn.getByRole('dialog', { name: '消息操作' })
  await mine.message('太辣了').getByText('太辣了').click({ button: 'right' })
  await expect(actions).toBeVisible()
  await his.act('太辣了', '撤回', true)
  await expect(actions).toHaveCount(0)
  await expect(mine.message('太辣了')).toHaveCount(0)
  await page.getByRole('button', { name: '重新编辑' }).click()
  await expect(his.field).toHaveValue('太辣了')
  await his.say('少放辣')
  await expect(mine.message('少放辣')).toBeVisible()
})

test('several messages are chosen and deleted, and a search leads back to an old one', async ({
  signedIn: page,
  sandbox,
  account: { username },
}) => {
  const conv = groupOf(sandbox, username, '读书会')
  sandbox.control({ action: 'message', account: username, from: 'lin', conv, text: '第一章的问题' })
  sandbox.control({ action: 'messages', account: username, conv, count: 120 })
  for (const text of ['周五见', '周六见'])
    sandbox.control({ action: 'message', account: username, from: 'lin', conv, text })
  const chats = new Messenger(page)
  await chats.open(/读书会/)
  await chats.act('周五见', '多选', true)
  await chats.message('周六见').click()
  await page.getByRole('region', { name: '消息批量操作' }).getByRole('button', { name: '删除' }).click()
  await page
    .getByRole('alertdialog')
    .or(page.getByRole('dialog'))
    .getByRole('button', { name: '删除' })
    .click()
  await expect(chats.message('周五见')).toHaveCount(0)
  await expect(chats.message('周六见')).toHaveCount(0)
  await chats.back()

  await page.getByRole('searchbox').fill('第一章')
  await page
    .getByRole('button', { name: /读书会.*第一章|第一章的问题/ })
    .first()
    .click()
  await expect(chats.message('第一章的问题')).toBeVisible()
  await page.getByRole('button', { name: /回到最新消息/ }).click()
  await expect(chats.message('第一章的问题')).toHaveCount(0)
})

test('whoever reads on from what a search has found comes to the newest message, and goes on from there', async ({
  signedIn: page,
  sandbox,
  account: { username },
}) => {
  const conv = groupOf(sandbox, username, '读书会')
  const write = (text: string) =>
    sandbox.control({ action: 'message', account: username, from: 'lin', conv, text })
  write('第一章的问题')
  sandbox.control({ action: 'messages', account: username, conv, count: 160 })
  write('周五见')
  const chats = new Messenger(page)
  await chats.tab('聊天').click()
  await page.getByRole('searchbox').fill('第一章')
  await page
    .getByRole('button', { name: /读书会.*第一章|第一章的问题/ })
    .first()
    .click()
  await expect(chats.message('第一章的问题')).toBeInViewport()
  const box = (await chats.message('第一章的问题').boundingBox())!
  await page.mouse.move(box.x + 40, box.y + 10)
  // WebKit's driver scrolls by what a turn of the wheel has more than the last one.
  let turn = 0
  const readOn = () => {
    turn += 2000
    return page.mouse.wheel(0, turn)
  }
  await expect(async () => {
    await readOn()
    await expect(chats.message('周五见')).toBeInViewport({ timeout: 200 })
  }).toPass()
  const places = await chats.thread.evaluateAll((rows) => rows.map((row) => Number(row.dataset.seq)))
  expect(places).toEqual(Array.from(places, (_, at) => places[0]! + at))
  await expect(page.getByRole('button', { name: '回到最新消息' })).toHaveCount(0)
  await readOn()
  write('周六也行')
  await expect(chats.message('周六也行')).toBeInViewport()
})

test('a new group needs a name, and then opens', async ({ signedIn: page }) => {
  const chats = new Messenger(page)
  await chats.tab('聊天').click()
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '发起群聊' }).click()
  await page.getByRole('button', { name: '下一步' }).click()
  const sheet = page.getByRole('dialog', { name: '发起群聊' })
  await sheet.getByText('林夏').click()
  await sheet.getByRole('button', { name: /创建/ }).click()
  await expect(sheet.getByText('请设置群名')).toBeVisible()
  await sheet.getByRole('textbox', { name: '群名' }).fill('爬山去')
  await sheet.getByRole('button', { name: /创建/ }).click()
  await expect(page.getByRole('heading', { name: /爬山去/ })).toBeVisible()
  await chats.say('周六八点')
  await expect(chats.message('周六八点')).toBeVisible()
})

test('a moment is posted once over a cut line, and tells who liked it', async ({
  signedIn: page,
  sandbox,
  account: { username },
}) => {
  const chats = new Messenger(page)
  await chats.show('朋友圈')
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '发朋友圈' }).click()
  await page.getByRole('textbox').first().fill('山顶的风很大')
  sandbox.control({ action: 'cut', account: username, ms: 1500 })
  await page.getByRole('button', { name: '发表' }).click()
  await expect(page.getByText('山顶的风很大')).toHaveCount(1)
  const posts = () => momentsOf(sandbox.world).posts.filter(({ author }) => author === username.toLowerCase())
  await expect.poll(() => posts().length).toBe(1)
  await chats.show('会话')
  sandbox.control({ action: 'commentMoment', account: username, from: 'lin', text: '带我一个' })
  await chats.show('朋友圈')
  await page
    .getByRole('button', { name: /条新消息|互动/ })
    .first()
    .click()
  await expect(page.getByText('带我一个').last()).toBeVisible()
  expect(posts()).toHaveLength(1)
})

test('photos and words leave in their order', async ({ signedIn: page, sandbox, account: { username } }) => {
  const { conv } = sandbox.control({ action: 'message', account: username, from: 'lin', text: '照片呢' }) as {
    conv: string
  }
  const chats = new Messenger(page)
  await chats.open(/林夏/)
  await page.getByRole('button', { name: '更多', exact: true }).last().click()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('menuitem', { name: '相册', exact: true }).click()
  const photo = (name: string) => ({ name, mimeType: 'image/png', buffer: landscape(name.length) })
  await (await chooser).setFiles([photo('a.png'), photo('bb.png')])
  await chats.field.fill('山上拍的')
  await chats.field.press('Enter')
  await chats.field.fill('还有')
  const mine = () =>
    chatsOf(sandbox.world)
      .find(conv, sandbox.world.accounts.get(username.toLowerCase())!)!
      .messages.filter(({ sender }) => sender === username.toLowerCase())
      .map(({ body, type }) => (type === 'file' ? 'photo' : body))
  await expect.poll(mine).toEqual(['photo', 'photo', '山上拍的'])
  await expect(chats.field).toHaveValue('还有')
})

test('a new bot shows its token once, and another one ends it', async ({ signedIn: page, sandbox }) => {
  const chats = new Messenger(page)
  await chats.tab('聊天').click()
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '管理机器人' }).click()
  await page.getByRole('button', { name: '创建机器人' }).click()
  await page.getByPlaceholder(/给机器人起个名字/).fill('订单通知')
  await page.getByRole('button', { name: '创建', exact: true }).click()
  const shown = page.getByRole('dialog', { name: '机器人' }).getByText(/^pbt_/)
  const first = await shown.innerText()
  await page.getByRole('button', { name: /^订单通知/ }).click()
  await page.getByRole('button', { name: /^轮换 Token/ }).click()
  await expect(shown).not.toHaveText(first)
  expect(sandbox.world.tokens.check(first)).toMatchObject({ refused: 'auth' })
  expect(sandbox.world.tokens.check(await shown.innerText())).toHaveProperty('account')
  await page.getByRole('button', { name: '我已保存' }).click()
  await expect(page.getByText(/只显示这一次/)).toHaveCount(0)
  await expect(page.getByRole('button', { name: /订单通知/ })).toBeVisible()
  const kept = await page.evaluate(() => JSON.stringify(Object.entries(localStorage)))
  expect(kept).not.toContain('pbt_')
})

test('a chat is exported whole, and the messages of a blocked person fold', async ({
  signedIn: page,
  sandbox,
  account: { username },
}) => {
  const conv = groupOf(sandbox, username, '合唱团')
  sandbox.control({ action: 'messages', account: username, conv, count: 119 })
  sandbox.control({ action: 'message', account: username, from: 'lin', conv, text: '周三排练' })
  const chats = new Messenger(page)
  await chats.tab('聊天').click()
  await page
    .getByRole('button', { name: /合唱团/ })
    .first()
    .click({ button: 'right' })
  const download = page.waitForEvent('download')
  await page.getByRole('menuitem', { name: '导出聊天记录' }).click()
  const text = await readFile(await (await download).path(), 'utf8')
  expect(text.split('\n').filter((line) => /^\[|\d\d:\d\d/.test(line)).length).toBeGreaterThanOrEqual(120)
  expect(text.trimEnd()).toMatch(/周三排练$/)

  await chats.show('通讯录')
  await page.getByRole('button', { name: /林夏/ }).first().click()
  await page.getByRole('button', { name: '拉黑' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '拉黑' }).click()
  await expect(page.getByRole('heading', { name: '资料' })).toHaveCount(0)
  await chats.show('会话')
  await chats.open(/合唱团/)
  await expect(chats.message('周三排练')).toHaveCount(0)
  await expect(page.getByText('已屏蔽的消息').last()).toBeVisible()
})

test('whoever signs in next sees nothing of the one before', async ({ signedIn: page, sandbox, account }) => {
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '这是秘密' })
  const chats = new Messenger(page)
  await chats.open(/林夏/)
  await chats.field.fill('没写完的秘密')
  await chats.back()
  await chats.tab('我的').click()
  await page.getByRole('button', { name: '个人账号' }).click()
  await page.getByRole('button', { name: /退出登录/ }).click()
  const next = sandbox.control({ action: 'account' }) as typeof account
  await signIn(page, next)
  await chats.tab('聊天').click()
  await expect(page.getByText('文件传输助手')).toBeVisible()
  await expect(page.getByText(/秘密/)).toHaveCount(0)
  const kept = await page.evaluate(() => JSON.stringify(Object.entries(localStorage)))
  expect(kept).not.toContain('这是秘密')
})

test('a stranger is asked, accepts and gets a name that shows everywhere', async ({
  signedIn: page,
  onAnotherPhone,
  sandbox,
  account,
}) => {
  test.slow()
  const other = sandbox.control({ action: 'account' }) as { username: string; password: string }
  const theirs = await onAnotherPhone(other)
  await new Messenger(theirs).show('通讯录')

  const mine = new Messenger(page)
  await mine.show('通讯录')
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '添加好友' }).click()
  const sheet = page.getByRole('dialog', { name: '添加好友' })
  const ask = async (handle: string) => {
    await sheet.getByPlaceholder('用户名 / 手机号 / 邮箱').fill(handle)
    await sheet.getByRole('button', { name: '添加好友', exact: true }).click()
  }
  await ask('nobody-here')
  await expect(sheet.getByText('没有这个用户')).toBeVisible()
  await ask(other.username)
  await expect(sheet).toHaveCount(0)
  await theirs.getByRole('button', { name: '接受' }).click()
  await expect(theirs.getByRole('button', { name: new RegExp(account.username, 'i') })).toBeVisible()

  await page
    .getByRole('button', { name: new RegExp(other.username, 'i') })
    .first()
    .click()
  await expect(page.getByText('已是好友')).toBeVisible()
  await page.getByRole('button', { name: '备注', exact: true }).click()
  await page.getByLabel('备注名').fill('小书虫')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(page.getByRole('heading', { name: '小书虫' })).toBeVisible()
  await mine.back()
  await expect(page.getByRole('button', { name: /^小书虫/ })).toBeVisible()
})

test('a stranger reads the greeting, accepts, and reads what is written; a cleared chat opens empty', async ({
  signedIn: page,
  onAnotherPhone,
  sandbox,
}) => {
  test.slow()
  const other = sandbox.control({ action: 'account' }) as { username: string; password: string }
  const theirs = await onAnotherPhone(other)
  const them = new Messenger(theirs)
  await them.show('通讯录')
  await theirs.getByRole('searchbox').fill('nobody')
  await them.tab('我的').click()

  const mine = new Messenger(page)
  await mine.show('通讯录')
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('menuitem', { name: '添加好友' }).click()
  const sheet = page.getByRole('dialog', { name: '添加好友' })
  await sheet.getByPlaceholder('用户名 / 手机号 / 邮箱').fill(other.username)
  await sheet.getByPlaceholder('验证消息(选填)').fill('我是读书会的')
  await sheet.getByRole('button', { name: '添加好友', exact: true }).click()
  await expect(sheet).toHaveCount(0)

  // What was searched for earlier doesn't hide who asks.
  await them.tab('聊天').click()
  await expect(theirs.getByText('我是读书会的')).toBeVisible()
  await theirs.getByRole('button', { name: '接受' }).click()
  await expect(theirs.getByText('我是读书会的')).toHaveCount(0)

  const friend = new RegExp(other.username, 'i')
  await page.getByRole('button', { name: friend }).first().click()
  await page.getByRole('button', { name: '发消息' }).click()
  await mine.say('周六见')
  await expect(mine.message('周六见').getByText('已送达')).toBeVisible()
  await them.show('会话')
  await theirs.getByRole('button', { name: /周六见/ }).click()
  await expect(mine.message('周六见').getByText('已读')).toBeVisible()

  await mine.back()
  await mine.show('会话')
  await page.getByRole('button', { name: friend }).first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: '清空聊天记录' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '清空' }).click()
  await expect(page.getByRole('button', { name: /周六见/ })).toHaveCount(0)
  await mine.open(friend)
  await expect(mine.message('周六见')).toHaveCount(0)
})
