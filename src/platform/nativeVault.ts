import { SecureStorage } from '@aparajita/capacitor-secure-storage'
import { inSight } from './appLifecycle.ts'
import type { CredentialVault } from './credentialStore.ts'

/** A locked iPhone opens no secret, though its watch may have started the app: it is tried again in sight. */
async function onceUnlocked<T>(read: () => Promise<T>): Promise<T> {
  try {
    return await read()
  } catch {
    await inSight()
    return read()
  }
}

/** The phone's own secure store: the keychain on iOS, the keystore on Android. */
export const nativeVault: CredentialVault = {
  async load() {
    const names = await onceUnlocked(() => SecureStorage.keys())
    // Android can lose the key of a single one.
    const read = (name: string) => onceUnlocked(() => SecureStorage.getItem(name)).catch(() => null)
    const rows = await Promise.all(names.map(async (name) => [name, await read(name)] as const))
    return Object.fromEntries(rows.flatMap(([name, value]) => (value === null ? [] : [[name, value]])))
  },
  set: (name, value) => SecureStorage.setItem(name, value),
  remove: (name) => SecureStorage.removeItem(name),
}
