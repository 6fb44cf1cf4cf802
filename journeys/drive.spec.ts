/*
 * Walks through the drive in steps that build on each other: the folder 秋季 made in one step is
 * where a later one moves a file, and the picture that is shared afterwards is the one deleted and
 * restored at the end. The steps therefore can’t be reordered or run alone. Between them the
 * sandbox is told to refuse a request, and a route in the browser loses an answer, to see that the
 * app recovers without doubling anything.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'

/**
 * The exactness applies to plain strings; Playwright ignores it when the name is a regular
 * expression.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * The space after the name keeps similar names apart: 秋季 finds the folder but not 秋季陈列.md. The
 * name goes into the pattern unescaped, so a dot in it matches any character.
 */
const row = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name} `) })

test('files are brought to the drive, found, moved, shared and deleted, whatever the relay refuses or loses', async ({
  signedIn: page,
  account: { username },
  sandbox,
}) => {
  const order = (action: string, more = {}) => sandbox.control({ action, account: username, ...more })
  order('busyDrive')
  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await button(page, /^云盘/).click()

  await test.step('a new file goes up, and the same one again without sending a byte', async () => {
    const upload = async () => {
      const chosen = page.waitForEvent('filechooser')
      await button(page, '新建').click()
      await button(page, '上传文件').click()
      // Both calls send the same bytes, which is what lets the second upload be recognised as
      // already there.
      const buffer = Buffer.from('# 秋季陈列\n')
      await (await chosen).setFiles({ name: '秋季陈列.md', mimeType: 'text/markdown', buffer })
    }
    await upload()
    await expect(row(page, '秋季陈列.md')).toBeVisible()
    await upload()
    await expect(page.getByText('秒传完成(内容已在云端,零流量)')).toBeVisible()
    await expect(row(page, '秋季陈列.md')).toHaveCount(1)
  })

  await test.step('a folder whose answer got lost is there once', async () => {
    await page.route(
      '**/app/drive/folders',
      async (route) => {
        // The request is carried out first and its answer thrown away afterwards, so the folder
        // exists although the app hears of a failure. As the route applies once, a further try
        // gets through.
        await route.fetch()
        await route.abort()
      },
      { times: 1 },
    )
    await button(page, '新建').click()
    await button(page, '新建文件夹').click()
    await page.getByRole('textbox', { name: '文件夹名' }).fill('秋季')
    await button(page, '确定').click()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    // One row shows that the repeated request didn’t create a second folder.
    await expect(row(page, '秋季')).toHaveCount(1)
  })

  await test.step('a folder that a search finds opens, and a file moves out of it', async () => {
    await page.getByRole('searchbox', { name: '搜索文件名' }).fill('门店')
    await row(page, '门店照片').click()
    await row(page, '湖滨店门头.png').click()
    await button(page, '移动到…').click()
    await expect(page.getByRole('button', { name: /^移动到这里/ })).toBeEnabled()
    await page.getByRole('dialog').getByRole('button', { name: '秋季' }).click()
    await button(page, '移动到这里(秋季)').click()
    await expect(page.getByText('已移动')).toBeVisible()
    await expect(row(page, '湖滨店门头.png')).toHaveCount(0)
  })

  await test.step('of three files for a group the refused one is named and can be tried again', async () => {
    await button(page, '多选').click()
    for (const name of ['武林店门头.png', '西溪店门头.png', '滨江店门头.png'])
      await page.getByRole('checkbox', { name }).check()
    // Has to be ordered before the first share. One of the three requests is refused, the other
    // two go through, and 已选 1 shows that the refused file stays selected.
    order('hinder', { request: 'POST /app/drive/file/:id/share', error: '群空间不足' })
    const share = async () => {
      await button(page, '分享到群').click()
      await button(page, '周末徒步').click()
    }
    await share()
    await expect(page.getByText('武林店门头.png: 群空间不足')).toBeVisible()
    await expect(page.getByText('已选 1')).toBeVisible()
    // The selection isn’t touched in between: the same two taps now share the one file that is
    // left, hence 1 个文件.
    await share()
    await expect(page.getByText('已分享 1 个文件到群')).toBeVisible()
  })

  await test.step('what was deleted comes back from the trash', async () => {
    await row(page, '武林店门头.png').click()
    await button(page, '删除').click()
    await expect(page.getByText('已移入回收站(7 天内可恢复)')).toBeVisible()
    await button(page, '返回').click()
    await row(page, '回收站').click()
    await row(page, '武林店门头.png').click()
    await button(page, '恢复').click()
    // Restoring has to take the file out of the trash as well as bring it back to its folder, so
    // both places are looked at.
    await expect(row(page, '武林店门头.png')).toHaveCount(0)
    await button(page, '返回').click()
    await row(page, '门店照片').click()
    await expect(row(page, '武林店门头.png')).toBeVisible()
  })
})
