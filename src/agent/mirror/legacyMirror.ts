/*
 * Deletes the files of an old mirror database from the documents folder, but only when the open
 * database itself says that it lies in another folder. The path is checked first, then the files
 * are listed, removed and listed again. A failure in these steps becomes a result with the status
 * failed, and the result is stored as JSON and logged.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type DocumentsFolder, documentsFolder } from '#platform/plugins/documentsFolder.ts'
import { iosDatabaseFolder, type SqliteDatabase } from '#platform/plugins/sqlite.ts'
import { errorMessage } from '#relay/errors.ts'
import { mirrorDatabaseName } from './MirrorBackend.ts'

interface CleanupResult {
  status: 'done' | 'skipped' | 'failed'
  dbPath?: string
  removed: string[]
  reason?: string
}

/**
 * SQLite keeps its side files next to the database under these endings. Names are compared whole,
 * so no other document matches.
 */
const legacyMirrorFiles = ['', '-wal', '-shm', '-journal'].map(
  (ending) => `${mirrorDatabaseName}SQLite.db${ending}`,
)

interface Surroundings {
  documents?: DocumentsFolder
  storage?: KeyValueStore
  now?: () => number
}

/** On iOS the mirror once lay among the user's documents; what is left there goes. */
export async function cleanLegacyMirrorOnce(
  database: Pick<SqliteDatabase, 'query'>,
  { documents = documentsFolder(), storage = keyValue, now = Date.now }: Surroundings = {},
) {
  const result = await removeLegacyFiles(database, documents).catch(
    (error: unknown): CleanupResult => ({ status: 'failed', removed: [], reason: errorMessage(error) }),
  )
  // A run that found nothing leaves no trace, so the report of an earlier removal isn't
  // overwritten.
  if (result.status === 'done' && result.removed.length === 0) return
  storage.set('tovra.iosStorage.mirrorCleanup', JSON.stringify({ at: now(), ...result }))
  reportMirrorCleanup(result)
}

function reportMirrorCleanup(result: CleanupResult) {
  const { status, removed, reason } = result
  if (status === 'done') console.info(`[mirror] iOS legacy Documents mirror removed: ${removed.join(', ')}`)
  else console.warn(`[mirror] iOS legacy Documents mirror cleanup ${status}: ${reason}`, result)
}

async function removeLegacyFiles(
  database: Pick<SqliteDatabase, 'query'>,
  documents: DocumentsFolder | undefined,
): Promise<CleanupResult> {
  // SQLite lists a row for each attached database, and main is the one that was opened. Its file
  // is empty for a database in memory, which counts as unknown.
  const main = (await database.query('PRAGMA database_list')).find(({ name }) => name === 'main')
  const dbPath = typeof main?.file === 'string' && main.file ? main.file : undefined
  // Without this proof the file among the documents might be the one in use, so an unknown path
  // stops the cleanup too.
  if (!dbPath?.includes(`/${iosDatabaseFolder}/`)) {
    const reason = `镜像库不在 ${iosDatabaseFolder}（${dbPath ?? '路径未知'}），不删除老文件`
    return { status: 'skipped', ...(dbPath && { dbPath }), removed: [], reason }
  }
  if (!documents) throw new Error('Filesystem unavailable')

  const listLegacy = async () => (await documents.list()).filter((name) => legacyMirrorFiles.includes(name))
  const found = await listLegacy()
  if (found.length === 0) return { status: 'done', dbPath, removed: [] }
  const failures: string[] = []
  for (const name of found) {
    await documents.remove(name).catch((error: unknown) => failures.push(`${name}：${errorMessage(error)}`))
  }
  // The second listing decides what was removed, not the outcome of each call. If a call failed
  // but its file is gone, the status is still failed, and a dash stands where the remaining names
  // would be.
  const left = await listLegacy()
  const removed = found.filter((name) => !left.includes(name))
  if (left.length === 0 && failures.length === 0) return { status: 'done', dbPath, removed }
  const details = failures.length > 0 ? `（${failures.join('；')}）` : ''
  return {
    status: 'failed',
    dbPath,
    removed,
    reason: `Documents 里还有老镜像库：${left.join('、') || '—'}${details}`,
  }
}
