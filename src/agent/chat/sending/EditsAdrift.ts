import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { editableText } from '#agent/render/message/own/resentText.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import type { ComposerDraft } from './ComposerDraft.ts'
import type { HostQueue } from './HostQueue.ts'
import type { LocalQueue } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'

/** What another window sends anew is gone for a moment, until its message is told of. */
const calmMs = 3000

interface Parts {
  run: RunStore
  edits: MessageEdits
  transcript: TranscriptStore
  draft: ComposerDraft
  pending: PendingInsertStore
  localQueue: LocalQueue
  hostQueue: HostQueue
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
  /** Where in the whole conversation the messages stood. */
  readonly #places = new Map<string, number>()
  #cancel = () => {}

  constructor(private readonly parts: Parts) {}

  start() {
    const { edits, transcript, pending, hostQueue, run } = this.parts
    // The phone's copy may be the last to know where a message stood.
    this.#changed()
    const stops = [edits, transcript, pending, hostQueue, run].map(({ subscribe }) =>
      subscribe(this.#changed),
    )
    return () => {
      for (const stop of stops) stop()
      this.#cancel()
    }
  }

  #changed = () => {
    const { edits, transcript, clock } = this.parts
    const { messages, msgOffset } = transcript.window
    const { drafts } = edits.snapshot()
    for (const id of drafts.keys()) {
      const at = messages.findIndex((message) => message.id === id)
      if (at >= 0) this.#places.set(id, msgOffset + at)
    }
    this.#cancel()
    if (drafts.size > 0) this.#cancel = clock.after(calmMs, this.#look)
  }

  #look = async () => {
    const { edits, pending, isOpen } = this.parts
    const gone = [...edits.snapshot().drafts.keys()].filter(this.#isGone)
    if (gone.length === 0) return
    const sent = await pending.everywhere()
    const isElsewhere = (id: string) => sent.some((message) => message.id === id)
    for (const id of gone) {
      if (!isOpen() || isElsewhere(id) || !this.#isGone(id)) continue
      // Another window may have been quicker.
      const { text = '', state } = edits.get(id) ?? {}
      if (state === 'sent') continue
      edits.drop(id)
      this.#giveBack(text.trim())
    }
  }

  #isGone = (id: string) => {
    const { transcript, pending, localQueue, hostQueue, run } = this.parts
    const { messages, msgOffset } = transcript.window
    // After a cut at an unknown place nothing is loaded for a while.
    const isKnown = transcript.hasAnswer && transcript.revision !== undefined && messages.length > 0
    const isLoaded = msgOffset <= (this.#places.get(id) ?? 0)
    if (!isKnown || !isLoaded || run.running || !pending.isLoaded || hostQueue.isSupported === undefined)
      return false
    const { items, begun } = hostQueue.snapshot()
    const waiting = [pending.snapshot().items, localQueue.everywhere(), items, begun]
    return ![messages, transcript.snapshot().messages, ...waiting].some((list) =>
      list.some((message) => message.id === id),
    )
  }

  #giveBack(text: string) {
    const { transcript, draft, localQueue, notices, newId } = this.parts
    // The app may have ended right after it was sent.
    if (!text || transcript.window.messages.some((message) => says(message, text))) return
    if (draft.restore({ text, attachments: [] }))
      notices.screen(tr('这条消息已经发出或删除,你改的内容放回了输入框。'))
    else localQueue.setAside(newId(), { text, inputSource: 'typed' })
  }
}

function says({ id, role, content }: SessionMessage, text: string) {
  const hasAudio = content.some(({ type }) => type === 'audio')
  return role === 'user' && editableText(visibleText({ content }), hasAudio, id) === text
}
