import type { KeyValueStore } from '#platform/keyValue.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { isGivenUp } from '../engine/MailDirectError.ts'
import { mailErrorText } from '../engine/mailErrorText.ts'
import type { MailAccountRow } from '../engine/mailRecords.ts'
import { untilAnswered } from '../engine/untilAnswered.ts'
import { mailSelectedAccountKey } from './selectedAccount.ts'

interface View {
  /** None until the first answer. */
  accounts: readonly MailAccountRow[] | undefined
  /** The one whose mail is shown; while the list can't be told it stays, listed or not. */
  selected: MailAccountRow | undefined
  error: string
  /** This phone can keep servers entered by hand. */
  canEnterServers: boolean
}

/** The user's mailboxes, and which of them is shown. */
export class AccountList extends Store<View> {
  readonly #key: string
  #isLeft = false

  constructor(
    private readonly backend: Pick<MailBackend, 'command'>,
    private readonly kept: KeyValueStore,
    me: string,
  ) {
    super({ accounts: undefined, selected: undefined, error: '', canEnterServers: false })
    this.#key = mailSelectedAccountKey(me)
  }

  leave() {
    this.#isLeft = true
  }

  /** Shows another mailbox, also the next time that the screen is opened. */
  select(id: string) {
    const selected = this.snapshot().accounts?.find((account) => account.id === id)
    if (!selected) return
    this.kept.set(this.#key, id)
    this.change({ selected })
  }

  /** Says something about the accounts until they are read again. */
  tell = (error: string) => this.change({ error })

  readonly #reading = new Reload(async () => {
    try {
      const read = () => this.backend.command('mail.accounts', {})
      const {
        accounts,
        directoryError = '',
        manualSupported = false,
      } = await untilAnswered(read, () => !this.#isLeft)
      if (this.#isLeft) return
      const selected = this.#selectedOf(accounts, directoryError !== '')
      this.change({ accounts, selected, error: directoryError, canEnterServers: manualSupported })
    } catch (error) {
      if (this.#isLeft || isGivenUp(error)) return
      const { accounts = [] } = this.snapshot()
      this.change({ accounts, error: mailErrorText(error) })
    }
  })

  reload = () => this.#reading.refresh()

  #selectedOf(accounts: readonly MailAccountRow[], isUncertain: boolean) {
    const { selected } = this.snapshot()
    const listed = (id: string | undefined) => accounts.find((account) => account.id === id)
    const stored = this.kept.get(this.#key)?.trim()
    if (stored && !listed(stored) && !isUncertain) this.kept.remove(this.#key)
    return listed(selected?.id) ?? (isUncertain ? selected : undefined) ?? listed(stored) ?? accounts[0]
  }
}
