import { ValueStore } from '#platform/ValueStore.ts'

const store = new ValueStore('tovra-approval-files', 'files', (value) =>
  value instanceof File ? value : undefined,
)
const startOf = (account: string) => JSON.stringify(account)

/** Files that somebody has chosen for approvals, by key: they outlive the page. */
export const unsentFilesOf = (account: string) => ({
  get: (key: string) => store.get(startOf(account) + key),
  set: (key: string, file: File) => store.set(startOf(account) + key, file),
  /** Deletes those that no form waits for any more. */
  async tidy(wanted: () => ReadonlySet<string>) {
    const start = startOf(account)
    const names = (await store.keys()).filter((name) => name.startsWith(start))
    const keys = wanted()
    for (const name of names) if (!keys.has(name.slice(start.length))) void store.delete(name)
  },
})

export type UnsentFiles = ReturnType<typeof unsentFilesOf>

export const forgetUnsentFiles = ({ username }: { username: string }) => store.deleteAll(startOf(username))
