import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import { tr } from '#i18n/locale.ts'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import {
  type StoredVoiceDraft,
  type VoiceDraftStorage,
  voiceDraftView,
} from '#media/audio/recorder/voiceDrafts.ts'
import { errorMessage } from '#relay/errors.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'

interface Parts {
  binding: ConversationBinding
  drafts: Pick<VoiceDraftStorage, 'load' | 'remove' | 'save'>
  newId: () => string
  /** The user wanted to send it while the computer was out of reach, and now it isn't any more. */
  sendAgain: () => void
}

export interface VoiceMessageView {
  draft?: VoiceDraft
  isSending: boolean
  /** Why it wasn't sent; it is still here. */
  error?: string
}

/** The recording that waits in the composer of one conversation. It outlives the page, and is uploaded once. */
export class VoiceMessage extends Store<VoiceMessageView> {
  #stored: StoredVoiceDraft | undefined
  /** It waits for the computer only. */
  #isOwed = false

  constructor(private readonly parts: Parts) {
    super({ isSending: false })
  }

  /** Also the key of a recording that the page didn't live to finish. */
  get key() {
    const { account, host = 'host', world, id } = this.parts.binding
    return [account, host, world, id].join('|')
  }

  /** Finds what was recorded before; the answer ends the showing. */
  start() {
    let isOpen = true
    void this.parts.drafts.load(this.key).then(
      (found) => {
        if (found && isOpen && !this.#stored) this.#show(found)
      },
      () => {},
    )
    const { binding, sendAgain } = this.parts
    const stop = binding.ctl.changes.subscribe(() => {
      if (this.#isOwed && binding.reach === 'there') sendAgain()
    })
    return () => {
      isOpen = false
      stop()
      this.#show()
    }
  }

  /** Keeps a recording that was just made. Its maker may let go of it. */
  async take({ url: _, ...recording }: VoiceDraft) {
    const draft = { ...recording, requestId: this.parts.newId() }
    this.#show(draft)
    await this.#keep(draft)
  }

  /** Brings the recording to the computer; nothing when that fails, and then `error` tells why. */
  async upload(): Promise<AudioPart | undefined> {
    const draft = this.#stored
    if (!draft || this.snapshot().isSending) return undefined
    if (draft.uploadedAudio) return draft.uploadedAudio
    const { binding } = this.parts
    const { blob, mediaType, durationMs, waveform, extension } = draft
    this.#isOwed = false
    this.change({ isSending: true, error: undefined })
    try {
      const name = `voice.${extension}`
      const about = { mediaType, durationMs, waveform, name }
      const uploaded = await binding.ctl.uploadVoice(blob, about, binding.host)
      if (!isRecord(uploaded) || typeof uploaded.source !== 'string') throw new Error(tr('上传未完成'))
      const uploadedAudio = uploaded as unknown as AudioPart
      if (this.#stored !== draft) return undefined
      this.#stored = { ...draft, uploadedAudio }
      await this.#keep(this.#stored)
      return uploadedAudio
    } catch (error) {
      if (this.#stored !== draft) return undefined
      this.#isOwed = binding.reach !== 'there'
      this.change({ error: errorMessage(error) })
      return undefined
    } finally {
      this.change({ isSending: false })
    }
  }

  /** The recording is part of a message now. */
  async letGo() {
    this.#show()
    await this.parts.drafts.remove(this.key).catch(() => {})
  }

  /** The user doesn't want it, here or on the computer. */
  async discard() {
    const uploaded = this.#stored?.uploadedAudio
    await this.letGo()
    const { ctl, host } = this.parts.binding
    if (uploaded) await ctl.discardVoice(uploaded, host).catch(() => {})
  }

  #show(draft?: StoredVoiceDraft) {
    const { draft: before } = this.snapshot()
    if (before) URL.revokeObjectURL(before.url)
    this.#stored = draft
    this.#isOwed = false
    this.change({ draft: draft && voiceDraftView(draft), error: undefined })
  }

  async #keep(draft: StoredVoiceDraft) {
    await this.parts.drafts.save(this.key, draft).catch((error) => {
      if (this.#stored === draft) this.change({ error: errorMessage(error) })
    })
  }
}
