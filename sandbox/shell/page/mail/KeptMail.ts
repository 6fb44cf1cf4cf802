import type { Disk } from '../Disk.ts'

export interface Header {
  uid: number
  subject: string
  from: string
  to: string
  sentAt?: number
  internalDate: number
  size: number
  snippet: string
  unread: boolean
}

export interface FolderInfo {
  path: string
  count: number
  unread: number
  uidValidity: number
  lastSuccessAt?: number
}

export interface KeptFolder extends FolderInfo {
  /** Newest first. */
  headers: Header[]
}

export interface Draft {
  to: string
  cc: string
  subject: string
  body: string
}

export interface Sending {
  id: string
  subject: string
  state: 'sending' | 'sent' | 'failed' | 'unknown'
  sentCopy?: 'pending' | 'saved'
  detail?: string
  /** Kept until a copy of it lies in the mailbox. */
  draft?: Draft
}

export interface KeptAccount {
  folders: KeptFolder[]
  outbox: Sending[]
  /** Mails that were read lately, by folder and number. */
  read: [name: string, message: Record<string, unknown>][]
}

const keptBodies = 50
const longestBody = 200_000

/** The mail that the plug-in keeps on the phone, a file for each account. */
export class KeptMail {
  readonly #accounts = new Map<string, KeptAccount>()
  readonly #folder: string
  #saved: Promise<unknown> = Promise.resolve()

  constructor(private readonly disk: Disk) {
    this.#folder = disk.within('LIBRARY', 'mail-direct')!
  }

  #pathOf = (id: string) => `${this.#folder}/${encodeURIComponent(id)}.json`

  async of(id: string): Promise<KeptAccount> {
    const known = this.#accounts.get(id)
    if (known) return known
    const file = this.disk.file(this.#pathOf(id))
    const account: KeptAccount = file ? JSON.parse(await file.text()) : { folders: [], outbox: [], read: [] }
    // What was being sent when the app ended may have arrived.
    for (const sending of account.outbox) if (sending.state === 'sending') sending.state = 'unknown'
    const meanwhile = this.#accounts.get(id)
    if (!meanwhile) this.#accounts.set(id, account)
    return meanwhile ?? account
  }

  /** One after the other: two writings at a time would both stand in the file. */
  save(id: string) {
    const saved = this.#saved.then(() => this.#write(id))
    this.#saved = saved.catch(() => {})
    return saved
  }

  async #write(id: string) {
    const account = this.#accounts.get(id)
    if (!account) return
    await this.disk.makeFolder(this.#folder)
    await this.disk.write(this.#pathOf(id), new Blob([JSON.stringify(account)]))
  }

  keepBody(account: KeptAccount, name: string, message: Record<string, unknown>) {
    if (JSON.stringify(message).length > longestBody) return
    account.read = [...account.read.filter(([other]) => other !== name), [name, message] as const]
      .slice(-keptBodies)
      .map(([key, body]) => [key, body])
  }

  /** Forgets what is in memory, and on the disk too if wanted, of one account or of all. */
  async release(id: string | undefined, clear: boolean) {
    if (id === undefined) this.#accounts.clear()
    else this.#accounts.delete(id)
    if (clear) await this.disk.remove(id === undefined ? this.#folder : this.#pathOf(id))
  }
}
