/*
 * Checks that two phones and the relay end up with the same notes when saves collide, lose their
 * answers or are refused. One phone writes, the sandbox plays the trouble, and the result is read
 * from the other phone or from the relay. The notes pile up from step to step, so the full lists
 * expected later include those of earlier steps.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * Without a pick of the first match, Playwright fails as soon as two cards begin with this title,
 * so an unwanted copy can't slip by.
 */
const card = (page: Page, title: string) => page.getByRole('button', { name: new RegExp(`^${title}`) })
const title = (page: Page) => page.getByRole('textbox', { name: '标题' })
const text = (page: Page) => page.getByRole('textbox', { name: '笔记正文' })

async function openNotebook(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await button(page, /^个人笔记/).click()
}

/**
 * Leaves the note open with the caret behind the text: a caller can type on, and has to go back by
 * itself.
 */
async function write(page: Page, name: string, markdown: string) {
  await button(page, '新建笔记').first().click()
  await title(page).fill(name)
  await text(page).click()
  await page.keyboard.type(markdown)
}

const back = (page: Page) => button(page, '返回笔记列表').click()

interface AtRelay {
  notes: { content: { title: string; body: string } }[]
}

test('notes are in step on two phones, whoever writes, leaves at once or hears no answer', async ({
  signedIn: page,
  account,
  sandbox,
  onAnotherPhone,
}) => {
  const order = (action: string, more = {}) => sandbox.control({ action, account: account.username, ...more })
  // Cuts off the first line of each body, so "周会\n订会议室" would give "订会议室"; a body of one line
  // stays whole. Sorting makes the lists comparable whatever order the relay answers in.
  const atRelay = () =>
    (order('notes') as AtRelay).notes.map(({ content }) => content.body.replace(/^.*\n/, '')).sort()
  const other = await onAnotherPhone(account)
  await openNotebook(page)
  await openNotebook(other)

  await test.step('what somebody leaves at once is on the other phone, without a reload', async () => {
    await write(page, '周会', '订会议室')
    await back(page)
    await expect(card(other, '周会')).toBeVisible()
    await expect(button(page, '已同步')).toBeVisible()
  })

  await test.step('both change the same note: both texts stay, and somebody is told', async () => {
    await card(page, '周会').click()
    await text(page).click()
    await page.keyboard.press('Control+End')
    await page.keyboard.type('，带投影', { delay: 30 })
    order('edit-note', { markdown: '改到周五' })
    await page.keyboard.type('仪', { delay: 30 })
    await expect(page.getByText('存在并发修改，已保留本地副本')).toBeVisible()
    await expect.poll(atRelay).toEqual(['改到周五', '订会议室，带投影仪'])
    await back(page)
  })

  await test.step('an answer is lost while somebody types on: no copy', async () => {
    await write(page, '读书', '慢')
    order('hinder', { request: 'POST /app/notebook', times: 2 })
    await expect.poll(atRelay).toContain('慢')
    await page.keyboard.type('慢来')
    // The whole list is compared, because a copy made by sending the note again would show up as a
    // fourth entry.
    await expect.poll(atRelay).toEqual(['慢慢来', '改到周五', '订会议室，带投影仪'].sort())
    await back(page)
  })

  await test.step('a note that the relay refuses holds up no other, and a tap tells why', async () => {
    order('refuse-note', { title: '长' })
    await write(page, '长', '很长')
    await back(page)
    await write(page, '短', '很短')
    await back(page)
    await expect(card(other, '短')).toBeVisible()
    // The state of the sync is itself a button; pressing it has to bring up the reason for the
    // refusal.
    await button(page, '已暂存').click()
    await expect(page.getByText('内容太长').first()).toBeVisible()
  })
})
