/*
 * Runs mail commands against a sandbox relay and a replaceable plug-in, and checks what callers
 * get, what reaches the plug-in and what stays on the phone. Most tests start from one signed-in
 * user with one account, set the plug-in's answer and then send commands. A second backend made
 * with the same phone stands for a restarted app, because it shares the phone's store and files.
 * Where the order of events matters, answers are held back and the test waits until the plug-in
 * has been called.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { MailAccountSyncClientError } from '../accounts/errors.ts'
import type { MailAccountDirectory } from '../accounts/MailAccountDirectory.ts'
import { mailDirectoryOf } from '../accounts/mailDirectoryOf.ts'
import { HandOffs } from './HandOffs.ts'
import { MailDirectError } from './MailDirectError.ts'
import type { MailDraftText } from './mailRecords.ts'
import { testMail } from './testMail.ts'

const phone = testPhone(startSandbox)
const secret = 'sandboxmailcode1'
const letter: MailDraftText = { to: 'lin@163.com', cc: '', subject: 'Tea?', body: 'At four.' }

/**
 * Success becomes the text "done" and failure the error's code, so one comparison covers both. The
 * returned promise fulfils either way, which also keeps an expected failure from becoming an
 * unhandled rejection.
 */
const failure = (promise: Promise<unknown>) =>
  promise.then(
    () => 'done',
    (error) => error.code,
  )

/**
 * The account goes into the directory before the backend is made. A draft must be saved before it
 * can be granted, because the permission names the draft's id; begin does both and returns exactly
 * the parameters that mail.send takes.
 */
async function somebodysMail() {
  const ctl = await phone.signIn()
  const directory = mailDirectoryOf(ctl)!
  const { id: accountId } = await directory.upsert({ email: 'ann@163.com', credential: secret })
  const mail = testMail(() => directory)
  const { command } = mail.backend
  const begin = async (text = letter) => {
    const { draft } = await command('mail.draftSave', { accountId, draft: text })
    const { token: directToken } = await command('mail.grant', { accountId, draftId: draft.id })
    return { accountId, draftId: draft.id, directToken }
  }
  return { ...mail, accountId, begin, command, ctl, directory }
}

/** The plug-in takes its time; the answer lets it go on. */
function held(plugin: { answer(request: never): unknown }) {
  // The Promise constructor runs its callback at once, so the empty function has been replaced by
  // the time this helper returns; it only gives the variable a value to start with.
  let answer = (_: object) => {}
  const promise = new Promise((resolve) => {
    answer = resolve
  })
  plugin.answer = () => promise
  return (value: object) => answer(value)
}

/**
 * Returns a function that throws, so it can serve as a plug-in answer. Called inside an async
 * function, as refusal(code)(), it becomes a rejected promise.
 */
const refusal = (code: string) => () => {
  throw new MailDirectError(code, code)
}

