import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import type { ConversationNotices } from '#agent/chat/ConversationNotices.ts'
import type { UserInput } from '#agent/chat/model.ts'
import type { HostCapabilities } from '#agent/chat/session/HostCapabilities.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { checkImageBatch } from '#media/picker/options/sizeChecks.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage, isHostReplyError, isLinkDownError, RelayLinkError } from '#relay/errors.ts'
import { ImageUploadUnconfirmedError } from '#relay/transfer/imageUploadErrors.ts'
import { isRecord } from '#shared/records.ts'
import { formatAttachmentBlocks, splitAttachmentBlocks } from '#shared/transcript/attachments/attachments.ts'
import { fileOnPhone, filesOnPhone, recordingOnPhone } from '#shared/transcript/attachments/stillOnPhone.ts'
import { formatQuotedText, parseQuotedText } from '#shared/transcript/quotes.ts'
import { readAudioPart } from '#shared/transcript/readMessage.ts'
import { formatTranscribedText } from '#shared/transcript/transcriptionNotes.ts'
import type { ComposerDraft } from '../ComposerDraft.ts'
import { MayNotLeave } from './MayNotLeave.ts'
import { prepareOriginalImages } from './originalImages.ts'
import { uploadPictures } from './uploadPictures.ts'
import type { VoiceMessage } from './VoiceMessage.ts'

const pending = { status: 'pending' } as const

/** A shorter upload isn't worth a word. */
const quietMs = 1000

interface Parts {
  binding: ConversationBinding
  capabilities: Pick<HostCapabilities, 'checkImageSupport'>
  notices: ConversationNotices
  draft: Pick<ComposerDraft, 'fileArrives' | 'letGoOfFiles'>
  voice: Pick<VoiceMessage, 'letGo' | 'upload'>
  clock: Clock
  newId: () => string
  isOpen: () => boolean
  /** Whether the user agrees to the use of AI, and this computer still has the conversation. */
  mayLeave: () => Promise<boolean>
  /** Stores what has become of a message; false when it can't. */
  revise: (id: string, input: UserInput) => Promise<boolean>
}

/**
 * Readies a message for its way: its files, pictures and sound go ahead to the computer, and what was spoken is put into
 * words. It can be done again at any time. When the computer can't be reached it fails as a link does, and else with a
 * text for the user.
 */
export class Preparation {
  /** Under which ids recordings are asked for whose words the computer failed to find under their own. */
  readonly #askedAnew = new Map<string, string>()

  constructor(private readonly parts: Parts) {}

  async prepare<Input extends UserInput>(
    id: string,
    input: Input,
    isWanted: () => boolean = () => true,
  ): Promise<Input> {
    try {
      if (!(await this.parts.mayLeave())) throw new MayNotLeave()
      const named = await this.#withSound(id, await this.#withFiles(id, input, isWanted), isWanted)
      return await this.#withWords(id, await this.#withRefs(id, named, isWanted))
    } catch (error) {
      throw this.#isPassing(error) ? new RelayLinkError(errorMessage(error)) : error
    }
  }

  /** Lets go of what somebody else has brought to the computer meanwhile. */
  follow(before: UserInput, now: UserInput) {
    const { draft, voice } = this.parts
    const left = filesOnPhone(now.text)
    draft.letGoOfFiles(filesOnPhone(before.text).filter((id) => !left.includes(id)))
    const voiceId = recordingOnPhone(before.audio?.source)
    if (voiceId && !recordingOnPhone(now.audio?.source)) void voice.letGo(voiceId)
  }

