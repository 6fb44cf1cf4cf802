import { SecureStorage } from '@aparajita/capacitor-secure-storage'
import type { CredentialVault } from './credentialStore.ts'

/** The phone's own secure store: the keychain on iOS, the keystore on Android. */
export const nativeVault: CredentialVault = {
  async load() {
    const names = await SecureStorage.keys()
    const rows = await Promise.all(
      names.map(async (name) => [name, await SecureStorage.getItem(name)] as const),
    )
    return Object.fromEntries(rows.flatMap(([name, value]) => (value === null ? [] : [[name, value]])))
  },
  set: (name, value) => SecureStorage.setItem(name, value),
  remove: (name) => SecureStorage.removeItem(name),
}