describe('a mail', () => {
  // After the name come the plug-in's answer, the result of sending (an error code if it is a
  // text), the outcome of granting or saving the same draft again, and the number of drafts left.
  // A clear failure or INVALID_INPUT frees the draft for another try. UNREACHABLE and an
  // unreadable answer leave the outcome unknown, so the draft stays but is locked. A sent draft is
  // gone and its id is refused too.
  test.each([
    ['sent', () => ({ outcome: 'sent' }), { outcome: 'sent' }, 'SEND_OUTCOME_UNKNOWN', 0],
    ['surely not sent', () => ({ outcome: 'failed' }), { outcome: 'failed' }, 'done', 1],
    ['refused by the phone', refusal('INVALID_INPUT'), 'INVALID_INPUT', 'done', 1],
    ['sent for all we know', refusal('UNREACHABLE'), { outcome: 'unknown' }, 'SEND_OUTCOME_UNKNOWN', 1],
    ['answered with nonsense', () => 'sent', { outcome: 'unknown' }, 'SEND_OUTCOME_UNKNOWN', 1],
  ])('that was %s is treated so', async (_, answer, expected, again, drafts) => {
    const { accountId, begin, calls, command, plugin } = await somebodysMail()
    const sending = await begin()
    plugin.answer = answer
    const result = await command('mail.send', sending).catch((error) => error.code)
    expect(result).toEqual(typeof expected === 'string' ? expected : expect.objectContaining(expected))
    expect(await failure(command('mail.grant', sending))).toBe(again)
    expect(
      await failure(command('mail.draftSave', { accountId, draft: { ...letter, id: sending.draftId } })),
    ).toBe(again)
    expect((await command('mail.drafts', { accountId })).drafts).toHaveLength(drafts)
    // The first permission is no longer good in any row, even where a new one has just been
    // granted, and the single call shows that this attempt never reached the plug-in.
    expect(await failure(command('mail.send', sending))).toBe('DIRECT_GRANT_INVALID')
    expect(calls).toHaveLength(1)
  })

  test('leaves only as it was agreed to, and once for two permissions', async () => {
    const { accountId, begin, calls, command, plugin } = await somebodysMail()
    const changed = await begin()
    const draft = { ...letter, id: changed.draftId }
    // Adding a recipient after the permission was given makes that permission invalid. The
    // full-width comma is accepted here and reaches the plug-in as an ordinary one.
    await command('mail.draftSave', { accountId, draft: { ...draft, to: 'lin@163.com，ming@163.com' } })
    expect(await failure(command('mail.send', changed))).toBe('DIRECT_GRANT_INVALID')
    const { token } = await command('mail.grant', changed)
    // Both permissions are for the same unchanged draft, so either would do alone. Sent together,
    // the first one wins and the second meets a draft that is already leaving; the plug-in hears
    // of one mail.
    const other = await command('mail.grant', changed)
    plugin.answer = () => ({ outcome: 'sent' })
    const both = [token, other.token].map((directToken) => command('mail.send', { ...changed, directToken }))
    expect(await Promise.all(both.map(failure))).toEqual(['done', 'SEND_OUTCOME_UNKNOWN'])
    expect(calls).toMatchObject([
      { method: 'mail.send', params: { draft: { to: 'lin@163.com,ming@163.com' } } },
    ])
  })

  test('stays a draft while its account can’t be found, and leaves from no other', async () => {
    const { accountId, begin, calls, command, directory } = await somebodysMail()
    // A second account is there so that sending from a wrong one would be possible, and would show
    // up in the calls.
    await directory.upsert({ email: 'other@163.com', credential: secret })
    const sending = await begin()
    await directory.remove(accountId)
    expect(await failure(command('mail.send', sending))).toBe('ACCOUNT_NOT_FOUND')
    expect(await failure(command('mail.grant', sending))).toBe('done')
    expect(calls).toEqual([])
  })

  // Both obstacles arise before the plug-in is asked, so it is certain that nothing left: the
  // outcome is failed rather than unknown, and the draft can be granted again.
  test.each<[string, (mail: Awaited<ReturnType<typeof somebodysMail>>) => void]>([
    ['the phone has no network', ({ phone }) => (phone.isOffline = true)],
    [
      'the relay can’t tell what opens its mailbox',
      ({ directory }) =>
        vi
          .spyOn(directory, 'credentialEntry')
          .mockImplementation(async () => refusal('mail_account_sync_unavailable')()),
    ],
  ])('stays a draft while %s', async (_, hinder) => {
    const mail = await somebodysMail()
    const sending = await mail.begin()
    hinder(mail)
    expect(await mail.command('mail.send', sending)).toEqual({ outcome: 'failed' })
    expect(await failure(mail.command('mail.grant', sending))).toBe('done')
    expect(mail.calls).toEqual([])
  })

  test('outlives the app until it is emptied; one that was being sent isn’t sent again', async () => {
    const { accountId, begin, calls, command, directory, phone, plugin } = await somebodysMail()
    const { draft } = await command('mail.draftSave', { accountId, draft: letter })
    const underway = await begin({ ...letter, subject: 'On its way' })
    // The answer is never let go, so this mail is still being sent when the app restarts.
    held(plugin)
    void command('mail.send', underway)
    await vi.waitFor(() => expect(calls).toHaveLength(1))
    // Each call makes a fresh backend on the same phone, so it knows only what the earlier ones
    // stored. Subjects are sorted because the order of drafts isn't what is tested.
    const restart = async () => {
      const next = testMail(() => directory, phone).backend
      const { drafts } = await next.command('mail.drafts', { accountId })
      return { next, subjects: drafts.map(({ subject }) => subject).sort() }
    }
    const { next, subjects } = await restart()
    expect(subjects).toEqual(['On its way', 'Tea?'])
    // The interrupted mail is still listed after the first restart. Once a grant for it has been
    // refused with the unknown outcome, the next restart doesn't list it any more.
    expect(await failure(next.command('mail.grant', underway))).toBe('SEND_OUTCOME_UNKNOWN')
    expect((await restart()).subjects).toEqual(['Tea?'])
    // Saving a known draft with all its fields empty removes it.
    const empty = { id: draft.id, to: '', cc: '', subject: '', body: '' }
    await next.command('mail.draftSave', { accountId, draft: empty })
    expect((await restart()).subjects).toEqual([])
  })

  test('is deleted for good, unless it is being sent', async () => {
    const { accountId, begin, calls, command, directory, phone, plugin } = await somebodysMail()
    const { draft } = await command('mail.draftSave', { accountId, draft: letter })
    const underway = await begin({ ...letter, subject: 'On its way' })
    held(plugin)
    void command('mail.send', underway)
    await vi.waitFor(() => expect(calls).toHaveLength(1))
    await command('mail.draftDelete', { accountId, draftId: draft.id })
    // While the sending runs, deleting is refused, and the draft survives into the next start.
    // There the sending is no longer under way, so the same request succeeds.
    expect(await failure(command('mail.draftDelete', underway))).toBe('SEND_OUTCOME_UNKNOWN')
    const next = testMail(() => directory, phone).backend
    const subjects = async () =>
      (await next.command('mail.drafts', { accountId })).drafts.map(({ subject }) => subject)
    expect(await subjects()).toEqual(['On its way'])
    await next.command('mail.draftDelete', underway)
    expect(await subjects()).toEqual([])
  })

  test('goes with its mailbox, sent or not, and leaves others alone', async () => {
    const { accountId, command, directory, phone, released } = await somebodysMail()
    const { id: other } = await directory.upsert({ email: 'other@163.com', credential: secret })
    // The list is read once while both accounts exist and again after one was removed; the
    // clean-up is expected after that second look.
    await command('mail.accounts', {})
    for (const id of [accountId, other]) await command('mail.draftSave', { accountId: id, draft: letter })
    for (const id of [accountId, other]) phone.files.set(`${id}.json`, 'mails')
    await directory.remove(accountId)
    await command('mail.accounts', {})
    expect(released).toEqual([{ accountId, clear: true }])
    // The files may go after the command has answered, so the test waits for them. Only the file
    // of the remaining account may be left.
    await vi.waitFor(() => expect([...phone.files.keys()]).toEqual([`${other}.json`]))
    const next = testMail(() => directory, phone).backend
    const counts = [accountId, other].map(async (id) => {
      const { drafts } = await next.command('mail.drafts', { accountId: id })
      return drafts.length
    })
    expect(await Promise.all(counts)).toEqual([0, 1])
  })

  test('whose sending takes too long may have left; one that a screen gave up tells what became of it', async () => {
    const { backend, begin, calls, cancelled, command, phone, plugin } = await somebodysMail()
    const slow = await begin()
    plugin.answer = () => new Promise(() => {})
    const late = command('mail.send', slow, 300_000)
    // Advancing the clock before the time limit is set would pass it by, so the test first waits
    // until more than one timer is pending. After 300,000 ms the plug-in's request is cancelled
    // and the outcome is unknown, since the mail may have left.
    await vi.waitFor(() => expect(phone.clock.pending).toBeGreaterThan(1))
    await phone.clock.advance(300_000)
    expect(await late).toMatchObject({ outcome: 'unknown' })
    expect(cancelled).toEqual([calls[0]!.requestId])
    const left = await begin()
    const answer = held(plugin)
    const sent = command('mail.send', left)
    await vi.waitFor(() => expect(phone.clock.pending).toBeGreaterThan(1))
    // Giving up for another account doesn't cut off a sending: its answer, which comes later,
    // still reaches the caller.
    backend.cancel('another account')
    answer({ outcome: 'sent' })
    expect(await sent).toMatchObject({ outcome: 'sent' })
  })
})

