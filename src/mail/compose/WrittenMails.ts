import { tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { isGivenUp } from '../engine/MailDirectError.ts'
import { mailErrorText } from '../engine/mailErrorText.ts'
import type { MailDraft, MailOutboxEntry } from '../engine/mailRecords.ts'
import { untilAnswered } from '../engine/untilAnswered.ts'

interface View {
  drafts: readonly MailDraft[]
  outbox: readonly MailOutboxEntry[]
  note: string
  /** The mail whose copy is being stored. */
  storing: string | undefined
}

/** What the user has written in an account: drafts, and what became of the mails that were sent. */
export class WrittenMails extends Store<View> {
  #isLeft = false
  #reading: object | undefined

  constructor(
    readonly accountId: string,
    private readonly backend: Pick<MailBackend, 'command'>,
  ) {
    super({ drafts: [], outbox: [], note: '', storing: undefined })
  }

  /** The account isn't shown any more: nothing comes after this. */
  readonly leave = () => {
    this.#isLeft = true
  }

  /** Both lists change together, or stay as they were. */
  readonly reload = async () => {
    const { accountId, backend } = this
    const reading = {}
    this.#reading = reading
    const isWanted = () => !this.#isLeft && this.#reading === reading
    const read = () =>
      Promise.all([
        backend.command('mail.drafts', { accountId }),
        backend.command('mail.outbox', { accountId }),
      ])
    const answers = await untilAnswered(read, isWanted).catch(() => undefined)
    if (!answers || !isWanted()) return
    const [{ drafts }, { outbox }] = answers
    this.change({ drafts, outbox })
  }

  /** Puts a missing copy among the sent mails. The mail itself isn't sent again. */
  readonly retrySentCopy = async (outboxId: string) => {
    if (this.snapshot().storing !== undefined) return
    this.change({ storing: outboxId, note: '' })
    const note = await this.#store(outboxId).catch((error) => (isGivenUp(error) ? '' : mailErrorText(error)))
    if (!this.#isLeft) this.change({ storing: undefined, note })
  }

  async #store(outboxId: string) {
    const { accountId, backend } = this
    const { saved } = await backend.command('mail.sentRetry', { accountId, outboxId })
    if (!saved) return tr('副本尚未保存，请在邮箱的已发送文件夹检查。')
    const outbox = this.snapshot().outbox.map((entry) => (entry.id === outboxId ? stored(entry) : entry))
    this.change({ outbox })
    return tr('副本已保存')
  }
}

const stored = ({ detail: _, ...entry }: MailOutboxEntry): MailOutboxEntry => ({
  ...entry,
  sentCopy: 'saved',
})
