import type { Asker } from '#relay/http/SignedIn.ts'
import { isSelfChat, newChatPeer } from '#shared/im/conversationIds.ts'
import type { Surroundings } from '../surroundings.ts'

const pauseMs = 3000

/** Lets the others in a chat know that the user is writing. */
export class Typing {
  #toldAt = Number.NEGATIVE_INFINITY

  constructor(private readonly parts: { signIn: Asker; surroundings: Pick<Surroundings, 'clock'> }) {}

  /** For every change of the text; the relay hears of some. */
  tell = (conv: string) => {
    const now = this.parts.surroundings.clock.now()
    if (isSelfChat(conv) || newChatPeer(conv) !== undefined || now - this.#toldAt <= pauseMs) return
    this.#toldAt = now
    void this.parts.signIn.ask('POST', '/app/im/typing', { body: { conv } })
  }
}
