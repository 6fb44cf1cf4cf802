/*
 * Answers the app's mail requests for one account from what the phone keeps, and asks the server
 * for the rest. Mailboxes, message lists and the outbox come from the kept account alone, so they
 * show only what an earlier `sync` or `send` has put there. The other requests reach the server
 * through `#ask`, which gets the login first and heeds the cancelling signal. Changes are made in
 * place on the account object that `KeptMail` holds, and last beyond the app's run only once
 * `save` has written them.
 */
import type { Phone } from '../Phone.ts'
import { Refusal } from '../plugin.ts'
import type { Draft, FolderInfo, Header, KeptAccount, KeptFolder, KeptMail, Sending } from './KeptMail.ts'
import { askServer, type Login } from './mailServers.ts'

const batch = 100
const addresses = /^[^\s@<>,;，；]+@[^\s@<>,;，；]+\.[^\s@<>,;，；]+$/

/**
 * A uid names a mail only together with its mailbox and `uidValidity`; when a server changes the
 * latter, old uids mean nothing.
 */
interface Place {
  mailbox: string
  uidValidity: number
  uid: number
}

/** One request of the app to the mail of one account. */
export class MailRun {
  readonly #signal: AbortSignal

  constructor(
    private readonly phone: Phone,
    private readonly mail: KeptMail,
    private readonly requestId: string,
    private readonly accountId: string,
    ending: AbortController,
    /** Asks the app for what opens the mailbox, the first time that a server wants it. */
    private readonly loginFor: (kind: 'imap' | 'smtp') => Promise<Login>,
  ) {
    this.#signal = ending.signal
  }

