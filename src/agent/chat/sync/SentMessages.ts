import type { ChatWindow } from '#agent/mirror/transcriptWindow.ts'
import { redactMailCredentials, stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { imagesOf, type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'
import type { PendingUserMessage } from '../model.ts'
import { isRecordingIn } from '../sending/enclosures/isRecordingIn.ts'

/** So much may the clocks of phone and computer differ where only the time tells what was said later. */
const clockLeewayMs = 60_000

interface Said {
  id: string
  text: string
  imageCount: number
}

/** Knows this phone's messages on a computer, which may have given those that began a turn ids of its own. */
export class SentMessages {
  /** Whose a message of the computer is, by their ids: none counts for two. */
  readonly #owners = new Map<string, string>()

  /** No other message of this phone stands there under these ids. */
  note(messages: readonly PendingUserMessage[]) {
    for (const { id } of messages) this.#owners.set(id, id)
  }

  /** The message as the history has it. */
  findIn(messages: readonly SessionMessage[], sent: PendingUserMessage): SessionMessage | undefined {
    const isNamed = (message: SessionMessage) => message.id === sent.id || isRecordingIn(message, sent.audio)
    const named = messages.find(isNamed)
    // Until an earlier one goes, nothing behind it can be what was to take its place, whatever it says.
    if (named || !sent.runId || messages.some(({ id }) => id === sent.replaces)) return named
    const place = messages.findIndex(({ id }) => id === sent.after)
    const isLater = ({ createdAt = 0 }: SessionMessage, at: number) =>
      place < 0 ? wasFirst(sent) || createdAt >= (sent.at ?? 0) - clockLeewayMs : at > place
    return messages.find((message, at) => {
      const { id, role, insertedMidRun, deliveryConsumed } = message
      // What joined a turn keeps its id, and pictures alone say too little of what bears a mark.
      if (role !== 'user' || insertedMidRun || !isLater(message, at)) return false
      const imageCount = deliveryConsumed ? 0 : imagesOf(message).length
      return this.isSame({ id, text: visibleText(message), imageCount }, sent)
    })
  }

  /** Whether a message that began a turn surely isn't there: nobody else has said anything since. */
  isMissingIn({ messages, msgOffset }: Pick<ChatWindow, 'messages' | 'msgOffset'>, sent: PendingUserMessage) {
    const place = messages.findIndex(({ id }) => id === sent.after)
    const reachesBack = place >= 0 || (wasFirst(sent) && msgOffset === 0)
    const mayBeIts = ({ id, role, runStop }: SessionMessage) =>
      role === 'user' && !runStop && (this.#owners.get(id) ?? sent.id) === sent.id
    return reachesBack && !messages.slice(place + 1).some(mayBeIts)
  }

  /** Whether a message says what this phone has sent, and isn't another one of it. */
  isSame({ id, text, imageCount }: Said, sent: PendingUserMessage) {
    if (id === sent.id) return true
    const words = wordsOf(sent.text)
    const says = words ? words === wordsOf(text) : !text && imageCount > 0 && imageCount === countImages(sent)
    if (!sent.runId || !says || (this.#owners.get(id) ?? sent.id) !== sent.id) return false
    this.#owners.set(id, sent.id)
    return true
  }
}

/** Nothing stood in the conversation when the message left. */
const wasFirst = ({ after, history }: PendingUserMessage) => after === undefined && history !== undefined

/** Phone and computer each hide the passwords of mailboxes in their own way. */
export const wordsOf = (text: string) =>
  stripMailCredentialMarkers(redactMailCredentials(text)).replace(/\s+/g, ' ').trim()

const countImages = ({ images = [], imageRefs = [] }: PendingUserMessage) =>
  Math.max(images.length, imageRefs.length)
