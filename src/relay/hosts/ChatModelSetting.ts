import type { ControllerLink } from '../link.ts'

type ChatModelLink = Pick<ControllerLink, 'changed' | 'cloudTargets' | 'command' | 'host' | 'hostedEpoch'>

/** The hosted model with which the selected host chats. */
export class ChatModelSetting {
  /** Empty while none is known. */
  chatModel = ''
  /** The user's choice is being saved, and nothing that the host reports shows. */
  #userPickedChatModel = false
  #confirmedChatModel = ''
  /** Moves with every choice. */
  #chatModelRevision = 0
  /** Moves with every change of the selected host. */
  #chatHostEpoch = 0
  /** The save under way for each host; true when the host took the model. */
  readonly #chatModelWrites = new Map<string, Promise<boolean>>()

  constructor(private readonly link: ChatModelLink) {}

  /** Forgets the model of the host that was selected. */
  resetChatModel() {
    this.#chatHostEpoch++
    this.#userPickedChatModel = false
    this.chatModel = ''
  }

  forgetWrites() {
    this.#chatModelWrites.clear()
  }

  /** Changes the model of the selected host; true when the host has confirmed it and no other was chosen since. */
  async setChatModel(id: string, host = this.link.host): Promise<boolean> {
    const { link } = this
    if (!host || host !== link.host) return false
    const revision = ++this.#chatModelRevision
    const hostEpoch = this.#chatHostEpoch
    const { hostedEpoch } = link
    const target = link.cloudTargets.get(host)
    const isValid = () => link.hostedEpoch === hostedEpoch && link.cloudTargets.get(host) === target
    if (!this.#userPickedChatModel) this.#confirmedChatModel = this.chatModel
    this.chatModel = id
    this.#userPickedChatModel = true
    link.changed()

    const write = this.#write(id, host, isValid)
    this.#chatModelWrites.set(host, write)
    const isSaved = await write
    if (this.#chatModelWrites.get(host) === write) this.#chatModelWrites.delete(host)
    if (!isValid() || hostEpoch !== this.#chatHostEpoch) return false
    if (isSaved) this.#confirmedChatModel = id
    if (revision !== this.#chatModelRevision) return false
    this.#userPickedChatModel = false
    this.chatModel = this.#confirmedChatModel
    link.changed()
    return isSaved
  }

  async #write(id: string, host: string, isValid: () => boolean) {
    await this.#chatModelWrites.get(host)
    if (!isValid()) return false
    try {
      return (await this.link.command('config.setChatModel', { chatModel: id }, undefined, host)) === id
    } catch {
      return false
    }
  }

  /** Takes the model that the host reports by itself. */
  observe(model: unknown) {
    if (typeof model === 'string' && !this.#userPickedChatModel) this.chatModel = model
  }

  /** Takes the model that the host answers with, if the user chose nothing while that was on its way. */
  expectAnswer() {
    const revision = this.#chatModelRevision
    const wasChosen = this.#userPickedChatModel
    return (model: unknown) => {
      if (!wasChosen && revision === this.#chatModelRevision) this.observe(model)
    }
  }
}
