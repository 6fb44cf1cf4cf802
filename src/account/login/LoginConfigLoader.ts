import { type LoginConfigResult, loadLoginConfigWithHints } from '#relay/http/loginConfig.ts'
import { defaultSignInConfig } from '#shared/account/loginConfig.ts'
import { Listeners } from '#shared/Listeners.ts'

interface LoadedLoginConfig {
  /** The relay that the configuration is of. */
  url: string
  config: LoginConfigResult
  ready: boolean
}

/** What signing in at the chosen relay needs, read anew for each relay. */
export class LoginConfigLoader {
  #state: LoadedLoginConfig = { url: '', config: defaultSignInConfig, ready: false }
  #generation = 0
  readonly #listeners = new Listeners()

  constructor(private readonly load = loadLoginConfigWithHints) {}

  snapshot = () => this.#state

  subscribe = this.#listeners.add

  async open(url: string) {
    this.#set({ url, config: defaultSignInConfig, ready: false })
    await this.reload()
  }

  /** The answer is given even when another relay was chosen meanwhile. */
  reload = async (): Promise<LoginConfigResult> => {
    const generation = ++this.#generation
    const { url } = this.#state
    const config = await this.load(url).catch((error: unknown) => ({
      ...defaultSignInConfig,
      error: error instanceof Error ? error.message : String(error),
    }))
    if (generation === this.#generation) this.#set({ url, config, ready: true })
    return config
  }

  #set(state: LoadedLoginConfig) {
    this.#state = state
    this.#listeners.tell()
  }
}
