/*
 * Keeps the last known account list in the key-value store, one entry per scope, with the ids of
 * the accounts marked as Graph ones beside it. Reads go through a single cached copy that belongs
 * to one scope. Both keep methods build a whole new copy from the cached one and pass it to the
 * same private write, which updates the cache first and then, if allowed, the store.
 */
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord, readRows } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { MailAccountView } from '../../accounts/MailAccountDirectory.ts'
import { readMailAccount } from './mailboxAccounts.ts'

export const directoryCopyPrefix = 'tovra.mail.directory.'

interface Copy {
  accounts: readonly MailAccountView[]
  /** Those that are read at Microsoft's service. */
  graphIds: readonly string[]
}

const noCopy: Copy = { accounts: [], graphIds: [] }

function readCopy(text: string | undefined): Copy {
  const value = parseJson(text ?? '')
  // A stored value that lacks either array counts as no copy, so the two lists are taken together
  // or not at all.
  if (!isRecord(value) || !Array.isArray(value.accounts) || !Array.isArray(value.graphIds)) return noCopy
  return {
    accounts: readRows(value.accounts, readMailAccount),
    graphIds: value.graphIds.filter((id) => typeof id === 'string'),
  }
}

/** The account list as it was last time, without secrets, for when the relay can't be reached. */
export class DirectoryCopy {
  #read: { scope: string; copy: Copy } | undefined

  constructor(
    private readonly store: KeyValueStore,
    /** The user and the relay; empty while they aren't known. */
    private readonly scope: () => string,
    private readonly isOver: () => boolean,
  ) {}

  get accounts() {
    return this.#copy.accounts
  }

  isGraph = (id: string) => this.#copy.graphIds.includes(id)

  keepAccounts(accounts: readonly MailAccountView[]) {
    const ids = new Set(accounts.map(({ id }) => id))
    // Marks of accounts that have gone are dropped: with a and b marked and only b listed, b alone
    // stays marked.
    this.#write({ accounts, graphIds: this.#copy.graphIds.filter((id) => ids.has(id)) })
  }

  keepRoute(id: string, isGraph: boolean) {
    // An id outside the list gets no mark, and an unchanged one costs no write.
    if (isGraph === this.isGraph(id) || !this.accounts.some((account) => account.id === id)) return
    const others = this.#copy.graphIds.filter((other) => other !== id)
    this.#write({ accounts: this.accounts, graphIds: isGraph ? [...others, id] : others })
  }

  get #copy(): Copy {
    const scope = this.scope()
    // Another scope means another user or relay, so the cached copy mustn't answer for it.
    if (this.#read?.scope !== scope)
      this.#read = { scope, copy: scope ? readCopy(this.store.get(directoryCopyPrefix + scope)) : noCopy }
    return this.#read.copy
  }

  #write(copy: Copy) {
    if (sameJson(copy, this.#copy)) return
    const scope = this.scope()
    // The cache changes even when the store may not.
    this.#read = { scope, copy }
    if (scope && !this.isOver()) this.store.set(directoryCopyPrefix + scope, JSON.stringify(copy))
  }
}
