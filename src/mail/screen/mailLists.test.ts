/*
 * Checks the folder, the account list and the desk without drawing anything, against a scripted
 * backend. `folderOf` builds a folder with a phone, a server and a clock that the test controls;
 * `listOf` builds an account list that gets its answers in a given order; the other tests open a
 * whole desk. Most of them count the commands asked, since the point is often that the server is
 * asked once more, or not at all. Answers are replaced halfway through a test to change what the
 * next command meets.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { MailDirectError } from '../engine/MailDirectError.ts'
import type { MailAccounts } from '../engine/mailRecords.ts'
import { account, summary, testBackend } from '../engine/testBackend.ts'
import { AccountList } from './AccountList.ts'
import { MailDesk } from './MailDesk.ts'
import { OpenFolder } from './OpenFolder.ts'
import { mailSelectedAccountKey } from './selectedAccount.ts'

/**
 * Stands for having no way to the server. The folder doesn't take it for an answer, so it asks
 * again when the line is back.
 */
const offline = new MailDirectError('UNREACHABLE', '')

/** A folder whose phone has the newest mails, and whose server has them all. */
function folderOf(onPhone: number, onServer = onPhone) {
  const all = Array.from({ length: onServer }, (_, at) => summary(onServer - at))
  const phone = { has: onPhone }
  const mail = testBackend({
    'mail.mailboxes': () => ({
      mailboxes: [{ path: 'INBOX', count: phone.has, unread: 0, uidValidity: 1, lastSuccessAt: 7 }],
    }),
    'mail.messages': ({ limit = 20, cursor = '0' }) => {
      const end = Math.min(phone.has, Number(cursor) + limit)
      // The cursor is the index of the next mail. With 30 on the phone and 45 on the server, a
      // first page of 20 ends with `'20'`; one that reaches 30 ends with `'remote'`; once the
      // phone has all 45, there is none.
      const rest = end < phone.has ? String(end) : end < onServer ? 'remote' : undefined
      return { messages: all.slice(Number(cursor), end), ...(rest && { nextCursor: rest }) }
    },
    'mail.sync': ({ older }) => {
      // A plain sync adds nothing here; only one for older mails fills the phone.
      if (older) phone.has = onServer
    },
  })
  // Time stands still unless a test moves it, so a sync that succeeds is dated exactly 1000.
  const clock = { time: 1000, now: () => clock.time }
  return { ...mail, clock, phone, folder: new OpenFolder('ann', 'INBOX', mail.backend, [], clock) }
}

test('a folder shows what the phone has, then what the server adds', async () => {
  const { answers, folder, phone } = folderOf(0, 30)
  answers['mail.sync'] = () => {
    phone.has = 30
  }
  const shown = folder.show()
  // Checked before anything is awaited: `show` sets `isSyncing` at once, and the state is still
  // the initial one.
  expect(folder.snapshot()).toMatchObject({ state: 'loading', isSyncing: true })
  await shown
  // The clock's 1000 wins over the 7 that the mailbox reports as its last success, because the
  // later one is kept. 20 of the 30 mails are shown, hence the cursor.
  expect(folder.snapshot()).toMatchObject({ state: 'ready', isSyncing: false, syncedAt: 1000, cursor: '20' })
  expect(folder.snapshot().messages).toHaveLength(20)
})

test('older mails come from the phone first, then from the server, and stay after the next reading', async () => {
  const { asked, folder } = folderOf(30, 45)
  await folder.show()
  // Now 40 rows are wanted, but the phone ends at 30. The cursor then points to the server, so the
  // next call syncs older mails before it reads.
  await folder.loadMore()
  expect(folder.snapshot()).toMatchObject({ cursor: 'remote', isLoadingMore: false })
  expect(folder.snapshot().messages).toHaveLength(30)
  await folder.loadMore()
  expect(asked).toContainEqual({
    method: 'mail.sync',
    params: { accountId: 'ann', mailboxes: ['INBOX'], older: true },
  })
  expect(folder.snapshot().messages).toHaveLength(45)
  // A new load wants as many rows as are shown, here 45, and not just the first page of 20.
  await folder.refresh()
  expect(folder.snapshot().messages).toHaveLength(45)
})

