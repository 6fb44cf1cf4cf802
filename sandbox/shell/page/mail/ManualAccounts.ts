/*
 * Keeps the accounts in one JSON file in the phone's library folder, with nothing held in memory.
 * Each `put` or `remove` reads the whole list, changes it and writes it back, so one change has to
 * end before the next begins.
 */
import type { Disk } from '../Disk.ts'
import type { Profile } from './mailServers.ts'

export interface ManualAccount {
  scope: string
  id: string
  email: string
  label?: string
  icon?: unknown
  localOnly: boolean
  profile: Profile
}

/** Accounts whose servers were entered on this phone and never leave it. */
export class ManualAccounts {
  readonly #path: string

  constructor(private readonly disk: Disk) {
    this.#path = disk.within('LIBRARY', 'mail-direct-manual.json')!
  }

  async all(): Promise<ManualAccount[]> {
    const file = this.disk.file(this.#path)
    // Before the first `put` and after `clear` there is no file, which counts as an empty list.
    return file ? JSON.parse(await file.text()) : []
  }

  async find(scope: string, id: string) {
    return (await this.all()).find((account) => account.scope === scope && account.id === id)
  }

  async put(account: ManualAccount) {
    // Replaces an account with the same scope and id; the new entry goes to the end.
    await this.#write([...(await this.#without(account.scope, account.id)), account])
  }

  async remove(scope: string, id: string) {
    await this.#write(await this.#without(scope, id))
  }

  clear = () => this.disk.remove(this.#path)

  async #without(scope: string, id: string) {
    return (await this.all()).filter((account) => account.scope !== scope || account.id !== id)
  }

  async #write(accounts: ManualAccount[]) {
    await this.disk.makeFolder(this.disk.within('LIBRARY', '')!)
    await this.disk.write(this.#path, new Blob([JSON.stringify(accounts)]))
  }
}
