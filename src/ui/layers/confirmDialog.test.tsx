/*
 * Puts real questions on the page with `confirmDialog` and answers them by button, key, Back, a
 * tap beside the card or an abort, then checks what the promise resolves to. Just one question can
 * be open at a time, and that state belongs to the module, so a question left open would have the
 * next test's refused. The locators look the dialog up anew at each use and can therefore be
 * shared by all tests.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from './back.ts'
import { type ConfirmOptions, confirmDialog, confirmDialogOpen } from './confirmDialog.tsx'
import { askBefore } from './leaving.ts'

setLocale('zh')

/**
 * The signal never aborts, so these questions end only by an answer or by being refused.
 */
const ask = (options: Omit<ConfirmOptions, 'until'>) =>
  confirmDialog({ ...options, until: new AbortController().signal })

const dialog = page.getByRole('alertdialog')
const cancel = dialog.getByRole('button', { name: '取消' })

// Back answers a question that a test has left open with a no. The card is unmounted in a timeout
// after that, so its going has to be waited for.
afterEach(async () => {
  dispatchBack()
  await expect.element(dialog).not.toBeInTheDocument()
})

test.each([
  ['confirming', true, () => dialog.getByRole('button', { name: '确定' }).click()],
  ['cancelling', false, () => cancel.click()],
  ['Escape', false, () => userEvent.keyboard('{Escape}')],
  ['Back', false, async () => void expect(dispatchBack()).toBe(true)],
  ['a tap beside the card', false, () => userEvent.click(document.body, { position: { x: 10, y: 10 } })],
])('%s settles %s', async (_, answer, act) => {
  // Asked outside any event of the user's, this counts as unasked, and early taps on it are
  // ignored. Hence the wait before acting.
  const asked = ask({ message: '删除？' })
  await expect.element(dialog).toBeVisible()
  await vi.waitFor(() => expect(document.querySelector('[aria-disabled]')).toBeNull())
  await act()
  await expect(asked).resolves.toBe(answer)
})

test('a tap on the words settles nothing; a second question is refused until the first is answered', async () => {
  const first = ask({ title: '删除会话', message: '第一\n第二' })
  // The refusal comes at once and leaves the first question standing.
  await expect(ask({ message: '又一个' })).resolves.toBe(false)
  await dialog.getByText('第一').click()
  expect(confirmDialogOpen).toBe(true)
  await cancel.click()
  await expect(first).resolves.toBe(false)
  expect(confirmDialogOpen).toBe(false)

  // The flag falls before the promise resolves, and the old card is removed only later, so the
  // next question needn't wait for that.
  const next = ask({ message: '再问一次', confirmText: '好' })
  await dialog.getByRole('button', { name: '好' }).click()
  await expect(next).resolves.toBe(true)
})

test('the focus moves to the harmless button, stays inside, and returns', async () => {
  const screen = await render(
    <>
      <button type="button">打开</button>
      <button type="button">别的</button>
    </>,
  )
  const opener = screen.getByRole('button', { name: '打开' })
  opener.element().focus()
  // `danger` puts the first focus on the cancel button. With two buttons, Tab goes from there to
  // confirm and round to cancel again, and Shift+Tab goes back to confirm.
  const asked = ask({ message: '删除？', danger: true })
  const confirm = dialog.getByRole('button', { name: '确定' })
  await expect.element(cancel).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(confirm).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(cancel).toHaveFocus()
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  await expect.element(confirm).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await asked
  await expect.element(opener).toHaveFocus()
})

test.each([
  ['at once, is answered', 0, true],
  ['after a wait, takes no tap that was meant for something else', 20, undefined],
])('a question that a tap brings %s', async (_, waitMs, answer) => {
  let answered: boolean | undefined
  const press = async () => {
    // Without a wait, the rest runs as a microtask while the click is still `window.event`, so the
    // question counts as asked for and takes the tap. After 20 ms it runs from a timer, with no
    // such event, and the tap must be ignored.
    await (waitMs ? new Promise((resolve) => setTimeout(resolve, waitMs)) : undefined)
    answered = await ask({ message: '发送？' })
  }
  const screen = await render(
    <button type="button" onClick={() => void press()}>
      发送
    </button>,
  )
  await screen.getByRole('button', { name: '发送' }).click()
  const confirm = dialog.getByRole('button', { name: '确定' })
  // Clicks as soon as the button exists, without waiting until it can be used; before that
  // `element()` throws and is tried again.
  await vi.waitFor(() => (confirm.element() as HTMLElement).click(), { interval: 5 })
  // Leaves time for an answer to arrive, so that `undefined` means the question still stands.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(answered).toBe(answer)
})

test('a notice has one button, and dismissing it still counts as no', async () => {
  const told = ask({ message: '已是最新版本', hideCancel: true })
  await expect.element(dialog.getByRole('button')).toHaveTextContent('确定')
  await userEvent.keyboard('{Escape}')
  await expect(told).resolves.toBe(false)
})

test('a question closes with what it asks about, and isn’t asked once that is over', async () => {
  const chat = new AbortController()
  const asked = confirmDialog({ message: '退出群聊？', until: chat.signal })
  await expect.element(dialog).toBeVisible()
  chat.abort()
  await expect(asked).resolves.toBe(false)
  // A signal that has already aborted fires no further event, so this has to be checked before the
  // dialog opens, or the question would stay.
  await expect(confirmDialog({ message: '退出群聊？', until: chat.signal })).resolves.toBe(false)
})

test('an open question makes room for that of somebody who leads away, unless it is being done', async () => {
  const lead = () => new Promise<boolean>((hear) => askBefore([() => ask({ message: '停止录音？' })], hear))
  const asked = ask({ message: '删除？' })
  await expect.element(dialog).toBeVisible()
  const first = lead()
  await expect(asked).resolves.toBe(false)
  await dialog.getByRole('button', { name: '确定' }).click()
  await expect(first).resolves.toBe(true)

  let finish = (_: undefined) => {}
  const deleted = ask({ message: '删除？', act: () => new Promise((resolve) => (finish = resolve)) })
  // While `act` runs the card is busy and its `refuse` does nothing. The deletion keeps its place
  // as the one open question, so the one about leaving is refused and `lead` hears false.
  // Finishing with `undefined` means success and settles the deletion with true.
  await dialog.getByRole('button', { name: '确定' }).click()
  await expect(lead()).resolves.toBe(false)
  finish(undefined)
  await expect(deleted).resolves.toBe(true)
})
