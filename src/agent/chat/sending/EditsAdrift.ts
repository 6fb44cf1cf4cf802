import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { editableText } from '#agent/render/message/own/resentText.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import type { ComposerDraft } from './ComposerDraft.ts'
import type { LocalQueue } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'

/** What another window sends anew is gone for a moment, until its message is told of. */
const calmMs = 3000

interface Parts {
  edits: MessageEdits
  transcript: TranscriptStore
  pending: Pick<PendingInsertStore, 'everywhere'>
  draft: ComposerDraft
  localQueue: LocalQueue
  notices: ConversationNotices
  clock: Clock
  newId: () => string
  isOpen: () => boolean
}

/**
 * Gives back what is being written in place of a message that is gone, for another phone has rewritten or deleted it:
 * nothing would show it any more.
 */
export class EditsAdrift {
  /** Where in the whole conversation the messages stood. One that still waits has no place there. */
  readonly #places = new Map<string, number>()
  /** What the computer hasn't told of yet: it may give it another id. */
  readonly #unconfirmed = new Map<string, { place: number; text: string }>()
  #cancel = () => {}

  constructor(private readonly parts: Parts) {}

  start() {
    const { edits, transcript } = this.parts
    // The phone's copy may be the last to know where a message stood.
    this.#changed()
    const stops = [edits.subscribe(this.#changed), transcript.subscribe(this.#changed)]
    return () => {
      for (const stop of stops) stop()
      this.#cancel()
    }
  }

  #changed = () => {
    const { edits, transcript, clock } = this.parts
    const { messages, msgOffset } = transcript.window
    const ids = [...edits.snapshot().drafts.keys()]
    for (const id of ids) {
      this.#followRenamed(id)
      const at = messages.findIndex((message) => message.id === id)
      if (at >= 0) this.#places.set(id, msgOffset + at)
    }
    this.#cancel()
    if (ids.some(this.#isGone)) this.#cancel = clock.after(calmMs, this.#look)
  }

  /** The words stay with their message when it gets the computer's id. */
  #followRenamed(id: string) {
    const { edits, transcript } = this.parts
    const { messages, msgOffset } = transcript.window
    const isIt = (message: SessionMessage) => message.id === id
    const shown = transcript.snapshot().messages
    const at = shown.findIndex(isIt)
    const before = this.#unconfirmed.get(id)
    if (at < 0 || messages.some(isIt)) this.#unconfirmed.delete(id)
    else this.#unconfirmed.set(id, { place: msgOffset + at, text: visibleText(shown[at]!) })
    const draft = edits.get(id)
    if (at >= 0 || !before || !draft) return
    const renamed = messages
      .slice(before.place - msgOffset)
      .find((message) => message.role === 'user' && visibleText(message) === before.text)
    if (!renamed) return
    edits.drop(id)
    edits.keep(renamed.id, draft)
  }

  #isGone = (id: string) => {
    const { revision, window } = this.parts.transcript
    const place = this.#places.get(id)
    // After a cut at an unknown place nothing is loaded for a while.
    const isLoaded = revision !== undefined && place !== undefined && place >= window.msgOffset
    return isLoaded && !window.messages.some((message) => message.id === id)
  }

  #look = async () => {
    const { edits, pending, isOpen } = this.parts
    // What was sent in their place comes back by itself, with all that it carries.
    const sent = new Set((await pending.everywhere()).map(({ replaces }) => replaces))
    if (!isOpen()) return
    for (const [id, { text, state }] of edits.all()) {
      if (state === 'sent' || state === 'saved' || sent.has(id) || !this.#isGone(id)) continue
      edits.drop(id)
      // The app may have ended right after it was sent.
      if (!this.#isInPlaceOf(id, text.trim())) this.#giveBack(text.trim())
    }
  }

  #isInPlaceOf(id: string, text: string) {
    const { messages, msgOffset } = this.parts.transcript.snapshot()
    const since = messages.slice(this.#places.get(id)! - msgOffset)
    return since.some((message) => says(message, text))
  }

  #giveBack(text: string) {
    const { draft, localQueue, notices, newId } = this.parts
    if (!text) return
    if (draft.restore({ text, attachments: [] }))
      notices.screen(tr('这条消息已经发出或删除,你改的内容放回了输入框。'))
    else localQueue.setAside(newId(), { text, inputSource: 'typed' })
  }
}

function says({ id, role, content }: SessionMessage, text: string) {
  const hasAudio = content.some(({ type }) => type === 'audio')
  return role === 'user' && editableText(visibleText({ content }), hasAudio, id) === text
}
