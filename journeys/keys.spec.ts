import type { Locator, Page } from '@playwright/test'
import { Conversation } from './Conversation.ts'
import { endInWebKit, test as everywhere, expect, signIn } from './fixture.ts'

/** Somebody at a desk who works with keys alone, and is never left without a place to go on from. */
class Keys {
  constructor(readonly page: Page) {}

  button = (name: string | RegExp) => this.page.getByRole('button', { name, exact: true })

  field = (name: string) => this.page.getByRole('textbox', { name })

  /** Walks on until it is there. */
  async to(target: Locator, step: 'Tab' | 'Shift+Tab' | 'ArrowDown' | 'ArrowRight' = 'Tab') {
    await endInWebKit(this.page, 'handles of elements')
    await expect(target).toBeVisible()
    // Found once: looking for a name again at each step takes many times as long as the step.
    const found = (await target.elementHandle())!
    for (let steps = 0; !(await found.evaluate((element) => element === document.activeElement)); steps++) {
      if (steps > 60) throw new Error(`${target} can’t be reached`)
      await this.page.keyboard.press(step)
    }
  }

  async press(...keys: string[]) {
    for (const key of keys) {
      await this.page.keyboard.press(key)
      await expect.poll(() => this.page.evaluate(() => document.activeElement?.tagName)).not.toBe('BODY')
    }
  }

  async choose(target: Locator, step?: 'Tab' | 'Shift+Tab' | 'ArrowDown' | 'ArrowRight') {
    await this.to(target, step)
    // What somebody else asks takes no answer in its first moment.
    await expect(target).toBeEnabled()
    await this.press('Enter')
  }

  /** Types as soon as there is a field for it, be it in a frame. */
  async type(text: string) {
    const isField = () =>
      this.page.evaluate(() => document.activeElement?.matches('input, textarea, [contenteditable], iframe'))
    await expect.poll(isField).toBe(true)
    await this.page.keyboard.type(text)
  }

  async openTab(name: string) {
    await this.choose(this.page.getByRole('navigation').getByRole('button', { name }))
  }

  async openOffice(tile: string) {
    await this.openTab('我的')
    await this.choose(this.button(/^组织 /))
    await expect(this.page.getByRole('group', { name: '工作台' })).toBeFocused()
    await this.choose(this.button(tile))
  }
}

const test = everywhere.extend<{ keys: Keys }>({
  viewport: { width: 1280, height: 800 },
  hasTouch: false,
  keys: async ({ signedIn }, use) => use(new Keys(signedIn)),
})

test('the assistant is written to, allowed something and called', async ({ keys }) => {
  await keys.openTab('助理')
  const chat = new Conversation(keys.page)
  await expect(chat.text('我做事的时候你也可以接着发消息')).toBeVisible()
  await keys.to(chat.field, 'Shift+Tab')
  await keys.type('权限')
  await keys.press('Enter')
  await keys.choose(keys.button('同意'))
  await expect(chat.field).toBeFocused()
  await keys.choose(keys.button('允许一次'), 'Shift+Tab')
  await expect(chat.text(/删掉了，腾出/)).toBeVisible()

  const more = keys.button('更多').last()
  await keys.choose(more)
  await keys.choose(keys.page.getByRole('menuitem', { name: '打电话' }), 'ArrowRight')
  await keys.choose(keys.button('拨打语音'), 'Shift+Tab')
  await keys.choose(keys.button('挂断'))
  await expect(more).toBeFocused()
})

test('a chat is read, answered and left', async ({ account, keys, sandbox }) => {
  const about = { account: account.username }
  const group = { action: 'group', ...about, title: '徒步', members: ['lin'] }
  const { conv } = sandbox.control(group) as { conv: string }
  sandbox.control({ action: 'messages', ...about, conv, count: 40 })
  await keys.openTab('聊天')
  const row = keys.button(/^徒步/)
  await keys.choose(row)
  const field = keys.field('发消息')
  await expect(field).toBeFocused()
  await keys.type('好')
  await keys.press('Enter')
  await expect(keys.page.locator('[data-seq]').last()).toContainText('好')
  await keys.choose(keys.button('表情'))
  await keys.choose(keys.button('😀'))
  await keys.press('Escape')
  await expect(field).toBeFocused()
  await expect(field).toHaveValue('😀')
  await keys.choose(keys.button('关闭'), 'Shift+Tab')
  await expect(row).toBeFocused()
  await keys.press('ContextMenu')
  await keys.choose(keys.button('消息免打扰'))
  await expect(row).toBeFocused()
  await keys.press('ContextMenu')
  await expect(keys.button('取消免打扰')).toBeVisible()
})

test('requests are approved one after the other', async ({ onAnotherPhone }) => {
  const keys = new Keys(await onAnotherPhone({ username: 'zhou', password: 'sandbox-zhou' }))
  await keys.openTab('我的')
  await keys.choose(keys.button(/^组织审批/))
  const request = keys.page.getByRole('article').getByRole('button', { expanded: false })
  const number = /\w+-\d+-\d+/.exec(await request.nth(1).innerText())![0]
  await keys.choose(keys.button('快速同意').first())
  await keys.choose(keys.button('确认'))
  await expect(request.first()).toContainText(number)
  await expect(request.first()).toBeFocused()
})

