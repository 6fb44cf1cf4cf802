import { expect, type Locator, type Page } from '@playwright/test'

/** The conversation with the assistant of the user's first computer. */
export class Conversation {
  readonly field: Locator
  readonly stop: Locator

  constructor(readonly page: Page) {
    this.field = page.getByRole('textbox', { name: /发消息给 Pemberlo|可补充/ })
    this.stop = page.getByRole('button', { name: '停止', exact: true })
  }

  async open() {
    const tab = this.page.getByRole('navigation').getByRole('button', { name: '助理' })
    // While the app starts, the conversation brings a tab bar of its own in place of the first one.
    await expect(() => tab.click({ timeout: 2000 })).toPass()
    await expect(this.text('我做事的时候你也可以接着发消息')).toBeVisible()
    return this
  }

  /** With the first message of an account the app asks for its consent. */
  async sayFirst(text: string) {
    await this.say(text)
    await this.page.getByRole('button', { name: '同意', exact: true }).click()
  }

  async say(text: string) {
    await this.field.fill(text)
    await this.field.press('Enter')
  }

  /** A message of the transcript. */
  message = (text: string) => this.page.getByRole('article').filter({ hasText: text })

  text = (text: string | RegExp) => this.page.getByText(text)
}
