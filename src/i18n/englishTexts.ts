/**
 * Holds the lists of English tables and fetches them on demand as separate modules. `loadFirst`
 * and `loadAll` both go through `#load`, which skips tables it already has, fills the two maps and
 * then calls `onArrival`, so that the owner can redraw. `get` only reads these maps: until a table
 * has arrived, its texts are `undefined`, and the caller decides what to show instead.
 */
type Texts = Record<string, string>

/**
 * Returns its argument and fetches nothing. It checks that each module has a table as its default
 * export and gives all entries one type, while the keys stay exact for `EnglishTable`.
 */
const load = (table: () => Promise<{ default: Texts }>) => table

/** One table for each area of the app; what stands before the sign-in comes first. */
const first = {
  signIn: load(() => import('./english/signIn.ts')),
  account: load(() => import('./english/account.ts')),
  providerSignIn: load(() => import('./english/providerSignIn.ts')),
}

const later = {
  accountSettings: load(() => import('./english/accountSettings.ts')),
  attention: load(() => import('./english/attention.ts')),
  bots: load(() => import('./english/bots.ts')),
  calls: load(() => import('./english/calls.ts')),
  colleagues: load(() => import('./english/colleagues.ts')),
  composer: load(() => import('./english/composer.ts')),
  computers: load(() => import('./english/computers.ts')),
  conversation: load(() => import('./english/conversation.ts')),
  credits: load(() => import('./english/credits.ts')),
  files: load(() => import('./english/files.ts')),
  hosts: load(() => import('./english/hosts.ts')),
  mail: load(() => import('./english/mail.ts')),
  me: load(() => import('./english/me.ts')),
  members: load(() => import('./english/members.ts')),
  messaging: load(() => import('./english/messaging.ts')),
  miniapps: load(() => import('./english/miniapps.ts')),
  notebook: load(() => import('./english/notebook.ts')),
  office: load(() => import('./english/office.ts')),
  records: load(() => import('./english/records.ts')),
  relay: load(() => import('./english/relay.ts')),
  remote: load(() => import('./english/remote.ts')),
  remoteWords: load(() => import('./english/remoteWords.ts')),
  shell: load(() => import('./english/shell.ts')),
  transcript: load(() => import('./english/transcript.ts')),
  voice: load(() => import('./english/voice.ts')),
  workbench: load(() => import('./english/workbench.ts')),
  workbenchWords: load(() => import('./english/workbenchWords.ts')),
}

/** Their texts have other English everywhere else. */
const apart = ['miniapps', 'notebook', 'remoteWords', 'workbenchWords']

/**
 * The order matters: where two merged tables have the same Chinese text, the later one overwrites
 * the English of the earlier one in `#all`.
 */
const tables = { ...first, ...later }
export type EnglishTable = keyof typeof tables

/** The English texts that have arrived so far. A table that can't be fetched is asked for again next time. */
export class EnglishTexts {
  readonly #all = new Map<string, string>()
  /**
   * Holds the tables in `apart` too, and tells `#load` which tables need no fetching.
   */
  readonly #byTable = new Map<string, ReadonlyMap<string, string>>()

  constructor(private readonly onArrival: () => void) {}

  /**
   * With a table named, only that table is asked; there is no fallback to `#all`.
   */
  get = (chinese: string, table?: EnglishTable) =>
    table ? this.#byTable.get(table)?.get(chinese) : this.#all.get(chinese)

  /**
   * An arrow function in a field, because `locale.ts` passes it on without its object.
   */
  loadFirst = () => this.#load(first)

  loadAll = () => this.#load(tables)

  /** The texts show together, so that no screen is half in one language. */
  async #load(group: Partial<typeof tables>) {
    const missing = Object.entries(group).filter(([name]) => !this.#byTable.has(name))
    if (missing.length === 0) return
    // One failed import empties the whole result, so nothing of the group is stored and the next
    // call asks for all of it again. The promise still resolves: having waited for it doesn't
    // prove that the texts are there.
    const arrived = await Promise.all(
      missing.map(async ([name, table]) => [name, (await table()).default] as const),
    ).catch(() => [])
    for (const [name, texts] of arrived) {
      const rows = new Map(Object.entries(texts))
      this.#byTable.set(name, rows)
      if (!apart.includes(name)) for (const [chinese, english] of rows) this.#all.set(chinese, english)
    }
    // Called after the maps are filled, so a listener that looks up texts finds the new ones. It
    // is called after a failed load as well.
    this.onArrival()
  }
}
