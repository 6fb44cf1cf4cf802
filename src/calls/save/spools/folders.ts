import type { PhoneFolder } from '#platform/plugins/filesystem.ts'

/** Where the recordings of calls lie; each call has a folder in it, named by its id. */
export const spoolsPath = 'call-spool'

export const isCallId = (name: string) => /^[a-zA-Z0-9-]{8,64}$/.test(name)

type Looked = Pick<PhoneFolder, 'list' | 'stat'>

export const exists = (folder: Looked, path: string) =>
  folder.stat(path).then(
    () => true,
    () => false,
  )

/** What lies in a folder; nothing is known when it can't be read now. */
export const namesIn = (folder: Looked, path: string): Promise<string[] | undefined> =>
  folder.list(path).then(
    (entries) => entries.map(({ name }) => name),
    () => undefined,
  )

/** Whether something is surely not there: only a working listing without its name proves that. */
export async function isGone(folder: Looked, path: string): Promise<boolean> {
  if (await exists(folder, path)) return false
  const end = path.lastIndexOf('/')
  const parent = path.slice(0, Math.max(0, end))
  const names = await namesIn(folder, parent)
  if (names) return !names.includes(path.slice(end + 1))
  return parent !== '' && isGone(folder, parent)
}
