import { Listeners } from '#shared/Listeners.ts'
import type { MailAccountList, MailAccountRecord } from '../records/accountRecords.ts'
import { invalidResponse, MailAccountSyncClientError } from './errors.ts'

export type LiveRecord = MailAccountRecord & { deleted: false }

const changesAtMost = 8

/** The account list as the relay last told it, deleted accounts included. */
export class MailAccountRecords {
  #records = new Map<string, MailAccountRecord>()
  #revision = 0
  #isKnown = false
  #refreshing: Promise<void> | undefined
  readonly #changed = new Listeners()

  constructor(private readonly list: (after: number) => Promise<MailAccountList>) {}

  /** Hears when an account has come, changed or gone. */
  readonly subscribe = this.#changed.add

  get = (id: string) => this.#records.get(id)

  live = (): LiveRecord[] => [...this.#records.values()].filter((record) => !record.deleted)

  /** An account that is there and not deleted. */
  find(id: string): LiveRecord {
    const record = this.get(id)
    if (!record || record.deleted)
      throw new MailAccountSyncClientError('mail_account_not_found', '邮箱账号不存在', 404)
    return record
  }

  /** Reads what has changed; all who ask meanwhile share one request. */
  refresh = (): Promise<void> => {
    this.#refreshing ??= this.list(this.#revision)
      .then((list) => this.apply(list))
      .finally(() => {
        this.#refreshing = undefined
      })
    return this.#refreshing
  }

  ensure = async () => {
    if (!this.#isKnown) await this.refresh()
  }

  /** Reads until the list has come as far as the answer to a change says. */
  async refreshUntil(revision: number) {
    for (let tries = 0; this.#revision < revision; tries++) {
      if (tries >= changesAtMost) throw invalidResponse('邮件账号同步回包版本不连续')
      await this.refresh()
    }
  }

  apply({ revision, accounts, reset }: MailAccountList) {
    const isGap = !reset && revision < this.#revision
    if (isGap || accounts.some((account) => account.revision > revision))
      throw invalidResponse('邮件账号同步回包版本不连续')
    if (!reset && accounts.some((account) => account.revision <= this.#revision))
      throw invalidResponse('邮件账号同步回包包含旧版本')
    const before = this.#written()
    if (reset) this.#records = new Map()
    for (const account of accounts) this.#records.set(account.id, account)
    this.#revision = revision
    this.#isKnown = true
    // Who hears of a change reads the list again, so a whole list that says the same isn't one.
    if (this.#written() !== before) this.#changed.tell()
  }

  #written = () => JSON.stringify([...this.#records].sort())
}
