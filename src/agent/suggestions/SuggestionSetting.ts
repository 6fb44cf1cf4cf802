import { perSignIn } from '#relay/http/perSignIn.ts'
import { Store } from '#shared/Store.ts'
import { SuggestionClient, type SuggestionController, type SuggestionPreference } from './SuggestionClient.ts'

interface SettingView {
  /** Unknown until the relay has told it. */
  preference?: SuggestionPreference
  saving: boolean
  /** The last read or save failed. */
  failed: boolean
}

/** Whether the account wants suggestions, for every screen that asks or changes it. */
export class SuggestionSetting extends Store<SettingView> {
  #newest = 0

  constructor(private readonly client: Pick<SuggestionClient, 'getPreference' | 'setPreference'>) {
    super({ saving: false, failed: false })
  }

  /** The setting as the relay has it; nothing when that can't be had, or is just being changed. */
  async read(): Promise<SuggestionPreference | undefined> {
    if (this.snapshot().saving) return undefined
    const number = ++this.#newest
    const preference = await this.client.getPreference().catch(() => undefined)
    if (number === this.#newest) this.#tell(preference)
    return preference
  }

  async set(enabled: boolean) {
    if (this.snapshot().saving) return
    const number = ++this.#newest
    this.change({ saving: true, failed: false })
    // Where the answer got lost, the relay may have it all the same.
    const told = await this.client
      .setPreference(enabled)
      .catch(this.client.getPreference)
      .catch(() => undefined)
    this.change({ saving: false })
    if (number === this.#newest) this.#tell(told, told?.enabled === enabled)
  }

  #tell(told: SuggestionPreference | undefined, isWanted = told !== undefined) {
    const { preference } = this.snapshot()
    const isSame = told?.enabled === preference?.enabled && told?.generation === preference?.generation
    this.change({ failed: !isWanted, ...(told && !isSame && { preference: told }) })
  }
}

export const suggestionSettingFor = perSignIn(
  (ctl: SuggestionController) => new SuggestionSetting(new SuggestionClient(ctl)),
)
