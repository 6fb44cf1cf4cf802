/*
 * Covers how notes are arranged and found: folders, the inbox, search, deletion and dragging in
 * the first test, links, versions and the Back key in the second. Both seed their notes through
 * the sandbox before signing in, then work through the page alone, save where a step needs a
 * change or a look at the relay. Steps share the notes and folders that earlier ones leave behind,
 * and the counts in the folder names carry over from step to step, so adding a note to the seeds
 * shifts later expectations.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const card = (page: Page, title: string) =>
  page.getByRole('button', { name: new RegExp(`^${title}`) }).first()
/**
 * The count is part of the button's name, as in "工作 2", and the match is exact. Waiting for such a
 * button therefore checks the folder and its number of notes at once.
 */
const folder = (page: Page, name: string, count: number) => button(page, `${name} ${count}`)
const text = (page: Page) => page.getByRole('textbox', { name: '笔记正文' })

/**
 * Uses the browser's own history instead of a button in the app, so what it closes depends on the
 * entries the app has pushed.
 */
const back = (page: Page) => page.evaluate(() => history.back())

async function openNotebook(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await button(page, '个人笔记').click()
}

/** Pulls a card aside as a thumb does. */
async function swipeOpen(page: Page, title: string) {
  // Playwright gives no box for a card that isn't visible, and the next use of it would then
  // throw. The box is measured once, so the card must not move up or down during the swipe.
  const box = (await card(page, title).boundingBox())!
  // Raw touch events go through the DevTools protocol, which ties this helper to Chromium.
  const devTools = await page.context().newCDPSession(page)
  // A touch without x sends an empty list of points, which is how the protocol wants the end of a
  // touch: no finger is left on the screen.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    devTools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: x === undefined ? [] : [{ x, y: box.y + box.height / 2 }],
    })
  await touch('touchStart', 320)
  // Ten moves from 300 down to 120, in steps of 20, make a drag of 200 pixels to the left from the
  // start at 320. One big jump would be less like a finger.
  for (let x = 300; x >= 120; x -= 20) await touch('touchMove', x)
  await touch('touchEnd')
}

test('notes are put in order, and found again', async ({ app: page, account, sandbox }) => {
  const order = (action: string, more: object) =>
    sandbox.control({ action, account: account.username, ...more })
  order('write-note', { title: '周会', markdown: '见 [[新品]]', tags: ['计划'] })
  order('write-note', { title: '新品', markdown: '一版', folder: '工作' })
  order('write-note', { title: '攒下的回答', markdown: '门店', tags: ['来自于AI'] })
  order('write-note', { title: '锁着的', markdown: '新品' })
  // Has to follow the writing of that note, which it finds by title. Its text "新品" is the very
  // word searched for later, so a leak of locked text would show there.
  order('lock-note', { title: '锁着的' })
  await signIn(page, account)
  await openNotebook(page)

  await test.step('folders are made, filled, renamed and removed, and no note is lost', async () => {
    await button(page, '新建文件夹').click()
    // The spaces around the names and the slash are on purpose: the folder is later offered as
    // "工作/例会", without them.
    await page.getByRole('textbox', { name: '文件夹名称' }).fill(' 工作 / 例会 ')
    await page.keyboard.press('Enter')
    await expect(folder(page, '例会', 0)).toBeVisible()
    await card(page, '周会').click()
    await button(page, '更多操作').click()
    await page.getByRole('button', { name: /^移动笔记位置/ }).click()
    await page.getByRole('dialog').getByRole('button', { name: '例会 工作/例会' }).click()
    await expect(page.getByText('已移至「工作/例会」')).toBeVisible()
    await back(page)
    // A folder counts what lies in its subfolders as well: "新品" was written straight into it and
    // "周会" now lies in "例会", which makes 2, while "例会" itself shows 1.
    await expect(folder(page, '工作', 2)).toBeVisible()
    await expect(folder(page, '例会', 1)).toBeVisible()
    await button(page, '管理文件夹 工作').click()
    await button(page, '重命名 / 调整路径').click()
    await page.getByRole('textbox', { name: '重命名文件夹' }).fill('门店')
    await button(page, '保存').click()
    // The new name must take the subfolder along; if "例会" stayed behind under the old path, this
    // would show 1.
    await expect(folder(page, '门店', 2)).toBeVisible()
    await button(page, '管理文件夹 例会').click()
    await button(page, '移除文件夹（笔记移回上一级）').click()
    await expect(button(page, '管理文件夹 例会')).toHaveCount(0)
    // Still 2, because the note from the removed folder moved up one level instead of vanishing.
    await expect(folder(page, '门店', 2)).toBeVisible()
    await expect(card(page, '周会')).toBeVisible()
  })

  await test.step('what was saved from elsewhere waits in its inbox', async () => {
    await page.getByRole('button', { name: /^1 来自 AI/ }).click()
    await swipeOpen(page, '攒下的回答')
    await button(page, '移入目录').click()
    await page.getByRole('dialog').getByRole('button', { name: '门店' }).click()
    await expect(page.getByText('「来自 AI」暂无笔记')).toBeVisible()
    await button(page, '返回主目录').click()
    // The two from before and the one just taken out of the inbox.
    await expect(folder(page, '门店', 3)).toBeVisible()
  })

  await test.step('a search finds all but locked notes, and Enter opens the first', async () => {
    const search = page.getByRole('searchbox', { name: '搜索笔记' })
    await search.fill('新品')
    await expect(page.getByText('已加密笔记')).toHaveCount(0)
    // "周会" has the word only in its link to "新品", so the search must read the text and not just
    // the titles.
    await expect(card(page, '周会')).toBeVisible()
    // Half a tag is enough: "#计" finds the note tagged "计划", and "新品", which has no tag, drops
    // out.
    await search.fill('#计')
    await expect(card(page, '新品')).toHaveCount(0)
    await search.press('Enter')
    await expect(page.getByRole('textbox', { name: '标题' })).toHaveValue('周会')
    await back(page)
    // Wait until the note is closed before going back again, or the second step could hit a page
    // still busy with the first.
    await expect(page.getByRole('textbox', { name: '标题' })).toBeHidden()
    await back(page)
    await expect(search).toHaveValue('')
  })

  await test.step('a note that is deleted is gone everywhere', async () => {
    await swipeOpen(page, '周会')
    await button(page, '删除').click()
    await page.getByRole('alertdialog').getByRole('button', { name: '删除笔记' }).click()
    await expect(page.getByText('已删除笔记')).toBeVisible()
    await expect.poll(() => JSON.stringify(order('notes', {}))).not.toContain('见 [[新品]]')
  })

  await test.step('where there is room, a mouse drags notes into folders and out of them', async () => {
    // Dragging by mouse is for wide windows, so the phone's size is given up for the rest of this
    // test.
    await page.setViewportSize({ width: 1024, height: 768 })
    await button(page, '新建文件夹').click()
    await page.getByRole('textbox', { name: '文件夹名称' }).fill('家')
    await page.keyboard.press('Enter')
    // The name with 0 fits only until the drop; afterwards the same folder has to be looked up
    // with 1.
    await card(page, '新品').dragTo(folder(page, '家', 0))
    await expect(folder(page, '家', 1)).toBeVisible()
    // By default the drop would land in the middle of the region. The position puts it near the
    // left edge and far down instead, on the directory itself.
    await card(page, '新品').dragTo(page.getByRole('region', { name: '个人笔记目录' }), {
      targetPosition: { x: 6, y: 600 },
    })
    await expect(folder(page, '家', 0)).toBeVisible()
  })
})

