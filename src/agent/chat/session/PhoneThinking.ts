import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { isPhoneSessionId } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'

const thinkingBudget = 4096

/** Whether the assistant thinks before it does something on a phone; the computer keeps that for each phone. */
export class PhoneThinking extends Store<{ on?: boolean }> {
  #request = 0
  #isSetting = false

  constructor(
    private readonly binding: ConversationBinding,
    private readonly notices: ConversationNotices,
  ) {
    super({})
  }

  /** Knows it as long as the conversation is open; it may be switched elsewhere, too. */
  follow() {
    const { ctl, computer, host, world } = this.binding
    void this.load()
    const stops = [
      computer.onBack(this.load),
      ctl.watchHost(host, {
        sessions: (notice) => {
          if (notice.world === world && notice.sessionId && isPhoneSessionId(notice.sessionId))
            void this.load()
        },
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  load = async () => {
    // Its answer tells as much, and later.
    if (this.#isSetting) return
    const request = ++this.#request
    const on = await this.#ask('get').catch(() => undefined)
    if (request === this.#request && on !== undefined) this.change({ on })
  }

  set = async (on: boolean) => {
    const before = this.snapshot()
    const request = ++this.#request
    this.#isSetting = true
    this.change({ on })
    try {
      const now = await this.#ask('set', { patch: { reasoningBudget: on ? thinkingBudget : 0 } })
      if (request === this.#request) this.change({ on: now })
    } catch (error) {
      if (request !== this.#request) return
      this.change(before)
      this.notices.failed(tr(errorMessage(error)))
    } finally {
      if (request === this.#request) this.#isSetting = false
    }
  }

  async #ask(method: 'get' | 'set', params: object = {}) {
    const { id: sessionId } = this.binding
    const config = await this.binding.hostCommand(`phoneControl.config.${method}`, { sessionId, ...params })
    return isRecord(config) && Number(config.reasoningBudget) > 0
  }
}
