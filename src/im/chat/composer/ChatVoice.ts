import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import {
  type StoredVoiceDraft,
  type VoiceDraftStorage,
  voiceDraftView,
} from '#media/audio/recorder/voiceDrafts.ts'
import { Store } from '#shared/Store.ts'

interface Parts {
  /** Names the chat among all recordings. */
  key: string
  drafts: Pick<VoiceDraftStorage, 'load' | 'remove' | 'save'>
  newId: () => string
  /** Answers whether the phone has the message safe. */
  send: (recording: { blob: Blob; durationMs: number; id: string }) => Promise<boolean>
}

/** The recording of a chat that nobody has let go to send, because a call or the app's end came in between. */
export class ChatVoice extends Store<{ draft: VoiceDraft | undefined; isSending: boolean }> {
  #stored: StoredVoiceDraft | undefined
  #isOver = false

  constructor(private readonly parts: Parts) {
    super({ draft: undefined, isSending: false })
  }

  get key() {
    return this.parts.key
  }

  /** Finds what was recorded before; the answer ends the showing. */
  start = () => {
    this.#isOver = false
    void this.parts.drafts.load(this.key).then(
      (found) => found && !this.#isOver && !this.#stored && this.#show(found),
      () => {},
    )
    return () => {
      this.#isOver = true
      this.#show(undefined)
    }
  }

  /** Takes over a recording that has ended; whoever made it may let go of it. */
  take = async ({ url: _, ...recording }: VoiceDraft, isToBeSent: boolean) => {
    const draft = { ...recording, requestId: this.parts.newId() }
    if (isToBeSent && (await this.#send(draft))) return
    if (!this.#isOver) this.#show(draft)
    await this.parts.drafts.save(this.key, draft).catch(() => {})
  }

  send = async () => {
    const draft = this.#stored
    if (!draft || this.snapshot().isSending) return
    this.change({ isSending: true })
    const isSent = await this.#send(draft)
    this.change({ isSending: false })
    if (isSent && this.#stored === draft) this.#show(undefined)
  }

  discard = async () => {
    this.#show(undefined)
    await this.parts.drafts.remove(this.key).catch(() => {})
  }

  async #send(draft: StoredVoiceDraft) {
    const { blob, durationMs, requestId: id } = draft
    const isSent = await this.parts.send({ blob, durationMs, id }).catch(() => false)
    if (isSent) await this.parts.drafts.remove(this.key).catch(() => {})
    return isSent
  }

  #show(draft: StoredVoiceDraft | undefined) {
    const { draft: before } = this.snapshot()
    if (before) URL.revokeObjectURL(before.url)
    this.#stored = draft
    this.change({ draft: draft && voiceDraftView(draft) })
  }
}
