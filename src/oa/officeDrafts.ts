import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'

const subjects = ['designs', 'forms', 'opinions', 'papers'] as const

interface Parts<Draft> {
  subject: (typeof subjects)[number]
  /** Reads what was stored. */
  read: (value: unknown) => Draft | undefined
  /** A draft as it can be stored. */
  clean?: (draft: Draft) => Draft | undefined
}

type Place<Draft extends object> = ConstructorParameters<typeof KeptDrafts<Draft>>[0]

/** As the phone has them: another window of the app may have written on since, or sent what this one remembers. */
class OfficeDrafts<Draft extends object> extends KeptDrafts<Draft> {
  /** The phone had no room for these. */
  readonly #unstored = new Set<string>()

  constructor(private readonly place: Place<Draft>) {
    super(place)
  }

  override get = (id: string) => this.#newest().get(id)

  override has = (id: string) => this.snapshot().drafts.has(id) || this.#newest().has(id)

  override keep(id: string, draft: Draft) {
    const isStored = super.keep(id, draft)
    if (isStored) this.#unstored.delete(id)
    else this.#unstored.add(id)
    return isStored
  }

  protected override whileHeard() {
    this.change({ drafts: this.#newest() })
    return () => {}
  }

  #newest = () => {
    const own = [...this.snapshot().drafts].filter(([id]) => this.#unstored.has(id))
    return new Map([...new KeptDrafts(this.place).snapshot().drafts, ...own])
  }
}

const keyOf = (account: string, subject: string) => `tovra.oa.${subject}.${JSON.stringify([account])}`

export const officeDraftsIn = <Draft extends object>(
  storage: KeyValueStore,
  account: string,
  { subject, read, clean = (draft) => draft }: Parts<Draft>,
) => new OfficeDrafts<Draft>({ storage, key: keyOf(account, subject), read, clean })

/** What somebody writes in the office and hasn't sent. It outlives the page, and waits for their return. */
export const officeDrafts = <Draft extends object>(parts: Parts<Draft>) =>
  perSignIn((_: MultiNodeController, account) => officeDraftsIn(keyValue, account, parts))

/** Deletes all of it that an account has. */
export function forgetOfficeDrafts({ username }: { username: string }, store: KeyValueStore = keyValue) {
  for (const subject of subjects) store.remove(keyOf(username, subject))
}
