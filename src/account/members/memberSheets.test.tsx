/*
 * Renders the member sheets in a page and checks when they may close, and what they say after a
 * refusal. Buttons, fields and alerts are found by their Chinese text, so a test sets the locale
 * to 'zh' before it renders. The relay's part is played by an `act` function: an object with
 * `error` stands for a refusal, one with `ok` for success. Where it matters that a sheet doesn't
 * move on too early, the callback is a mock whose calls are counted.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { CredentialsSheet } from './CredentialsSheet.tsx'
import { NoteSheet, ResetPasswordSheet } from './EditMemberSheets.tsx'
import { MemberSheets } from './MemberSheets.tsx'
import type { SubAccount } from './memberRecords.ts'
import type { MemberSheet } from './sheetKinds.ts'

const member: SubAccount = {
  id: '1',
  username: 'main:alice',
  note: '',
  quotaMonthly: 0,
  monthUsed: 0,
  todayUsed: 0,
  disabled: false,
  createdAt: 0,
}

test('a sheet stays while its change is on the way', async () => {
  setLocale('zh')
  const close = closeWith(vi.fn())
  const props = { member, act: async () => undefined, onDone() {}, close }
  const page = await render(<NoteSheet {...props} busy />)
  await userEvent.keyboard('{Escape}')
  dispatchBack()
  await expect.element(page.getByRole('button', { name: '取消' })).toBeDisabled()
  expect(close).not.toHaveBeenCalled()
  // With the same props but no longer busy, a single step back closes the sheet. One call in total
  // also shows that the Escape and the step back from before weren't saved up.
  await page.rerender(<NoteSheet {...props} busy={false} />)
  dispatchBack()
  expect(close).toHaveBeenCalledTimes(1)
})

test('a new password is shown only once the relay has it', async () => {
  setLocale('zh')
  const reset = vi.fn()
  const act = vi.fn(async () => ({ error: '太简单' }) as object)
  const page = await render(
    <ResetPasswordSheet
      member={member}
      busy={false}
      act={act as never}
      onReset={reset}
      close={closeWith(() => {})}
    />,
  )
  const field = page.getByRole('textbox', { name: '新密码' })
  const confirm = page.getByRole('button', { name: '重置' })
  // Seven characters are one too few. The sheet must object by itself, which the count of `act`
  // further down confirms.
  await field.fill('1234567')
  await confirm.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('密码至少 8 位')
  await field.fill('12345678')
  await confirm.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('太简单')
  // Of two presses only the one with eight characters reached `act`, and its refusal didn't reach
  // `onReset`.
  expect([act.mock.calls.length, reset.mock.calls.length]).toEqual([1, 0])
  // The reply carries no password, so the one handed to `onReset` has to be what was typed.
  act.mockResolvedValueOnce({ ok: {} })
  await confirm.click()
  await expect.poll(() => reset.mock.calls).toEqual([[{ username: 'main:alice', password: '12345678' }]])
})

test('whoever still taps when the new password comes doesn’t close it unseen', async () => {
  setLocale('zh')
  const close = vi.fn()
  const credentials = { username: 'main:alice', password: '12345678' }
  const page = await render(
    <CredentialsSheet title="" credentials={credentials} onCopy={() => {}} close={closeWith(close)} />,
  )
  // The first click goes to the DOM element right after rendering and must be ignored; the later
  // one, through the locator, must count.
  const button = page.getByRole('button', { name: '关闭' }).last()
  ;(button.element() as HTMLElement).click()
  expect(close).not.toHaveBeenCalled()
  await button.click()
  expect(close).toHaveBeenCalledOnce()
})

// Each row has the kind of sheet, the button that sends its change and the fields to fill in
// first, by label. Rows without fields can be sent as they open.
test.each<[MemberSheet['kind'], press: string, fields?: Record<string, string>]>([
  ['create', '创建', { 子账号名: 'alice', 初始密码: '12345678' }],
  ['actions', '停用'],
  ['cap', '保存'],
  ['note', '保存'],
  ['password', '重置', { 新密码: '12345678' }],
  ['delete', '确认删除'],
])('a refusal in the sheet "%s" says why, and leads nowhere', async (kind, press, fields = {}) => {
  setLocale('zh')
  const act = vi.fn(async () => ({ error: '不行' }) as object)
  // One mock stands for closing, copying, telling and opening, since sheets differ in what they do
  // after success. A call to it by whichever way means that the sheet has led on.
  const goOn = vi.fn()
  const page = await render(
    <MemberSheets
      sheet={{ kind, member } as MemberSheet}
      close={closeWith(goOn)}
      owner="main"
      busy={false}
      isFull={false}
      act={act as never}
      onCopy={goOn}
      onTell={goOn}
      onOpen={goOn}
    />,
  )
  for (const [label, text] of Object.entries(fields))
    await page.getByRole('textbox', { name: label, exact: true }).fill(text)
  const button = page.getByRole('button', { name: press, exact: true })
  await button.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('不行')
  expect(goOn).not.toHaveBeenCalled()
  // The second press succeeds without anything being filled in again, so a refusal must leave the
  // sheet and its input usable.
  act.mockResolvedValue({ ok: {} })
  await button.click()
  await expect.poll(() => goOn.mock.calls.length).toBeGreaterThan(0)
  expect(act).toHaveBeenCalledTimes(2)
})
