import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import { HostedChatApi } from './HostedChatApi.ts'
import { chatApiErrorText, hasStatus } from './hostedChatRequest.ts'
import type { TopChatMemory } from './records.ts'

/** How many memories an account can have. */
export const topChatMemoryLimit = 200

const armedMs = 3000

interface ChatMemoriesView {
  /** Absent until they have come once. */
  memories?: readonly TopChatMemory[]
  isLoading: boolean
  /** What went wrong, translated; empty when nothing did. */
  error: string
  /** The one that the next tap deletes. */
  armed?: string
}

/** What the model remembers of the user. It is read each time somebody begins to look. */
export class ChatMemories extends Store<ChatMemoriesView> {
  #loads = 0
  readonly #deleted = new Set<string>()
  #disarm = () => {}

  constructor(
    private readonly api: Pick<HostedChatApi, 'deleteMemory' | 'memories'>,
    private readonly clock: Clock = systemClock,
  ) {
    super({ isLoading: false, error: '' })
  }

  load = () => this.#load('')

  /** The first tap arms the memory for a moment, the second one deletes it. */
  tapDelete = async (id: string) => {
    const { armed, memories = [] } = this.snapshot()
    this.#disarm()
    if (armed !== id) {
      this.change({ armed: id })
      this.#disarm = this.clock.after(armedMs, () => this.change({ armed: undefined }))
      return
    }
    this.#deleted.add(id)
    this.change({ armed: undefined, memories: memories.filter((memory) => memory.id !== id) })
    const error = await this.api.deleteMemory(id).then(
      () => '',
      (failure) => (hasStatus(failure, 404) ? '' : chatApiErrorText(failure)),
    )
    if (error) this.#deleted.delete(id)
    await this.#load(error)
  }

  async #load(error: string) {
    const load = ++this.#loads
    this.change({ isLoading: true, error })
    const changes = await this.api.memories().then(
      (memories) => ({ memories: memories.filter(({ id }) => !this.#deleted.has(id)) }),
      (failure) => ({ error: chatApiErrorText(failure) }),
    )
    if (load === this.#loads) this.change({ isLoading: false, ...changes })
  }

  protected override whileHeard = () => {
    void this.load()
    return () => {
      this.#disarm()
      this.change({ armed: undefined })
    }
  }
}

export const chatMemoriesFor = perSignIn(
  (_ctl: MultiNodeController, _account, signIn) => new ChatMemories(new HostedChatApi(signIn)),
)
