import { newChatPeer } from '#shared/im/conversationIds.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { Messaging } from '../Messaging.ts'
import { submitComposer } from './submitComposer.ts'

/** Something to send. Its number tells it from all others. */
export interface TestMessage {
  conv: string
  number: number
  kind: 'photo' | 'text' | 'voice'
}

const smallestPicture =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const shortestVoiceMs = 1000
/** How long somebody waits for a message to turn up before writing it again. */
const patienceMs = 500

/** The number of a message, as any side has it; what others write has none. */
export function numberOf({ body, type }: Pick<ImMessage, 'body' | 'type'>): number {
  const file = type === 'file' ? parseFileBody(body) : undefined
  return file?.voice ? file.durationMs! - shortestVoiceMs : Number.parseInt(file?.name ?? body, 10)
}

/** Somebody at one window of the app who writes a lot, and taps whatever has failed. */
export class TestWriter {
  constructor(
    private readonly messaging: Messaging,
    private readonly convs: readonly string[],
  ) {}

  /** As the app opens it: a chat that somebody has begun by now goes by an id of its own. */
  idOf = (conv: string) => {
    const peer = newChatPeer(conv)
    const { rows } = this.messaging.chats.snapshot()
    return rows.find((row) => row.kind === 'direct' && row.peer === peer)?.id ?? conv
  }

  /** Writes a message and sends it. False when the phone doesn't take it: then it is still in the composer. */
  async send({ conv: name, kind, number }: TestMessage): Promise<boolean> {
    const conv = this.idOf(name)
    const { composers, sendVoiceRecording } = this.messaging.sending
    if (kind === 'voice') {
      const recording = { id: `recording-${number}`, durationMs: shortestVoiceMs + number }
      return sendVoiceRecording(conv, { ...recording, blob: new Blob(['sound']) })
    }
    const composer = composers.of(conv)
    if (kind === 'text') composer.write(`${number}`)
    else {
      const bytes = Uint8Array.from(atob(smallestPicture), (character) => character.charCodeAt(0))
      composer.addToAttachmentTray([new File([bytes], `${number}.png`, { type: 'image/png' })])
    }
    return this.again({ conv, kind, number })
  }

  /** Taps the button once more. */
  async again(message: TestMessage): Promise<boolean> {
    if (message.kind === 'voice') return this.send(message)
    const conv = this.idOf(message.conv)
    await submitComposer(this.messaging, conv)
    const { files, text } = this.messaging.sending.composers.of(conv).snapshot()
    return !text && !files.length
  }

  /** Deletes a message; false when it is sent already. */
  async discard({ conv, number }: TestMessage): Promise<boolean> {
    const row = this.#rows([conv]).find((row) => row.local && numberOf(row) === number)
    if (row) await this.messaging.sending.discardLocalMessage(this.idOf(conv), row)
    return row !== undefined
  }

  /** Goes on after the app started anew: who sees a message doesn't write it again. */
  async resume(message: TestMessage): Promise<boolean> {
    const { kind, number } = message
    if (kind === 'voice') return this.send(message)
    await new Promise((resolve) => setTimeout(resolve, patienceMs))
    const conv = this.idOf(message.conv)
    await Promise.all([this.messaging.threads.catchUp(conv), this.messaging.sending.composers.of(conv).ready])
    if (this.#rows([conv]).some((row) => numberOf(row) === number)) return true
    return this.messaging.sending.composers.of(conv).isEmpty ? this.send(message) : this.again(message)
  }

  retryFailed = async () => {
    for (const row of this.#rows())
      if (row.local === 'failed') await this.messaging.sending.retryFailedMessage(row, async () => true)
  }

  /** The messages that don't show as sent. */
  unsent = () =>
    this.#rows()
      .filter(({ local }) => local)
      .map(numberOf)

  /** Everything in each conversation, the oldest first. */
  shown = () =>
    Promise.all(
      this.convs.map(async (conv) => {
        const thread = this.messaging.threads.of(this.idOf(conv))
        await this.messaging.threads.catchUp(thread.conv)
        while (thread.snapshot().hasEarlier) await thread.loadOlderMessages()
        return this.#rows([conv]).map(numberOf)
      }),
    )

  #rows = (convs = this.convs) =>
    convs.flatMap((conv) => this.messaging.threads.of(this.idOf(conv)).snapshot().rows)
}
