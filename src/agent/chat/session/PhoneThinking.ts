import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'

const thinkingBudget = 4096

/** Whether the assistant thinks before it does something on a phone; the computer keeps that for each phone. */
export class PhoneThinking extends Store<{ on?: boolean }> {
  #request = 0

  constructor(
    private readonly binding: ConversationBinding,
    private readonly notices: ConversationNotices,
  ) {
    super({})
  }

  load = () => this.#ask('get')

  set = (on: boolean) => {
    const before = this.snapshot()
    this.change({ on })
    return this.#ask('set', { patch: { reasoningBudget: on ? thinkingBudget : 0 } }, before)
  }

  async #ask(method: 'get' | 'set', params: object = {}, before = this.snapshot()) {
    const request = ++this.#request
    const { id: sessionId } = this.binding
    try {
      const config = await this.binding.hostCommand(`phoneControl.config.${method}`, { sessionId, ...params })
      const budget = isRecord(config) ? Number(config.reasoningBudget) : 0
      if (request === this.#request) this.change({ on: budget > 0 })
    } catch (error) {
      if (request !== this.#request) return
      this.change(before)
      this.notices.screen(tr(errorMessage(error)))
    }
  }
}
