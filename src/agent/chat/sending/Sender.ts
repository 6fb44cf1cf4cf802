import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { MeetingReport } from '#media/audio/meeting/meetingCapture.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { isRecord } from '#shared/records.ts'
import { extractLocations, locationBlockText } from '#shared/text/locationBlocks.ts'
import { joinParagraphs } from '#shared/text/whitespace.ts'
import {
  attachmentDisplayName,
  formatAttachmentBlocks,
  splitAttachmentBlocks,
} from '#shared/transcript/attachments/attachments.ts'
import { formatQuotedText, parseQuotedText } from '#shared/transcript/quotes.ts'
import { type ImagePart, imagesOf } from '#shared/transcript/sessionMessages.ts'
import { hasTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { userTextOf } from '#shared/transcript/userText.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { PendingUserMessage, UserInput } from '../model.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { within } from '../waits.ts'
import type { ComposerDraft, DraftView } from './ComposerDraft.ts'
import { chooseRoute, type RouteState } from './chooseRoute.ts'
import { isUploading } from './enclosures/DraftFiles.ts'
import { meetingPrompt } from './enclosures/meetingPrompt.ts'
import type { Preparation } from './enclosures/Preparation.ts'
import type { VoiceMessage } from './enclosures/VoiceMessage.ts'
import type { LocalQueue } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'
import type { TurnOptions, TurnRunner } from './TurnRunner.ts'
import { inputOfEntry } from './userInput.ts'

/** How long a message waits to be put by safely. */
const storingMs = 1500
const imageReadMs = 20_000
/** More of them in one message are seen worse. */
const manyImages = 9
const adviceMs = 6000

const notSent = '消息未发送：本机暂存失败，草稿已恢复'
const noRoom = '输入框里还有内容，先发送或清空，再取回这条'
const queuedInstead = '本机暂存失败：这条先在手机上排队，本轮结束后发出'

export interface SenderParts {
  binding: ConversationBinding
  draft: ComposerDraft
  turns: TurnRunner
  run: RunStore
  transcript: TranscriptStore
  localQueue: LocalQueue
  pending: PendingInsertStore
  preparation: Pick<Preparation, 'prepare'>
  voice: VoiceMessage
  notices: ConversationNotices
  /** Messages that the user is writing anew. */
  edits: MessageEdits
  clock: Clock
  newId: () => string
  isOpen: () => boolean
  /** Whether the user agrees to the use of AI, and this computer still has the conversation. */
  mayLeave: () => Promise<boolean>
  news: {
    /** The user looks for what comes now. */
    sent(): void
    /** A turn that began here is over, and what became of its message is settled. */
    turnEnded(): void
    /** A message waits on this phone for a turn of its own. */
    queueDue(): void
    /** A message takes the place of the answer that the assistant waits for. */
    skipsQuestion(): void
  }
}

/** Takes what the user wrote to the computer. Whatever can't leave comes back, and nothing leaves twice. */
export class Sender {
  /** The user is being asked for consent, or the draft is on its way out. */
  #isSending = false

  constructor(private readonly parts: SenderParts) {}

  /** Sends the draft, or the given text in its place; the answer is a command that the text stands for. */
  async sendComposer(state: () => RouteState, override?: string): Promise<string | undefined> {
    const { binding, draft, turns, mayLeave, news, localQueue } = this.parts
    const read = (): DraftView => ({
      ...draft.snapshot(),
      ...(override !== undefined && { text: override }),
    })
    const first = chooseRoute(read(), state())
    if (this.#isSending || first.kind === 'nowhere') return undefined
    if (first.kind !== 'command' && draft.isPreparing) {
      this.#isSending = true
      const areThere = await draft.picturesArrive().finally(() => {
        this.#isSending = false
      })
      return areThere ? this.sendComposer(state, override) : undefined
    }
    // From here on the message leaves by itself, even if the conversation is closed before that.
    if (first.kind !== 'command' && read().files?.some(isUploading)) {
      return (await draft.filesArrive()) ? this.sendComposer(state, override) : undefined
    }
    const isStop = first.kind === 'command' && first.command === '/stop'
    if (!isStop && turns.projectSaveUnconfirmed()) return undefined
    if (first.kind === 'command') {
      draft.write('')
      return first.command
    }
    this.#isSending = true
    const isAllowed = await mayLeave().catch((error: unknown) => {
      this.parts.notices.screen(tr(errorMessage(error)))
      return false
    })
    this.#isSending = false
    const route = chooseRoute(read(), state())
    if (!isAllowed || route.kind === 'nowhere' || route.kind === 'command') return undefined

    const sent = draft.take(override)
    const input = inputOf(sent)
    const stored = () => draft.letGo(sent)
    this.#forgetFailure()
    this.#adviseOnImages(input)
    news.sent()
    localQueue.hold(false)
    if (route.kind === 'delivery' || this.#isBehind || binding.reach !== 'there') {
      if ((await this.deliverIntoRun(input, { stored })) === 'not-stored')
        this.#giveBack(sent, input, notSent)
    } else {
      if (await this.#begin(input, { stored })) stored()
      else this.#giveBack(sent, input)
      news.turnEnded()
    }
    return undefined
  }

  #adviseOnImages({ images = [] }: UserInput) {
    const advice = '这次带了 {n} 张图，模型一次看太多又慢又容易漏；下次建议分两次发'
    if (images.length <= manyImages) return
    this.parts.notices.screen(fillPlaceholders(tr(advice), { n: images.length }), adviceMs)
  }

  /** Begins a turn with words that the user didn't write; they are lost when it doesn't start. */
  async say(text: string) {
    const input = { text, inputSource: 'typed' } as const
    if (this.#isBehind) await this.deliverIntoRun(input)
    else await this.#begin(input)
    this.parts.news.turnEnded()
  }

  /** Sends the recording that waits in the composer; one that can't leave stays there. */
  async sendVoiceDraft() {
    const { draft, turns, mayLeave, voice, news, isOpen } = this.parts
    if (turns.projectSaveUnconfirmed()) return
    await voice.send({
      mayLeave,
      handOn: async (audio, voiceId) => {
        if (!isOpen()) return false
        const { quote } = draft.snapshot()
        draft.quote()
        news.sent()
        await this.#entrust({
          text: quote ? formatQuotedText(quote, '') : '',
          audio: { ...audio, transcription: audio.transcription ?? { status: 'pending' } },
          voiceId,
          inputSource: 'audio',
        })
        return true
      },
    })
  }

  /** Asks the assistant to sum up a meeting whose recording lies on the computer. */
  async sendMeetingRecord(record: MeetingReport) {
    this.parts.news.sent()
    await this.#entrust({ text: meetingPrompt(record), inputSource: 'typed' })
  }

  /** What can't return to the composer: it joins the present turn, or waits here for one of its own. */
  async #entrust(input: UserInput) {
    const { run, localQueue, newId, news } = this.parts
    localQueue.hold(false)
    if (run.running) await this.deliverIntoRun(input, { keepIfNotStored: true })
    else localQueue.add(newId(), input, { isDue: true })
    news.queueDue()
  }

  /** Begins a turn; false when the message surely didn't leave. `stored` runs once it outlives the app. */
  async #begin(input: UserInput, { edit, stored }: { edit?: TurnOptions['edit']; stored?: () => void } = {}) {
    const { turns, pending, preparation, clock, newId, isOpen } = this.parts
    const id = newId()
    const isPlain = !input.audio && !edit
    const entry: PendingUserMessage = { ...input, id, state: 'unknown', wasTried: true, at: clock.now() }
    let isStored = false
    const tellStored = () => {
      if (!isStored) stored?.()
      isStored = true
    }
    if (isPlain && pending.note(entry)) tellStored()
    const beforeSending = async () => {
      if (await within(pending.keep(entry), storingMs, clock)) tellStored()
    }
    const taken = () => {
      tellStored()
      pending.retire(id)
    }
    const prepare: TurnOptions['prepare'] = (input, isWanted) => preparation.prepare(id, input, isWanted)
    const options = { id, edit, taken, prepare, ...(isPlain && { beforeSending }) }
    const outcome = await pending.inTurn(id, () => turns.runTurn(input, options))
    if (outcome === 'unknown' && (isStored || isOpen())) {
      // With a full storage it is in sight at least, until the computer was asked.
      if (isOpen()) void pending.keep(entry, { optimistic: true })
      return true
    }
    if (!this.#isHandedOver(id)) pending.retire(id)
    return outcome === 'taken'
  }

  /** The computer keeps it for another turn, so it stays in sight. */
  #isHandedOver = (id: string) =>
    this.parts.pending.snapshot().items.some((item) => item.id === id && item.state !== 'unknown')

  /** Begins a turn with the first message that waits on this phone. */
  async drainLocalQueue() {
    const { localQueue, edits } = this.parts
    const entry = localQueue.begin(edits.has)
    if (!entry) return
    const letGo = () => localQueue.letGo(entry.id)
    if (await this.#begin(inputOfEntry(entry), { stored: letGo })) letGo()
    else localQueue.giveBack(entry)
    this.parts.news.turnEnded()
  }

  /** Puts a message behind those that are on their way to the computer, whatever it does at the moment. */
  async deliverIntoRun(
    input: UserInput,
    { keepIfNotStored = false, stored = () => {} } = {},
  ): Promise<'inserted' | 'local-queue' | 'not-stored'> {
    const { pending, localQueue, notices, clock, newId, news } = this.parts
    news.skipsQuestion()
    const entry: PendingUserMessage = { ...input, id: newId(), state: 'unknown', at: clock.now() }
    const isNoted = pending.note(entry)
    const keeping = pending.keep(entry, { optimistic: isNoted })
    if (isNoted || (await within(keeping, storingMs, clock))) {
      stored()
      return 'inserted'
    }
    pending.retire(entry.id)
    if (!keepIfNotStored) return 'not-stored'
    notices.screen(tr(queuedInstead), 6000)
    localQueue.add(newId(), input)
    return 'local-queue'
  }

  /** The user doesn't want the message to leave after all: it returns to the composer, or stays where there is no room. */
  takeBack(id: string) {
    const { pending, draft, localQueue, notices } = this.parts
    const entry = pending.snapshot().items.find((item) => item.id === id)
    if (!entry) return
    const { audio, images = [], imageRefs = [] } = entry
    if (audio || images.length < imageRefs.length) {
      // The composer has no place for what was recorded earlier, nor for pictures that only the computer has.
      localQueue.addFirst(id, inputOfEntry(entry))
      localQueue.hold()
    } else if (!draft.restore(draftOf(entry))) return notices.screen(tr(noRoom))
    pending.retire(id)
  }

  /** Earlier messages are still on their way, and later ones must not overtake them. */
  get #isBehind() {
    return this.parts.pending.unconfirmed.length > 0
  }

  /** The restored draft is on its way again. */
  #forgetFailure() {
    const { notices } = this.parts
    if (notices.snapshot().composer === tr(notSent)) notices.composer()
  }

  /** Writes an earlier message anew; the computer drops it and everything after it. What doesn't leave stays open. */
  async editAndResend(messageId: string, text: string) {
    const { edits, notices } = this.parts
    if (await this.#resend(messageId, text)) return edits.drop(messageId)
    const { run: error = '电脑未接收，请重新发送', isPassing } = notices.snapshot()
    const written = edits.get(messageId)?.text ?? userTextOf(text)
    notices.run()
    edits.keep(messageId, { text: written, state: 'new', error, isPassing })
  }

  async #resend(messageId: string, text: string) {
    const { transcript, run, pending, notices, turns, isOpen } = this.parts
    const find = () => {
      const { messages, userTurnsBefore } = transcript.window
      const place = messages.findIndex(({ id, role }) => id === messageId && role === 'user')
      const userTurn = userTurnsBefore + messages.slice(0, place).filter(({ role }) => role === 'user').length
      return { message: messages[place], userTurn }
    }
    const { message } = find()
    if (run.running || !message || turns.projectSaveUnconfirmed()) return false
    let images: ImagePart[]
    try {
      images = await Promise.all(imagesOf(message).map((image) => this.#withBytes(image)))
    } catch {
      // Sending it without them would delete them from the conversation.
      notices.run('图片读取失败')
      return false
    }
    const { userTurn } = find()
    if (!isOpen() || !find().message || (!text.trim() && images.length === 0)) return false
    pending.retire(messageId)
    const inputSource = hasTranscriptionNote(text) ? 'audio' : 'typed'
    const input: UserInput = { text, inputSource, ...(images.length > 0 && { images }) }
    const hasLeft = await this.#begin(input, { edit: { messageId, userTurn } })
    this.parts.news.turnEnded()
    return hasLeft
  }

  async #withBytes(image: ImagePart): Promise<ImagePart> {
    if (image.dataBase64) return image
    const reply = await this.parts.binding.hostCommand('media.read', { path: image.source }, imageReadMs)
    const { mediaType = image.mediaType, dataBase64 } = isRecord(reply) ? reply : {}
    if (typeof dataBase64 !== 'string' || !dataBase64) throw new Error('empty image')
    return { ...image, mediaType: String(mediaType), dataBase64 }
  }

  /** Puts back what didn't leave; if the user wrote on meanwhile, it waits in the queue. */
  #giveBack(sent: DraftView, input: UserInput, reason?: string) {
    const { draft, localQueue, notices, newId } = this.parts
    if (draft.restore(sent)) return reason && notices.composer(tr(reason))
    localQueue.addFirst(newId(), input)
    localQueue.hold()
    draft.letGo(sent)
  }
}

