/*
 * Runs the switcher and its sheet in a browser against a relay whose answers each test sets.
 * `answers.undefined` gives the list of spaces, while `create`, `rename` and `delete` answer the
 * changes of that name. The tests follow what the user sees while a request is pending, after it
 * has failed, and when the list changes under an open question. The spaces store and the
 * navigation are reached through the same workbench that is rendered.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { refuse, testRelay, weekly } from '../results/detail/testRelay.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { SpaceSwitcher } from './SpaceSwitcher.tsx'
import { spacesOf } from './Spaces.ts'

setLocale('zh')

test('whoever makes a space waits for it, and is in it then', async () => {
  const { answers, workbench } = testRelay()
  const trip = { id: 's1', name: '出差' }
  const made = { id: 's2', name: '周年庆' }
  answers.undefined = () => ({ workbenches: [trip] })
  let answer = (_: object) => {}
  // The request stays open until the test calls `answer`, which leaves time to try the locked
  // sheet.
  answers.create = () => new Promise((resolve) => (answer = resolve))
  await render(<SpaceSwitcher workbench={workbench} />)
  await page.getByRole('button', { name: /^切换工作台/ }).click()
  await page.getByRole('button', { name: '新建工作台' }).click()
  // A blank name keeps the submit button off, so Enter has to bring up the message instead.
  await page.getByRole('textbox').fill(' ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('请输入工作台名称')
  await page.getByRole('textbox').fill('周年庆')
  await page.getByRole('button', { name: '创建并进入' }).click()

  const sheet = page.getByRole('dialog')
  const row = page.getByRole('option', { name: /出差/ }).element() as HTMLElement
  // The list is inert while the space is being made, so its rows can't take the focus.
  row.focus()
  expect(document.activeElement).not.toBe(row)
  // Both ways out are tried, the button and the back gesture; neither may close the sheet before
  // the answer.
  await page.getByRole('button', { name: '关闭' }).click()
  dispatchBack()
  await expect.element(sheet).toBeVisible()
  answer({ workbenches: [trip, made], workbench: made })
  await expect.element(sheet).not.toBeInTheDocument()
  expect(spacesOf(workbench).snapshot().activeId).toBe('s2')
})

test('whoever was led to a result before the new space was there stays with the result', async () => {
  const { answers, workbench } = testRelay()
  const trip = { id: 's1', name: '出差' }
  const made = { id: 's2', name: '周年庆' }
  answers.undefined = () => ({ workbenches: [trip] })
  answers.create = () => {
    // Navigates while the request is under way, so the steps that the sheet noted before it no
    // longer match.
    navigationOf(workbench).openResult(weekly)
    return { workbenches: [trip, made], workbench: made }
  }
  await render(<SpaceSwitcher workbench={workbench} />)
  await page.getByRole('button', { name: /^切换工作台/ }).click()
  await page.getByRole('button', { name: '新建工作台' }).click()
  await page.getByRole('textbox').fill('周年庆')
  await page.getByRole('button', { name: '创建并进入' }).click()
  // The new space is listed and the form is gone, yet the sheet is still there and the default
  // space stays open.
  await expect.element(page.getByRole('option', { name: /周年庆/ })).toBeVisible()
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
  expect(spacesOf(workbench).snapshot().activeId).toBe('')
})

test('another icon for the default space leaves its name as it is, and a failure goes with its form', async () => {
  setLocale('en')
  // Restores the language even if the test fails, since the others look for Chinese texts.
  onTestFinished(() => setLocale('zh'))
  const { answers, askedFor, workbench } = testRelay()
  answers.undefined = () => ({ workbenches: [{ id: '', name: '默认工作台' }] })
  answers.rename = () => refuse(403)
  await render(<SpaceSwitcher workbench={workbench} />)
  await page.getByRole('button', { name: /^Switch workbench/ }).click()
  const rename = page.getByRole('button', { name: /^Rename/ })
  await rename.click()
  await page.getByRole('radio', { name: 'Travel' }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  // The form showed the name in English, but the relay has to get it back as it was. Otherwise the
  // translation would become a fixed name for everyone.
  expect(askedFor('rename')).toMatchObject([{ name: '默认工作台', icon: 'plane' }])
  dispatchBack()
  // Going back ended the first attempt; the form that is opened anew must not start with its
  // error.
  await rename.click()
  expect(page.getByRole('alert').elements()).toEqual([])
})

test('the question about a space is in sight however far down that is, names what came into it since, and ends with it', async () => {
  const { answers, workbench } = testRelay()
  // The first has the empty id of the default space, the others are h1 to h29. With '出差' at the
  // end, its row is far down the list.
  const home = Array.from({ length: 30 }, (_, place) => ({ id: place ? `h${place}` : '' }))
  answers.undefined = () => ({ workbenches: [...home, { id: 's1', name: '出差' }] })
  answers.delete = () => refuse()
  await render(<SpaceSwitcher workbench={workbench} />)
  await page.getByRole('button', { name: /^切换工作台/ }).click()
  await page.getByRole('button', { name: '删除 出差' }).click()
  await expect.element(page.getByRole('alertdialog')).toBeInViewport()
  // The result arrives after the question was asked, and its text has to follow.
  answers.undefined = () => ({ workbenches: [...home, { id: 's1', name: '出差', resultCount: 1 }] })
  await spacesOf(workbench).refresh()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('内含 1 条成果')
  await page.getByRole('button', { name: '确认删除' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('不行')
  // Somebody else has deleted the space: the question goes, and so does the error of the refused
  // attempt.
  answers.undefined = () => ({ workbenches: home })
  await spacesOf(workbench).refresh()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  expect(page.getByRole('alert').elements()).toEqual([])
})
