/*
 * Plays the editor and the deletion dialog of a result in a real browser page against a scripted
 * relay. A test swaps an entry of `answers` before the click that needs it, opens a dialog through
 * `resultEditingOf(workbench)`, and then looks at the page or at the requests that `askedFor`
 * collected. What is typed has to outlast conflicts, deletions and other dialogs, so the field's
 * value is checked after such events.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { heldReply } from '#relay/testRelay.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { ResultDetail } from '../detail/ResultDetail.tsx'
import { refuse, testRelay, weekly } from '../detail/testRelay.ts'
import { resultEditingOf } from './ResultEditing.ts'
import { ResultEditor } from './ResultEditor.tsx'

// The queries below find buttons and fields by their Chinese names, so the language is fixed
// before anything is rendered.
setLocale('zh')

test('whoever saves after somebody else reads what it says now, beside their own words', async () => {
  const { answers, askedFor, workbench } = testRelay()
  await render(<ResultEditor workbench={workbench} />)
  resultEditingOf(workbench).edit(weekly)
  const field = page.getByRole('textbox', { name: '正文' })
  await field.fill('周六')
  // Both answers have to be in place before the click: the refusal with 409 leads the editor to
  // read the versions, and 周日 can only come from there.
  answers.edit = () => refuse(409)
  answers.versions = () => ({ versions: [{ ...weekly, revision: 2, text: '周日' }] })
  await page.getByRole('button', { name: '保存' }).click()
  await expect.element(page.getByText('周日')).toBeVisible()
  await expect.element(field).toHaveValue('周六')
  answers.edit = () => ({})
  await page.getByRole('button', { name: '保存' }).click()
  await expect.element(field).not.toBeInTheDocument()
  // The second save builds on revision 2, which came with the versions. Sent with 1 again, it
  // would be the same outdated request.
  expect(askedFor('edit').map(({ revision }) => revision)).toEqual([1, 2])
})

test('what was being written of a result is given up with the editor’s own button, not with that of its deletion', async () => {
  const { workbench } = testRelay()
  const editing = resultEditingOf(workbench)
  await render(<ResultEditor workbench={workbench} />)
  editing.edit(weekly)
  const field = page.getByRole('textbox', { name: '正文' })
  await field.fill('周六')
  // Going back closes the editor but keeps the draft, which is why 周六 is there again when the
  // editor reopens.
  dispatchBack()
  editing.remove(weekly)
  // This button belongs to the deletion dialog. The one of the same name further down is the
  // editor's, and only that one drops the draft.
  await page.getByRole('button', { name: '取消' }).click()
  editing.edit(weekly)
  await expect.element(field).toHaveValue('周六')
  await page.getByRole('button', { name: '取消' }).click()
  editing.edit(weekly)
  await expect.element(field).toHaveValue('')
})

// `as const` keeps `remove` and `edit` as literal types, so that `[act]` below can pick the method
// of that name.
test.each([
  ['the question whether to delete it closes', 'remove', '', false],
  ['an editor closes in which nothing was changed', 'edit', '', false],
  ['words that exist nowhere else stay', 'edit', '周六', true],
] as const)('when a result is gone, %s', async (_, act, typed, stays) => {
  const { answers, clock, workbench } = testRelay()
  await render(
    <>
      <ResultDetail workbench={workbench} item={weekly} onBack={() => {}} />
      <ResultEditor workbench={workbench} />
    </>,
  )
  resultEditingOf(workbench)[act](weekly)
  const dialog = page.getByRole('dialog')
  await expect.element(dialog).toBeVisible()
  if (typed) await page.getByRole('textbox', { name: '正文' }).fill(typed)
  // Refused only once the dialog is open. The detail page asks for comments again as the clock
  // moves on, and learns from the 404 that the result is gone.
  answers.comments = () => refuse(404)
  await clock.advance(12_000)
  // Waiting for this text first matters for the case that stays: the dialog would also be visible
  // before the news has arrived.
  await expect.element(page.getByText('这项成果已删除或不可见')).toBeInTheDocument()
  if (stays) await expect.element(dialog).toBeVisible()
  else await expect.element(dialog).not.toBeInTheDocument()
})

test('whoever saves a result that is gone reads so, and keeps the words', async () => {
  const { answers, workbench } = testRelay()
  await render(<ResultEditor workbench={workbench} />)
  resultEditingOf(workbench).edit(weekly)
  const field = page.getByRole('textbox', { name: '正文' })
  await field.fill('周六')
  answers.edit = () => refuse(404)
  const save = page.getByRole('button', { name: '保存' })
  await save.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('这项成果已删除或不可见')
  // Nothing is left to save to, so the button goes, while copying remains as a way to take the
  // words along.
  await expect.element(save).not.toBeInTheDocument()
  await expect.element(field).toHaveValue('周六')
  await expect.element(page.getByRole('button', { name: '复制' })).toBeVisible()
})

test('a dialog stays open while the relay is told, and tells it once', async () => {
  const { answers, askedFor, workbench } = testRelay()
  const late = heldReply<object>()
  answers.delete = () => late.reply
  await render(<ResultEditor workbench={workbench} />)
  resultEditingOf(workbench).remove(weekly)
  const dialog = page.getByRole('dialog')
  // The second click falls while the first request is still held, so a dialog that didn't lock
  // itself would send two.
  await dialog.getByRole('button', { name: '确认删除' }).dblClick()
  dispatchBack()
  await expect.element(dialog).toBeVisible()
  late.give({})
  await expect.element(dialog).not.toBeInTheDocument()
  expect(askedFor('delete')).toHaveLength(1)
})
