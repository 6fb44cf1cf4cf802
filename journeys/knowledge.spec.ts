import { pdfFile } from '../sandbox/computer/documents.ts'
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'

test('a document goes into a folder of a knowledge base, and what it says is found', async ({
  signedIn,
  sandbox,
}) => {
  const button = (name: string | RegExp) => signedIn.getByRole('button', { name })
  await signedIn.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await button(/^知识库/).click()
  await button('新建知识库').click()
  await signedIn.getByRole('textbox', { name: '知识库名字' }).fill('咖啡')
  await button('建').last().click()
  await expect(button(/^咖啡/)).toContainText('空库')

  await button(/^门店运营手册/).click()
  await button(/^食品安全/).click()
  sandbox.world.clock.speed = 1
  const choosing = signedIn.waitForEvent('filechooser')
  await button('上传到当前文件夹').click()
  await (await choosing).setFiles({
    name: '消毒.pdf',
    mimeType: 'application/pdf',
    buffer: pdfFile(['每晚九点消毒台面。']),
  })
  const row = button(/^PDF 消毒\.pdf/)
  await expect(row).toContainText('解析中')
  await expect(row).toContainText('已入索引')

  await button('更多操作').click()
  await signedIn.getByRole('menuitem', { name: '检索测试' }).click()
  await signedIn.getByRole('textbox', { name: '检索测试' }).fill('消毒台面')
  await button('检索').last().click()
  await expect(signedIn.getByRole('article').filter({ hasText: '食品安全/消毒.pdf' })).toContainText(
    '每晚九点消毒台面。',
  )
})

test('an assistant forgets what it is told to, and takes on another persona', async ({ signedIn }) => {
  await new Conversation(signedIn).open()
  const openSettings = async () => {
    await signedIn.getByRole('button', { name: '更多', description: '更多' }).click()
    await signedIn.getByRole('menuitem', { name: /^助理设置/ }).click()
  }
  await openSettings()
  const page = signedIn.getByRole('dialog', { name: '助理设置' })
  await page.getByRole('searchbox').fill('周报')
  await expect(page.getByText('Prefers metric units.')).toBeHidden()
  await page.getByRole('button', { name: '删除' }).click()
  await signedIn.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect(page).toContainText('没有匹配的记忆。')

  const persona = page.getByRole('textbox', { name: '人格' })
  await page.getByRole('radio', { name: '人格' }).check()
  await persona.fill('多用比喻。')
  await page.getByRole('radio', { name: '通道' }).check()
  await page.getByRole('radio', { name: '人格' }).check()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(page).toContainText('已保存 ✓')
  await page.getByRole('button', { name: '返回' }).click()
  await openSettings()
  await page.getByRole('radio', { name: '人格' }).check()
  await expect(persona).toHaveValue('多用比喻。')
})