test.each([
  ['rows that are known stay beside the reason', 12, 'ready'],
  ['without any it stands in their place', 0, 'error'],
])('after a failed sync %s', async (_, mails, state) => {
  const { answers, folder } = folderOf(mails)
  answers['mail.sync'] = () => Promise.reject(offline)
  await folder.show()
  // A failed sync sets no time of its own, so the 7 comes from the mailbox that was read from the
  // phone.
  expect(folder.snapshot()).toMatchObject({ state, hasSyncFailed: true, syncedAt: 7 })
  expect(folder.snapshot().error).toContain('无法连接邮件服务器')
})

test('what had no way to the server is asked for again when there is one, a refused sign-in is not', async () => {
  const { answers, count, folder } = folderOf(3)
  answers['mail.sync'] = () => Promise.reject(new MailDirectError('AUTH_FAILED', ''))
  await folder.show()
  // A refused sign-in is an answer from the server and counts as fresh for ten minutes, so this
  // asks nothing.
  await folder.lineIsBack()
  expect(count('mail.sync')).toBe(1)

  let fail = (_: Error) => {}
  answers['mail.sync'] = () => new Promise<void>((_, reject) => (fail = reject))
  const refreshed = folder.refresh()
  await vi.waitFor(() => expect(count('mail.sync')).toBe(2))
  // Both wait for the load that is under way. When it fails for want of a line, the first one
  // starts a sync and the second finds it running, so the count ends at 3 and not at 4.
  const back = [folder.lineIsBack(), folder.lineIsBack()]
  // Replaced before the failure is let through, so that the repeated sync succeeds.
  answers['mail.sync'] = () => {}
  fail(offline)
  await Promise.all([refreshed, ...back])
  await vi.waitFor(() => expect(folder.snapshot()).toMatchObject({ isSyncing: false, hasSyncFailed: false }))
  expect(folder.snapshot().error).toBe('')
  expect(count('mail.sync')).toBe(3)
})

test('whoever comes back after a night is shown the morning’s mail, from a list or a letter', async () => {
  const { clock, count, folder } = folderOf(3)
  await folder.show()
  // One minute is within the ten for which an answer counts as fresh, so neither the line nor
  // showing the folder again leads to a sync. Nine hours are beyond it, and then either of them
  // does.
  clock.time += 60_000
  await folder.lineIsBack()
  folder.rest()
  await folder.show()
  expect(count('mail.sync')).toBe(1)
  clock.time += 9 * 3_600_000
  await folder.lineIsBack()
  expect(count('mail.sync')).toBe(2)
  folder.rest()
  clock.time += 9 * 3_600_000
  await folder.show()
  expect(count('mail.sync')).toBe(3)
})

test('that older mails couldn’t be fetched is no trouble any more once the line is back', async () => {
  const { answers, folder } = folderOf(3, 45)
  await folder.show()
  answers['mail.sync'] = () => Promise.reject(offline)
  // The phone's 3 mails are all shown, so this goes straight to the server. Its failure makes the
  // folder forget that the first sync succeeded, which is why `lineIsBack` asks again though no
  // time has passed.
  await folder.loadMore()
  expect(folder.snapshot().error).toContain('无法连接邮件服务器')
  answers['mail.sync'] = () => {}
  await folder.lineIsBack()
  // The repeated sync is a plain one: it clears the error but brings no older mails, so the list
  // still goes on at the server.
  expect(folder.snapshot()).toMatchObject({ error: '', cursor: 'remote' })
})

test('a folder that rests asks only when it is shown again', async () => {
  const { answers, count, folder } = folderOf(3)
  answers['mail.sync'] = () => Promise.reject(offline)
  await folder.show()
  folder.rest()
  // The failed sync would be due again, but a resting folder has no turn, and without one
  // `lineIsBack` does nothing.
  await folder.lineIsBack()
  expect(count('mail.sync')).toBe(1)
  answers['mail.sync'] = () => {}
  await folder.show()
  expect(folder.snapshot()).toMatchObject({ hasSyncFailed: false, error: '' })
})