test('what was given up before the phone’s mail plug-in heard of it is never begun', async () => {
  const { accountId, backend, calls, command, plugin } = await somebodysMail()
  let wakeUp = () => {}
  const awake = new Promise<void>((resolve) => {
    wakeUp = resolve
  })
  // Holding back the wake-up opens the gap between the command and the plug-in's request.
  // Cancelling inside that gap must leave the list of calls empty, even though the plug-in wakes
  // afterwards.
  const wake = vi.spyOn(plugin, 'wake').mockReturnValue(awake)
  const syncing = failure(command('mail.sync', { accountId }))
  await vi.waitFor(() => expect(wake).toHaveBeenCalled())
  backend.cancel()
  wakeUp()
  expect(await syncing).toBe('MAIL_DIRECT_STALE')
  expect(calls).toEqual([])
})

test('a secret is fetched with a ticket, once, for the account that it opens', async () => {
  const { accountId, calls, command, handOffs, plugin } = await somebodysMail()
  const taken: unknown[] = []
  // In the first sync the list is empty, so the right account takes the secret and a second try
  // gets null. In the second sync it holds two entries, so another account tries first and gets
  // null; that try uses up the ticket, and the right account gets null as well. This makes the
  // four entries expected below.
  plugin.answer = ({ importTicket = '', scope = '' }) => {
    taken.push(handOffs.take(importTicket, scope, taken.length ? 'another' : accountId))
    taken.push(handOffs.take(importTicket, scope, accountId))
  }
  await command('mail.sync', { accountId })
  await command('mail.sync', { accountId, mailboxes: ['Sent'], older: true })
  expect(taken).toEqual([{ credential: secret }, null, null, null])
  // The plug-in's requests carry the ticket but not the secret itself.
  expect(JSON.stringify(calls)).not.toContain(secret)
  expect(calls.map(({ params }) => params)).toEqual([{}, { mailboxes: ['Sent'], older: true }])
})

