import { tr } from '#i18n/locale.ts'
import { definedFields } from '#shared/definedFields.ts'
import type { MailAccountDirectory, MailAccountView } from '../../accounts/MailAccountDirectory.ts'
import { staleError } from '../MailDirectError.ts'
import type { MailAccountRow, MailAccounts } from '../mailRecords.ts'
import type { AccountLookup } from './AccountLookup.ts'
import type { DeviceAccounts } from './DeviceAccounts.ts'
import type { DirectoryCopy } from './DirectoryCopy.ts'
import { type DeviceAccount, isSameMailbox } from './mailboxAccounts.ts'
import type { SharedServers } from './SharedServers.ts'

interface Parts {
  directory(): Pick<MailAccountDirectory, 'refresh' | 'list' | 'authMethod'>
  device: DeviceAccounts
  servers: SharedServers
  copy: DirectoryCopy
  lookup: AccountLookup
  /** Deletes what the phone has of a mailbox that is gone. */
  forget(accountId: string): void
  /** Brings servers that were entered without a network to the relay; the answer is what the user has to know. */
  replay(accounts: readonly MailAccountView[], isCurrent: () => boolean): Promise<string | undefined>
}

const unverified = { imapStatus: 'unverified', smtpStatus: 'unverified', addedAt: 0 } as const

/** The list of mailboxes as a screen shows it. */
export class AccountListing {
  constructor(private readonly parts: Parts) {}

  async read(isCurrent: () => boolean): Promise<MailAccounts> {
    const { device, copy, forget, lookup, replay } = this.parts
    await device.refresh()
    const { accounts, problem } = await this.#directoryAccounts()
    if (!isCurrent()) throw staleError()
    const isOnline = problem === undefined
    lookup.isOffline = !isOnline
    if (isOnline) {
      const isListed = (id: string) => accounts.some((account) => account.id === id) || device.get(id)
      for (const { id } of copy.accounts) if (!isListed(id)) forget(id)
      copy.keepAccounts(accounts)
    }
    const unsynced = isOnline ? await replay(accounts, isCurrent) : undefined
    const shared = await Promise.all(accounts.map((account) => this.#sharedRow(account, isOnline)))
    const local = device.rows.filter((row) => row.localOnly && !accounts.some(({ id }) => id === row.id))
    if (!isCurrent()) throw staleError()
    const unreadable = shared.some(({ isUnreadable }) => isUnreadable)
    const directoryError =
      unsynced ?? problem ?? (unreadable ? tr('部分邮箱的收发服务器设置暂时无法读取') : undefined)
    return {
      accounts: [
        ...shared.map(({ row }) => row),
        ...local.map((row) => ({ manual: true, ...row, ...unverified })),
      ],
      ...(directoryError !== undefined && { directoryError }),
      ...(device.isSupported && { manualSupported: true }),
    }
  }

  /** The accounts of now, or those of last time with the reason. */
  async #directoryAccounts(): Promise<{ accounts: readonly MailAccountView[]; problem?: string }> {
    const { device, copy, servers } = this.parts
    let directory: ReturnType<Parts['directory']> | undefined
    try {
      directory = this.parts.directory()
      await directory.refresh()
      const accounts = await directory.list()
      servers.outdate()
      return { accounts }
    } catch (error) {
      // After a change of the relay's region the former way is refused, whatever the account may do.
      if (directory && directory !== this.parts.directory()) throw staleError()
      const { status, message } = error as { status?: number; message?: string }
      // A 401 is about the session, which the app renews by itself.
      if (status === 403) copy.keepAccounts([])
      if (!device.isSupported && !copy.accounts.length) throw error
      return { accounts: copy.accounts, problem: tr(message || '邮箱账号目录暂不可用') }
    }
  }

  async #sharedRow(
    account: MailAccountView,
    isOnline: boolean,
  ): Promise<{ row: MailAccountRow; isUnreadable: boolean }> {
    const { device, servers } = this.parts
    const own = device.get(account.id)
    const snapshot =
      isOnline && device.isSupported && own && !own.localOnly
        ? await servers.read(account.id).catch(() => 'unreadable' as const)
        : undefined
    const isUnreadable = snapshot === 'unreadable'
    const isShared = !isUnreadable && Boolean(snapshot?.profile)
    const isFirst = !isUnreadable && !snapshot?.version
    const shown = own && !isShared && isFirst && (await this.#mayShow(own, account)) ? own : undefined
    const { id, email, label, providerHint, icon } = shown ?? account
    return {
      isUnreadable,
      row: {
        ...(shown && { manual: true, localOnly: shown.localOnly }),
        ...(isShared && { directoryManual: true }),
        ...{ id, email, ...definedFields({ label, providerHint, icon }) },
        ...unverified,
      },
    }
  }

  /** A sign-in with a provider can't be replaced by servers of this phone. */
  #mayShow = async (own: DeviceAccount, account: MailAccountView) =>
    isSameMailbox(own, account) &&
    (own.localOnly ||
      (await this.parts
        .directory()
        .authMethod(account.id)
        .catch(() => undefined)) === 'password')
}
