/*
 * Walks through an organisation's approvals: filing a claim and agreeing to it on two phones,
 * linking a payment to a claim, finding drafts again after a reload, and designing a new kind with
 * its chain. openOffice leads from the navigation to a tile of the office, and choose answers a
 * field that opens a dialog; the tests build on these two. Results are read from what the pages
 * show, not from the sandbox's state.
 */
import type { Page } from '@playwright/test'
import { png } from '../sandbox/core/png.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

const person = (username: string) => ({ username, password: `sandbox-${username}` })

async function openOffice(page: Page, tile: string) {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  // The space matters: it keeps 组织审批, an entry of the same screen, from matching.
  await page.getByRole('button', { name: /^组织 / }).click()
  await page.getByRole('button', { name: tile }).click()
}

async function choose(page: Page, field: string, option: string) {
  // Rows repeat their field names, so the last group is the one in the row added most recently;
  // its first button opens the dialog. The option's name must match in full.
  await page.getByRole('group', { name: field }).last().getByRole('button').first().click()
  await page.getByRole('dialog').getByRole('button', { name: option, exact: true }).click()
}

test('a claim with two rows, a photo and their sum is filed, and its approval seen at once', async ({
  onAnotherPhone,
}) => {
  test.slow()
  const emma = await onAnotherPhone(person('emma'))
  await openOffice(emma, '发起审批')
  await emma.getByRole('button', { name: /报销/ }).click()
  await emma.getByLabel('用途').fill('上海客户验收')
  // The two rows add up to 565.5, which the form must show both as a number and in words. Each row
  // is added first and then reached with last().
  for (const amount of ['553', '12.5']) {
    await emma.getByRole('button', { name: /增加明细/ }).click()
    await emma.getByRole('group', { name: '日期' }).last().getByRole('button').click()
    await emma.getByRole('dialog').getByRole('button', { name: '确定' }).click()
    await choose(emma, '类别', '交通')
    await emma.getByLabel('金额').last().fill(amount)
  }
  // Waiting starts before the clicks, as the event could otherwise pass unnoticed.
  const choosing = emma.waitForEvent('filechooser')
  await emma.getByRole('button', { name: '拍照/选图' }).first().click()
  await emma.getByRole('button', { name: '从相册选取' }).click()
  const photo = { name: '高铁票.png', mimeType: 'image/png', buffer: png(40, 40, () => [90, 120, 200]) }
  await (await choosing).setFiles(photo)
  await expect(emma.getByText('高铁票.png')).toBeVisible()
  await expect(emma.getByText('565.5', { exact: true })).toBeVisible()
  await expect(emma.getByText('人民币伍佰陆拾伍元伍角')).toBeVisible()
  await emma.getByRole('button', { name: '提交' }).click()
  await expect(emma.getByText('审批已发起')).toBeVisible()
  const mine = emma.getByRole('article').first()
  await expect(mine).toContainText('审批中')

  const zhou = await onAnotherPhone(person('zhou'))
  await zhou.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await zhou.getByRole('button', { name: /^组织审批/ }).click()
  const hers = zhou.getByRole('article').first()
  await expect(hers).toContainText('报销')
  await hers.getByRole('button', { name: '快速同意' }).click()
  await zhou.getByRole('button', { name: '确认' }).click()
  // Emma's page wasn't reloaded or moved since she filed the claim, so the new state must have
  // reached it by itself. The locator looks the article up anew at each check.
  await expect(mine).toContainText('已通过')
})

test('a payment draws on an approved claim, and each leads to the other', async ({ onAnotherPhone }) => {
  const emma = await onAnotherPhone(person('emma'))
  await openOffice(emma, '发起审批')
  await emma.getByRole('button', { name: /付款/ }).click()
  await emma.getByLabel('收款方').fill('云杉印务')
  await emma.getByRole('group', { name: '关联报销' }).getByRole('button').click()
  await emma
    .getByRole('dialog')
    .getByRole('button', { name: /¥1286.00/ })
    .first()
    .click()
  await emma.getByRole('dialog').getByRole('button', { name: '完成' }).click()
  // Picking the claim fills in its amount; nothing was typed here.
  await expect(emma.getByLabel('金额')).toHaveValue('1286')
  await emma.getByRole('button', { name: '提交' }).click()
  await emma.getByRole('article').first().getByRole('button', { name: /付款/ }).click()
  await emma.getByRole('button', { name: /本次分摊: ¥1286.00/ }).click()
  await expect(emma.getByText('已报销完')).toBeVisible()
  // The claim lists the payment with the same share, so 付款 in the pattern tells this link from the
  // one used before. The payee then proves that it leads back.
  await emma.getByRole('button', { name: /付款.*本次分摊: ¥1286.00/ }).click()
  await expect(emma.getByText('云杉印务')).toBeVisible()
})