test('notes lead to each other, come back as they were, and are left step by step', async ({
  app: page,
  account,
  sandbox,
}) => {
  const order = (action: string, more: object) =>
    sandbox.control({ action, account: account.username, ...more })
  // One link has a note to lead to and the other has none; the first step follows both.
  order('write-note', { title: '周会', markdown: '见 [[新品]] 和 [[不存在]]' })
  order('write-note', { title: '新品', markdown: '一版' })
  await signIn(page, account)
  await openNotebook(page)

  await test.step('links lead on, also to a note that is still to be written', async () => {
    await card(page, '周会').click()
    await button(page, '更多操作').click()
    await button(page, '双链图谱').click()
    await page.getByRole('radio', { name: '全局图谱' }).click()
    await page.getByRole('figure', { name: '全局知识图谱' }).getByRole('button', { name: '新品' }).click()
    await expect(text(page)).toHaveText('一版')
    await button(page, '更多操作').click()
    await button(page, '双链图谱').click()
    await button(page, '周会 →').click()
    await button(page, '更多操作').click()
    await button(page, '双链图谱').click()
    await page.getByRole('button', { name: /^不存在/ }).click()
    await expect(page.getByRole('textbox', { name: '标题' })).toHaveValue('不存在')
    await back(page)
  })

  await test.step('an old version comes back, and the newer one after it', async () => {
    // Changed at the relay and not on this page, so the first version has to be fetched from there
    // before it can be restored.
    order('edit-note', { title: '新品', markdown: '二版' })
    await card(page, '新品').click()
    await expect(text(page)).toHaveText('二版')
    const showHistory = async () => {
      await button(page, '更多操作').click()
      await button(page, '历史版本').click()
    }
    await showHistory()
    await button(page, '加载云端更早版本').click()
    await page.getByRole('button', { name: /^v1 · 新品/ }).click()
    await expect(page.getByRole('dialog').getByRole('article')).toContainText('一版')
    await button(page, '恢复此版本').click()
    await expect(page.getByText('已恢复该版本')).toBeVisible()
    await expect(text(page)).toHaveText('一版')
    await showHistory()
    // Entries kept on the device begin with the title, those from the relay with a number such as
    // "v1 · 新品". The first of the former is the text that the restoring replaced, so going back to
    // an old version must not lose the newer one.
    await page.getByRole('dialog').getByRole('button', { name: /^新品/ }).first().click()
    await button(page, '恢复此版本').click()
    await expect(text(page)).toHaveText('二版')
  })

  await test.step('Back closes the sheet, the details, the note, the search and the notebook', async () => {
    await button(page, '更多操作').click()
    await back(page)
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await back(page)
    await page.getByRole('searchbox').fill('新品')
    await expect(card(page, '周会')).toBeVisible()
    await button(page, '新建文件夹').click()
    // Only the dialog may close here. The search under it keeps its word until the next Back, and
    // the one after that leaves the notebook.
    await back(page)
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await expect(page.getByRole('searchbox')).toHaveValue('新品')
    await back(page)
    await expect(page.getByRole('searchbox')).toHaveValue('')
    await back(page)
    await expect(button(page, '个人笔记')).toBeVisible()
  })
})
