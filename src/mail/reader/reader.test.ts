/*
 * Tests OpenMail, RecentMails and RemoteImages without a server. mailbox() builds a backend that
 * leaves each command pending in waiting, so a test decides when and in which order answers,
 * failures and early texts arrive. The OpenMails of one mailbox share its backend, RecentMails and
 * clock, as pages opened one after another would. Time moves only through the manual clock, while
 * settled lets pending promises run on.
 */
import { expect, test, vi } from 'vitest'
import { showSaveToast } from '#files/phone/saveToast.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { MailDirectError } from '../engine/MailDirectError.ts'
import type { MailMessage } from '../engine/mailRecords.ts'
import { OpenMail } from './OpenMail.ts'
import { RecentMails } from './RecentMails.ts'
import { RemoteImages } from './RemoteImages.ts'

// Vitest hoists this above the imports, so the code under test gets the mock as well.
vi.mock('#files/phone/saveToast.ts', () => ({ showSaveToast: vi.fn() }))

/**
 * Also serves as a place, since it has the mailbox, uidValidity and uid that one is made of.
 */
const mailOf = (uid: number, more: Partial<MailMessage> = {}): MailMessage => ({
  ...{ mailbox: 'INBOX', uidValidity: 1, uid, subject: `Mail ${uid}`, messageId: `${uid}` },
  ...{ from: [], to: [], cc: [], replyTo: [], text: 'Hello', attachments: [], unread: false, size: 400 },
  ...more,
})

/** A mailbox whose answers come when the test wants them. */
function mailbox() {
  // In the order of the calls, so at(-1) is the latest request.
  const waiting: { method: string; answer: (value: unknown) => void; fail: (error: unknown) => void }[] = []
  // Does nothing until a reading listens, and again once it has stopped.
  let tell: (accountId: string, message: MailMessage) => void = () => {}
  const letGo = vi.fn()
  const backend = {
    command: (method: string) =>
      new Promise((answer, fail) => {
        waiting.push({ method, answer, fail })
      }),
    cancel: vi.fn(),
    hold: vi.fn(() => letGo),
    onMessageReady(listener: typeof tell) {
      tell = listener
      return () => {
        tell = () => {}
      }
    },
  } as unknown as Pick<MailBackend, 'command' | 'cancel' | 'hold' | 'onMessageReady'>
  const clock = new ManualClock()
  const recent = new RecentMails(clock)
  const saveFile = vi.fn(async () => {})
  const openMail = (uid: number) =>
    new OpenMail({ id: 'a', email: 'ann@163.com' }, mailOf(uid), { backend, recent, saveFile })
  // A timer fires after the promise callbacks already queued and those they queue in turn, so a
  // whole chain of awaits is done by then.
  const settled = () => new Promise((resolve) => setTimeout(resolve))
  return {
    clock,
    letGo,
    openMail,
    saveFile,
    settled,
    waiting,
    bodyComes: (mail: MailMessage) => tell('a', mail),
  }
}

const lost = new MailDirectError('UNREACHABLE', 'no line')

test('a mail opened again shows at once, and not in place of an error', async () => {
  const { clock, openMail, settled, waiting } = mailbox()
  openMail(1).open()
  waiting[0]!.answer({ message: mailOf(1) })
  await settled()
  const again = openMail(1)
  again.open()
  // The kept mail shows while the second reading is still under way.
  expect(again.snapshot()).toMatchObject({ message: { uid: 1 }, isLoading: true })
  waiting[1]!.fail(lost)
  await settled()
  // The kept copy goes, as nothing of this reading had come. A text that came during the reading
  // would stay, which the next test shows.
  expect(again.snapshot()).toMatchObject({ message: undefined, isLoading: false })
  expect(again.snapshot().error).toContain('无法连接邮件服务器')
  // Kept at 0 for 60,000 ms, the mail is gone at exactly 60,000. The failed reading in between
  // didn't keep it anew.
  await clock.advance(60_000)
  const later = openMail(1)
  later.open()
  expect(later.snapshot().message).toBeUndefined()
})

test('a text that comes before the answer stays, whatever the answer is; texts of other mails don’t count', async () => {
  const { bodyComes, openMail, settled, waiting } = mailbox()
  const mail = openMail(1)
  mail.open()
  // Same account and mailbox but another uid, so the listener passes over it.
  bodyComes(mailOf(2))
  expect(mail.snapshot().message).toBeUndefined()
  bodyComes(mailOf(1))
  expect(mail.snapshot()).toMatchObject({ message: { uid: 1 }, isLoading: false, error: '' })
  // The command fails after its text has come: the error is added and the message stays.
  waiting[0]!.fail(lost)
  await settled()
  expect(mail.snapshot()).toMatchObject({ message: { uid: 1 }, error: expect.stringContaining('无法连接') })
})

