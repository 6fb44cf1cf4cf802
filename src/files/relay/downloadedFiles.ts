import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { cacheFileExists, deleteCacheFile } from '../phone/cacheFiles.ts'

/** A chat file that the user downloaded. Its place is its own, whatever other files have the same name. */
interface DownloadedFile {
  name: string
  size: number
  at: number
  /** In the app's cache directory. */
  path: string
}

type ImFilesIndex = Readonly<Record<string, DownloadedFile>>

const keyOf = (account: string) => `tovra.im.files.${account}`
const ownFolder = /^im-files\/[\w-]+\/[^/\\]+$/

/** A folder for `openDownloadSink`, whose file lasts longer than the app runs. */
export const newDownloadedFolder = () => `im-files/${randomId()}`

function readFile(value: unknown): DownloadedFile | undefined {
  const { name, size, at, path } = isRecord(value) ? value : {}
  if (typeof name !== 'string' || typeof path !== 'string' || !ownFolder.test(path)) return undefined
  return { name, size: Number(size) || 0, at: Number(at) || 0, path }
}

/** Every file in sight asks for it, with each percent of any transfer. */
let lastRead: { text: string; index: ImFilesIndex } = { text: '', index: {} }

/** The files that this account has downloaded, by their ids. */
export function readImFilesIndex(account: string, store: KeyValueStore = keyValue): ImFilesIndex {
  const text = (account && store.get(keyOf(account))) || ''
  if (text !== lastRead.text) lastRead = { text, index: readIndex(text) }
  return lastRead.index
}

function readIndex(text: string): ImFilesIndex {
  const stored = parseJson(text)
  if (!isRecord(stored)) return {}
  return Object.fromEntries(
    Object.entries(stored).flatMap(([id, value]) => {
      const file = readFile(value)
      return file ? [[id, file] as const] : []
    }),
  )
}

function write(account: string, index: ImFilesIndex, store: KeyValueStore) {
  if (Object.keys(index).length) store.set(keyOf(account), JSON.stringify(index))
  else store.remove(keyOf(account))
  return index
}

export const putImFilesEntry = (
  account: string,
  fileId: string,
  file: DownloadedFile,
  store: KeyValueStore = keyValue,
) => write(account, { ...readImFilesIndex(account, store), [fileId]: file }, store)

export function removeImFilesEntry(account: string, fileId: string, store: KeyValueStore = keyValue) {
  const { [fileId]: _, ...others } = readImFilesIndex(account, store)
  return write(account, others, store)
}

export const clearImFilesIndex = (account: string, store: KeyValueStore = keyValue) =>
  store.remove(keyOf(account))

export function imFilesSummary(index: ImFilesIndex) {
  const files = Object.values(index)
  return {
    count: files.length,
    bytes: files.reduce((sum, { size }) => sum + Math.max(0, size), 0),
    oldestAt: files.length ? Math.min(...files.map(({ at }) => at)) : 0,
  }
}

/** The path of a downloaded file; one that the phone has cleared away is struck off. */
export async function downloadedFilePath(account: string, fileId: string): Promise<string | undefined> {
  const path = readImFilesIndex(account)[fileId]?.path
  if (!path || (await cacheFileExists(path))) return path
  removeImFilesEntry(account, fileId)
  return undefined
}

/** Deletes what an account has downloaded. */
export async function deleteDownloadedFiles(account: string) {
  await Promise.all(Object.values(readImFilesIndex(account)).map(({ path }) => deleteCacheFile(path)))
  clearImFilesIndex(account)
}

/** Deletes what an account that is gone for good has downloaded. */
export const forgetDownloadedFiles = async ({ account, username }: { account: string; username: string }) => {
  await Promise.all([...new Set([account, username])].filter(Boolean).map(deleteDownloadedFiles))
}