test('what was filled in is there again after a reload', async ({ app }) => {
  await signIn(app, person('emma'), { remember: true })
  const begin = async () => {
    await openOffice(app, '发起审批')
    await app.getByRole('button', { name: /用印/ }).click()
  }
  await begin()
  await app.getByLabel('文件名称').fill('合作备忘录')
  await app.getByRole('button', { name: /审批人/ }).click()
  await app.getByRole('dialog').getByRole('button', { name: /周敏/ }).click()
  // Nothing was submitted or saved by hand, so the form has to have kept its entries by itself.
  await reloadSignedIn(app)
  await begin()
  await expect(app.getByLabel('文件名称')).toHaveValue('合作备忘录')
  await expect(app.getByRole('button', { name: /审批人/ })).toContainText('周敏')
})

test('a file that found no line is there again after a reload, and goes with its payment', async ({
  app,
}) => {
  await signIn(app, person('emma'), { remember: true })
  const begin = async () => {
    await openOffice(app, '发起审批')
    await app.getByRole('button', { name: /付款/ }).click()
  }
  await begin()
  await app.getByLabel('收款方').fill('云杉印务')
  await app.getByLabel('金额').fill('980')
  // Set up before the file is picked, because the upload starts with the choice and not with the
  // submission. An aborted request looks to the app like a lost connection.
  await app.route('**/app/im/upload?**', (route) => route.abort())
  const choosing = app.waitForEvent('filechooser')
  await app.getByRole('button', { name: '选择文件' }).click()
  const contract = { name: '合同.txt', mimeType: 'text/plain', buffer: Buffer.from('甲方') }
  await (await choosing).setFiles(contract)
  await expect(app.getByRole('button', { name: '重试 合同.txt' })).toBeVisible()
  await app.getByRole('button', { name: '提交' }).click()
  await expect(app.getByText('还有附件没有上传，请重试或移除')).toBeVisible()
  await reloadSignedIn(app)
  // Lifted with the same pattern, and before the form opens again, so that the kept file can go
  // up. 重试 isn't pressed: the submission has to take the file along by itself.
  await app.unroute('**/app/im/upload?**')
  await begin()
  await app.getByRole('button', { name: '提交', exact: true }).click()
  await expect(app.getByText('审批已发起')).toBeVisible()
  await app.getByRole('article').first().getByRole('button', { name: /付款/ }).click()
  await expect(app.getByRole('article').first()).toContainText('合同.txt')
})

test('a kind of approval is designed, and its chain tried out for somebody with a leader', async ({
  onAnotherPhone,
}) => {
  const demo = await onAnotherPhone(person('demo'))
  await openOffice(demo, '审批类型')
  await demo.getByRole('button', { name: '新建类型' }).click()
  await demo.getByLabel('类型名').fill('采购')
  const addField = async (button: string, label: string, key: string, kind: string) => {
    await demo.getByRole('button', { name: button }).click()
    await demo.getByLabel('显示名').last().fill(label)
    await demo.getByLabel('字段标识 key').last().fill(key)
    await choose(demo, '字段类型', kind)
  }
  // The order counts: the detail group comes first, the price goes into it, and the total can then
  // name both.
  await addField('添加字段', '物品', 'items', '明细组')
  await addField('添加明细字段', '价格', 'price', '数字')
  await addField('添加字段', '总价', 'total', '计算')
  await choose(demo, '计算方式', '合计')
  await choose(demo, '从明细组合计(可选)', '物品')
  await choose(demo, '明细数字字段', '价格')
  await demo.getByRole('button', { name: '添加节点' }).click()
  await demo.getByRole('button', { name: /^审批人/ }).click()
  await demo.getByRole('dialog').getByRole('button', { name: '部门主管' }).click()
  await demo.getByRole('dialog').getByRole('button', { name: '完成' }).click()
  await demo.getByRole('button', { name: '保存', exact: true }).click()
  await expect(demo.getByText('已保存')).toBeVisible()

  // Opened from the list again, so the preview works on the type as it was saved.
  await demo.getByRole('button', { name: /采购/ }).click()
  await choose(demo, '预览发起人', 'Emma Clarke')
  await demo.getByRole('button', { name: '解析真实审批链' }).click()
  await expect(demo.getByText('使用默认审批链')).toBeVisible()
})