test('a group’s workbench gets a task', async ({ account, keys, sandbox }) => {
  sandbox.control({ action: 'group', account: account.username, title: '盘点', members: ['lin'] })
  await keys.openTab('我的')
  await keys.choose(keys.button(/^工作台 /))
  await keys.choose(keys.button(/^默认工作台/))
  const add = keys.button('记任务')
  await keys.choose(add)
  await keys.type('数一遍鞋盒')
  await keys.press('Enter')
  await keys.choose(keys.button('确认添加'), 'Shift+Tab')
  const task = keys.button(/^数一遍鞋盒/)
  await keys.choose(task)
  await keys.choose(keys.page.getByRole('group', { name: '任务详情' }).getByRole('button', { name: '返回' }))
  await expect(add).toBeFocused()
})

test('a table and a document are filled in', async ({ keys }) => {
  await keys.openOffice('云表格')
  await keys.choose(keys.button('新建表格'))
  await keys.choose(keys.button('1 名称'))
  await keys.type('鞋盒')
  await keys.press('Tab')
  await keys.type('二楼')
  await keys.press('Shift+Tab')
  await expect(keys.button('鞋盒 备注 二楼')).toBeVisible()
  await keys.choose(keys.button('返回'), 'Shift+Tab')
  await keys.choose(keys.button('返回'), 'Shift+Tab')

  await keys.choose(keys.button('云文档'))
  await keys.choose(keys.button('新建文档'))
  const paragraphs = keys.field('段落')
  await keys.to(paragraphs)
  await keys.type('一')
  await keys.press('Enter')
  await keys.type('二')
  await keys.press('ArrowUp')
  await expect(paragraphs.first()).toBeFocused()
})

test('a note is written and found again', async ({ keys }) => {
  await keys.openTab('我的')
  const notebook = keys.button('个人笔记')
  await keys.choose(notebook)
  await keys.choose(keys.button('新建笔记'))
  await keys.type('周六带什么')
  await keys.press('Enter')
  await keys.type('水和伞')
  const search = keys.page.getByRole('searchbox')
  await keys.to(search, 'Shift+Tab')
  await keys.type('伞')
  await keys.press('Enter')
  await expect(search).toBeFocused()
  await keys.choose(keys.button('返回'), 'Shift+Tab')
  await expect(notebook).toBeFocused()
})

test('a mail is read and answered', async ({ account, app, sandbox }) => {
  const email = `${account.username}@163.com`
  sandbox.control({ action: 'mailbox', email, mails: 3 })
  sandbox.control({ action: 'mailAccount', account: account.username, email })
  await app.goto(`${sandbox.url}/?shell=android`)
  const keys = new Keys(app)
  await keys.choose(keys.button('同意'))
  await signIn(app, account)
  await keys.openOffice('邮箱')
  const mail = keys.button(/Rachel Chen/)
  await keys.choose(mail)
  await keys.choose(keys.button('回复'))
  await keys.to(keys.field('正文'))
  await keys.type('好的。')
  await keys.choose(keys.button('发送'))
  await keys.choose(keys.page.getByRole('alertdialog').getByRole('button', { name: '发送' }))
  await expect(mail).toBeFocused()
})

test('the keys get into a small app and out again', async ({ keys }) => {
  await keys.openTab('我的')
  await keys.choose(keys.button(/^小程序/))
  await keys.choose(keys.button('浏览小程序'))
  await keys.choose(keys.button(/^购物清单/))
  const screen = keys.page.getByRole('dialog', { name: '购物清单' })
  await keys.choose(screen.getByRole('button', { name: '允许并打开' }))
  const app = keys.page.frameLocator('iframe[title="购物清单"]').frameLocator('iframe')
  await keys.to(app.getByRole('textbox'))
  await keys.type('伞')
  await keys.press('Enter')
  await expect(app.getByText('伞')).toBeVisible()
  await keys.choose(screen.getByRole('button', { name: '关闭' }), 'Shift+Tab')
  await expect(screen).toBeHidden()
  await keys.press('Escape')
  await expect(keys.button(/^小程序/)).toBeFocused()
})

test('a computer is controlled from afar and left again', async ({ keys }) => {
  const actions = keys.button('电脑操作 · Studio Mac')
  await keys.choose(actions)
  await keys.choose(keys.page.getByRole('menuitem', { name: '远程桌面' }), 'ArrowDown')
  await expect(keys.page.getByText(/^\d+ ms$/)).toBeVisible()
  await keys.press('a', 'Control+Alt+Home', 'Enter')
  await expect(actions).toBeFocused()
})

test('the app is set up as one likes it', async ({ keys }) => {
  await keys.openTab('我的')
  await keys.choose(keys.button(/^偏好设置/))
  const size = keys.button(/^字体大小/)
  await keys.choose(size)
  await keys.to(keys.page.getByRole('slider'))
  await keys.press('ArrowRight', 'Escape')
  await expect(size).toBeFocused()
  await keys.choose(keys.button(/^外观/))
  await keys.choose(keys.button('深色'))
  await expect(keys.button(/^外观 ?深色/)).toBeFocused()
})