  /** Names the files as the computer does, once it has them. */
  async #withFiles<Input extends UserInput>(
    id: string,
    input: Input,
    isWanted: () => boolean,
  ): Promise<Input> {
    const ids = filesOnPhone(input.text)
    if (ids.length === 0) return input
    const { draft, revise } = this.parts
    const { quote, body } = parseQuotedText(input.text)
    const { body: words, files, videos } = splitAttachmentBlocks(body)
    const refs: string[] = []
    for (const ref of [...files, ...videos]) {
      const fileId = fileOnPhone(ref)
      refs.push(fileId ? await draft.fileArrives(fileId) : ref)
    }
    const text = formatAttachmentBlocks(words, refs)
    const named = { ...input, text: quote ? formatQuotedText(quote, text) : text }
    // Otherwise somebody else may go on with the message as it was.
    if (isWanted() && (await revise(id, named))) draft.letGoOfFiles(ids)
    return named
  }

  async #withSound<Input extends UserInput>(
    id: string,
    input: Input,
    isWanted: () => boolean,
  ): Promise<Input> {
    const voiceId = recordingOnPhone(input.audio?.source)
    if (!voiceId) return input
    const { voice, revise } = this.parts
    const audio = await voice.upload(voiceId)
    const named = { ...input, audio: { ...audio, transcription: audio.transcription ?? pending } }
    if (isWanted() && (await revise(id, named))) void voice.letGo(voiceId)
    return named
  }

  async #withRefs<Input extends UserInput>(
    id: string,
    input: Input,
    isWanted: () => boolean,
  ): Promise<Input> {
    const { images = [], imageRefs } = input
    if (!images.length || imageRefs?.length) return input
    const isSupported = await this.parts.capabilities.checkImageSupport()
    if (isSupported) {
      try {
        return { ...input, imageRefs: await this.#upload(id, images, isWanted) }
      } catch (error) {
        if (this.#isPassing(error) || !fitsMessage(images)) {
          throw new Error(fillPlaceholders(tr('原图上传失败:{error}'), { error: errorMessage(error) }), {
            cause: error,
          })
        }
      }
    }
    // An answer that got lost says nothing of what the computer takes.
    if (isSupported === undefined && !fitsMessage(images)) throw new RelayLinkError('连接已断开')
    checkImageBatch(images)
    return input
  }

  async #upload(id: string, images: NonNullable<UserInput['images']>, isWanted: () => boolean) {
    const { binding, clock, notices, isOpen } = this.parts
    const files = await prepareOriginalImages(images)
    const begun = clock.now()
    // It survives a restart, so that bytes which have arrived aren't sent anew.
    const requestId = `img-${id}-${files.reduce((sum, { blob }) => sum + blob.size, 0)}`
    const tell = (done: number, total: number) => {
      if (clock.now() - begun < quietMs) return
      notices.progress(fillPlaceholders(tr('正在上传图片 ({done}/{total})…'), { done, total }))
    }
    try {
      const refs = await uploadPictures(binding, requestId, files, (completed, total, stop) => {
        if (isWanted()) tell(completed, total)
        else if (isOpen()) stop()
      })
      if (files.some(({ heicFallback }) => heicFallback)) notices.screen(tr('HEIC 原图已转成 JPEG 发给电脑'))
      return refs
    } finally {
      if (clock.now() - begun >= quietMs) notices.progress()
    }
  }

  async #withWords<Input extends UserInput>(id: string, input: Input): Promise<Input> {
    const { audio } = input
    if (!audio || audio.transcription?.status === 'completed') return input
    const { binding, newId } = this.parts
    const { voiceId = id } = input
    const askAnew = () => {
      const id = newId()
      this.#askedAnew.set(voiceId, id)
      return id
    }
    const hasFailed = audio.transcription?.status === 'failed'
    const requestId = this.#askedAnew.get(voiceId) ?? (hasFailed ? askAnew() : voiceId)
    const heard = await binding.ctl.transcribeVoice(audio, requestId, binding.host)
    const { transcription } = readAudioPart({ ...audio, ...(isRecord(heard) && heard) }) ?? {}
    if (transcription?.status === 'failed') askAnew()
    if (transcription?.status !== 'completed') throw new Error(tr('语音转写未完成'))
    const { quote } = parseQuotedText(input.text)
    const spoken = formatTranscribedText('', transcription.text ?? '', tr)
    const text = quote ? formatQuotedText(quote, spoken) : spoken
    const told = { ...input, text, audio: { ...audio, transcription } }
    void this.parts.revise(id, told)
    return told
  }

  /** Nothing is wrong with the message: it can be tried again once the computer answers. */
  #isPassing(error: unknown): boolean {
    for (let cause = error; cause instanceof Error; cause = cause.cause) {
      if (isHostReplyError(cause)) return false
      if (isLinkDownError(cause) || cause instanceof ImageUploadUnconfirmedError) return true
    }
    return this.parts.binding.reach !== 'there'
  }
}

/** Whether the pictures can travel inside the message. */
function fitsMessage(images: NonNullable<UserInput['images']>) {
  try {
    checkImageBatch(images)
    return true
  } catch {
    return false
  }
}