  /** So many mails are fetched at a time: "?mailWindow=5000". */
  get #window() {
    return Number(this.phone.option('mailWindow') ?? 1000)
  }

  async #ask<Answer>(command: string, params: object): Promise<Answer> {
    const login = await this.loginFor(command === 'send' || command === 'greet' ? 'smtp' : 'imap')
    // Getting the login can take a while, and a request that was cancelled meanwhile must not
    // reach the server.
    this.#signal.throwIfAborted()
    return askServer<Answer>(login, command, params, this.#signal)
  }

  #tell(event: string, data: object) {
    const { requestId, accountId } = this
    this.phone.emit('MailDirect', event, { requestId, accountId, ...data })
  }

  #kept = () => this.mail.of(this.accountId)

  async mailboxes() {
    const { folders } = await this.#kept()
    return { mailboxes: folders.map(({ headers: _, ...info }) => info) }
  }

  /**
   * Pages go down by uid, and the cursor is the last uid shown. With 9, 8 and 7 kept and a limit
   * of 2, the first page holds 9 and 8 and gives "8"; the next holds 7. An unknown mailbox gives
   * an empty list.
   */
  async messages({ mailbox, limit = 20, cursor }: { mailbox: string; limit?: number; cursor?: string }) {
    const folder = (await this.#kept()).folders.find(({ path }) => path === mailbox)
    if (!folder) return { messages: [] }
    const rest = folder.headers.filter(({ uid }) => cursor === undefined || uid < Number(cursor))
    const shown = rest.slice(0, limit)
    const hasMore = rest.length > shown.length
    // `remote` is no uid: it says that the kept headers are used up while the server counts more.
    // If nothing is left there either, this is false and the answer has no cursor.
    const nextCursor = hasMore ? String(shown.at(-1)?.uid) : folder.headers.length < folder.count && 'remote'
    return {
      messages: shown.map((header) => ({ ...header, mailbox, uidValidity: folder.uidValidity })),
      ...(nextCursor && { nextCursor }),
    }
  }

  async sync({ mailboxes = ['INBOX'], older = false }: { mailboxes?: string[]; older?: boolean }) {
    const account = await this.#kept()
    const { folders } = await this.#ask<{ folders: FolderInfo[] }>('folders', {})
    account.folders = folders.map((info) => {
      const known = account.folders.find(({ path }) => path === info.path)
      // Under another `uidValidity` the kept headers would point to the wrong mails, so the folder
      // starts empty.
      const isSame = known?.uidValidity === info.uidValidity
      // `info` comes last so that the server's new counts win over the kept ones, while
      // `lastSuccessAt` of a known folder survives.
      return { ...(isSame && known), headers: isSame ? known.headers : [], ...info }
    })
    for (const mailbox of mailboxes) {
      const folder = account.folders.find(({ path }) => path === mailbox)
      if (!folder) throw new Refusal('Mail provider returned a protocol error', 'PROTOCOL_ERROR')
      await this.#fetch(folder, older)
    }
    // Written once, after all the mailboxes. If one of them fails, the headers fetched so far are
    // in memory, but this call does not write them.
    await this.mail.save(this.accountId)
    return { ok: true }
  }

  /** Fetches the newest mails of a folder, or those before the ones that are known. */
  async #fetch(folder: KeptFolder, older: boolean) {
    const known = folder.headers
    const start = older ? known : []
    const available = folder.count
    // A refresh fetches at least as many mails as are known, so that a list grown by `older` does
    // not shrink to one window. With 1500 known, 5000 on the server and a window of 1000, a
    // refresh aims at 1500 and `older` at 2500.
    const total = Math.min(
      available,
      older ? known.length + this.#window : Math.max(this.#window, known.length),
    )
    const fetched: Header[] = []
    while (start.length + fetched.length < total) {
      // The next batch starts beneath the lowest uid so far. A refresh has none in its first round
      // and leaves `below` out.
      const below = fetched.at(-1)?.uid ?? start.at(-1)?.uid
      const limit = Math.min(batch, total - start.length - fetched.length)
      const { headers } = await this.#ask<{ headers: Header[] }>('headers', {
        folder: folder.path,
        ...(below !== undefined && { below }),
        limit,
      })
      // The server may have fewer mails than it counted. Without this the loop would ask for the
      // same batch for ever.
      if (!headers.length) break
      fetched.push(...headers)
      const last = headers.at(-1)!.uid
      // During a refresh the former headers below the last fetched uid stay in the list, so it has
      // neither a gap nor doubles if the run breaks off here.
      folder.headers = [...start, ...fetched, ...(older ? [] : known.filter(({ uid }) => uid < last))]
      this.#tell('syncProgress', {
        mailbox: folder.path,
        loaded: start.length + fetched.length,
        total,
        available,
      })
    }
    // After a full run only what the server has just named remains; mails deleted there drop out
    // of the refreshed list.
    folder.headers = [...start, ...fetched]
    folder.lastSuccessAt = Date.now()
  }

  async message({ mailbox, uidValidity, uid }: Place) {
    const account = await this.#kept()
    const name = JSON.stringify([mailbox, uidValidity, uid])
    const known = account.read.find(([key]) => key === name)?.[1]
    if (known) return { message: known }
    const body = await this.#ask<object>('body', { folder: mailbox, uidValidity, uid })
    const message = { mailbox, uidValidity, uid, ...body, unread: false }
    // The app gets the mail before it is saved, so it need not wait for the disk.
    this.#tell('messageReady', { message })
    this.#markRead(account, { mailbox, uidValidity, uid })
    this.mail.keepBody(account, name, message)
    await this.mail.save(this.accountId)
    return { message }
  }

  #markRead({ folders }: KeptAccount, { mailbox, uid }: Place) {
    const folder = folders.find(({ path }) => path === mailbox)
    const header = folder?.headers.find((one) => one.uid === uid)
    // Only an unread header lowers the folder's count, so the same mail is not counted down twice.
    if (!folder || !header?.unread) return
    header.unread = false
    folder.unread--
  }

  attachment({ mailbox, ...place }: Place & { index: number }) {
    return this.#ask('enclosure', { folder: mailbox, ...place })
  }

  async send({ outboxId, draft: { id: _, ...draft } }: { outboxId: string; draft: Draft & { id: string } }) {
    const { outbox } = await this.#kept()
    // Empty pieces are dropped, so an empty `cc` or a trailing comma does no harm.
    const recipients = `${draft.to},${draft.cc}`.split(/[,;，；\n]/).filter((one) => one.trim())
    if (!draft.to.trim() || recipients.some((one) => !addresses.test(one.trim())))
      throw new Refusal('Mail recipients must be valid email addresses', 'INVALID_INPUT')
    // A repeated request with the same id must not send the mail a second time.
    if (outbox.some(({ id }) => id === outboxId))
      throw new Refusal('This mail attempt already exists', 'SEND_OUTCOME_UNKNOWN')
    const sending: Sending = { id: outboxId, subject: draft.subject, state: 'sending', draft }
    outbox.unshift(sending)
    // Saved as `sending` before the server is asked: if the app ends now, `KeptMail` finds this
    // entry at the next start and makes it `unknown`.
    await this.mail.save(this.accountId)
    let isUnderway = false
    try {
      await this.#ask('greet', {})
      // Set only after the greeting, because a failure before this point cannot have sent the
      // mail.
      isUnderway = true
      await this.#ask('send', draft)
      sending.state = 'sent'
      await this.#keepCopy(sending)
    } catch (error) {
      // If only the copy failed, the mail still counts as `sent`; `sentCopy` stays `pending` and
      // the draft is kept for `sentRetry`.
      if (sending.state !== 'sent') {
        // A server that refuses has taken nothing; one that falls silent may have.
        const isSilent = ['UNREACHABLE', 'MAIL_DIRECT_CANCELLED'].includes((error as Refusal).code ?? '')
        // `UNREACHABLE` during the greeting gives `failed`, but during `send` it gives `unknown`.
        sending.state = isUnderway && isSilent ? 'unknown' : 'failed'
        sending.detail = String((error as Error).message)
        delete sending.draft
      }
    }
    await this.mail.save(this.accountId)
    const { state: outcome, sentCopy, detail } = sending
    return { outcome, outboxId, ...(sentCopy && { sentCopy }), ...(detail && { message: detail }) }
  }

  /**
   * The draft goes only after the server has taken the copy; an error leaves it in place for
   * another try.
   */
  async #keepCopy(sending: Sending) {
    sending.sentCopy = 'pending'
    await this.#ask('keepSent', sending.draft!)
    sending.sentCopy = 'saved'
    delete sending.draft
  }

  async outbox() {
    const { outbox } = await this.#kept()
    return { outbox: outbox.map(({ draft: _, ...sending }) => sending) }
  }

  async sentRetry({ outboxId }: { outboxId: string }) {
    const sending = (await this.#kept()).outbox.find(({ id }) => id === outboxId)
    if (!sending?.draft || sending.state !== 'sent')
      throw new Refusal('There is no copy to save', 'INVALID_INPUT')
    await this.#keepCopy(sending)
    await this.mail.save(this.accountId)
    return { saved: true }
  }
}
