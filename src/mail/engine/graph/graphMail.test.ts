/*
 * Runs the app's mail commands for an Outlook account from end to end, with Microsoft's service
 * played by the sandbox. `mailAtMicrosoft` makes the mailbox and the account, signs in and returns
 * shortcuts for commands and lists. Tests hinder the traffic in two ways: by orders to the
 * sandbox, or by a fetch of their own in place of `playedService`. Restarts are played by a second
 * backend on the same phone files.
 */
import { describe, expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { postOfficeOf } from '../../../../sandbox/services/mail/post/PostOffice.ts'
import { mailDirectoryOf } from '../../accounts/mailDirectoryOf.ts'
import { testMail } from '../testMail.ts'

const phone = testPhone(startSandbox)
const service = 'https://graph.microsoft.com/'
const email = 'ann@outlook.com'

/**
 * Typed `never` so that the answer can be cast to whatever a test expects.
 */
const order = (action: string, fields: object) => phone.sandbox.control({ action, ...fields }) as never

/**
 * Makes a string of either outcome, `done` or the error's code, so that a failure can be compared
 * like a value and never goes unhandled.
 */
const failure = (promise: Promise<unknown>) =>
  promise.then(
    () => 'done',
    (error) => error.code,
  )

/** Microsoft's service as the sandbox plays it. */
const playedService: typeof fetch = (input, init) =>
  fetch(String(input).replace(service, `${phone.sandbox.url}/sandbox/graph/`), init)

/**
 * `ask` is the fetch that the backend gets. It sees the addresses before they are turned to the
 * sandbox, so a test can look for parts of them.
 */
async function mailAtMicrosoft(mails: number, ask = playedService) {
  order('mailbox', { email, mails })
  const account = phone.newAccount()
  order('mailAccount', { account: account.username, email, provider: 'outlook' })
  const directory = mailDirectoryOf(await phone.signIn(account))!
  const accountId = (await directory.list())[0]!.id
  const mail = testMail(() => directory, undefined, ask)
  const { command } = mail.backend
  // The limit lies above the 121 mails of the largest mailbox here, so that one page holds them
  // all.
  const all = async (mailbox = 'INBOX') =>
    (await command('mail.messages', { accountId, mailbox, limit: 200 })).messages
  const folder = async (path = 'INBOX') =>
    (await command('mail.mailboxes', { accountId })).mailboxes.find((one) => one.path === path)!
  // Shares the files but not the memory of the first backend, as after a restart of the app.
  const again = () => testMail(() => directory, mail.phone, ask)
  return { ...mail, accountId, again, all, command, folder }
}

describe('mail at Microsoft', () => {
  test('keeps its numbers from one look to the next, and over restarts', async () => {
    const { accountId, again, all, backend, command, folder, phone } = await mailAtMicrosoft(120)
    const progress = vi.fn()
    backend.onSyncProgress(progress)
    const before = (await command('mail.mailboxes', { accountId })).mailboxes
    // Without a sync the folders are known by name, though nothing has been counted.
    expect(before.map(({ path, count }) => `${path} ${count}`)).toEqual([
      'INBOX 0',
      'Sent 0',
      'Drafts 0',
      'Deleted Items 0',
      'Junk Email 0',
      'Archive 0',
    ])
    await command('mail.sync', { accountId })
    // Pages hold 50 mails, so 120 come in three steps, the last with 20.
    expect(progress.mock.calls.map(([{ loaded, total }]) => [loaded, total])).toEqual([
      [50, 120],
      [100, 120],
      [120, 120],
    ])
    const first = await all()
    expect([first.length, (await folder()).count]).toEqual([120, 120])

    order('mailArrives', { email, subject: 'New' })
    await command('mail.sync', { accountId, mailboxes: ['INBOX', 'Sent'] })
    const [newest, ...rest] = await all()
    // The new mail gets the next number after 120, and the 120 rows from before are the same in
    // every field.
    expect([newest!.subject, newest!.uid, rest]).toEqual(['New', 121, first])

    const page = await command('mail.messages', { accountId, mailbox: 'INBOX', limit: 100 })
    const cursor = page.nextCursor!
    // The cursor comes from the first backend and is used by the second, so both it and the
    // numbers must outlast a restart.
    const next = await again().backend.command('mail.messages', { accountId, mailbox: 'INBOX', cursor })
    // Of 121 mails, the first page has 100 and the next, asked for without a limit, has 20.
    // Together they must be the newest 120 without gap or repeat.
    expect([...page.messages, ...next.messages].map(({ uid }) => uid)).toEqual(
      [newest!, ...first].slice(0, 120).map(({ uid }) => uid),
    )
    // This text has the right version but no account id, so the index is thrown away and begun
    // anew. The sync works, but the old cursor belongs to the former numbering and must be
    // refused.
    phone.files.set(`${accountId}.json`, '{"v":1}')
    const anew = again().backend
    expect(await failure(anew.command('mail.sync', { accountId }))).toBe('done')
    expect(await failure(anew.command('mail.messages', { accountId, mailbox: 'INBOX', cursor }))).toBe(
      'MAIL_UIDVALIDITY_CHANGED',
    )
  })

  test('is read when it was opened, and opens also where nothing may be changed', async () => {
    const { accountId, all, command, folder } = await mailAtMicrosoft(6)
    await command('mail.sync', { accountId })
    const [one, other] = (await all()).filter(({ unread }) => unread)
    const { unread } = await folder()
    // The sandbox refuses to mark the first mail as read. The second is opened without trouble.
    order('mailTrouble', { email, code: '403', command: 'markRead' })
    const open = async (place: typeof one) =>
      (await command('mail.message', { accountId, ...place! })).message
    expect(await open(one)).toMatchObject({ unread: true, text: expect.stringMatching(/./) })
    // The count may not run ahead of the server: the mail that couldn't be marked is still unread
    // there.
    expect((await folder()).unread).toBe(unread)
    expect((await open(other)).unread).toBe(false)
    expect((await folder()).unread).toBe(unread - 1)
    // The row in the list has to change along with the folder's count.
    expect((await all()).find(({ uid }) => uid === other!.uid)?.unread).toBe(false)
  })

  /** By a phone's clock that is slow they are still good. */
  const endTokens = () => {
    const office = postOfficeOf(phone.sandbox.world)
    const { openedBy } = office
    const ended = new Set<string>()
    // The first token that is seen counts as ended from then on; others reach the real method.
    // `call` is needed because the method was taken off its object.
    return vi.spyOn(office, 'openedBy').mockImplementation((token) => {
      if (ended.size === 0) ended.add(token)
      return ended.has(token) ? undefined : openedBy.call(office, token)
    })
  }

  test('is read and sent with a new token where the one before has ended unnoticed', async () => {
    const { accountId, all, command } = await mailAtMicrosoft(3)
    const ending = endTokens()
    await command('mail.sync', { accountId })
    expect(await all()).toHaveLength(3)
    // The first spy has to go before the second is made, or `endTokens` would take the mock for
    // the real method and call itself without end. The new spy begins with an empty set, so the
    // token then in use ends as well, this time during a send.
    ending.mockRestore()
    endTokens()
    const { draft } = await command('mail.draftSave', {
      accountId,
      draft: { to: 'lin@qq.com', cc: '', subject: 'Tea?', body: 'At four.' },
    })
    const place = { accountId, draftId: draft.id }
    const { token: directToken } = await command('mail.grant', place)
    expect(await command('mail.send', { ...place, directToken })).toMatchObject({ outcome: 'sent' })
  })

  test('wants a new sign-in once the user has taken back the old one', async () => {
    const { accountId, command } = await mailAtMicrosoft(1)
    postOfficeOf(phone.sandbox.world).disallow({ email })
    // Not `MAIL_GRAPH_REAUTH_REQUIRED`, which the client has for a 401 that remains after the
    // renewal.
    expect(await failure(command('mail.sync', { accountId }))).toBe('mail_oauth_reauth_required')
  })

  test('brings its attachments', async () => {
    const { accountId, all, command } = await mailAtMicrosoft(12)
    await command('mail.sync', { accountId })
    const place = { accountId, ...(await all()).find(({ subject }) => subject.startsWith('Budget'))! }
    const [{ filename, index }] = (await command('mail.message', place)).message.attachments as [never]
    const file = await command('mail.attachment', { ...place, index })
    // The content is compared after decoding, so a file that came damaged or belongs to another
    // attachment would show.
    expect([file.filename, atob(file.base64)]).toEqual([filename, expect.stringContaining('travel')])
    // A place beyond the attachments gives the same code as a mail that isn't there.
    expect(await failure(command('mail.attachment', { ...place, index: 7 }))).toBe('MESSAGE_NOT_FOUND')
  })

  test('brings a picture that only stands in the text', async () => {
    const { accountId, all, command } = await mailAtMicrosoft(1)
    const { folder, owner } = postOfficeOf(phone.sandbox.world).get(email)
    const bytes = () => Buffer.from('shot')
    const shot = { filename: 'shot.png', contentType: 'image/png', bytes, size: 4, inline: true }
    const html = '<p>Look:</p><img src="cid:shot">'
    const letter = { subject: 'Shot', from: [owner], to: [owner], snippet: '', enclosures: [shot] }
    // Put straight into the sandbox's mailbox, because the test needs a mail whose picture is
    // named by `cid:` in its HTML.
    folder('INBOX')!.add({ ...letter, content: () => ({ text: 'Look:', html }) }, Date.now(), true)
    await command('mail.sync', { accountId })
    const place = { accountId, ...(await all()).find(({ subject }) => subject === 'Shot')! }
    const { attachments } = (await command('mail.message', place)).message
    // The picture is still listed as an attachment, and `inline` tells the app that it stands in
    // the text.
    expect(attachments).toMatchObject([{ filename: 'shot.png', inline: true }])
  })

  test('brings no attachment that the phone can’t hold', async () => {
    const asked: string[] = []
    const { accountId, all, command } = await mailAtMicrosoft(12, async (input, init) => {
      const reply = await playedService(input, init)
      if (!String(input).includes('/attachments')) return reply
      asked.push(String(input))
      const { value } = await reply.json()
      // 8 × 1024 × 1024 is 8,388,608; the size claimed here is one byte more. The real file is
      // small, so the refusal must come from the stated size.
      return Response.json({ value: value.map((file: object) => ({ ...file, size: 8_388_609 })) })
    })
    await command('mail.sync', { accountId })
    const place = (await all()).find(({ subject }) => subject.startsWith('Budget'))!
    expect(await failure(command('mail.attachment', { accountId, ...place, index: 0 }))).toBe(
      'ATTACHMENT_TOO_LARGE',
    )
    // One request was for the list. A second would mean that the content was fetched in spite of
    // its size.
    expect(asked).toHaveLength(1)
  })

  // A word without a domain, an address with a name around it, nothing at all, and 51 addresses in
  // one field.
  test.each(['lin', 'Lin <lin@qq.com>', '', 'a@b.cn;'.repeat(51)])('isn’t sent to %j', async (to) => {
    const { accountId, command } = await mailAtMicrosoft(0)
    const { draft } = await command('mail.draftSave', {
      accountId,
      draft: { to, cc: '', subject: 'Tea?', body: '' },
    })
    const place = { accountId, draftId: draft.id }
    const { token: directToken } = await command('mail.grant', place)
    expect(await failure(command('mail.send', { ...place, directToken }))).toBe('INVALID_INPUT')
    // The refused send hasn't used up the draft: it can be granted again, so the user can correct
    // the address.
    expect(await failure(command('mail.grant', place))).toBe('done')
  })

  /** Browsers do that when the line breaks before an answer. */
  const repeated: typeof fetch = async (input, init) => {
    // The service gets every POST twice and the app hears the second answer, so a step that isn't
    // made for repeats would leave two mails.
    if (init?.method === 'POST') await playedService(input, init)
    return playedService(input, init)
  }
  // Each call makes a fetch with its own state. The `/send` request reaches the service, but its
  // answer is withheld and every later request fails, so the app can't look up what became of the
  // mail.
  const deafAfterPost = (): typeof fetch => {
    let isDeaf = false
    return async (input, init) => {
      if (isDeaf) throw new TypeError('Failed to fetch')
      const reply = await playedService(input, init)
      isDeaf = String(input).endsWith('/send')
      if (isDeaf) throw new TypeError('Failed to fetch')
      return reply
    }
  }
  // Each row has the trouble, the fetch, the outcome the app must report and the number of mails
  // that arrive. `unknown` stands beside both 0 and 1: the app can't tell these cases apart and
  // may claim neither success nor failure.
  test.each([
    ['arrives', {}, playedService, 'sent', 1],
    ['arrives once, though each request came twice', {}, repeated, 'sent', 1],
    ['is refused', { code: '400', command: 'send' }, playedService, 'failed', 0],
    ['isn’t even taken as a draft', { code: '503', command: 'draft' }, playedService, 'failed', 0],
    ['arrives without a word', { code: 'lost', command: 'sent' }, playedService, 'sent', 1],
    ['may still be on its way', { code: '503', command: 'send' }, playedService, 'unknown', 0],
    ['arrives before the line is gone', {}, deafAfterPost(), 'unknown', 1],
  ])('that is sent %s', async (_, trouble, ask, outcome, arrived) => {
    const { accountId, command } = await mailAtMicrosoft(0, ask)
    order('mailbox', { email: 'lin@qq.com', mails: 0 })
    if ('code' in trouble) order('mailTrouble', { email, ...trouble })
    // The address ends with a full-width semicolon, as Chinese keyboards type it; it must pass as
    // a separator.
    const text = { to: 'lin@qq.com；', cc: '', subject: 'Tea?', body: 'At four.' }
    const { draft } = await command('mail.draftSave', { accountId, draft: text })
    const place = { accountId, draftId: draft.id }
    const { token: directToken } = await command('mail.grant', place)
    expect(await command('mail.send', { ...place, directToken })).toMatchObject({ outcome })
    // The outbox has to tell the same as the answer to the command, in a single entry.
    expect((await command('mail.outbox', { accountId })).outbox).toMatchObject([
      { subject: 'Tea?', state: outcome },
    ])
    const mailsIn = (fields: object) => (order('mailsIn', fields) as { mails: object[] }).mails.length
    expect(mailsIn({ email: 'lin@qq.com' })).toBe(arrived)
    // A send that failed may leave no draft behind in the mailbox at the service.
    if (outcome === 'failed') expect(mailsIn({ email, folder: 'Drafts' })).toBe(0)
  })

  test('may have arrived when the app ended while it was sent, and isn’t sent again', async () => {
    let sent = 0
    const { accountId, again, command } = await mailAtMicrosoft(0, async (input, init) => {
      if (init?.method !== 'POST') return playedService(input, init)
      sent++
      // Never settles: to the app, the request is on its way for good.
      return new Promise(() => {})
    })
    const text = { to: 'lin@qq.com', cc: '', subject: 'Tea?', body: 'At four.' }
    const { draft } = await command('mail.draftSave', { accountId, draft: text })
    const place = { accountId, draftId: draft.id }
    const { token: directToken } = await command('mail.grant', place)
    // Can't be awaited, since it never ends.
    void command('mail.send', { ...place, directToken })
    // Once the first POST goes out, the outbox entry must already be in the file; otherwise a
    // restart at this moment would forget the mail.
    await vi.waitFor(() => expect(sent).toBe(1))
    const { outbox } = await again().backend.command('mail.outbox', { accountId })
    // The file says `sending`, and reading it after the restart makes `unknown` of that.
    expect(outbox).toMatchObject([{ subject: 'Tea?', state: 'unknown' }])
    expect(sent).toBe(1)
  })

  test('leaves nothing on the phone when somebody signs out while it is fetched', async () => {
    const { accountId, backend, command, phone } = await mailAtMicrosoft(60, async (input, init) => {
      // Holds back every page after the first until the request is aborted. With 60 mails there is
      // a second page, so the sync stays open.
      if (String(input).includes('skip='))
        await new Promise((_, reject) => init!.signal!.addEventListener('abort', reject))
      return playedService(input, init)
    })
    // Leaves a file on the phone, so that there is something to delete.
    await command('mail.sync', { accountId, mailboxes: ['Sent'] })
    expect(phone.files.size).toBe(1)
    const syncing = failure(command('mail.sync', { accountId }))
    // Progress is told after the page's save was planned, so the sign-out meets both an open
    // request and a waiting timer.
    await new Promise<void>((resolve) => backend.onSyncProgress(() => resolve()))
    await backend.end(undefined, true)
    expect(await syncing).toBe('MAIL_DIRECT_CANCELLED')
    // Planned saves wait 10 seconds. After 60, one that had been left over would have written the
    // file again.
    await phone.clock.advance(60_000)
    expect(phone.files.size).toBe(0)
  })

  test('can be fetched again at once after somebody gave up', async () => {
    let isSlow = true
    const { accountId, backend, command } = await mailAtMicrosoft(60, async (input, init) => {
      if (isSlow && String(input).includes('skip='))
        await new Promise((_, reject) => init!.signal!.addEventListener('abort', reject))
      return playedService(input, init)
    })
    const first = failure(command('mail.sync', { accountId }))
    await new Promise<void>((resolve) => backend.onSyncProgress(() => resolve()))
    // The first sync is alive and hangs on its second page, so another is turned away and doesn't
    // queue.
    expect(await failure(command('mail.sync', { accountId }))).toBe('MAIL_DIRECT_BUSY')
    isSlow = false
    backend.cancel(accountId)
    // Asked for right after the cancel, while the first may still be ending. The new sync has to
    // wait for that end and not fail as busy.
    expect(await failure(command('mail.sync', { accountId }))).toBe('done')
    // Either code will do: it depends on whether the request is found stale or aborted first.
    expect(await first).toMatch(/MAIL_DIRECT_(STALE|CANCELLED)/)
  })

  const entry = { id: 'one', subject: 'Hello' }
  // In the last row the link is new when first met and is followed; the reply names it again, and
  // that repeat is caught.
  test.each([
    ['leads elsewhere', 'https://graph.example.org/v1.0/me', 'Invalid Microsoft Graph continuation URL'],
    ['leads out of the service', `${service}beta/me`, 'Invalid Microsoft Graph continuation URL'],
    ['leads in a circle', `${service}v1.0/me/next`, 'Microsoft mail pagination did not advance'],
  ])('isn’t followed when a list %s', async (_, next, message) => {
    const asked: string[] = []
    const { accountId, all, command } = await mailAtMicrosoft(0, async (input) => {
      asked.push(String(input))
      // The same mail twice with a null between them: the null is dropped, and the two make one
      // row.
      return Response.json({ value: [entry, null, entry], '@odata.nextLink': next })
    })
    await expect(command('mail.sync', { accountId })).rejects.toThrow(message)
    expect(asked.every((url) => url.startsWith(`${service}v1.0/`))).toBe(true)
    // The page that came before the bad link stays in the list, although the sync as a whole
    // fails.
    expect((await all()).map(({ subject }) => subject)).toEqual(['Hello'])
  })
})
