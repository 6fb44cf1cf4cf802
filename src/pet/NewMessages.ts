/*
 * Decides for how long a message counts as new. Events from the relay are sifted and remembered
 * for six seconds, and isNew is worked out again whenever that memory or the chat list changes.
 * The chat list has the last word, so reading or muting a chat can end the news early. All this
 * runs only while the store has a subscriber.
 */
import { type Messaging, messagingFor } from '#im/data/Messaging.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { normalizeAccount } from '#shared/account/names.ts'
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
  #arrived: readonly Arrived[] = []

  constructor(
    private readonly messaging: Messaging,
    private readonly clock: Clock = systemClock,
  ) {
    super({ isNew: false })
  }

  /**
   * Emptying the memory at the end keeps old news from a later subscriber. Timers still running
   * then find nothing to remove.
   */
  protected override whileHeard() {
    const { chats, signIn } = this.messaging
    const stops = [signIn.ctl.onIm(this.#take), chats.subscribe(this.#look)]
    return () => {
      for (const stop of stops) stop()
      this.#keep([])
    }
  }

  #take = ({ event, blocked, conv, from, mentioned = false, privateMessage, seq, sys }: ImEvent) => {
    if (event !== 'message' || !conv || !seq || blocked || (sys && !privateMessage)) return
    if (from && this.#isUnwanted(from)) return
    const message = { conv, seq, from, mentioned }
    this.#keep([...this.#arrived, message])
    // Compares the object itself, so a repeated event with the same conv and seq keeps its own six
    // seconds.
    this.clock.after(newForMs, () => this.#keep(this.#arrived.filter((other) => other !== message)))
  }

  #keep(arrived: readonly Arrived[]) {
    this.#arrived = arrived
    this.#look()
  }

  #look = () => this.change({ isNew: this.#arrived.some(this.#counts) })

  #counts = ({ conv, from, mentioned, seq }: Arrived) => {
    const row = this.messaging.chats.find(conv)
    // With lastSeq 4 a message with seq 5 doesn't count yet; it will once the list catches up
    // within its six seconds.
    if (!row || row.unread === 0 || row.lastSeq < seq) return false
    if (row.muted && !mentioned && !row.atMe) return false
    if (from) return true
    // An event without a sender borrows it from the row, which works only while this message is
    // the last one there.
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