function inputOf({ text, quote, attachments, files = [], place }: DraftView): UserInput {
  const placed = joinParagraphs([text.trim(), ...(place ? [locationBlockText(place)] : [])])
  const body = formatAttachmentBlocks(
    placed,
    files.flatMap(({ ref }) => ref ?? []),
  )
  const whole = quote ? formatQuotedText(quote, body) : body
  const images = attachments.map(({ image }) => image)
  return {
    text: whole,
    inputSource: hasTranscriptionNote(whole) ? 'audio' : 'typed',
    ...(images.length > 0 && { images }),
  }
}

/** What the user wrote, as it was in the composer. */
function draftOf({ id, text, images = [] }: PendingUserMessage): DraftView {
  const { quote, body } = parseQuotedText(text)
  const { body: placed, files, videos } = splitAttachmentBlocks(body)
  const { body: typed, locations } = extractLocations(placed)
  const fileOf = (ref: string, at: number) => ({
    id: `${id} ${at}`,
    name: attachmentDisplayName(ref),
    size: 0,
    isVideo: videos.includes(ref),
    ref,
  })
  return {
    text: typed.trim(),
    quote,
    attachments: images.map((image) => ({ kind: 'image', image })),
    files: [...files, ...videos].map(fileOf),
    place: locations[0],
  }
}
