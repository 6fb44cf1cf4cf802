/*
 * Keeps the last few mails in memory for a minute, by account and place. OpenMail asks find before
 * it reads from the server and calls keep with what the server answered.
 */
import type { Clock } from '#platform/clock.ts'
import type { MailMessage, MailMessageRef } from '../engine/mailRecords.ts'

const mostMails = 4
const keptMs = 60_000
const mostLetters = 524_288

const keyOf = (accountId: string, { mailbox, uidValidity, uid }: MailMessageRef) =>
  JSON.stringify([accountId, mailbox, uidValidity, uid])

/** What was read just now, so that going back and forth shows it at once. Large mails aren't kept. */
export class RecentMails {
  readonly #kept = new Map<string, { message: MailMessage; until: number }>()

  constructor(private readonly clock: Pick<Clock, 'now'>) {}

  find(accountId: string, place: MailMessageRef): MailMessage | undefined {
    const kept = this.#kept.get(keyOf(accountId, place))
    // At exactly 60,000 ms a mail is already too old. It isn't removed here, only no longer given
    // out.
    return kept && kept.until > this.clock.now() ? kept.message : undefined
  }

  keep(accountId: string, message: MailMessage) {
    const letters = message.text.length + (message.html?.html.length ?? 0)
    if (message.size > mostLetters || letters > mostLetters) return
    const key = keyOf(accountId, message)
    // A Map leaves a key that is set again at its old place, so it is taken out first to count as
    // the newest. The first key is then the oldest, the one to drop.
    this.#kept.delete(key)
    this.#kept.set(key, { message, until: this.clock.now() + keptMs })
    if (this.#kept.size > mostMails) this.#kept.delete(this.#kept.keys().next().value!)
  }
}
