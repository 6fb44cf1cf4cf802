/*
 * Renders the recipient sheet in a real browser and checks what somebody choosing in it sees and
 * what `onSend` receives. The `sheet` helper builds the element from one shared set of recipients,
 * and each test overrides the props it is about, often rendering again to play a change that comes
 * in while the sheet is open. Choices, focus and the note have to survive those renders.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { testFaceSource } from '#people/faces/testFaces.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { setKeyboardState } from '#ui/keyboard.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { bringLineBack } from '#ui/testLineBack.ts'
import { RecipientPickerSheet } from './RecipientPickerSheet.tsx'
import type { RecipientSection } from './recipients.ts'
import type { Recipients } from './useRecipients.ts'

/**
 * Holds just what these tests need of a controller, hence the cast through `unknown`.
 */
const ctl = { ...testFaceSource(), httpAuth: () => null } as unknown as MultiNodeController

const person = (to: string, name: string) => ({ key: `u:${to}`, kind: 'contact' as const, to, name })
/**
 * Listed under both 青桐 and friends below with the one key `u:lin`, so choosing either row has to
 * mark both.
 */
const lin = person('lin', '林夏')
const section = (key: string, items: RecipientSection['items'], collapsible = false): RecipientSection => ({
  key,
  title: key,
  collapsible,
  items,
})
/**
 * Sits in the one collapsible section, so its row is out of sight until a search or a tap opens
 * it.
 */
const agent = { key: 'a:x', kind: 'agent' as const, ai: { colleagueId: 'x' }, name: '小满' }
const recipients: Recipients = {
  me: 'me',
  sections: [
    section('agents', [agent], true),
    section('青桐', [lin, person('zhou', '周明')]),
    section('friends', [lin]),
  ],
  contactFieldsOf: (account) => ({ account }),
}

function sheet(more: Partial<Parameters<typeof RecipientPickerSheet>[0]> = {}) {
  // Resolves to an empty list. A test that renders twice passes its own `onSend` on, so that calls
  // are counted on one mock.
  const onSend = vi.fn(async () => [])
  const props = { ctl, title: '转发给', searchHint: '搜索', recipients, recents: ['u:lin'], busy: '', onSend }
  return { onSend, element: <RecipientPickerSheet {...props} close={closeWith(vi.fn())} {...more} /> }
}

test('whoever was chosen stays so while others are looked for, and is sent to once', async () => {
  const { element, onSend } = sheet()
  const page = await render(element)
  await page.getByRole('checkbox', { name: '林夏' }).first().click()
  // The first row was clicked and the last is looked at: the choice belongs to the key, not to the
  // row.
  await expect.element(page.getByRole('checkbox', { name: '林夏' }).last()).toBeChecked()
  const search = page.getByRole('searchbox')
  await search.fill('小满')
  await page.getByRole('checkbox', { name: '小满' }).click()
  await page.getByPlaceholder('给这条加句话(选填)').fill(`${'茶'.repeat(600)}`)
  await page.getByRole('button', { name: '发送(2)' }).click()
  // Two recipients although 林夏 has two rows, in the order they were chosen. The note of 600
  // characters goes out cut to 500.
  expect(onSend).toHaveBeenCalledExactlyOnceWith([lin, agent], '茶'.repeat(500))
  await search.fill('')
  // With the search cleared the agents fold again and the row goes, yet the choice stays, so it is
  // taken back through its own button instead.
  await expect.element(page.getByRole('checkbox', { name: '小满' })).not.toBeInTheDocument()
  await page.getByRole('button', { name: '取消选择 小满' }).click()
  await expect.element(page.getByRole('button', { name: '发送(1)' })).toBeEnabled()
})

test('where a chat has only its name, its namesake is told by what else is known of it', async () => {
  const staff = (to: string, sub: string, name = '王伟') => ({ ...person(to, name), sub })
  // Two different accounts bear the name 王伟, while 林夏 is one account that appears in two sections
  // and so has no namesake.
  const members = [staff('a', '质检部'), staff('b', '客服部'), staff('lin', '研发部', '林夏')]
  const known = { ...recipients, sections: [section('青桐', members), section('friends', members)] }
  const page = await render(sheet({ recipients: known, recents: ['u:a', 'u:lin'] }).element)
  const button = (text: string) => page.getByRole('button').filter({ hasText: text })
  await button('王伟质检部').click()
  // The accessible name stays the plain one; the department is in the visible text, which is what
  // tells the two apart.
  await expect.element(page.getByRole('button', { name: '取消选择 王伟' })).toHaveTextContent('王伟质检部')
  await expect.element(button('林夏')).toBeVisible()
  // `query()` looks once without waiting, so the line before it first makes sure that the button
  // is there.
  expect(button('研发部').query()).toBeNull()
})