test('rows grow while mail comes in, with one more reading for however much has come', async () => {
  const { answers, count, folder, tellProgress } = folderOf(5)
  let end = () => {}
  answers['mail.sync'] = () => new Promise<void>((resolve) => (end = resolve))
  const shown = folder.show()
  await vi.waitFor(() => expect(count('mail.sync')).toBe(1))
  const before = count('mail.messages')
  const progress = { accountId: 'ann', mailbox: 'INBOX', loaded: 5, total: 9, available: 9 }
  // Four reports in a row cost two readings: one begins with the first report, and a single
  // further one covers the rest. Each reading is one `mail.messages` here, as five mails fit on a
  // page.
  for (let time = 0; time < 4; time++) tellProgress(progress)
  // Concerns another folder, so it must not replace the progress shown, which is checked by
  // identity below.
  tellProgress({ ...progress, mailbox: 'Sent', loaded: 1 })
  await vi.waitFor(() => expect(count('mail.messages')).toBe(before + 2))
  expect(folder.snapshot().progress).toBe(progress)
  end()
  await shown
  expect(folder.snapshot().progress).toBeUndefined()
})

test('whoever ends all that is under way for an account keeps nobody from reading its list', async () => {
  const { answers, backend, folder } = folderOf(5)
  const read = answers['mail.messages']!
  answers['mail.messages'] = (params) => {
    // The usual answer is put back first, so that just one reading is hit by the cancel.
    answers['mail.messages'] = read
    backend.cancel('ann')
    return read(params)
  }
  await folder.show()
  expect(folder.snapshot()).toMatchObject({ state: 'ready', error: '' })
})

/**
 * Each reload takes the next answer, and an `Error` among them is thrown. The storage begins with
 * `work` as the remembered account.
 */
const listOf = (...answers: (MailAccounts | Error)[]) => {
  const { backend } = testBackend({
    'mail.accounts': async () => {
      const answer = answers.shift()!
      if (answer instanceof Error) throw answer
      return answer
    },
  })
  const kept = memoryKeyValue({ [mailSelectedAccountKey('Ann')]: 'work' })
  return { kept, list: new AccountList(backend, kept, 'Ann') }
}
/**
 * `never` fits wherever a type is asked for, so the same constants serve as accounts in every
 * test.
 */
const [home, work, gone] = ['home', 'work', 'gone'].map(account) as [never, never, never]

test('the account of last time is shown, and stays while the list can not be told', async () => {
  const { kept, list } = listOf(
    { accounts: [home, work] },
    { accounts: [], directoryError: 'no relay' },
    offline,
    { accounts: [home, work] },
    { accounts: [home] },
  )
  await list.reload()
  expect(list.snapshot().selected).toBe(work)
  await list.reload()
  expect(list.snapshot()).toMatchObject({ selected: work, error: 'no relay' })
  // An empty list that comes with a `directoryError` doesn't prove that the account is gone, so
  // the choice stays in storage.
  expect(kept.keys()).toHaveLength(1)
  await list.reload()
  expect(list.snapshot()).toMatchObject({ selected: work, error: expect.stringContaining('无法连接') })
  await list.reload()
  expect(list.snapshot()).toMatchObject({ selected: work, error: '' })
  // This answer has no error and lacks `work`, so the account really is gone: the first one left
  // is selected and the remembered choice is removed.
  await list.reload()
  expect(list.snapshot().selected).toBe(home)
  expect(kept.keys()).toEqual([])
})

test('a failed reading leaves the accounts, and the reason stands until the next answer', async () => {
  const { list } = listOf({ accounts: [home] }, offline, { accounts: [home] })
  const errors: string[] = []
  list.subscribe(() => errors.push(list.snapshot().error))
  await list.reload()
  await list.reload()
  expect(list.snapshot().accounts).toEqual([home])
  await list.reload()
  // One change for each reload: the reason appears with the second and is cleared by the third.
  expect(errors.map(Boolean)).toEqual([false, true, false])
})