test('attachments are fetched one at a time, also when the mail is left and opened again meanwhile', async () => {
  const { letGo, openMail, saveFile, settled, waiting } = mailbox()
  const attachments = ['a.csv', 'b.csv'].map((filename, index) => ({
    ...{ index, filename, contentType: 'text/csv', size: 1, inline: false },
  }))
  const visit = async () => {
    const mail = openMail(1)
    const leave = mail.open()
    waiting.at(-1)!.answer({ message: mailOf(1, { attachments }) })
    await settled()
    return { mail, leave }
  }
  const first = await visit()
  void first.mail.saveMailAttachment(0)
  // Held on to here, because the second visit puts its own request behind it.
  const attachment = waiting.at(-1)!
  // Leaving ends the reading of the mail but not the download.
  first.leave()
  const { mail } = await visit()
  // This is another OpenMail; it finds the download by a key made of account, place and index.
  expect(mail.fetching()).toBe(0)
  const { length } = waiting
  for (const index of [0, 1]) void mail.saveMailAttachment(index)
  // Neither call sent a request: while one attachment of the mail is on its way, the same one and
  // others are turned down.
  expect(waiting).toHaveLength(length)
  attachment.answer({ filename: 'a.csv', contentType: 'text/csv', size: 1, base64: 'YQ==' })
  await settled()
  expect(saveFile).toHaveBeenCalledExactlyOnceWith('YQ==', 'a.csv', 'text/csv')
  expect(mail.fetching()).toBeUndefined()
  void mail.saveMailAttachment(1)
  waiting.at(-1)!.fail(lost)
  await settled()
  expect(showSaveToast).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('无法连接'), 'b.csv')
  // Once for the attachment that came and once for the one that failed: the hold on the backend is
  // let go either way.
  expect(letGo).toHaveBeenCalledTimes(2)
  void mail.saveMailAttachment(1)
  // Comes while b.csv is under way. The answer after it must not reach saveFile, whose one call is
  // still that for a.csv.
  endGeneration()
  waiting.at(-1)!.answer({ filename: 'b.csv', contentType: 'text/csv', size: 1, base64: 'YQ==' })
  await settled()
  expect(saveFile).toHaveBeenCalledOnce()
})

test('four mails are kept, and no large one', () => {
  const recent = new RecentMails(new ManualClock())
  // Too large by its size, while the next one is small by size but one letter over the 524,288
  // allowed.
  recent.keep('a', mailOf(9, { size: 600_000 }))
  recent.keep('a', mailOf(8, { text: 'x'.repeat(524_289) }))
  // Keeping 1 again makes the order 2, 3, 1. With 4 and 5 there are five, and the oldest, 2, is
  // dropped.
  for (const uid of [1, 2, 3, 1, 4, 5]) recent.keep('a', mailOf(uid))
  const kept = [1, 2, 3, 4, 5, 8, 9].filter((uid) => recent.find('a', mailOf(uid)))
  expect(kept).toEqual([1, 3, 4, 5])
  expect(recent.find('b', mailOf(1))).toBeUndefined()
})

test('pictures come one after another; what fails can be asked for again, and there is room for so many only', async () => {
  // "two" has no size yet, so fetching it throws.
  const sizes: Record<string, number> = { one: 10, three: 10 }
  const fetchImage = vi.fn(async (url: string) => {
    if (!sizes[url]) throw new Error('gone')
    return 'x'.repeat(sizes[url])
  })
  const images = new RemoteImages(['one', 'two', 'three'], fetchImage)
  // Pictures are fetched only between open and the call of its answer; without this line load
  // would stop before the first one.
  images.open()
  // The second call finds isLoading set and returns, so each address is fetched once.
  await Promise.all([images.load(), images.load()])
  expect([...images.snapshot().loaded.keys()]).toEqual(['one', 'three'])
  expect(images.snapshot()).toMatchObject({ isLoading: false, hasFailed: true })
  // Now "two" can be fetched, but with the 20 letters already there it goes past the limit of
  // 12,000,000 and is left out.
  sizes.two = 12_000_000
  await images.load()
  // The second load asks only for what is missing.
  expect(fetchImage.mock.calls.flat()).toEqual(['one', 'two', 'three', 'two'])
  expect(images.snapshot()).toMatchObject({ loaded: { size: 2 }, hasFailed: true })
})
