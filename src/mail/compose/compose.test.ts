/*
 * Tests answering, writing, sending and listing mails without a page or a network. Most sending
 * tests go through post, which joins a MailBeingWritten to a real MailDrafts in memory, so that
 * grants and the ban on sending twice are the real rules and just the outcome of the post is made
 * up. The keep mock stands for the phone's storage, and its calls show when the text is held and
 * when it is dropped.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { MailBackend, MailCommands } from '../engine/MailBackend.ts'
import { MailDirectError } from '../engine/MailDirectError.ts'
import { MailDrafts } from '../engine/MailDrafts.ts'
import type { MailAddress, MailMessage, MailSendResult } from '../engine/mailRecords.ts'
import { MailBeingWritten } from './MailBeingWritten.ts'
import { type AnswerKind, startReply } from './startReply.ts'
import { WrittenMails } from './WrittenMails.ts'

const people = (...addresses: string[]): MailAddress[] => addresses.map((address) => ({ name: '', address }))

/**
 * The addresses are chosen to collide: the user's own is in capitals, cat is in both to and cc,
 * and replyTo differs from from.
 */
const received = {
  ...{ subject: 'Re: Lunch', text: 'At one?\nAnn', from: people('ann@b.cn'), replyTo: people('list@b.cn') },
  ...{
    to: people('ME@b.cn', 'cat@b.cn'),
    cc: people('cat@b.cn', 'dan@b.cn'),
    attachments: [{ filename: 'a.pdf' }],
  },
} as MailMessage

// A reply goes to replyTo, else to from; if the user wrote the mail, to its other recipients, and
// to the user only when there is nobody else. With replyAll the user is left out in spite of the
// capitals, and cat appears once. In the last row the line break with its spaces becomes one
// space, and the subject is cut to 998 characters: 8 for 'Re: Tea ' and 990 times x.
test.each<[AnswerKind, Partial<MailMessage>, string, string]>([
  ['reply', {}, 'list@b.cn', 'Re: Re: Lunch'],
  ['reply', { replyTo: [] }, 'ann@b.cn', 'Re: Re: Lunch'],
  ['reply', { from: people('Me@b.cn') }, 'cat@b.cn', 'Re: Re: Lunch'],
  ['reply', { from: people('me@b.cn'), to: people('me@b.cn') }, 'me@b.cn', 'Re: Re: Lunch'],
  ['replyAll', {}, 'list@b.cn, cat@b.cn, dan@b.cn', 'Re: Re: Lunch'],
  ['forward', {}, '', 'Fwd: Re: Lunch'],
  ['reply', { subject: `Tea\r\n ${'x'.repeat(4000)}` }, 'list@b.cn', `Re: Tea ${'x'.repeat(990)}`],
])('a %s begins with its recipients and what it answers', (kind, more, to, subject) =>
  expect(startReply({ ...received, ...more }, kind, 'me@b.cn')).toEqual({
    ...{ to, cc: '', subject, body: '\n\n> At one?\n> Ann' },
    ...(kind === 'forward' && { leftOut: ['a.pdf'] }),
  }),
)

/** Keeps drafts as the app does, and posts what it is given. */
function post(outcome: () => Promise<MailSendResult> = async () => ({ outcome: 'sent' })) {
  const drafts = new MailDrafts(new ManualClock(), memoryKeyValue(), 'ann')
  const sent: { accountId: string; subject: string }[] = []
  const answers = {
    'mail.draftSave': async ({ accountId, draft }) => drafts.save(accountId, draft),
    'mail.grant': async ({ accountId, draftId }) => ({ token: drafts.grant(accountId, draftId) }),
    // begin takes the token before the outcome is awaited, so the draft is already marked while
    // the sending hangs. If outcome rejects, end isn't reached.
    async 'mail.send'({ accountId, draftId, directToken }) {
      const { subject } = drafts.begin(accountId, draftId, directToken)
      sent.push({ accountId, subject })
      const result = await outcome()
      drafts.end(accountId, draftId, result.outcome)
      return result
    },
  } satisfies Partial<{
    /**
     * Checks each handler against the parameters and the result of its command, though only three
     * commands are given.
     */
    [Method in keyof MailCommands]: (params: MailCommands[Method][0]) => Promise<MailCommands[Method][1]>
  }>
  const cancel = vi.fn()
  const backend = {
    cancel,
    // The handlers take different parameters, so no single type fits a call by a variable name;
    // never lets it compile.
    command: (method: keyof typeof answers, params: never) => answers[method](params),
  } as unknown as MailBackend
  const keep = vi.fn(() => true)
  // The mail is written before it is opened, so keep has been called once by the time begin
  // returns.
  const begin = () => {
    const mail = new MailBeingWritten({ id: 'second', email: 'me@b.cn' }, backend, undefined, keep)
    mail.write({ to: 'ann@b.cn', subject: 'Hello', body: 'Hi' })
    return { mail, leave: mail.open() }
  }
  return { begin, cancel, drafts, keep, sent }
}

