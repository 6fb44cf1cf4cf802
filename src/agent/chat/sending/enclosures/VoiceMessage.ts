import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import { tr } from '#i18n/locale.ts'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import {
  type StoredVoiceDraft,
  type VoiceDraftStorage,
  voiceDraftView,
} from '#media/audio/recorder/voiceDrafts.ts'
import { recordingKey } from '#media/audio/recordingKey.ts'
import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import { readAudioPart } from '#shared/transcript/readMessage.ts'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'

interface Parts {
  binding: ConversationBinding
  drafts: Pick<VoiceDraftStorage, 'load' | 'remove' | 'save'>
  newId: () => string
  /** The user wanted to send it while the computer was out of reach, and now it isn't any more. */
  sendAgain: () => void
}

interface HandOver {
  /** Whether the user agrees that it leaves the phone. */
  mayLeave: () => Promise<boolean>
  /** Takes it over for good; false leaves it in the composer. */
  handOn: (audio: AudioPart, voiceId: string) => Promise<boolean>
}

/** Recordings on their way to the computer, by their ids: a conversation that is opened anew waits for the same. */
const uploads = new Map<string, Promise<AudioPart>>()

interface VoiceMessageView {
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
    const { account, host, world, id } = this.parts.binding
    return recordingKey(account, host, world, id)
  }

  /** Finds what was recorded before; the answer ends the showing. */
  start() {
    let isOpen = true
    void this.#load().then((found) => {
      if (found && isOpen && !this.#stored) this.#show(found)
    })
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

  /** Brings the recording to the computer and hands it on. Until that is done it stays, and isn't sent a second time. */
  async send({ mayLeave, handOn }: HandOver) {
    const draft = this.#stored
    if (!draft || this.snapshot().isSending) return
    this.#isOwed = false
    this.change({ isSending: true, error: undefined })
    try {
      if ((await mayLeave()) && (await handOn(await this.#uploaded(draft), draft.requestId))) {
        await this.#drop(draft)
      }
    } catch (error) {
      if (!this.#shows(draft)) return
      this.#isOwed = this.parts.binding.reach !== 'there'
      this.change({ error: errorMessage(error) })
    } finally {
      this.change({ isSending: false })
    }
  }

  /** The user doesn't want it, here or on the computer. */
  async discard() {
    const draft = this.#stored
    if (!draft) return
    const upload = draft.uploadedAudio ?? uploads.get(draft.requestId)
    await this.#drop(draft)
    const { ctl, host } = this.parts.binding
    const uploaded = await Promise.resolve(upload).catch(() => undefined)
    if (uploaded) await ctl.discardVoice(uploaded, host).catch(() => {})
  }

  async #uploaded(draft: StoredVoiceDraft) {
    const { requestId, uploadedAudio } = draft
    if (uploadedAudio) return uploadedAudio
    const upload = uploads.get(requestId) ?? this.#upload(draft).finally(() => uploads.delete(requestId))
    uploads.set(requestId, upload)
    const audio = await upload
    if (this.#shows(draft)) this.#stored = { ...draft, uploadedAudio: audio }
    return audio
  }

  async #upload(draft: StoredVoiceDraft) {
    const { ctl, host } = this.parts.binding
    const { blob, mediaType, durationMs, waveform, extension } = draft
    const about = { mediaType, durationMs, waveform, name: `voice.${extension}` }
    const uploadedAudio = readAudioPart(await ctl.uploadVoice(blob, about, host))
    if (!uploadedAudio) throw new Error(tr('上传未完成'))
    if (await this.#isKept(draft)) await this.#keep({ ...draft, uploadedAudio })
    return uploadedAudio
  }

  async #drop(draft: StoredVoiceDraft) {
    const isKept = await this.#isKept(draft)
    if (this.#shows(draft)) this.#show()
    if (isKept) await this.parts.drafts.remove(this.key).catch(() => {})
  }

  #shows = ({ requestId }: StoredVoiceDraft) => this.#stored?.requestId === requestId

  /** Once the conversation was left, another recording may have taken its place. */
  #isKept = async (draft: StoredVoiceDraft) =>
    this.#shows(draft) || (await this.#load())?.requestId === draft.requestId

  #load = () => this.parts.drafts.load(this.key).catch(() => undefined)

  #show(draft?: StoredVoiceDraft) {
    const { draft: before } = this.snapshot()
    if (before) URL.revokeObjectURL(before.url)
    this.#stored = draft
    this.#isOwed = false
    this.change({ draft: draft && voiceDraftView(draft), error: undefined })
  }

  async #keep(draft: StoredVoiceDraft) {
    await this.parts.drafts.save(this.key, draft).catch((error) => {
      if (this.#shows(draft)) this.change({ error: errorMessage(error) })
    })
  }
}
