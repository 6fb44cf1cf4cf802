import type { ControllerLink } from '../link.ts'

type ChatModelLink = Pick<ControllerLink, 'changed' | 'cloudTargets' | 'command' | 'host' | 'hostedEpoch'>

/** The hosted model with which the selected host chats. */
export class ChatModelSetting {
  /** Empty while none is known. */
  chatModel = ''
  /** The user's choice is being saved, and nothing that the host reports shows. */
  #isChosen = false
  #confirmed = ''
  /** Moves with every choice. */
  #revision = 0
  /** Moves with every change of the selected host. */
  #hostEpoch = 0
  /** The save under way for each host; true when the host took the model. */
  readonly #writes = new Map<string, Promise<boolean>>()

  constructor(private readonly link: ChatModelLink) {}

  /** Forgets the model of the host that was selected. */
  resetChatModel() {
    this.#hostEpoch++
    this.#isChosen = false
    this.chatModel = ''
  }

  forgetWrites() {
    this.#writes.clear()
  }

  /** Changes the model of the selected host; true when the host has confirmed it and no other was chosen since. */
  async setChatModel(id: string, host = this.link.host): Promise<boolean> {
    const { link } = this
    if (!host || host !== link.host) return false
    const revision = ++this.#revision
    const hostEpoch = this.#hostEpoch
    const { hostedEpoch } = link
    const target = link.cloudTargets.get(host)
    const isValid = () => link.hostedEpoch === hostedEpoch && link.cloudTargets.get(host) === target
    if (!this.#isChosen) this.#confirmed = this.chatModel
    this.chatModel = id
    this.#isChosen = true
    link.changed()

    const write = this.#write(id, host, isValid)
    this.#writes.set(host, write)
    const isSaved = await write
    if (this.#writes.get(host) === write) this.#writes.delete(host)
    if (!isValid() || hostEpoch !== this.#hostEpoch) return false
    if (isSaved) this.#confirmed = id
    if (revision !== this.#revision) return false
    this.#isChosen = false
    this.chatModel = this.#confirmed
    link.changed()
    return isSaved
  }

  async #write(id: string, host: string, isValid: () => boolean) {
    await this.#writes.get(host)
    if (!isValid()) return false
    try {
      return (await this.link.command('config.setChatModel', { chatModel: id }, undefined, host)) === id
    } catch {
      return false
    }
  }

  /** Takes the model that the host reports by itself. */
  observe(model: unknown) {
    if (typeof model === 'string' && !this.#isChosen) this.chatModel = model
  }

  /** The same for an answer of the host, which counts only when the user chose nothing while it was on its way. */
  expectAnswer() {
    const revision = this.#revision
    const wasChosen = this.#isChosen
    return (model: unknown) => {
      if (!wasChosen && revision === this.#revision) this.observe(model)
    }
  }
}
