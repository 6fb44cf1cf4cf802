import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { Store } from '#shared/Store.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { keptMailOf } from '../compose/keptMail.ts'
import { MailBeingWritten } from '../compose/MailBeingWritten.ts'
import { WrittenMails } from '../compose/WrittenMails.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import type { MailAccountRow, MailDraft, MailDraftText, MailMessageSummary } from '../engine/mailRecords.ts'
import { OpenMail } from '../reader/OpenMail.ts'
import { RecentMails } from '../reader/RecentMails.ts'
import { AccountList } from './AccountList.ts'
import { OpenFolder } from './OpenFolder.ts'

/** What lies over the list of mails. Each page has an account of its own, whichever the list shows. */
export type MailPage =
  { mail: OpenMail; row: MailMessageSummary; written?: never } | { written: MailBeingWritten; mail?: never }

const inbox = 'INBOX'

interface View {
  /** The folder that is shown, and what was written in its account. */
  folder: OpenFolder | undefined
  written: WrittenMails | undefined
}

/** The mail of one sign-in, from the opening of its screen to the closing. */
export class MailDesk extends Store<View> {
  readonly accounts: AccountList
  /** One mail is read at a time and one written, however often somebody taps. */
  readonly pages = new OpenPages<MailPage>(({ written }) => (written ? 'written' : 'read'))
  readonly #recent = new RecentMails(systemClock)
  readonly #kept
  readonly #letGo
  #isHome = true

  constructor(
    readonly backend: MailBackend,
    kept: KeyValueStore,
    me: string,
  ) {
    super({ folder: undefined, written: undefined })
    this.#letGo = backend.hold()
    this.accounts = new AccountList(backend, kept, me)
    this.accounts.subscribe(this.#followAccount)
    this.pages.subscribe(this.#followPages)
    this.#kept = keptMailOf(kept, me)
    const unfinished = [...this.#kept.snapshot().drafts.values()].at(-1)
    if (!unfinished) return
    const { account, isSaved = false, ...text } = unfinished
    this.write(account, text).resume(isSaved)
  }

  /** Nothing comes any more but attachments. What was being written is there the next time. */
  readonly close = () => {
    this.accounts.leave()
    this.#leaveFolder()
    this.backend.cancel()
    this.#letGo()
  }

  #leaveFolder() {
    const { folder, written } = this.snapshot()
    folder?.rest()
    written?.leave()
  }

  readonly #followAccount = () => {
    const { selected } = this.accounts.snapshot()
    if (selected?.id === this.snapshot().folder?.accountId) return
    this.#leaveFolder()
    if (!selected) return this.change({ folder: undefined, written: undefined })
    const written = new WrittenMails(selected.id, this.backend)
    this.change({ folder: new OpenFolder(selected.id, inbox, this.backend), written })
    if (this.#isHome) this.#showList()
  }

  #showList() {
    const { folder, written } = this.snapshot()
    void folder?.show()
    void written?.reload()
  }

  /** While a page is open the list rests, for whatever it began would end what the page waits for. */
  readonly #followPages = () => {
    const { open } = this.pages.snapshot()
    // Whoever goes back from a mail drops it.
    if (!open.some(({ written }) => written)) this.#kept.forget()
    const isHome = open.length === 0
    if (isHome === this.#isHome) return
    this.#isHome = isHome
    if (isHome) this.#showList()
    else this.snapshot().folder?.rest()
  }

  readonly lineIsBack = () => {
    void this.accounts.reload()
    void this.snapshot().folder?.lineIsBack()
    // Below a mail that is being written none is read: that would end its sending.
    this.pages.snapshot().open.at(-1)?.mail?.lineIsBack()
  }

  readonly openFolder = (mailbox: string) => {
    const { folder } = this.snapshot()
    if (!folder || folder.mailbox === mailbox) return
    folder.rest()
    const { mailboxes } = folder.snapshot()
    const next = new OpenFolder(folder.accountId, mailbox, this.backend, mailboxes)
    this.change({ folder: next })
    void next.show()
  }

  readonly openMail = (account: MailAccountRow, row: MailMessageSummary) => {
    const onRenumbered = () => this.snapshot().folder?.distrust()
    const mail = new OpenMail(account, row, { backend: this.backend, recent: this.#recent, onRenumbered })
    this.pages.open({ mail, row })
  }

  /** Begins a mail, or goes on with one. It leaves from this account only. */
  readonly write = (
    account: Pick<MailAccountRow, 'id' | 'email'>,
    begun?: MailDraftText & Partial<MailDraft>,
  ) => {
    const { email, id } = account
    const keep = (draft: MailDraftText | undefined) => {
      if (draft) return this.#kept.keep(id, { account: { id, email }, ...draft }) !== false
      this.#kept.forget()
      return true
    }
    const written = new MailBeingWritten(account, this.backend, begun, keep)
    this.pages.open({ written })
    return written
  }

  /** Whoever left a mail while it was sent sees in the list what became of it. */
  readonly hearSent = (hasLeft: boolean) => {
    if (hasLeft) this.pages.closeAll()
    else void this.snapshot().written?.reload()
  }

  /** Shows an account that was just added or changed, unless the user has gone elsewhere meanwhile. */
  readonly showSaved = async (id: string, isPending = false, trouble = '') => {
    const former = this.accounts.snapshot().selected?.id
    await this.accounts.reload()
    const note = trouble || (isPending ? tr('邮箱设置待同步') : '')
    if (note) this.accounts.tell(note)
    const isStill = former === undefined || this.accounts.snapshot().selected?.id === former
    if (!this.#isHome || !isStill) return
    if (former === id) void this.snapshot().folder?.restart()
    else this.accounts.select(id)
  }
}