test('a mail keeps the account that it was begun with, whatever happens to the list', async () => {
  const accounts = { listed: [home, gone] }
  const { answers, backend, count } = testBackend({
    'mail.accounts': () => ({ accounts: accounts.listed }),
    'mail.mailboxes': () => ({ mailboxes: [] }),
    'mail.messages': () => ({ messages: [] }),
    'mail.drafts': () => ({ drafts: [] }),
    'mail.outbox': () => ({ outbox: [] }),
  })
  const desk = new MailDesk(backend, memoryKeyValue(), 'ann')
  await desk.accounts.reload()
  desk.accounts.select('gone')
  await vi.waitFor(() => expect(desk.snapshot().folder?.snapshot().isSyncing).toBe(false))
  desk.write(gone)
  accounts.listed = [home]
  const synced = count('mail.sync')
  await desk.accounts.reload()
  expect(desk.snapshot().folder?.accountId).toBe('home')
  // The list has moved on to `home`, but the mail being written lies over it, so the new folder
  // doesn't ask the server yet.
  expect(count('mail.sync')).toBe(synced)

  const { written } = desk.pages.snapshot().open[0]!
  const sender = vi.fn()
  answers['mail.draftSave'] = ({ accountId, draft }) => {
    sender(accountId)
    return { draft: { ...draft, id: 'one', updatedAt: 0 } }
  }
  written!.open()
  await written!.save()
  expect(sender).toHaveBeenCalledWith('gone')
  desk.pages.closeAll()
  // With the last page closed the list is in view again, and the folder of `home` syncs for the
  // first time.
  await vi.waitFor(() => expect(count('mail.sync')).toBe(synced + 1))
})

test('an account that was just saved is shown, unless the user has chosen another one meanwhile', async () => {
  const { answers, backend } = testBackend({
    'mail.accounts': () => ({ accounts: [home, gone] }),
    'mail.mailboxes': () => ({ mailboxes: [] }),
    'mail.messages': () => ({ messages: [] }),
    'mail.drafts': () => ({ drafts: [] }),
    'mail.outbox': () => ({ outbox: [] }),
  })
  const desk = new MailDesk(backend, memoryKeyValue(), 'ann')
  await desk.accounts.reload()
  // In the first round the user picks `gone` while the accounts are being read, and that choice
  // has to win. In the second nobody picks, so `saved` is selected.
  for (const chosen of ['gone', undefined]) {
    answers['mail.accounts'] = () => {
      if (chosen) desk.accounts.select(chosen)
      return { accounts: [home, gone, account('saved')] }
    }
    await desk.showSaved('saved')
    expect(desk.accounts.snapshot().selected?.id).toBe(chosen ?? 'saved')
  }
})

test('a mail that couldn’t be read is read once the line is back, one that is there stays', async () => {
  const { answers, backend, count } = testBackend({
    'mail.message': () => {
      throw offline
    },
  })
  const desk = new MailDesk(backend, memoryKeyValue(), 'ann')
  desk.openMail(account('ann'), summary(1))
  const { mail } = desk.pages.snapshot().open[0]!
  mail!.open()
  await vi.waitFor(() => expect(mail!.snapshot().error).toBeTruthy())
  const read = { from: [], to: [], cc: [], replyTo: [], messageId: '1', text: 'Hello', attachments: [] }
  answers['mail.message'] = () => ({ message: { ...summary(1), ...read } })
  const written = desk.write(account('ann'))
  desk.lineIsBack()
  // Reading would end the sending of what lies over it.
  expect(count('mail.message')).toBe(1)
  desk.pages.close({ written })
  // Nothing covers the mail now, so it is read a second time. Once it is there, the last
  // `lineIsBack` leaves the count at 2.
  desk.lineIsBack()
  await vi.waitFor(() => expect(mail!.snapshot()).toMatchObject({ message: { uid: 1 }, error: '' }))
  desk.lineIsBack()
  expect(count('mail.message')).toBe(2)
})

test('a mail that waits on a line that is gone is asked for on the new one', async () => {
  // The command is never answered, so a desk that waited for it before asking again would stay at
  // one.
  const { backend, count } = testBackend({ 'mail.message': () => new Promise(() => {}) })
  const desk = new MailDesk(backend, memoryKeyValue(), 'ann')
  desk.openMail(account('ann'), summary(1))
  desk.pages.snapshot().open[0]!.mail!.open()
  desk.lineIsBack()
  expect(count('mail.message')).toBe(2)
})

