/*
 * Runs the compose page in a real browser with a MailBeingWritten over a made-up backend. Two
 * LeaveQuestions stand in for the surroundings of the page: it registers its questions there, and
 * askBefore plays someone who goes back or is led away, answering true if they may go. What the
 * tests follow is which question appears at which stage of a mail, and that none appears when
 * nothing would be lost.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import { askBefore, LeaveQuestions, LeavingContext } from '#ui/layers/leaving.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { MailBeingWritten } from './MailBeingWritten.ts'
import { MailCompose } from './MailCompose.tsx'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

// The texts looked for below are the Chinese ones.
setLocale('zh')

const button = (name: string) => page.getByRole('button', { name, exact: true })

test('who is led away from a mail is asked first, and hears what becomes of it', async () => {
  const answers: Record<string, object> = {
    'mail.draftSave': { draft: { id: 'd', to: 'ann@b.cn', cc: '', subject: '', body: '七点见。' } },
    'mail.grant': { token: 't' },
    'mail.send': { outcome: 'unknown' },
  }
  const backend = { command: async (method: string) => answers[method], cancel() {} }
  const mail = new MailBeingWritten({ id: 'a', email: 'lin@b.cn' }, backend as unknown as MailBackend)
  const [back, away] = [new LeaveQuestions(), new LeaveQuestions()]
  const leave = () => new Promise<boolean>((hear) => askBefore(away.all, hear))
  await render(
    <LeavingContext value={{ onBack: back.add, onLedAway: away.add }}>
      <MailCompose mail={mail} onBack={() => {}} onSent={() => {}} onDeleted={() => {}} />
    </LeavingContext>,
  )
  // Nothing is written yet, so no question is registered and leaving is allowed at once.
  expect(await leave()).toBe(true)
  await page.getByLabelText('正文').fill('七点见。')
  await page.getByLabelText('收件人').fill('ann@b.cn')
  const staying = leave()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('会保留在手机上')
  // The page header has a button of the same name; the one in the dialog comes last.
  await button('取消').last().click()
  expect(await staying).toBe(false)

  await button('发送').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '发送' }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent('发送结果未知')
  // The answer has come, so this is no longer the question about interrupting a sending, but the
  // one about a mail that may have left.
  const leaving = leave()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('不再保留')
  await button('离开').click()
  expect(await leaving).toBe(true)
})

/**
 * It starts as an answer does, with two line breaks and '> ', which is what the page looks for
 * when it moves the cursor.
 */
const original = '\n\n> 七点见？'

test('an answer begins above what it cites, and going back drops nothing without a question', async () => {
  const backend = {
    // Gives the draft back with an id, so the save changes nothing that is written.
    command: async (_: string, { draft }: { draft: object }) => ({ draft: { ...draft, id: 'd' } }),
    cancel() {},
  }
  const begun = { to: 'ann@b.cn', cc: '', subject: 'Fwd: 晚饭', body: original, leftOut: ['菜单.pdf'] }
  const place = { id: 'a', email: 'lin@b.cn' }
  // The phone has no room, so writing makes the fate 'tooBig' instead of 'kept'.
  const keep = vi.fn(() => false)
  const mail = new MailBeingWritten(place, backend as unknown as MailBackend, begun, keep)
  const [back, away] = [new LeaveQuestions(), new LeaveQuestions()]
  const leave = (questions: LeaveQuestions) => new Promise<boolean>((hear) => askBefore(questions.all, hear))
  await render(
    <LeavingContext value={{ onBack: back.add, onLedAway: away.add }}>
      <MailCompose mail={mail} onBack={() => {}} onSent={() => {}} onDeleted={() => {}} />
    </LeavingContext>,
  )
  await expect.element(page.getByText('附件不会一起发送: 菜单.pdf')).toBeVisible()
  expect(await leave(back)).toBe(true)
  const text = page.getByLabelText('正文')
  await expect.element(text).toHaveFocus()
  expect((text.element() as HTMLTextAreaElement).selectionStart).toBe(0)
  // Takes the focus away, so that the next tap counts as entering the text anew.
  await page.getByLabelText('收件人').click()
  // The tap lands below the cited lines, where a browser would put the cursor at the end. The
  // letter typed next shows that it was moved to the start.
  await text.click({ position: { x: 40, y: 140 } })
  await userEvent.keyboard('好')
  expect(mail.snapshot().draft.body).toBe(`好${original}`)
  const question = page.getByRole('alertdialog')
  for (const [questions, text] of [
    [back, '没有保存的内容会丢掉'],
    [away, '手机存不下'],
  ] as const) {
    const staying = leave(questions)
    await expect.element(question).toHaveTextContent(text)
    const stay = question.getByRole('button', { name: '取消' })
    // The focus is on staying, so a hasty Enter doesn't drop the text.
    await expect.element(stay).toHaveFocus()
    await stay.click()
    expect(await staying).toBe(false)
  }
  await button('保存草稿').click()
  await expect.element(page.getByText('草稿已保存')).toBeVisible()
  // The text is in a draft now, so going back is free, even though the phone still couldn't keep
  // it.
  expect(await leave(back)).toBe(true)
})

test('who goes back while a mail is being sent is asked first, until there is an answer', async () => {
  let answer = (_: object) => {}
  // Held open by the test, so that the page stays in the midst of sending until answer is called.
  const sending = new Promise<object>((resolve) => {
    answer = resolve
  })
  const answers: Record<string, object> = {
    'mail.draftSave': { draft: { id: 'd', to: 'ann@b.cn', cc: '', subject: '', body: '七点见。' } },
    'mail.grant': { token: 't' },
    'mail.send': sending,
  }
  const cancel = vi.fn()
  const backend = { command: async (method: string) => answers[method], cancel }
  const mail = new MailBeingWritten({ id: 'a', email: 'lin@b.cn' }, backend as unknown as MailBackend)
  const [back, away] = [new LeaveQuestions(), new LeaveQuestions()]
  const leave = () => new Promise<boolean>((hear) => askBefore(back.all, hear))
  await render(
    <LeavingContext value={{ onBack: back.add, onLedAway: away.add }}>
      <MailCompose mail={mail} onBack={() => {}} onSent={() => {}} onDeleted={() => {}} />
    </LeavingContext>,
  )
  await page.getByLabelText('收件人').fill('ann@b.cn')
  await button('发送').click()
  const question = page.getByRole('alertdialog')
  await question.getByRole('button', { name: '发送' }).click()
  // The save before the confirmation has already cleared isUnsaved, so this question is there
  // because the mail is leaving.
  await vi.waitFor(() => expect(back.all).toHaveLength(1))
  const leaving = leave()
  await expect.element(question).toHaveTextContent('邮件正在发送')
  answer({ outcome: 'failed' })
  // Nobody tapped: the answer to the sending settled the open question as staying, and the failure
  // can be read on the page.
  expect(await leaving).toBe(false)
  await expect.element(page.getByRole('status')).toHaveTextContent('发送失败')
  // After a sure failure the saved draft is still there, so going back asks nothing. The page was
  // never unmounted, so nothing was cancelled.
  expect([await leave(), cancel.mock.calls]).toEqual([true, []])

  // The question lay over the page.
  expect(vi.mocked(announce).mock.lastCall).toEqual([expect.stringContaining('发送失败')])
  // The backend looks the answer up at each call, so the same mail can now be sent from the same
  // page.
  answers['mail.send'] = { outcome: 'sent' }
  await button('发送').click()
  await question.getByRole('button', { name: '发送' }).click()
  await vi.waitFor(() => expect(announce).toHaveBeenCalledWith('已发送'))
})
