import type { Locator, Page } from '@playwright/test'
import { expect } from './fixture.ts'

/** The chats of one person, as they use them. */
export class Messenger {
  readonly field: Locator
  readonly thread: Locator

  constructor(readonly page: Page) {
    this.field = page.getByRole('textbox', { name: '发消息' })
    this.thread = page.locator('[data-seq]')
  }

  tab = (name: string) => this.page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })

  /** Shows one of the three lists. */
  async show(view: '会话' | '通讯录' | '朋友圈') {
    await this.tab('聊天').click()
    await this.page.getByRole('button', { name: new RegExp(`^${view}`) }).click()
  }

  async open(name: RegExp) {
    await this.tab('聊天').click()
    await this.page.getByRole('button', { name }).first().click()
    await expect(this.field).toBeVisible()
  }

  back = () => this.page.getByRole('button', { name: '返回' }).click()

  async say(text: string) {
    await this.field.fill(text)
    await this.field.press('Enter')
  }

  /** A message of the open chat; the list beneath it shows the last one, too. */
  message = (text: string) => this.thread.filter({ hasText: text })

  /** Does something with a message. */
  async act(text: string, action: string, isOnSecondPage = false) {
    await this.message(text).getByText(text).first().click({ button: 'right' })
    const sheet = this.page.getByRole('dialog', { name: '消息操作' })
    if (isOnSecondPage) await sheet.getByRole('button', { name: '更多' }).click()
    await sheet.getByRole('button', { name: action, exact: true }).click()
  }
}
