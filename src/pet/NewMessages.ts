import { type Messaging, messagingFor } from '#im/data/Messaging.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { Store } from '#shared/Store.ts'

interface Arrived {
  conv: string
  seq: number
  from?: string
  mentioned: boolean
}

const newForMs = 6000

/** Whether a message that deserves a word of the pet has just come. */
export class NewMessages extends Store<{ isNew: boolean }> {
  #arrived: Arrived | undefined
  #forget = () => {}

  constructor(
    private readonly messaging: Messaging,
    private readonly clock: Clock = systemClock,
  ) {
    super({ isNew: false })
  }

  protected override whileHeard() {
    const { chats, signIn } = this.messaging
    const stops = [signIn.ctl.onIm(this.#take), chats.subscribe(this.#look)]
    return () => {
      for (const stop of stops) stop()
      this.#end()
    }
  }

  #take = ({ event, blocked, conv, from, mentioned = false, privateMessage, seq, sys }: ImEvent) => {
    if (event !== 'message' || !conv || !seq || blocked || (sys && !privateMessage)) return
    if (from && this.#isUnwanted(from)) return
    this.#forget()
    this.#arrived = { conv, seq, from, mentioned }
    this.#forget = this.clock.after(newForMs, this.#end)
    this.#look()
  }

  #end = () => {
    this.#forget()
    this.#arrived = undefined
    this.change({ isNew: false })
  }

  #look = () => {
    const row = this.#arrived && this.messaging.chats.find(this.#arrived.conv)
    this.change({
      isNew: this.#arrived !== undefined && row !== undefined && this.#counts(this.#arrived, row),
    })
  }

  #counts({ from, mentioned, seq }: Arrived, row: ImConversation) {
    if (row.unread === 0 || row.lastSeq < seq) return false
    if (row.muted && !mentioned && !row.atMe) return false
    if (from) return true
    const { sender } = row.last ?? {}
    return row.lastSeq === seq && !(sender && this.#isUnwanted(sender))
  }

  #isUnwanted(username: string) {
    const name = normalizeAccount(username)
    const { signIn } = this.messaging
    return name === signIn.me || contactsFor(signIn.ctl).snapshot().blocked.has(name)
  }
}

export const newMessagesFor = perSignIn((ctl: MultiNodeController) => new NewMessages(messagingFor(ctl)))
