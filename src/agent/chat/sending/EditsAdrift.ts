import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { editableText } from '#agent/render/message/own/resentText.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { UserInput } from '../model.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { type ComposerDraft, isEmptyDraft } from './ComposerDraft.ts'
import type { LocalQueue } from './LocalQueue.ts'
import { draftOf } from './Sender.ts'

/** What another window sends anew is gone for a moment, until its message is told of. */
const calmMs = 3000

interface Parts {
  edits: MessageEdits
  transcript: TranscriptStore
  draft: ComposerDraft
  localQueue: LocalQueue
  notices: ConversationNotices
  clock: Clock
  newId: () => string
}

/**
 * Gives back what is being written in place of a message that is gone, for another phone has rewritten or deleted it:
 * nothing would show it any more.
 */
export class EditsAdrift {
  /** Where in the whole conversation the messages stood. One that still waits has no place there. */
  readonly #places = new Map<string, number>()
  /** What was sent in their place and didn't leave: only here are its pictures and files left. */
  readonly #unsent = new Map<string, UserInput>()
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

  /** The message was rewritten, but nothing tells that the computer has the new one. */
  didNotLeave = (id: string, input: UserInput) => void this.#unsent.set(id, input)

  #changed = () => {
    const { edits, transcript, clock } = this.parts
    const { messages, msgOffset } = transcript.window
    const ids = [...edits.snapshot().drafts.keys()]
    for (const id of ids) {
      const at = messages.findIndex((message) => message.id === id)
      if (at >= 0) this.#places.set(id, msgOffset + at)
    }
    this.#cancel()
    if (ids.some(this.#isGone)) this.#cancel = clock.after(calmMs, this.#look)
  }

  #isGone = (id: string) => {
    const { revision, window } = this.parts.transcript
    const place = this.#places.get(id)
    // After a cut at an unknown place nothing is loaded for a while.
    const isLoaded = revision !== undefined && place !== undefined && place >= window.msgOffset
    return isLoaded && !window.messages.some((message) => message.id === id)
  }

  #look = () => {
    const { edits } = this.parts
    for (const [id, { text, state }] of edits.all()) {
      if (state === 'sent' || !this.#isGone(id)) continue
      edits.drop(id)
      // The app may have ended right after it was sent.
      if (!this.#isInPlaceOf(id, text.trim())) this.#giveBack(text.trim(), this.#unsent.get(id))
    }
  }

  #isInPlaceOf(id: string, text: string) {
    const { messages, msgOffset } = this.parts.transcript.snapshot()
    const since = messages.slice(this.#places.get(id)! - msgOffset)
    return since.some((message) => says(message, text))
  }

  #giveBack(text: string, unsent?: UserInput) {
    const { draft, localQueue, notices, newId } = this.parts
    const id = newId()
    const written = { attachments: [], ...(unsent && draftOf({ ...unsent, id })), text }
    if (isEmptyDraft(written)) return
    if (draft.restore(written)) notices.screen(tr('这条消息已经发出或删除,你改的内容放回了输入框。'))
    else localQueue.setAside(id, unsent ?? { text, inputSource: 'typed' })
  }
}

function says({ id, role, content }: SessionMessage, text: string) {
  const hasAudio = content.some(({ type }) => type === 'audio')
  return role === 'user' && editableText(visibleText({ content }), hasAudio, id) === text
}