test('a mail that is being written is there again after a reload, until somebody goes back from it', async () => {
  const storage = memoryKeyValue()
  const { backend } = testBackend({
    'mail.draftSave': ({ draft }) => ({ draft: { ...draft, id: 'saved', updatedAt: 0 } }),
  })
  // Another desk on the same storage is what a reload of the app amounts to.
  const open = () => new MailDesk(backend, storage, 'ann')
  const writing = (desk: MailDesk) => desk.pages.snapshot().open[0]?.written
  open().write(account('home'))
  // Nothing was typed into that mail, so there is nothing to bring back.
  expect(writing(open())).toBeUndefined()

  const desk = open()
  desk.write(account('home'), { to: 'lin@163.com', cc: '', subject: 'Re: 门店', body: '' })
  writing(desk)!.write({ body: '七点见。' })
  // Closing the desk keeps the text for the next one, whereas `closeAll` at the end, which stands
  // for going back, removes it from storage.
  desk.close()
  const next = open()
  expect(writing(next)).toMatchObject({ account: { id: 'home', email: 'home@163.com' } })
  expect(writing(next)!.snapshot().draft).toEqual({
    ...{ to: 'lin@163.com', cc: '', subject: 'Re: 门店', body: '七点见。' },
  })
  expect(writing(next)!.snapshot().isUnsaved).toBe(true)
  await writing(next)!.save()
  // After saving, the stored copy carries the id of the draft, so a reload goes on with that draft
  // and not with a second one.
  expect(writing(open())!.snapshot()).toMatchObject({ draft: { id: 'saved' }, isUnsaved: false })
  next.pages.closeAll()
  expect(writing(open())).toBeUndefined()
  expect(storage.keys()).toEqual([])
})

test('a sync that a mail has cut short goes on afterwards; one that has ended is repeated for a new password or new numbers only', async () => {
  const { answers, backend, count } = testBackend({
    'mail.accounts': () => ({ accounts: [account('ann')] }),
    'mail.mailboxes': () => ({ mailboxes: [] }),
    'mail.messages': () => ({ messages: [summary(1)] }),
    'mail.drafts': () => ({ drafts: [] }),
    'mail.outbox': () => ({ outbox: [] }),
    'mail.sync': () => new Promise<void>(() => {}),
  })
  const desk = new MailDesk(backend, memoryKeyValue(), 'ann')
  await desk.accounts.reload()
  await vi.waitFor(() => expect(count('mail.sync')).toBe(1))
  const read = () => {
    // A double tap.
    for (const _ of [1, 2]) desk.openMail(account('ann'), summary(1))
    expect(desk.pages.snapshot().open).toHaveLength(1)
    desk.pages.closeAll()
  }
  answers['mail.sync'] = () => {}
  // Opening the mail cuts off the sync that never ends; closing it shows the folder again, which
  // asks anew and now gets an answer.
  read()
  const { folder } = desk.snapshot()
  await vi.waitFor(() => expect(folder!.snapshot()).toMatchObject({ isSyncing: false, state: 'ready' }))
  expect(count('mail.sync')).toBe(2)
  const readings = count('mail.messages')
  read()
  await vi.waitFor(() => expect(count('mail.messages')).toBeGreaterThan(readings))
  // Lets what is still queued run, so that a sync started by mistake would be counted.
  await new Promise((resolve) => setTimeout(resolve))
  expect(count('mail.sync')).toBe(2)
  // What opens the mailbox is another one now, so the server is asked again.
  await desk.showSaved('ann')
  await vi.waitFor(() => expect(count('mail.sync')).toBe(3))

  // The server was set up anew, and no mail of the list can be read until it is synced.
  answers['mail.message'] = () => {
    throw new MailDirectError('MAIL_UIDVALIDITY_CHANGED', '')
  }
  desk.openMail(account('ann'), summary(1))
  const { mail } = desk.pages.snapshot().open[0]!
  mail!.open()
  await vi.waitFor(() => expect(mail!.snapshot().error).toBeTruthy())
  // The folder still counts as fresh, but the changed numbers make the desk distrust it, so
  // showing it again syncs.
  desk.pages.closeAll()
  await vi.waitFor(() => expect(count('mail.sync')).toBe(4))
})

test('whoever leaves the mail ends what its lists wait for, and lets the mailboxes go', () => {
  const { backend } = testBackend({})
  const desk = new MailDesk(backend, memoryKeyValue(), 'ann')
  desk.close()
  // Called without arguments, so it is not limited to one account.
  expect(backend.cancel).toHaveBeenCalledExactlyOnceWith()
  expect(backend.release).toHaveBeenCalledOnce()
})
