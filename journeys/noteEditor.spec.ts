/*
 * Edits notes as a user would and checks the Markdown that comes out, then follows a slow picture
 * upload across a change of note. Notes are written into the sandbox before signing in and opened
 * from the notebook's list. Results are read from the source view, the rich text or the sandbox,
 * whichever shows what was really kept.
 */
import type { Page } from '@playwright/test'
import { expect, holdBack, signIn, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const text = (page: Page) => page.getByRole('textbox', { name: '笔记正文' })
/**
 * The title becomes the start of a pattern, so 甲 finds a card whose name merely begins with 甲.
 */
const card = (page: Page, title: string) =>
  page.getByRole('button', { name: new RegExp(`^${title}`) }).first()
const back = (page: Page) => button(page, '返回笔记列表').click()

async function openNotebook(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await button(page, '个人笔记').click()
}

/**
 * Mixes spellings that an editor might tidy on saving: a closed heading, __ for bold, * for
 * bullets, an escaped pipe in a table, a code block within a list. Backslashes and backticks are
 * escaped for the template literal, so \\( stands for \( in the note.
 */
const reply = `## 安装 ##
When \\(x \\ge 1\\) run __this__:

1. Fetch
   \`\`\`bash
   npm i
   \`\`\`
2. Start

| a \\| b | c |
|---|---|
* one
* two

见 https://a.example/b_c`

test('a saved reply stays as it was written but for the word that is added; menus lead from note to note', async ({
  app: page,
  account,
  sandbox,
}) => {
  const order = (title: string, markdown: string) =>
    sandbox.control({ action: 'write-note', account: account.username, title, markdown })
  order('回答', reply)
  order('周末排班', '')
  await signIn(page, account)
  await openNotebook(page)

  await test.step('one more word', async () => {
    await card(page, '回答').click()
    await text(page).getByText('见 https').click()
    await page.keyboard.press('End')
    await page.keyboard.type(' 就好')
    await button(page, '更多操作').click()
    await button(page, '查看 / 编辑 Markdown 源码').click()
    await expect(page.getByRole('textbox', { name: 'Markdown 源码' })).toHaveValue(`${reply} 就好`)
    await button(page, '返回富文本').click()
    await expect(text(page)).toContainText('就好')
    await back(page)
  })

  await test.step('a list, a link to a note and one to a new note', async () => {
    await card(page, '周末排班').click()
    await text(page).click()
    await page.keyboard.type('/待办')
    await page.getByRole('option', { name: '待办清单' }).click()
    // Enter takes the offered note 回答 for the unfinished [[回. No note is called 新人, so there the
    // option that creates one is picked.
    await page.keyboard.type('看 [[回')
    await page.keyboard.press('Enter')
    await page.keyboard.type('和 [[新人')
    await page.getByRole('option', { name: '创建并链接「新人」' }).click()
    await page.keyboard.press('Enter')
    await page.keyboard.type('**急**')
    await expect(text(page).getByRole('listitem')).toHaveText(['看 回答 和 新人 ', '急'])
    await text(page).getByRole('checkbox').first().click()
    await text(page).getByRole('link', { name: '新人' }).click()
    await expect(page.getByRole('textbox', { name: '标题' })).toHaveValue('新人')
    await back(page)
    const notes = () => JSON.stringify(sandbox.control({ action: 'notes', account: account.username }))
    // Ticking the first box gives [x] and leaves the second [ ]. The notes are compared as JSON,
    // where a line break is a backslash and an n, hence \\n here.
    await expect.poll(notes).toContain('- [x] 看 [[回答]] 和 [[新人]] \\n- [ ] **急**')
  })
})

test('a picture lands in the note that it was chosen for, though that was left', async ({
  app: page,
  account,
  sandbox,
}) => {
  for (const title of ['甲', '乙'])
    sandbox.control({ action: 'write-note', account: account.username, title, markdown: title })
  await signIn(page, account)
  await openNotebook(page)
  const insert = async () => {
    const choosing = page.waitForEvent('filechooser')
    await button(page, '插入图片').click()
    await (await choosing).setFiles('public/icon-192.png')
  }
  await card(page, '甲').click()
  await insert()
  await expect(page.getByText('图片已插入')).toBeVisible()
  await expect(text(page).getByRole('img')).toBeVisible()

  // Set up after the first picture has gone through, so only the second upload waits. It is
  // released while 乙 is open, and 甲 must end up with 1 + 1 = 2 pictures.
  const release = await holdBack(page, '**/app/notebook/attachments')
  await insert()
  await expect(page.getByText('上传图片中…')).toBeVisible()
  await back(page)
  await card(page, '乙').click()
  release()
  await expect(text(page)).toHaveText('乙')
  await back(page)
  await card(page, '甲').click()
  await expect(text(page).getByRole('img')).toHaveCount(2)
})
