import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SpeechVoice } from '#relay/http/Speech.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'

interface View {
  /** Nothing until the first answer, an empty list while they can't be had. */
  voices?: readonly SpeechVoice[]
}

/** The voices that read aloud. */
export class SpeechVoices extends Store<View> {
  #isLoading = false

  constructor(private readonly ctl: Pick<MultiNodeController, 'listSpeechVoices'>) {
    super({})
  }

  /** Asks for them unless they are there. */
  load = async () => {
    if (this.#isLoading || this.snapshot().voices?.length) return
    this.#isLoading = true
    const voices = await this.ctl.listSpeechVoices().catch(() => [])
    this.#isLoading = false
    this.change({ voices })
  }
}

export const speechVoicesFor = perSignIn((ctl: MultiNodeController) => new SpeechVoices(ctl))

/** The voices whose name or id holds what was typed. */
export function findVoices(voices: readonly SpeechVoice[], query: string) {
  const wanted = query.trim().toLocaleLowerCase()
  return voices.filter(({ id, name }) => `${name} ${id}`.toLocaleLowerCase().includes(wanted))
}
