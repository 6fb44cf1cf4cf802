/*
 * Drives the group sheet in a browser against a relay whose replies come from a table. Both tests
 * first let a request be refused, check that the typed text and the sheet stay, then change the
 * table and press the same button again. Together they cover the order in which saving stores a
 * new group, a new name and the colleague's place.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ColleagueGroupsSheet } from './ColleagueGroupsSheet.tsx'

// The fields and buttons are found by their Chinese labels, so the language has to be fixed.
setLocale('zh')
afterEach(() => void vi.unstubAllGlobals())

test('the big button stores the name of a new group first, and stays if that fails', async () => {
  // A mock function, so that the test can count the moves of the colleague and see what was sent.
  const put = vi.fn(() => ({}))
  const { ctl, replies } = testRelay('ann', {
    'POST /app/colleague-groups': 400,
    'PATCH /app/colleagues/c': put,
  })
  const close = vi.fn()
  await render(
    <ColleagueGroupsSheet
      ctl={ctl as unknown as MultiNodeController}
      colleague={{ id: 'c', name: '小满' } as AiColleague}
      groups={[]}
      onClose={closeWith(close)}
    />,
  )
  await page.getByRole('textbox', { name: '新分组名字' }).fill('设计')
  const save = page.getByRole('button', { name: '保存' })
  await save.click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  // Creating comes before the colleague's move and before closing, so a refused group must leave
  // both uncalled.
  expect([put, close].map(({ mock }) => mock.calls.length)).toEqual([0, 0])
  replies['POST /app/colleague-groups'] = { group: { id: 'g', name: '设计' } }
  // Nothing is typed again: a failed creation leaves the name in its field, and the second press
  // sends it once more.
  await save.click()
  await expect.poll(() => close).toHaveBeenCalledOnce()
  // The colleague had no group and no row was tapped, so the new group 'g' is the one that is
  // saved.
  expect(put).toHaveBeenCalledExactlyOnceWith({ groupId: 'g' })
})

test('a new name for a group stays in its field until the relay has taken it', async () => {
  const design = { id: 'g', name: '设计', position: 0, updatedAt: 0 }
  const { ctl, replies } = testRelay('ann', { 'PATCH /app/colleague-groups/g': 400 })
  await render(
    <ColleagueGroupsSheet
      ctl={ctl as unknown as MultiNodeController}
      colleague={{ id: 'c', name: '小满' } as AiColleague}
      groups={[design]}
      onClose={closeWith(() => {})}
    />,
  )
  await page.getByRole('button', { name: '管理分组：设计' }).click()
  await page.getByRole('menuitem', { name: '重命名分组' }).click()
  // Without exact the label would also match the field for a new group, '新分组名字', which contains
  // '分组名'.
  const name = page.getByRole('textbox', { name: '分组名', exact: true })
  await name.fill('品牌')
  // While a name is edited the row and the sheet both have a button called 保存, so one of the two
  // must be picked.
  const save = page.getByRole('button', { name: '保存' }).first()
  await save.click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(name).toHaveValue('品牌')
  replies['PATCH /app/colleague-groups/g'] = { group: { ...design, name: '品牌' } }
  await save.click()
  // The menu's label contains the group's name, so finding it proves that the field has closed and
  // the list has the new name.
  await expect.element(page.getByRole('button', { name: '管理分组：品牌' })).toBeVisible()
})