test('a ticket is good for a moment only', async () => {
  const clock = new ManualClock()
  const handOffs = new HandOffs(clock)
  const receiver = { scope: 's', accountId: 'a', isCurrent: () => true }
  const late = await handOffs.withProfileHandoff({ credential: secret }, receiver, async (ticket) => {
    // The clock moves on by 20 seconds while the ticket's action is still running, so the ticket
    // must have run out by time and not because the action ended.
    await clock.advance(20_000)
    return handOffs.take(ticket!, 's', 'a')
  })
  expect(late).toBeNull()
})

test('what was asked for before something was given up is outdated, its events too', async () => {
  const { accountId, backend, calls, command, emit, plugin } = await somebodysMail()
  const progress = vi.fn()
  backend.onSyncProgress(progress)
  const answer = held(plugin)
  const syncing = failure(command('mail.sync', { accountId }))
  await vi.waitFor(() => expect(calls).toHaveLength(1))
  const event = {
    requestId: calls[0]!.requestId,
    accountId,
    mailbox: 'INBOX',
    loaded: 20,
    total: 50,
    available: 90,
  }
  // Of the four events only this one gets through. The next claims 60 loaded of 50, the third
  // names another account, and the last repeats a good event after the sync was given up.
  emit('syncProgress', event)
  emit('syncProgress', { ...event, loaded: 60 })
  emit('syncProgress', { ...event, accountId: 'another' })
  // The argument names a different account than the one being synced, and yet that sync becomes
  // stale.
  backend.cancel('another')
  emit('syncProgress', event)
  answer({})
  expect(await syncing).toBe('MAIL_DIRECT_STALE')
  expect(progress.mock.calls).toEqual([[event]])
  // After a release even a command about drafts is refused as stale.
  backend.release()
  expect(await failure(command('mail.drafts', { accountId }))).toBe('MAIL_DIRECT_STALE')
})