test('two taps ask once and send once, from the account that the mail was begun with', async () => {
  const { begin, drafts, sent } = post()
  const { mail } = begin()
  const confirm = vi.fn(async () => true)
  // The first call sets busy before it awaits anything, so the second finds it set and answers
  // false without asking.
  expect(await Promise.all([mail.send(confirm), mail.send(confirm)])).toEqual([true, false])
  expect(confirm).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ to: 'ann@b.cn', body: 'Hi' }))
  expect(sent).toEqual([{ accountId: 'second', subject: 'Hello' }])
  expect(drafts.rows('second')).toEqual([])
})

test('a mail that isn’t confirmed stays a draft, the same one when it is saved again', async () => {
  const { begin, drafts, sent } = post()
  const { mail } = begin()
  expect(await mail.send(async () => false)).toBe(false)
  // The refused sending had already saved the draft and given it an id. This save carries that id,
  // which is why one row is found below and not two.
  mail.write({ body: 'Hi again' })
  await mail.save()
  expect(mail.snapshot()).toMatchObject({ note: '草稿已保存', busy: undefined })
  mail.write({ subject: 'Not saved yet' })
  // A good note vanishes with the next change, as it no longer fits the text.
  expect(mail.snapshot().note).toBe('')
  expect(drafts.rows('second')).toEqual([expect.objectContaining({ body: 'Hi again' })])
  expect(sent).toEqual([])
})

test('after an unclear answer nothing is sent again, not even when asked for', async () => {
  const { begin, keep, sent } = post(async () => ({ outcome: 'unknown' }))
  const { mail } = begin()
  const confirm = vi.fn(async () => true)
  expect(await mail.send(confirm)).toBe(false)
  expect(mail.snapshot().note).toContain('已禁止重发')
  // The second attempt fails while saving, which comes before the confirmation; hence confirm is
  // still called only once and the note is a different one.
  expect(await mail.send(confirm)).toBe(false)
  expect(mail.snapshot().note).toContain('这封草稿不能重发')
  expect(confirm).toHaveBeenCalledOnce()
  expect(sent.length).toBe(1)
  mail.write({ body: 'Hi again' })
  // undefined tells the phone to hold nothing, and writing on doesn't lift that.
  expect(keep).toHaveBeenLastCalledWith(undefined)
})

test('a mail that may have left says so when it is opened again, and isn’t found as a new one later', async () => {
  const { begin, drafts } = post(async () => ({ outcome: 'unknown' }))
  await begin().mail.send(async () => true)
  const keep = vi.fn(() => true)
  // Writing needs no command, so an empty backend will do. The row handed over carries the mark
  // that the mail may have left, and the note comes from that.
  const again = new MailBeingWritten({ id: 'second', email: '' }, {} as never, drafts.rows('second')[0], keep)
  expect(again.snapshot().note).toContain('已禁止重发')
  again.write({ body: 'Hi again' })
  expect(keep).toHaveBeenLastCalledWith(undefined)
})

test('a phone that is full says so, keeps what it has, and sends that only once', async () => {
  const storage = memoryKeyValue()
  const open = () => new MailDrafts(new ManualClock(), storage, 'ann')
  const drafts = open()
  const save = (length: number) =>
    drafts.save('home', { to: 'ann@b.cn', cc: '', subject: '', body: 'x'.repeat(length) })
  const { draft } = save(1_000_000)
  // Together with the large one these make 26 drafts. The next large one is reported as not
  // fitting, and a fresh MailDrafts on the same storage still finds the 26.
  for (let n = 0; n < 25; n++) save(10)
  expect(save(1_000_000).isFull).toBe(true)
  expect(open().rows('home')).toHaveLength(26)
  const { get, set } = storage
  const full = get(storage.keys()[0]!)!.length
  // From here storage takes no text longer than the one it holds, as on a full phone. Marking the
  // draft as begun must therefore be stored without needing more room.
  storage.set = (key, text) => text.length <= full && set(key, text)
  drafts.begin('home', draft.id, drafts.grant('home', draft.id))
  // Read by a new MailDrafts, as after a restart: the draft that was begun must be missing from
  // storage itself, not just from memory.
  const sendable = open().rows('home')
  expect(sendable.map(({ id }) => id)).not.toContain(draft.id)
  expect(sendable).toHaveLength(25)
})

test('a mail that surely didn’t leave says why, and can be sent again', async () => {
  const message = 'Microsoft rejected this send; review authorization and recipients'
  const results: MailSendResult[] = [
    { outcome: 'failed' },
    { outcome: 'failed', message },
    { outcome: 'sent' },
  ]
  // Each attempt takes the next result, so the three sendings run through the list in order.
  const { begin, keep } = post(async () => results.shift()!)
  const { mail } = begin()
  expect(await mail.send(async () => true)).toBe(false)
  expect(mail.snapshot().note).toContain('发送失败')
  expect(await mail.send(async () => true)).toBe(false)
  expect(mail.snapshot().note).toContain('微软邮箱拒绝了发送')
  // Before the sending keep was told to drop the text; a sure failure hands it back, so that it
  // outlives the page again.
  expect(keep).toHaveBeenLastCalledWith(expect.objectContaining({ to: 'ann@b.cn', body: 'Hi' }))
  expect(await mail.send(async () => true)).toBe(true)
})

