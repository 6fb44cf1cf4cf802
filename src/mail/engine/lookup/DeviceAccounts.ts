import type { MailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import { readRows } from '#shared/records.ts'
import { mailCodeOf } from '../MailDirectError.ts'
import { type DeviceAccount, readDeviceAccount } from './mailboxAccounts.ts'

/** Accounts whose servers were entered on this phone, as its mail plug-in keeps them. */
export class DeviceAccounts {
  rows: readonly DeviceAccount[] = []
  /** Not every phone has a form for servers. */
  isSupported = false

  constructor(
    private readonly plugin: () => Pick<MailDirectPlugin, 'manualAccounts'>,
    private readonly scope: () => string,
  ) {}

  get = (id: string) => this.rows.find((row) => row.id === id)

  refresh = async () => {
    const { supported, accounts } = await this.#read()
    this.isSupported = supported === true
    this.rows = readRows(accounts, readDeviceAccount)
  }

  async #read(): Promise<{ supported: boolean; accounts: unknown[] }> {
    const scope = this.scope()
    try {
      if (scope) return await this.plugin().manualAccounts({ scope })
    } catch (error) {
      if (mailCodeOf(error) !== 'UNIMPLEMENTED') throw error
    }
    return { supported: false, accounts: [] }
  }
}
