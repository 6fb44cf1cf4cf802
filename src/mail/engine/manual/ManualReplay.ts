/*
 * Brings edits from the outbox to the account directory one by one, as long as the caller's
 * session is current. An edit leaves the outbox once it is written, or once no listed account
 * matches it; after a failed write it stays for a later run. The text handed back describes the
 * last failure, if there was one.
 */
import { tr } from '#i18n/locale.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { MailAccountDirectory, MailAccountView } from '../../accounts/MailAccountDirectory.ts'
import { isSameMailbox } from '../lookup/mailboxAccounts.ts'
import type { SharedServers } from '../lookup/SharedServers.ts'
import { mailCodeOf } from '../MailDirectError.ts'
import { type ManualOutbox, type ManualOutboxEdit, openOutboxEdit } from './manualOutbox.ts'

interface Parts {
  directory(): Pick<MailAccountDirectory, 'edit' | 'readManualProfileSnapshot' | 'writeManualProfile'>
  servers: SharedServers
  outbox: ManualOutbox
  scope(): string
}

const isConflict = (error: unknown) => mailCodeOf(error) === 'mail_account_conflict'

/** Brings servers that were entered without a network to the relay. */
export class ManualReplay {
  #running: Promise<string | undefined> | undefined

  constructor(private readonly parts: Parts) {}

  /** The answer is what the user has to know. */
  replayEdits = (
    accounts: readonly MailAccountView[],
    isCurrent: () => boolean,
  ): Promise<string | undefined> => {
    // Calls made during a run share its promise, and their own arguments go unused. Two runs at
    // once would write the same edit twice.
    this.#running ??= this.#run(accounts, isCurrent)
      .catch((error: Error) => tr(error.message))
      .finally(() => {
        this.#running = undefined
      })
    return this.#running
  }

  async #run(accounts: readonly MailAccountView[], isCurrent: () => boolean) {
    const { outbox, scope } = this.parts
    const user = scope()
    let problem: string | undefined
    for (const edit of user ? await outbox.read(user) : []) {
      if (!isCurrent()) break
      if (accounts.some((account) => account.id === edit.id && isSameMailbox(account, edit))) {
        try {
          await this.#write(edit, isCurrent)
        } catch (error) {
          const conflict = `${edit.email} · ${tr('手动邮箱设置已更新，请重新打开后再保存')}`
          problem = isConflict(error) ? conflict : tr('邮箱设置待同步')
          continue
        }
        // `#write` also returns quietly when the session has ended, so without this check an edit
        // that was never written would be removed.
        if (!isCurrent()) break
      }
      await outbox.swap(user, edit.id, edit.sealed)
    }
    return problem
  }

  async #write(edit: ManualOutboxEdit, isCurrent: () => boolean) {
    const { directory, servers } = this.parts
    const { id, version, metadata } = edit
    const entered = await openOutboxEdit(edit)
    if (!isCurrent()) return
    try {
      await directory().writeManualProfile(id, entered, version)
    } catch (error) {
      if (!isConflict(error)) throw error
      // The answer to an earlier try may have got lost.
      const snapshot = await directory().readManualProfileSnapshot(id)
      // An edit made on version 0 counts as written if the relay now holds version 1 with the same
      // servers. A retry can then still bring the label and icon.
      if (snapshot.version !== version + 1 || !sameJson(snapshot.profile, entered)) throw error
    }
    servers.forget()
    if (metadata && isCurrent()) await directory().edit(id, metadata)
  }
}
