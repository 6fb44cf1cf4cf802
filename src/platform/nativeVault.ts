import { SecureStorage } from '@aparajita/capacitor-secure-storage'
import { onPageSeen } from './appLifecycle.ts'
import type { CredentialVault } from './credentialStore.ts'

const isSeen = () => document.visibilityState === 'visible'

/** A locked iPhone opens no secret, though its watch may have started the app: it is tried again in sight. */
async function inSight<T>(read: () => Promise<T>): Promise<T> {
  const wasSeen = isSeen()
  try {
    return await read()
  } catch (error) {
    if (wasSeen) throw error
    if (!isSeen()) await nextSight()
    return read()
  }
}

const nextSight = () =>
  new Promise<void>((resolve) => {
    const stop = onPageSeen(() => {
      stop()
      resolve()
    })
  })

/** The phone's own secure store: the keychain on iOS, the keystore on Android. */
export const nativeVault: CredentialVault = {
  async load() {
    const names = await inSight(() => SecureStorage.keys())
    // Android can lose the key of a single one.
    const read = (name: string) => inSight(() => SecureStorage.getItem(name)).catch(() => null)
    const rows = await Promise.all(names.map(async (name) => [name, await read(name)] as const))
    return Object.fromEntries(rows.flatMap(([name, value]) => (value === null ? [] : [[name, value]])))
  },
  set: (name, value) => SecureStorage.setItem(name, value),
  remove: (name) => SecureStorage.removeItem(name),
}