test('an attachment still comes when its mail and the mail screen are left; only then is all released', async () => {
  const { accountId, backend, calls, cancelled, command, plugin, released } = await somebodysMail()
  // Two holders stand for the screen and the download. Cancelling and letting go of the first
  // neither stops the attachment nor releases anything; the release comes when the second lets go,
  // and without clearing.
  const [screen, download] = [backend.hold(), backend.hold()]
  const answer = held(plugin)
  const file = { filename: 'a.csv', contentType: 'text/csv', size: 1, base64: 'YQ==' }
  const place = { accountId, mailbox: 'INBOX', uidValidity: 1, uid: 1, index: 0 }
  const fetching = command('mail.attachment', place)
  await vi.waitFor(() => expect(calls).toHaveLength(1))
  backend.cancel()
  screen()
  expect([cancelled, released]).toEqual([[], []])
  answer(file)
  expect(await fetching).toEqual(file)
  download()
  expect(released).toEqual([{ clear: false }])

  const another = await somebodysMail()
  const letGo = another.backend.hold()
  held(another.plugin)
  const left = failure(another.command('mail.attachment', { ...place, accountId: another.accountId }))
  await vi.waitFor(() => expect(another.calls).toHaveLength(1))
  // Ending doesn't wait for holders: it cancels the attachment and releases at once. Letting go
  // afterwards must not release a second time, so the list still has one entry.
  await another.backend.end()
  letGo()
  expect(another.cancelled).toEqual([another.calls[0]!.requestId])
  expect(another.released).toEqual([{ clear: false }])
  void left
})

test('a token that the server refuses is renewed once, and the question asked again', async () => {
  const account = phone.newAccount()
  const fields = { account: account.username, email: 'ann@gmail.com', provider: 'gmail' }
  phone.sandbox.control({ action: 'mailbox', email: fields.email, mails: 0 })
  phone.sandbox.control({ action: 'mailAccount', ...fields })
  const directory = mailDirectoryOf(await phone.signIn(account))!
  const accountId = (await directory.list())[0]!.id
  const { backend, handOffs, plugin } = testMail(() => directory)
  const shown: unknown[] = []
  // The credential is noted before the answer is chosen, so the first request sees a length of 1
  // and is refused, while the repeated one sees 2 and succeeds. The second credential must be the
  // one that the directory now holds, and differ from the first.
  plugin.answer = ({ importTicket = '', scope = '' }) => {
    shown.push(handOffs.take(importTicket, scope, accountId))
    return shown.length > 1 ? { ok: true } : refusal('AUTH_FAILED')()
  }
  expect(await failure(backend.command('mail.sync', { accountId }))).toBe('done')
  expect(shown).toEqual([
    { credential: expect.any(String) },
    { credential: await directory.credential(accountId) },
  ])
  expect(shown[0]).not.toEqual(shown[1])

  shown.length = 0
  // Here every request is refused. Two entries prove that there is one renewal and one repetition,
  // after which the refusal reaches the caller instead of starting a loop.
  plugin.answer = () => {
    shown.push('')
    return refusal('AUTH_FAILED')()
  }
  expect(await failure(backend.command('mail.sync', { accountId }))).toBe('AUTH_FAILED')
  expect(shown).toHaveLength(2)
})

