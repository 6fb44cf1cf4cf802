import { browserVault } from './browserVault.ts'
import { isNativeApp } from './native.ts'

/** Where credentials rest while the app is closed. */
export interface CredentialVault {
  load(): Promise<Record<string, string>>
  set(name: string, value: string): Promise<void>
  remove(name: string): Promise<void>
}

/**
 * Sign-in secrets, read at once from memory and written through to the vault in the order of the calls, also what
 * is in memory already: another window may have changed the vault since.
 * `load` runs before the first screen.
 */
export class CredentialStore {
  readonly #values = new Map<string, string>()
  /** Changed since the start, which may not have waited for the vault. */
  readonly #changed = new Set<string>()
  #written: Promise<unknown> = Promise.resolve()
  #vault: Promise<CredentialVault> | undefined
  #loaded: Promise<void> | undefined

  constructor(private readonly openVault: () => Promise<CredentialVault>) {}

  /** Settles when the credentials are there, or can't be had; each call waits for the same. */
  load() {
    this.#loaded ??= this.#load()
    return this.#loaded
  }

  async #load() {
    try {
      const stored = await (await this.#open()).load()
      for (const [name, value] of Object.entries(stored)) {
        if (!this.#changed.has(name)) this.#values.set(name, value)
      }
    } catch {
      // Without a vault the app asks for a sign-in and remembers it until it closes.
    }
  }

  get = (name: string) => this.#values.get(name)

  set(name: string, value: string) {
    this.#values.set(name, value)
    this.#write(name, (vault) => vault.set(name, value))
  }

  remove(name: string) {
    this.#values.delete(name)
    this.#write(name, (vault) => vault.remove(name))
  }

  /** Settles when everything written so far has reached the vault or has failed to. */
  flushed = () => this.#written

  #write(name: string, action: (vault: CredentialVault) => Promise<void>) {
    this.#changed.add(name)
    this.#written = this.#written.then(async () => action(await this.#open())).catch(() => {})
  }

  #open() {
    this.#vault ??= this.openVault()
    return this.#vault
  }
}

export const credentialStore = new CredentialStore(async () =>
  isNativeApp ? (await import('./nativeVault.ts')).nativeVault : browserVault,
)
