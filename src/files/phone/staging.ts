import { isNativeApp } from '#platform/native.ts'
import { randomId } from '#platform/randomId.ts'
import { safeFileName } from '#shared/files/paths.ts'
import { appendCacheFile, deleteCacheFile, phoneCache, writeCacheFile } from './cacheFiles.ts'

/** A copy that is made to be saved or shared; it has a folder of its own. */
interface CacheStaging {
  path: string
  append(base64: string): Promise<void>
  finish(): Promise<{ kind: 'cache'; path: string }>
  discard(): Promise<void>
}

const stagingFolder = /^(?:save|download)-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i
const appStartedAt = Date.now()
const stagingDirsInUse = new Set<string>()

/** A folder that nothing else has, and that the next run of the app clears away. */
export function newStagingDir(kind: 'save' | 'download') {
  void sweepStaleSaveDirs()
  return `${kind}-${randomId()}`
}

export function openCacheStaging(name: string): CacheStaging {
  const dir = newStagingDir('save')
  const path = `${dir}/${safeFileName(name)}`
  let begun = false
  stagingDirsInUse.add(dir)
  const append = async (base64: string) => {
    await (begun ? appendCacheFile(path, base64) : writeCacheFile(path, base64))
    begun = true
  }
  return {
    path,
    append,
    async finish() {
      if (!begun) await append('')
      return { kind: 'cache', path }
    },
    discard: () => (isNativeApp ? removeStagingDir(path) : deleteCacheFile(path)),
  }
}

/** The staging folder that holds the file, if one does. */
export function stagingDirOf(path: string) {
  const [dir = '', ...rest] = path.split('/')
  return rest.length && stagingFolder.test(dir) ? dir : undefined
}

export async function removeStagingDir(path: string) {
  const dir = stagingDirOf(path)
  if (!isNativeApp || !dir) return
  stagingDirsInUse.delete(dir)
  await phoneCache()
    .removeFolder(dir)
    .catch(() => {})
}

let sweep: Promise<void> | undefined

/** Clears away what earlier runs of the app have left behind. */
export function sweepStaleSaveDirs() {
  sweep ??= isNativeApp ? sweepOnce() : Promise.resolve()
  return sweep
}

async function sweepOnce() {
  const cache = phoneCache()
  for (const { name, isFolder, changedAt } of await cache.list('').catch(() => [])) {
    const isOld = changedAt !== undefined && changedAt < appStartedAt - 2000
    if (!isFolder || !isOld || !stagingFolder.test(name) || stagingDirsInUse.has(name)) continue
    await cache.removeFolder(name).catch(() => {})
  }
}