test('nothing goes out twice: while something is on its way, or to somebody who is gone', async () => {
  const { element, onSend } = sheet()
  const page = await render(element)
  await page.getByRole('button', { name: '林夏' }).click()
  const search = page.getByRole('searchbox')
  await search.click()
  // Hands over the first `onSend`, so that a send slipping through while busy would be seen by the
  // expectation below.
  const busy = sheet({ busy: '正在转给 林夏…', onSend })
  await page.rerender(busy.element)
  await expect.element(page.getByText('正在转给 林夏…')).toBeVisible()
  // The field must not be disabled or mounted anew while sending, or it would lose the focus.
  await expect.element(search).toHaveFocus()
  await page.getByRole('checkbox', { name: '周明' }).click()
  await expect.element(page.getByRole('checkbox', { name: '周明' })).not.toBeChecked()
  // `force` skips the wait for the button to become clickable, which would otherwise time out
  // here. The count is still 1 because 周明 was not taken in.
  await page.getByRole('button', { name: '发送(1)' }).click({ force: true })
  expect(onSend).not.toHaveBeenCalled()
  // The chosen key is in no section any more, so it no longer counts: the label loses its number
  // and the button is disabled.
  await page.rerender(sheet({ recipients: { ...recipients, sections: [] } }).element)
  await expect.element(page.getByRole('button', { name: '发送' })).toBeDisabled()
})

test('what must be sent whole stays open until it is', async () => {
  const close = closeWith(vi.fn())
  const page = await render(sheet({ close, isHeld: true, busy: '正在转给 林夏…' }).element)
  // True means that the sheet took the back press, though it stays open: nothing beneath it may
  // react to that press.
  expect(dispatchBack()).toBe(true)
  // `exact` is needed because names match by substring, and "取消" is also the start of the buttons
  // that take back a choice.
  await expect.element(page.getByRole('button', { name: '取消', exact: true })).toBeDisabled()
  expect(close).not.toHaveBeenCalled()
  // Still held but no longer busy: the same back press now closes it.
  await page.rerender(sheet({ close, isHeld: true }).element)
  expect(dispatchBack()).toBe(true)
  expect(close).toHaveBeenCalled()
})

test('while somebody searches with the keyboard open, the results have the room of the note', async () => {
  const page = await render(sheet().element)
  const note = page.getByPlaceholder('给这条加句话(选填)')
  // Sets state shared by the whole page, so the test puts the keyboard down again before it ends.
  const keyboard = (open: boolean) =>
    setKeyboardState({ open, liveHeight: open ? 300 : 0, rememberedHeight: 300 })
  await note.fill('看看')
  keyboard(true)
  // An open keyboard alone does not hide the note; the focus has to be in the search as well.
  await expect.element(note).toBeVisible()
  await page.getByRole('searchbox').click()
  await expect.element(note).not.toBeInTheDocument()
  // Choosing a result must not bring the note back, or the list would jump between two taps.
  await page.getByRole('checkbox', { name: '周明' }).click()
  await expect.element(note).not.toBeInTheDocument()
  keyboard(false)
  // The text outlives the field, which was out of the document in between.
  await expect.element(note).toHaveValue('看看')
})

test('a list that could not be read says so and is asked for again', async () => {
  const [retry, retryUnasked] = [vi.fn(), vi.fn()]
  const status = { kind: 'failed' as const, reason: '网络错误', retry, retryUnasked }
  const page = await render(sheet({ recipients: { ...recipients, sections: [], status } }).element)
  await expect.element(page.getByRole('alert')).toHaveTextContent('会话和联系人没读全：网络错误')
  await page.getByRole('button', { name: '重试' }).click()
  expect(retry).toHaveBeenCalled()
  // Nobody presses anything this time: the line coming back has to call `retryUnasked`, not
  // `retry`.
  bringLineBack()
  await vi.waitFor(() => expect(retryUnasked).toHaveBeenCalled())
})