describe('the list of accounts', () => {
  test('is last time’s while the relay is away, without secrets, and leads to the same places', async () => {
    const { accountId, command, phone: first } = await somebodysMail()
    await command('mail.accounts', {})
    expect(first.store.keys()).toEqual(['tovra.mail.directory.["relay","ann"]'])
    expect(first.store.get(first.store.keys()[0]!)).not.toContain(secret)

    const silent = async () => refusal('mail_account_sync_unavailable')()
    // This directory can only fail, so the accounts below must come from the copy that the first
    // backend left in the store.
    const away = { refresh: silent, list: silent } as unknown as MailAccountDirectory
    const next = testMail(() => away, first)
    const list = await next.backend.command('mail.accounts', {})
    expect(list).toMatchObject({
      accounts: [{ id: accountId, email: 'ann@163.com' }],
      directoryError: 'mail_account_sync_unavailable',
    })
    // The row whose uid is a text is dropped, and the missing subject of the other becomes an
    // empty text.
    next.plugin.answer = () => ({ messages: [{ uid: 1, uidValidity: 2, mailbox: 'INBOX' }, { uid: 'x' }] })
    const { messages } = await next.backend.command('mail.messages', { accountId, mailbox: 'INBOX' })
    expect(messages).toMatchObject([{ uid: 1, subject: '', unread: false }])
    next.plugin.answer = () => ({ message: { ...messages[0], text: 'Read before' } })
    const reading = () => next.backend.command('mail.message', { accountId, ...messages[0]! })
    expect((await reading()).message.text).toBe('Read before')
    // When the phone can't answer by itself and the relay is away, the caller is told about the
    // relay and not about the refused login.
    next.plugin.answer = refusal('AUTH_FAILED')
    expect(await failure(reading())).toBe('mail_account_sync_unavailable')
  })

  test('leads to mail that the phone has also when the relay has just gone', async () => {
    const { accountId, command, directory, plugin } = await somebodysMail()
    await command('mail.accounts', {})
    // The list was read before this, so only asking for the servers fails. Messages that the phone
    // has can still be listed and opened, but a sync needs the relay and reports its failure.
    vi.spyOn(directory, 'readManualProfileSnapshot').mockImplementation(async () =>
      refusal('mail_account_sync_unavailable')(),
    )
    plugin.answer = () => ({ messages: [{ uid: 1, uidValidity: 2, mailbox: 'INBOX' }] })
    const { messages } = await command('mail.messages', { accountId, mailbox: 'INBOX' })
    plugin.answer = () => ({ message: { ...messages[0], text: 'Read before' } })
    const { message } = await command('mail.message', { accountId, ...messages[0]! })
    expect(message.text).toBe('Read before')
    expect(await failure(command('mail.sync', { accountId }))).toBe('mail_account_sync_unavailable')
  })

  test('is forgotten once the relay refuses the account, but outlives a session that ends', async () => {
    const { command, phone } = await somebodysMail()
    await command('mail.accounts', {})
    const accountsAfter = async (status: number) => {
      const refresh = async () => {
        throw new MailAccountSyncClientError('refused', '请先登录 Pemberlo 账号', status)
      }
      const refused = { refresh } as unknown as MailAccountDirectory
      const { backend } = testMail(() => refused, phone)
      return (await backend.command('mail.accounts', {})).accounts
    }
    // The order matters, as both backends share one store: 401 must leave the copy for the next
    // check, and 403 then empties it, in the store as well.
    expect(await accountsAfter(401)).toHaveLength(1)
    expect(await accountsAfter(403)).toEqual([])
    expect(phone.store.get(phone.store.keys()[0]!)).not.toContain('ann@163.com')
  })

  test('says when servers of this phone stand in for an account', async () => {
    const { accountId, command, directory, plugin } = await somebodysMail()
    const { id: other } = await directory.upsert({ email: 'other@163.com', credential: secret })
    // The first row differs from the directory's address only in case, so it stands in for that
    // account and brings its label. The second has the right id but another address and is
    // ignored. The third exists only on this phone and is added, and the last has no address and
    // is dropped.
    const accounts = [
      { id: accountId, email: 'ANN@163.com', label: 'Here', localOnly: false },
      { id: other, email: 'moved@163.com', localOnly: false },
      { id: 'own', email: 'own@juniper-mail.cn', localOnly: true },
      { id: 'broken' },
    ]
    plugin.manualAccounts = async () => ({ supported: true, accounts })
    const list = await command('mail.accounts', {})
    expect(list.manualSupported).toBe(true)
    expect(list.accounts.map(({ id, manual, localOnly, label }) => [id, manual, localOnly, label])).toEqual([
      [accountId, true, false, 'Here'],
      [other, undefined, undefined, undefined],
      ['own', true, true, undefined],
    ])
  })
})

afterEach(settled)
