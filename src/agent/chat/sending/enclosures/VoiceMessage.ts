import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import { tr } from '#i18n/locale.ts'
import type { UnfinishedRecording } from '#media/audio/recorder/unfinishedRecordings.ts'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import {
  type StoredVoiceDraft,
  type VoiceDraftStorage,
  voiceDraftView,
} from '#media/audio/recorder/voiceDrafts.ts'
import { recordingKey } from '#media/audio/recordingKey.ts'
import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { sourceOnPhone } from '#shared/transcript/attachments/stillOnPhone.ts'
import { readAudioPart } from '#shared/transcript/readMessage.ts'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'

type Drafts = Pick<VoiceDraftStorage, 'load' | 'remove' | 'save'>

interface Parts {
  binding: ConversationBinding
  drafts: Drafts
  newId: () => string
  /** The recordings of messages that have left the composer. */
  sentIds: () => Promise<readonly string[]>
  /** Tells other windows what has left the composer. */
  tellTaken: (ids: readonly string[]) => void
}

/** Recordings that have left their composers, by their ids: a conversation that is opened anew goes on with the same. */
interface Sent {
  drafts: Map<string, StoredVoiceDraft>
  uploads: Map<string, Promise<AudioPart>>
}

const sentFrom = new WeakMap<Drafts, Sent>()

interface VoiceMessageView {
  draft?: VoiceDraft
  /** Why it can't be stored; it is still here. */
  error?: string
}

/** The recording that waits in the composer of one conversation, and those that its messages take to the computer. */
export class VoiceMessage extends Store<VoiceMessageView> {
  #stored: StoredVoiceDraft | undefined
  readonly #sent: Sent

  constructor(private readonly parts: Parts) {
    super({})
    this.#sent = sentFrom.get(parts.drafts) ?? { drafts: new Map(), uploads: new Map() }
    sentFrom.set(parts.drafts, this.#sent)
  }

  /** Also the key of a recording that the page didn't live to finish. */
  get key() {
    const { account, host, world, id } = this.parts.binding
    return recordingKey(account, host, world, id)
  }

  #keyOf = (voiceId: string) => `${this.key}|${voiceId}`

  /** Finds what was recorded before; the answer ends the showing. */
  start() {
    let isOpen = true
    void this.#load(this.key).then(async (found) => {
      if (!found) return
      // The page went away while its message left the composer.
      if ((await this.parts.sentIds()).includes(found.requestId)) return this.#putAside(found)
      if (isOpen && !this.#stored) this.#show(found)
    })
    return () => {
      isOpen = false
      this.#show()
    }
  }

  /** Keeps a recording that was just made. Its maker may let go of it. */
  async take({ url: _, ...recording }: UnfinishedRecording & { url?: string }) {
    const draft = { ...recording, requestId: this.parts.newId() }
    this.#show(draft)
    await this.parts.drafts.save(this.key, draft).catch((error) => {
      if (this.#stored === draft) this.change({ error: errorMessage(error) })
    })
  }

  /** Takes the recording out of the composer, for a message that brings it to the computer. */
  leave(): { audio: AudioPart; voiceId: string } | undefined {
    const draft = this.#stored
    if (!draft) return undefined
    const { requestId: voiceId, mediaType, durationMs, waveform } = draft
    this.#show()
    this.parts.tellTaken([voiceId])
    void this.#putAside(draft)
    const source = sourceOnPhone(voiceId)
    return { audio: { type: 'audio', mediaType, source, durationMs, waveform }, voiceId }
  }

  /** Another window has sent or deleted these. */
  othersTook(ids: readonly string[]) {
    if (this.#stored && ids.includes(this.#stored.requestId)) this.#show()
  }

  /** For a moment it is stored twice, and never nowhere. */
  async #putAside(draft: StoredVoiceDraft) {
    const { drafts } = this.parts
    this.#sent.drafts.set(draft.requestId, draft)
    try {
      await drafts.save(this.#keyOf(draft.requestId), draft)
      if ((await this.#load(this.key))?.requestId === draft.requestId) await drafts.remove(this.key)
    } catch {
      // It stays where it was, and is known by its id.
    }
  }

  /** Brings the recording of a message to the computer, if it isn't there yet. */
  upload(voiceId: string) {
    const { uploads } = this.#sent
    const upload = uploads.get(voiceId) ?? this.#upload(voiceId).finally(() => uploads.delete(voiceId))
    uploads.set(voiceId, upload)
    return upload
  }

  async #upload(voiceId: string) {
    const { binding, drafts } = this.parts
    const draft = await this.#find(voiceId)
    if (!draft) throw new Error(tr('没有可发送的录音'))
    if (draft.uploadedAudio) return draft.uploadedAudio
    const { blob, mediaType, durationMs, waveform, extension } = draft
    const about = { mediaType, durationMs, waveform, name: `voice.${extension}` }
    const uploadedAudio = readAudioPart(await binding.ctl.uploadVoice(blob, about, binding.host))
    if (!uploadedAudio) throw new Error(tr('上传未完成'))
    const uploaded = { ...draft, uploadedAudio }
    this.#sent.drafts.set(voiceId, uploaded)
    await drafts.save(this.#keyOf(voiceId), uploaded).catch(() => {})
    return uploadedAudio
  }

  /** The sound of a message that is still on this phone. */
  async read(voiceId: string) {
    const draft = await this.#find(voiceId)
    return draft && { mediaType: draft.mediaType, dataBase64: await blobToBase64(draft.blob) }
  }

  async #find(voiceId: string) {
    const known = this.#sent.drafts.get(voiceId) ?? (await this.#load(this.#keyOf(voiceId)))
    if (known) return known
    const inComposer = await this.#load(this.key)
    return inComposer?.requestId === voiceId ? inComposer : undefined
  }

  /** The message says by itself where the computer has it, or is gone. */
  async letGo(voiceId: string) {
    this.#sent.drafts.delete(voiceId)
    await this.parts.drafts.remove(this.#keyOf(voiceId)).catch(() => {})
  }

  /** The user doesn't want it. */
  async discard() {
    const draft = this.#stored
    if (!draft) return
    this.#show()
    const { binding, drafts, tellTaken } = this.parts
    tellTaken([draft.requestId])
    await drafts.remove(this.key).catch(() => {})
    // Earlier versions uploaded it from the composer.
    if (draft.uploadedAudio) await binding.ctl.discardVoice(draft.uploadedAudio, binding.host).catch(() => {})
  }

  #load = (key: string) => this.parts.drafts.load(key).catch(() => undefined)

  #show(draft?: StoredVoiceDraft) {
    const { draft: before } = this.snapshot()
    if (before) URL.revokeObjectURL(before.url)
    this.#stored = draft
    this.change({ draft: draft && voiceDraftView(draft), error: undefined })
  }
}
