import { browserVault } from './browserVault.ts'
import { isNativeApp } from './native.ts'

/** Where credentials rest while the app is closed. */
export interface CredentialVault {
  load(): Promise<Record<string, string>>
  set(name: string, value: string): Promise<void>
  remove(name: string): Promise<void>
}

/**
 * Sign-in secrets, read at once from memory and written through to the vault in the order of the calls.
 * `load` runs before the first screen.
 */
export class CredentialStore {
  readonly #values = new Map<string, string>()
  #written: Promise<unknown> = Promise.resolve()
  #vault: Promise<CredentialVault> | undefined

  constructor(private readonly openVault: () => Promise<CredentialVault>) {}

  async load() {
    try {
      const stored = await (await this.#open()).load()
      for (const [name, value] of Object.entries(stored)) this.#values.set(name, value)
    } catch {
      // Without a vault the app asks for a sign-in and remembers it until it closes.
    }
  }

  get = (name: string) => this.#values.get(name)

  set(name: string, value: string) {
    if (this.#values.get(name) === value) return
    this.#values.set(name, value)
    this.#write((vault) => vault.set(name, value))
  }

  remove(name: string) {
    if (!this.#values.delete(name)) return
    this.#write((vault) => vault.remove(name))
  }

  /** Settles when everything written so far has reached the vault or has failed to. */
  flushed = () => this.#written

  #write(action: (vault: CredentialVault) => Promise<void>) {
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
