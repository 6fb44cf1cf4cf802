import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

async function openCloud(page: Page, group: RegExp) {
  await new Messenger(page).open(group)
  await page.getByRole('button', { name: '更多', exact: true }).first().click()
  await page.getByRole('button', { name: '文档 / 表格 / 云盘' }).click()
}

const back = (page: Page) => page.getByRole('button', { name: '返回' }).last().click()

/** A table as one of its writers has it. */
class Table {
  constructor(readonly page: Page) {}

  cell = (name: string) => this.page.getByRole('button', { name, exact: true })

  async write(name: string, text: string) {
    await this.cell(name).click()
    await this.page.keyboard.press('ControlOrMeta+A')
    await this.page.keyboard.type(text)
    await this.page.getByText(/^\d+ 行$/).click()
  }
}

test('two people write one table of their group at once, and both end with the same', async ({
  signedIn: page,
  onAnotherPhone,
  sandbox,
  account: { username },
}) => {
  test.slow()
  // Lin is in so many groups that one without a message is far below.
  const group = { title: '进货', members: ['lin'], text: '缺什么？' }
  sandbox.control({ action: 'group', account: username, ...group })
  const mine = new Table(page)
  await openCloud(page, /进货/)
  await page.getByRole('button', { name: '新建表格' }).click()
  await page.getByRole('button', { name: /^云表格/ }).click()
  await page.getByRole('textbox', { name: '表名' }).fill('六月备货')
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByRole('button', { name: '加列' }).click()
  const sheet = page.getByRole('dialog', { name: '加列' })
  await sheet.getByRole('textbox', { name: '列名' }).fill('数量')
  await sheet.getByRole('button', { name: '数字' }).click()
  await sheet.getByRole('button', { name: '加列' }).click()
  await mine.write('1 名称', '柚子')
  await mine.write('柚子 数量', '1,200')

  const other = await onAnotherPhone({ username: 'lin', password: 'sandbox-lin' })
  const hers = new Table(other)
  await openCloud(other, /进货/)
  await other.getByRole('button', { name: /六月备货/ }).click()
  await expect(hers.cell('柚子 数量 1200')).toBeVisible()

  // Each stays in a cell that the other one changes, and only what was typed counts.
  await mine.cell('柚子 备注').click()
  await hers.write('柚子 备注', '常温')
  await expect(page.getByText('lin', { exact: true })).toBeVisible()
  await hers.write('柚子 数量 1200', '１５')
  await expect(page.getByRole('textbox', { name: '备注' })).toHaveValue('常温')
  await mine.write('2 名称', '茉莉')
  await hers.cell('1 名称 柚子').click()
  sandbox.control({ action: 'cut', account: username, ms: 2000 })
  await mine.write('茉莉 备注', '冷藏')
  await back(page)
  for (const name of ['柚子 数量 15', '柚子 备注 常温', '茉莉 备注 冷藏'])
    await expect(hers.cell(name)).toBeVisible()
  await page.getByRole('button', { name: /六月备货/ }).click()
  await expect(mine.cell('茉莉 备注 冷藏')).toBeVisible()
  await expect(mine.cell('柚子 数量 15')).toBeVisible()
})

test('a group has its tables, documents and files in one place', async ({
  signedIn: page,
  sandbox,
  account: { username },
}) => {
  sandbox.control({ action: 'group', account: username, title: '进货', members: ['lin'] })
  await openCloud(page, /进货/)
  await expect(page.getByText('这个群还没挂表格。新建一张,群里每个人都能一起编辑。')).toBeVisible()
  await page.getByRole('radio', { name: '群文档' }).click()
  await expect(page.getByRole('radio', { name: '群文档' })).toBeFocused()
  await page.getByRole('button', { name: '新建文档' }).click()
  await expect(page.getByRole('textbox', { name: '段落' })).toBeVisible()
  await back(page)
  await expect(page.getByRole('button', { name: /^云文档/ })).toBeVisible()
  await page.getByRole('button', { name: '挂载已有文档' }).click()
  await expect(page.getByText('你名下没有可挂载的文档了')).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).click()
  await page.getByRole('radio', { name: '群文件' }).click()
  await page.getByRole('button', { name: '上传', exact: true }).click()
  await expect(page.getByRole('dialog', { name: '新建' })).toBeVisible()
})