test('a mail whose sending was refused is kept on the phone again, and the reason is told in the user’s language', async () => {
  const reason = 'Mail recipients must be valid email addresses'
  // The error comes after the draft was begun, as a rejected command and not as an outcome of
  // 'failed'. It takes another path in send, but must lift the mark just the same.
  const { begin, keep } = post(() => Promise.reject(new MailDirectError('INVALID_INPUT', reason)))
  const { mail } = begin()
  expect(await mail.send(async () => true)).toBe(false)
  expect(mail.snapshot().note).toBe('请输入有效的邮箱地址。')
  expect(mail.snapshot().fate).toBe('kept')
  expect(keep).toHaveBeenLastCalledWith(expect.objectContaining({ to: 'ann@b.cn', body: 'Hi' }))
})

test('a page that is left while it asks sends nothing; one that sends is given up', async () => {
  // The post never answers, so the second mail stays in the midst of being sent.
  const { begin, cancel, sent } = post(() => new Promise(() => {}))
  const asking = begin()
  expect(
    await asking.mail.send(async () => {
      // The page is left before the confirmation is given. Although that answers true, the visit
      // is over and no grant is asked for.
      asking.leave()
      return true
    }),
  ).toBe(false)
  expect(sent).toEqual([])
  const sending = begin()
  void sending.mail.send(async () => true)
  await vi.waitFor(() => expect(sent.length).toBe(1))
  sending.leave()
  // Once for each mail: the first was also busy with sending while it asked.
  expect(cancel).toHaveBeenCalledTimes(2)
})

test.each(['unknown', 'failed'] as const)(
  'a mail that was left while it was sent changes nothing that is kept, though it ends as %s',
  async (outcome) => {
    // Filled in when the post is asked for an outcome, so it may be called only after sent has an
    // entry.
    let answer = (_: MailSendResult) => {}
    const { begin, keep, sent } = post(() => new Promise((resolve) => (answer = resolve)))
    const { leave, mail } = begin()
    const sending = mail.send(async () => true)
    await vi.waitFor(() => expect(sent.length).toBe(1))
    leave()
    // Another mail now uses the same place on the phone. The late answer to the first must neither
    // empty that place nor put the old text back.
    begin()
    answer({ outcome })
    expect(await sending).toBe(false)
    expect(keep).toHaveBeenLastCalledWith(expect.objectContaining({ subject: 'Hello' }))
    // The first mail's writing, its save and its mark before sending make three, and the second
    // mail's writing is the fourth. The late answer adds none.
    expect(keep).toHaveBeenCalledTimes(4)
  },
)

test('drafts and sent mails are read again when something else cuts that short', async () => {
  const stale = new MailDirectError('MAIL_DIRECT_STALE', 'gone on')
  const entry = { id: 'm', subject: 'Hello', state: 'sent', sentCopy: 'pending', detail: 'No room' }
  // The first read of the outbox fails as stale, so a single reload has to ask again to get the
  // entry.
  const outbox = vi.fn(async () => ({ outbox: [entry] })).mockRejectedValueOnce(stale)
  const answers: Record<string, () => Promise<object>> = {
    'mail.drafts': async () => ({ drafts: [] }),
    'mail.outbox': outbox,
    'mail.sentRetry': async () => ({ saved: true }),
  }
  // The handler is looked up at each call, so replacing one in answers takes effect later in the
  // test.
  const command = vi.fn((method: string) => answers[method]!())
  const written = new WrittenMails('a', { command } as unknown as MailBackend)
  await written.reload()
  expect(written.snapshot().outbox).toEqual([entry])
  // storing is set before the first call waits, so the second returns at once and the command goes
  // out only once.
  await Promise.all([written.retrySentCopy('m'), written.retrySentCopy('m')])
  expect(written.snapshot()).toMatchObject({
    note: '副本已保存',
    outbox: [{ id: 'm', subject: 'Hello', state: 'sent', sentCopy: 'saved' }],
  })
  expect(command.mock.calls.filter(([method]) => method === 'mail.sentRetry').length).toBe(1)
  // Now every read is stale, and reload has to end nevertheless.
  outbox.mockRejectedValue(stale)
  await written.reload()
  // A retry that was given up is no trouble to tell of: the note stays empty, and storing is
  // cleared so that the button works again.
  answers['mail.sentRetry'] = () => Promise.reject(new MailDirectError('MAIL_DIRECT_CANCELLED', 'given up'))
  await written.retrySentCopy('m')
  expect(written.snapshot()).toMatchObject({ note: '', storing: undefined })
})
