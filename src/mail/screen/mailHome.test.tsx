/*
 * Drives the mail pages in a real browser against a scripted backend, from the list through
 * reading and writing to the outbox. Each test begins with `openList`, which draws twenty mails of
 * one account and hands out the backend's answers and counters along with the page. A test then
 * replaces single answers to steer what the backend says next, and checks what is visible or what
 * was asked.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { account, summary, testBackend } from '../engine/testBackend.ts'
import { MailDesk } from './MailDesk.ts'
import { MailPages } from './MailPages.tsx'

/**
 * The mails are numbered from 20 down to 1, so `mail 20` is the top row. `fields` are given to
 * every one of them.
 */
async function openList(fields: Parameters<typeof summary>[1] = {}) {
  const mail = testBackend({
    'mail.accounts': () => ({ accounts: [account('ann')] }),
    'mail.mailboxes': () => ({ mailboxes: [] }),
    'mail.messages': () => ({ messages: Array.from({ length: 20 }, (_, at) => summary(20 - at, fields)) }),
    'mail.drafts': () => ({ drafts: [] }),
    'mail.outbox': () => ({ outbox: [] }),
  })
  const desk = new MailDesk(mail.backend, memoryKeyValue(), 'ann')
  const ctl = { changes: new Changes(), hosts: [] } as unknown as MultiNodeController
  const screen = await render(
    <div style={{ height: 400 }}>
      <MailPages ctl={ctl} desk={desk} onBack={vi.fn()} />
    </div>,
  )
  await desk.accounts.reload()
  const row = screen.getByRole('button', { name: /mail 20/ })
  await expect.element(row).toBeVisible()
  // The sync that opening the folder starts has to end first, so that a test counts from one
  // finished sync.
  await vi.waitFor(() => expect(desk.snapshot().folder?.snapshot().isSyncing).toBe(false))
  const page = row.element().closest('[class*=_page_]')!
  const touch = (type: string, y: number) => {
    const finger = new Touch({ identifier: 1, target: row.element(), clientX: 100, clientY: y })
    // As in real touch events, a finger that has been lifted is no longer among `touches`, but
    // still in `changedTouches`.
    const touches = type === 'touchend' ? [] : [finger]
    row.element().dispatchEvent(new TouchEvent(type, { bubbles: true, touches, changedTouches: [finger] }))
  }
  return { ...mail, desk, page, row, screen, touch }
}

// The name is 96 letters without a space, so it can't wrap and would push the time out of the row
// if it weren't cut.
test('a long sender leaves room for the time', async () => {
  const { row } = await openList({ from: `${'Konstantinopolou'.repeat(6)} <k@163.com>`, sentAt: Date.now() })
  const time = row.getByRole('time').element().getBoundingClientRect()
  expect(time.right).toBeLessThan(row.element().getBoundingClientRect().right)
})

// The last number includes the sync from opening the list: 2 means that the pull started another
// one, 1 that it didn't.
test.each([
  ['56 px from the top fetches new mail', 0, 56, 2],
  ['55 px does not', 0, 55, 1],
  ['one that begins further down only scrolls', 3, 300, 1],
])('a pull of %s', async (_, scrolled, length, syncs) => {
  const { count, page, touch } = await openList()
  page.scrollTop = scrolled
  touch('touchstart', 100)
  // Back at the top before the finger lifts, so in the third case only the place where the pull
  // began can tell it from a valid one.
  page.scrollTop = 0
  touch('touchend', 100 + length)
  expect(count('mail.mailboxes')).toBeGreaterThan(0)
  await vi.waitFor(() => expect(count('mail.sync')).toBe(syncs))
})

test('the list tells what became of a mail that was left while it was sent', async () => {
  const { answers, count, desk, screen } = await openList()
  const button = (name: string | RegExp) => screen.getByRole('button', { name, exact: true })
  const entry = { id: 'm', subject: '七点见', state: 'sending' as 'sending' | 'sent' }
  let arrive = () => {}
  answers['mail.draftSave'] = ({ draft }) => ({ draft: { ...draft, id: 'd', updatedAt: 0 } })
  answers['mail.grant'] = () => ({ token: 't' })
  // The sending stays open until `arrive` is called, which gives the test time to leave the mail
  // and look at the outbox.
  answers['mail.send'] = () => new Promise((answer) => (arrive = () => answer({ outcome: 'sent' })))
  // Each answer is a copy, so the later change of `entry.state` can reach the list only through
  // another reading.
  answers['mail.outbox'] = () => ({ outbox: [{ ...entry }] })
  desk.write(account('ann'), { to: 'lin@163.com', cc: '', subject: '七点见', body: '' })
  await button('发送').click()
  await screen.getByRole('alertdialog').getByRole('button', { name: '发送' }).click()
  await vi.waitFor(() => expect(count('mail.send')).toBe(1))
  await button('取消').click()
  await screen.getByRole('alertdialog').getByRole('button', { name: '离开' }).click()
  await button(/^发件箱/).click()
  await expect.element(screen.getByText('七点见 · sending')).toBeVisible()
  entry.state = 'sent'
  arrive()
  await expect.element(screen.getByText('七点见 · 已发送')).toBeVisible()
})

test('an answer leaves from the account of its mail, though the list shows another one by then', async () => {
  const { answers, asked, desk, row, screen } = await openList()
  const message = { ...summary(20), messageId: '20', text: '七点见。', attachments: [] }
  const people = { from: [{ name: '', address: 'lin@163.com' }], to: [], cc: [], replyTo: [] }
  answers['mail.message'] = () => ({ message: { ...message, ...people } })
  // Takes effect at the reload further down: by then `ann` is gone from the list and `bob` is
  // selected, while the open mail still belongs to `ann`.
  answers['mail.accounts'] = () => ({ accounts: [account('bob')] })
  await row.click()
  await expect.element(screen.getByText('七点见。')).toBeVisible()
  await desk.accounts.reload()
  expect(desk.accounts.snapshot().selected?.id).toBe('bob')
  await screen.getByRole('button', { name: '回复', exact: true }).click()
  await expect.element(screen.getByRole('textbox', { name: '收件人' })).toHaveValue('lin@163.com')
  await expect.element(screen.getByLabelText('发件人')).toHaveTextContent('ann@163.com')
  await screen.getByRole('button', { name: '保存草稿' }).click()
  await vi.waitFor(() => expect(asked.at(-1)).toMatchObject({ method: 'mail.draftSave' }))
  expect(asked.at(-1)!.params).toMatchObject({ accountId: 'ann' })
})
