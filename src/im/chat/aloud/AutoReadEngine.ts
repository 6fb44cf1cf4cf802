import type { ImEvent } from '#relay/socket/frames.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { AutoRead } from '#voice/speech/ReadAloud.ts'

const mostSeen = 1024

/** The open chat, as far as reading it aloud goes. */
export interface HearableChat {
  conv: string
  me: string
  messages: readonly ImMessage[]
  /** Up to here everything was there before: nobody wants that read. */
  latest: number
  blocked: ReadonlySet<string>
}

interface Target {
  conv: string
  historyEnd: number
  /** New messages that wait for their turn, or for the thread to have them. */
  readonly hinted: Set<number>
  playing: AutoRead | undefined
}

/** The place of the message that an event tells of; nothing where there is none to read. */
function hintedSeq({ blocked, event, privateMessage, privateTextSeq, seq, sys }: ImEvent) {
  if (event !== 'message' || !isSeq(seq) || blocked || (sys && !privateMessage)) return undefined
  return privateMessage && isSeq(privateTextSeq) && privateTextSeq <= seq ? privateTextSeq : seq
}

function isToBeRead(message: ImMessage, { blocked, me }: HearableChat) {
  const { agent, body, bot, sender, senderBot, type } = message
  if (message.blocked || type !== 'text' || isBlank(body)) return false
  const isPerson = !agent && !bot && !senderBot
  return !isPerson || (sender !== '' && !sameAccount(sender, me) && !blocked.has(normalizeAccount(sender)))
}

/** Reads aloud what others write into the chat that the user looks at, one message after the other. */
export class AutoReadEngine {
  #target: Target | undefined
  readonly #seen = new RecentIds(mostSeen)

  constructor(
    /** Nothing while the user doesn't look at a chat, or doesn't want it read. */
    private readonly chat: () => HearableChat | undefined,
    private readonly speak: (text: string) => AutoRead | undefined,
  ) {}

  /** The relay tells of something new. */
  hint(event: ImEvent) {
    const seq = hintedSeq(event)
    const chat = this.chat()
    if (!event.conv || seq === undefined || !chat || sameAccount(event.from ?? '', chat.me)) return
    const id = JSON.stringify([event.conv, seq])
    if (this.#seen.has(id)) return
    this.#seen.add(id)
    const target = this.#aim(chat)
    if (event.conv !== target.conv || seq <= target.historyEnd) return
    target.hinted.add(seq)
    this.update()
  }

  /** Something has changed: the messages, or whether the user looks at them. */
  update = () => {
    const chat = this.chat()
    if (!chat) return this.stop()
    const target = this.#aim(chat)
    if (target.playing || target.hinted.size === 0) return
    for (const message of chat.messages) {
      if (message.local || !target.hinted.delete(message.seq) || !isToBeRead(message, chat)) continue
      const playing = this.speak(message.body)
      if (!playing) continue
      target.playing = playing
      void playing.done.then((isWhole) => this.#ended(target, playing, isWhole))
      return
    }
  }

  /** Ends the reading; what waited for its turn isn't read any more. */
  stop() {
    const playing = this.#target?.playing
    this.#target = undefined
    playing?.stop()
  }

  #aim({ conv, latest }: HearableChat): Target {
    if (this.#target?.conv === conv) return this.#target
    this.stop()
    this.#target = { conv, historyEnd: latest, hinted: new Set(), playing: undefined }
    return this.#target
  }

  #ended(target: Target, playing: AutoRead, isWhole: boolean) {
    if (this.#target !== target || target.playing !== playing) return
    target.playing = undefined
    if (!isWhole) this.stop()
    // What comes from now on is new, also after a reading that was broken off.
    this.update()
  }
}
