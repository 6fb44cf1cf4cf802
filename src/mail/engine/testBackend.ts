/*
 * Stands in for the mail back end in tests, along with small makers of account rows and message
 * summaries. A command is noted in `asked`, answered from the `answers` object, and refused if
 * `cancel` ran while it waited. Since `answers` is looked up at each call, a test can change it
 * between commands.
 */
import { vi } from 'vitest'
import { Listeners } from '#shared/Listeners.ts'
import type { MailBackend, MailCommands } from './MailBackend.ts'
import { MailDirectError } from './MailDirectError.ts'
import type { MailAccountRow, MailMessageSummary, MailSyncProgress } from './mailRecords.ts'

export const account = (name: string): MailAccountRow => ({
  ...{ id: name, email: `${name}@163.com` },
  ...{ imapStatus: 'unverified', smtpStatus: 'unverified', addedAt: 0 },
})

/**
 * `more` is spread last, so it can replace any field; a `uid` given there leaves the subject with
 * the number of the first argument.
 */
export const summary = (uid: number, more: Partial<MailMessageSummary> = {}): MailMessageSummary => ({
  ...{ mailbox: 'INBOX', uidValidity: 1, uid, subject: `mail ${uid}`, from: 'Lin <lin@163.com>', to: '' },
  ...{ size: 10, snippet: '', unread: false, ...more },
})

type Answers = {
  [Method in keyof MailCommands]?: (
    params: MailCommands[Method][0],
  ) => MailCommands[Method][1] | Promise<MailCommands[Method][1]>
}

/** A back end that answers as a test says; whoever cancels makes all answers outdated, as the real one does. */
export function testBackend(answers: Answers) {
  const progress = new Listeners<[MailSyncProgress]>()
  const asked: { method: string; params: object }[] = []
  let moment = {}
  const backend: MailBackend = {
    async command(method: keyof MailCommands, params: object) {
      asked.push({ method, params })
      // Taken before the await: `cancel` puts a new object in `moment`, and two `{}` are never
      // identical, so an answer that comes after it is refused.
      const began = moment
      const answer = await answers[method]?.(params as never)
      if (began !== moment) throw new MailDirectError('MAIL_DIRECT_CANCELLED', 'Mail request cancelled')
      return answer
    },
    cancel: vi.fn(() => {
      moment = {}
    }),
    release: vi.fn(),
    hold: () => () => backend.release(),
    onSyncProgress: progress.add,
    onMessageReady: () => () => {},
  } as unknown as MailBackend
  const count = (method: keyof MailCommands) => asked.filter((one) => one.method === method).length
  return { answers, asked, backend, count, tellProgress: progress.tell.bind(progress) }
}
