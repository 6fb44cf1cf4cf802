import { keyValue } from '#platform/keyValue.ts'
import { isNativeApp } from '#platform/native.ts'
import { mailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import { parseJson } from '#shared/json.ts'
import { graphIndexFolder } from './graph/indexFolder.ts'
import { directoryCopyPrefix } from './lookup/DirectoryCopy.ts'
import { endMailBackend } from './mailBackendOf.ts'
import { manualOutbox } from './manual/manualOutbox.ts'

/** Deletes all mail that the phone has of whoever has signed out. */
export async function releaseAllMailBackends() {
  await endMailBackend()
  for (const key of keyValue.keys()) if (key.startsWith(directoryCopyPrefix)) keyValue.remove(key)
  if (!isNativeApp) return
  await Promise.all([graphIndexFolder().removeAll(), mailDirectPlugin()?.release({ clear: true })])
}

/** Servers that were entered without a network wait for the account's return, unless it was deleted. */
export const forgetUnsyncedServers = ({ username }: { username: string }) =>
  manualOutbox.forget((scope) => {
    const owner = parseJson(scope)
    return Array.isArray(owner) && owner[1] === username.trim().toLowerCase()
  })
