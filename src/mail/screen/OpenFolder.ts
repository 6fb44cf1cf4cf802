import { type Clock, systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { isCutOff } from '../engine/MailDirectError.ts'
import { mailErrorText } from '../engine/mailErrorText.ts'
import type { MailboxInfo, MailMessageSummary, MailSyncProgress } from '../engine/mailRecords.ts'
import { untilAnswered } from '../engine/untilAnswered.ts'

const pageSize = 20
const largestBatch = 200
const syncMs = 300_000
/** What was fetched longer ago isn't what there is now: the phone may have slept over it. */
const freshMs = 10 * 60_000
const never = Number.NEGATIVE_INFINITY

/** Behind this cursor there is only what the server has. */
const remote = 'remote'

export interface FolderView {
  /** All folders of the account. */
  mailboxes: readonly MailboxInfo[]
  messages: readonly MailMessageSummary[]
  state: 'loading' | 'ready' | 'error'
  error: string
  /** Where the list goes on. */
  cursor: string | undefined
  isLoadingMore: boolean
  isSyncing: boolean
  progress: MailSyncProgress | undefined
  syncedAt: number | undefined
  hasSyncFailed: boolean
}

type Backend = Pick<MailBackend, 'command' | 'cancel' | 'onSyncProgress'>

export const messageKey = ({ uidValidity, uid }: MailMessageSummary) => `${uidValidity}:${uid}`

/** The mails of one folder, for as long as it is shown. */
export class OpenFolder extends Store<FolderView> {
  /** Another one for each time that the folder is read; nothing counts that began under an earlier one. */
  #turn: object | undefined
  #reading: Reload | undefined
  #unlisten = () => {}
  #wanted = pageSize
  /** When the server last answered, or said why not; a sync that the user cut short goes on when they are back. */
  #askedAt = never
  #loading = Promise.resolve()

  constructor(
    readonly accountId: string,
    readonly mailbox: string,
    private readonly backend: Backend,
    mailboxes: readonly MailboxInfo[] = [],
    private readonly clock: Pick<Clock, 'now'> = systemClock,
  ) {
    super({
      ...{ mailboxes, messages: [], state: 'loading', error: '', cursor: undefined },
      ...{ isLoadingMore: false, isSyncing: false, progress: undefined },
      ...{ syncedAt: undefined, hasSyncFailed: false },
    })
  }

  /** Shows what the phone has; the first time, and after a while, it asks the server, too. */
  readonly show = () => (this.#loading = this.#load(this.#isOutdated()))

  /** What it shows can't be read any more: the next time it asks the server, too. */
  readonly distrust = () => {
    this.#askedAt = never
  }

  #isOutdated = () => this.clock.now() - this.#askedAt > freshMs

  /** Asks the server for what is new, unless that is under way. */
  readonly refresh = async () => {
    if (!this.snapshot().isSyncing) await this.restart()
  }

  /** Asks the server for what is new, whatever is under way. */
  readonly restart = () => (this.#loading = this.#load(true))

  /** Asks the server again if that was long ago, or if there was no way to it, also when that turns out only now. */
  readonly lineIsBack = async () => {
    await this.#loading
    if (this.#turn && this.#isOutdated()) await this.refresh()
  }

  /** Ends what is under way, for the user has gone elsewhere. */
  readonly rest = () => {
    if (!this.#turn) return
    this.#turn = undefined
    this.#unlisten()
    this.backend.cancel(this.accountId)
    this.change({ isSyncing: false, isLoadingMore: false, progress: undefined })
  }

  async #load(withServer: boolean) {
    const { accountId, backend, mailbox } = this
    this.#unlisten()
    backend.cancel(accountId)
    const turn = {}
    this.#turn = turn
    const isCurrent = () => this.#turn === turn
    this.#wanted = Math.max(pageSize, this.snapshot().messages.length)
    this.change({
      ...{ isLoadingMore: false, error: '', progress: undefined, isSyncing: withServer },
      ...(withServer && { hasSyncFailed: false }),
    })
    const reading = new Reload(() => this.#read(isCurrent, withServer))
    this.#reading = reading
    this.#unlisten = backend.onSyncProgress((progress) => {
      if (!isCurrent() || progress.accountId !== accountId || progress.mailbox !== mailbox) return
      this.change({ progress })
      void reading.refresh().catch(() => {})
    })
    try {
      const first = reading.refresh()
      await (withServer ? first.catch(() => {}) : first)
      const error = withServer && isCurrent() ? await this.#sync(isCurrent) : ''
      if (withServer && isCurrent()) await reading.refresh()
      if (!isCurrent()) return
      this.change({ error, state: error && !this.snapshot().messages.length ? 'error' : 'ready' })
    } catch (error) {
      if (isCurrent()) this.change({ state: 'error', error: mailErrorText(error) })
    } finally {
      if (isCurrent()) {
        this.#unlisten()
        this.change({ isSyncing: false, progress: undefined })
      }
    }
  }

  /** Answers what went wrong. */
  async #sync(isCurrent: () => boolean) {
    try {
      await this.#fetch({}, isCurrent)
      if (!isCurrent()) return ''
      this.#askedAt = this.clock.now()
      this.change({ syncedAt: this.#askedAt })
      return ''
    } catch (error) {
      if (isCurrent()) this.#askedAt = isCutOff(error) ? never : this.clock.now()
      if (isCurrent()) this.change({ hasSyncFailed: true })
      return mailErrorText(error)
    }
  }

  #fetch(more: { older?: true }, isCurrent: () => boolean) {
    const params = { accountId: this.accountId, mailboxes: [this.mailbox], ...more }
    return untilAnswered(() => this.backend.command('mail.sync', params, syncMs), isCurrent)
  }

  /** Adds a page, be it from the phone or from the server. */
  readonly loadMore = async () => {
    const { cursor, isLoadingMore, messages } = this.snapshot()
    const turn = this.#turn
    const isCurrent = () => this.#turn === turn
    if (!cursor || isLoadingMore || !turn) return
    this.#wanted = messages.length + pageSize
    this.change({ isLoadingMore: true, error: '' })
    try {
      if (cursor === remote) await this.#fetch({ older: true }, isCurrent)
      if (isCurrent()) await this.#reading?.refresh()
    } catch (error) {
      if (!isCurrent()) return
      if (isCutOff(error)) this.distrust()
      this.change({ error: mailErrorText(error) })
    } finally {
      if (isCurrent()) this.change({ isLoadingMore: false })
    }
  }

  /** Reads what the phone has, as far as it is wanted. */
  async #read(isCurrent: () => boolean, withServer: boolean) {
    const { accountId, backend, mailbox } = this
    const readAll = (wanted: number) =>
      Promise.all([backend.command('mail.mailboxes', { accountId }), this.#readMessages(wanted)])
    let wanted: number
    let read: Awaited<ReturnType<typeof readAll>>
    do {
      wanted = this.#wanted
      read = await untilAnswered(() => readAll(wanted), isCurrent)
    } while (isCurrent() && wanted !== this.#wanted)
    if (!isCurrent()) return
    const [{ mailboxes }, { cursor, messages }] = read
    const { lastSuccessAt = 0 } = mailboxes.find(({ path }) => path === mailbox) ?? {}
    this.change({
      ...{ mailboxes, messages, cursor },
      syncedAt: Math.max(this.snapshot().syncedAt ?? 0, lastSuccessAt) || undefined,
      state: messages.length > 0 || !withServer ? 'ready' : 'loading',
    })
  }

  async #readMessages(wanted: number) {
    const { accountId, backend, mailbox } = this
    const known = new Map(this.snapshot().messages.map((message) => [messageKey(message), message]))
    const found = new Map<string, MailMessageSummary>()
    let cursor: string | undefined
    for (let asked = 0; asked < wanted; ) {
      const limit = Math.min(largestBatch, Math.max(pageSize, wanted - asked))
      asked += limit
      const params = { accountId, mailbox, limit, ...(cursor && { cursor }) }
      const { messages, nextCursor } = await backend.command('mail.messages', params)
      for (const message of messages) {
        const key = messageKey(message)
        const former = known.get(key)
        // What hasn't changed stays the same object, so that its row isn't drawn again.
        if (!found.has(key)) found.set(key, former && sameJson(former, message) ? former : message)
      }
      const isEnd = !messages.length || !nextCursor || nextCursor === cursor || nextCursor === remote
      cursor = nextCursor
      if (isEnd) break
    }
    return { messages: [...found.values()], cursor }
  }
}
