import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { resentText } from '#agent/render/message/own/resentText.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { MeetingReport } from '#media/audio/meeting/meetingCapture.ts'
import type { Clock } from '#platform/clock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import { isRecord } from '#shared/records.ts'
import { extractLocations, locationBlockText } from '#shared/text/locationBlocks.ts'
import { joinParagraphs } from '#shared/text/whitespace.ts'
import {
  attachmentDisplayName,
  formatAttachmentBlocks,
  splitAttachmentBlocks,
} from '#shared/transcript/attachments/attachments.ts'
import { fileOnPhone, refOnPhone } from '#shared/transcript/attachments/stillOnPhone.ts'
import { formatQuotedText, parseQuotedText } from '#shared/transcript/quotes.ts'
import { type ImagePart, imagesOf } from '#shared/transcript/sessionMessages.ts'
import { hasTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { PendingUserMessage, UserInput } from '../model.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { within } from '../waits.ts'
import type { ComposerDraft, DraftView } from './ComposerDraft.ts'
import { chooseRoute, type RouteState } from './chooseRoute.ts'
import { meetingPrompt } from './enclosures/meetingPrompt.ts'
import type { Preparation } from './enclosures/Preparation.ts'
import type { VoiceMessage } from './enclosures/VoiceMessage.ts'
import type { LocalQueue } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'
import type { TurnMessage, TurnOptions, TurnRunner } from './TurnRunner.ts'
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
  /** Opens what the assistant asks for and the user hasn't seen yet; false when there is nothing like that. */
  showsUnseen: () => boolean
  news: {
    /** The user looks for what comes now. */
    sent(): void
    /** A turn that began here is over, and what became of its message is settled. */
    turnEnded(): void
    /** A message waits on this phone for a turn of its own. */
    queueDue(): void
    /** A message takes the place of the answer that the assistant waits for. */
    skipsQuestion(questionId: string): void
    /** The history tells whether a message has taken the place of an earlier one. */
    historyDue(): void
  }
}

interface Beginning {
  edit?: TurnOptions['edit']
  stored?: () => void
  /** Gets what is left to be sent: some of what the message carries may lie on the computer by now. */
  back?: (input: UserInput, isStopped: boolean) => void
}

interface Delivery {
  /** It can't return to the composer. */
  keepIfNotStored?: boolean
  /** What the assistant asked when the message was sent. */
  question?: string
  stored?: () => void
}

/** Takes what the user wrote to the computer. Whatever can't leave comes back, and nothing leaves twice. */
export class Sender {
  constructor(private readonly parts: SenderParts) {}

  /** Sends the draft; the answer is a command that its text stands for. */
  async sendComposer(state: () => RouteState): Promise<string | undefined> {
    const { draft, turns } = this.parts
    const written = draft.snapshot()
    const question = this.#question
    const route = chooseRoute(written, state())
    if (written.departure || route.kind === 'nowhere') return undefined
    const isStop = route.kind === 'command' && route.command === '/stop'
    if (!isStop && turns.projectSaveUnconfirmed()) return undefined
    if (route.kind === 'command') {
      draft.write('')
      return route.command
    }
    if (question && this.parts.showsUnseen()) return undefined
    this.#userSends()
    if (draft.isPreparing) {
      draft.depart({ written, question })
      await this.sendPrepared(state)
    } else await this.#send(draft.take(written), question)
    return undefined
  }

  /** Only that lets go on what a stop holds, not a message that leaves late. */
  #userSends() {
    this.parts.localQueue.hold(false)
  }

  /** Sends what waits in the composer for its pictures. */
  async sendPrepared(state: () => RouteState) {
    const { draft, isOpen } = this.parts
    const { departure } = draft.snapshot()
    if (!departure) return
    const areThere = await draft.picturesArrive()
    // Once the conversation was left, whoever has it by then goes on.
    if (!isOpen() || draft.snapshot().departure !== departure) return
    draft.depart()
    if (areThere && !state().isBlocked) await this.#send(draft.take(departure.written), departure.question)
  }

  async #send(sent: DraftView, question: string | undefined) {
    const { draft, news } = this.parts
    const input = inputOf(sent)
    const stored = () => draft.letGo(sent)
    this.#forgetFailure()
    this.#adviseOnImages(input)
    news.sent()
    if (this.#mustFollow) {
      if ((await this.deliverIntoRun(input, { stored, question })) === 'not-stored')
        this.#giveBack(sent, input, { reason: notSent })
      return
    }
    await this.#begin(this.#entryOf(input), {
      stored,
      back: (input, isStopped) => this.#giveBack(sent, input, { isStopped }),
    })
    news.turnEnded()
  }

  /** What the assistant asks while the user sends something that takes the place of the answer. */
  get #question() {
    return this.parts.run.snapshot().asks.question?.questionId
  }

  #entryOf = (input: UserInput): PendingUserMessage => ({
    ...input,
    id: this.parts.newId(),
    state: 'unknown',
    at: this.parts.clock.now(),
  })

  #adviseOnImages({ images = [] }: UserInput) {
    const advice = '这次带了 {n} 张图，模型一次看太多又慢又容易漏；下次建议分两次发'
    if (images.length <= manyImages) return
    this.parts.notices.screen(fillPlaceholders(tr(advice), { n: images.length }), adviceMs)
  }

  /** Begins a turn with words that the user didn't write; they are lost when it doesn't start. */
  async say(text: string) {
    const input = { text, inputSource: 'typed' } as const
    this.#userSends()
    if (this.#mustFollow) await this.deliverIntoRun(input)
    else await this.#begin(this.#entryOf(input))
    this.parts.news.turnEnded()
  }

  /** Sends the recording that waits in the composer. From the tap on it is a message like any other. */
  async sendVoiceDraft(state: () => RouteState) {
    const { draft, turns, voice, showsUnseen } = this.parts
    if (state().isBlocked || turns.projectSaveUnconfirmed() || (this.#question && showsUnseen())) return
    const recording = voice.leave()
    if (!recording) return
    const { quote } = draft.snapshot()
    draft.quote()
    await this.#entrust({
      ...recording,
      text: quote ? formatQuotedText(quote, '') : '',
      inputSource: 'audio',
    })
  }

  /** Asks the assistant to sum up a meeting whose recording lies on the computer. */
  async sendMeetingRecord(record: MeetingReport) {
    await this.#entrust({ text: meetingPrompt(record), inputSource: 'typed' })
  }

  /** What can't return to the composer. */
  async #entrust(input: UserInput) {
    const { news } = this.parts
    this.#userSends()
    news.sent()
    await this.deliverIntoRun(input, { question: this.#question, keepIfNotStored: true })
    news.queueDue()
  }

  /** Begins a turn with a message that is on its way. One that can't leave waits for the user. */
  async begin(entry: PendingUserMessage) {
    const { localQueue, news } = this.parts
    await this.#begin(entry, {
      back: (input, isStopped) => localQueue.giveBack(entry.id, input, isStopped),
    })
    news.turnEnded()
  }

  /**
   * Begins a turn; false when the message surely didn't leave, after `back` has taken it, or when nobody knows yet what
   * became of a rewritten one. `stored` runs once it outlives the app.
   */
  async #begin(entry: PendingUserMessage, { edit, stored, back }: Beginning = {}) {
    const { turns, pending, preparation, transcript, clock, newId, isOpen } = this.parts
    const { id } = entry
    // The same run each time, so that whoever looks for the message knows it.
    const runId = entry.runId ?? newId()
    const place = edit ? transcript.placeOf(edit.messageId) : transcript.end
    let latest: TurnMessage = { ...entry, ...place, runId, wasTried: true }
    let isStored = false
    const tellStored = () => {
      if (!isStored) stored?.()
      isStored = true
    }
    if (pending.note(latest)) tellStored()
    void pending.update(latest)
    const beforeSending = async () => {
      if (await within(pending.keep(latest), storingMs, clock)) tellStored()
    }
    const taken = () => {
      tellStored()
      // It stays until the history shows it. Once the conversation was left, somebody else sees to that.
      if (isOpen()) void pending.update({ ...(this.#sent(id) ?? latest), state: 'sent' })
    }
    let wasElsewhere = false
    // The conversation may be left before anybody knows whether the computer has it.
    const stopped = () => {
      const sent = this.#sent(id) ?? latest
      // Another window may be about to send it.
      wasElsewhere = pending.isElsewhere(id)
      pending.take(id)
      if (!sent.isStopped)
        void pending.keep({ ...sent, state: 'unknown', isStopped: true }, { optimistic: true })
    }
    const prepare: TurnOptions['prepare'] = async (input, isWanted) => {
      const ready = await preparation.prepare(id, input, isWanted).catch((error) => {
        if (!pending.isElsewhere(id)) throw error
      })
      // What becomes of it there is as unknown as after a break of the line.
      if (!ready || pending.isElsewhere(id)) throw new RelayLinkError('连接已断开')
      latest = { ...latest, ...ready }
      return ready
    }
    const options = { edit, beforeSending, taken, prepare, ...(!edit && { stopped }) }
    // Until it is known who has the message then, nobody else may send it.
    return pending.inTurn(id, async () => {
      const outcome = await turns.runTurn(latest, options)
      // What it carries may have gone ahead, even if the rest failed.
      latest = { ...latest, ...this.#sent(id) }
      const isUnknown = outcome === 'unknown' || (outcome === 'stopped' && wasElsewhere)
      if (isUnknown && (isStored || isOpen())) {
        // With a full storage it is in sight at least, until the computer was asked.
        if (isOpen()) void pending.keep(latest, { optimistic: true })
        tellStored()
        return !edit
      }
      const isTaken = outcome === 'taken' || outcome === 'goes on'
      if (isTaken) tellStored()
      else back?.(inputOfEntry(latest), outcome === 'stopped')
      if (isOpen() ? outcome !== 'goes on' : !isTaken) pending.retire(id)
      return isTaken
    })
  }

  /** Begins a turn with the first message that waits on this phone. */
  async drainLocalQueue() {
    const { localQueue, edits, clock, news } = this.parts
    const entry = localQueue.begin(edits.has)
    if (!entry) return
    const stored = () => localQueue.letGo(entry.id)
    const message = { ...inputOfEntry(entry), id: entry.id, state: 'unknown', at: clock.now() } as const
    await this.#begin(message, {
      stored,
      back: (input, isStopped) => localQueue.giveBack(entry.id, input, isStopped),
    })
    news.turnEnded()
  }

  /** Puts a message behind those that are on their way to the computer, whatever it does at the moment. */
  async deliverIntoRun(
    input: UserInput,
    { keepIfNotStored = false, question, stored = () => {} }: Delivery = {},
  ): Promise<'inserted' | 'local-queue' | 'not-stored'> {
    const { pending, localQueue, notices, clock, news } = this.parts
    if (question) news.skipsQuestion(question)
    const entry = this.#entryOf(input)
    const isNoted = pending.note(entry)
    const keeping = pending.keep(entry, { optimistic: isNoted })
    if (isNoted || (await within(keeping, storingMs, clock))) {
      stored()
      return 'inserted'
    }
    pending.retire(entry.id)
    if (!keepIfNotStored) return 'not-stored'
    notices.screen(tr(queuedInstead), 6000)
    localQueue.add(entry.id, input)
    return 'local-queue'
  }

  /** The user doesn't want the message to leave after all: it returns to the composer, or stays where there is no room. */
  takeBack(id: string) {
    if (!this.#giveUp(id)) this.parts.notices.screen(tr(noRoom))
  }

  /** The message may not leave: the user finds it in the composer, or among what waits. */
  returns(id: string) {
    if (!this.#giveUp(id)) this.#setAside(id)
    return true
  }

  #giveUp(id: string) {
    const entry = this.#sent(id)
    if (!entry) return true
    const { draft, edits, pending } = this.parts
    const { text, audio, images = [], imageRefs = [] } = entry
    // Whoever stopped it may be writing it anew already.
    const edit = edits.get(id)
    const rewritten = edit ? resentText(text, edit.text, false) : text
    // The composer has no place for what was recorded earlier, nor for pictures that only the computer has.
    if (audio || images.length < imageRefs.length) this.#setAside(id)
    else if (!draft.restore(draftOf({ ...entry, text: rewritten }))) return false
    else edits.drop(id)
    pending.retire(id)
    return true
  }

  #setAside(id: string) {
    const { localQueue, pending } = this.parts
    const entry = this.#sent(id)
    if (entry) localQueue.setAside(id, inputOfEntry(entry))
    pending.retire(id)
  }

  #sent = (id: string) => this.parts.pending.snapshot().items.find((item) => item.id === id)

  /** Another turn runs, or earlier messages are still on their way: this one mustn't overtake them. */
  get #mustFollow() {
    const { binding, localQueue, pending, run } = this.parts
    const areOthersFirst = !pending.isLoaded || pending.unconfirmed.length > 0
    return run.running || areOthersFirst || binding.reach !== 'there' || localQueue.snapshot().held
  }

  /** The restored draft is on its way again. */
  #forgetFailure() {
    const { notices } = this.parts
    if (notices.snapshot().composer === tr(notSent)) notices.composer()
  }

  /** Writes an earlier message anew; the computer drops it and everything after it. What doesn't leave stays open. */
  async editAndResend(messageId: string, text: string) {
    const { transcript, edits, notices, isOpen } = this.parts
    if (await this.#resend(messageId, text)) return edits.drop(messageId)
    const { text: written } = edits.get(messageId) ?? {}
    // Whoever has the conversation by then goes on with the words.
    if (!isOpen() || written === undefined) return
    const { run: error = '电脑未接收，请重新发送', isPassing } = notices.snapshot()
    // They come back to the composer then, and what is wrong stays in sight.
    if (!transcript.has(messageId)) return void edits.keep(messageId, { text: written })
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
    // The try before may not be settled yet: its words would come back beside these.
    for (const { id, replaces } of pending.snapshot().items) if (replaces === messageId) pending.retire(id)
    const inputSource = hasTranscriptionNote(text) ? 'audio' : 'typed'
    const input: UserInput = { text, inputSource, ...(images.length > 0 && { images }) }
    // Nothing brings it later: once it was sent, it only stays until the history tells what became of it.
    const entry = { ...this.#entryOf(input), state: 'sent', replaces: messageId } as const
    const hasLeft = await this.#begin(entry, { edit: { messageId, userTurn } })
    this.parts.news.turnEnded()
    if (!hasLeft) this.parts.news.historyDue()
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
  #giveBack(sent: DraftView, input: UserInput, { reason = '', isStopped = false }) {
    const { draft, localQueue, notices, newId } = this.parts
    const id = newId()
    const { files } = draftOf({ ...input, id })
    if (draft.restore(sent, files)) return reason && notices.composer(tr(reason))
    localQueue.giveBack(id, input, isStopped)
    draft.letGo(sent)
  }
}

function inputOf({ text, quote, attachments, files = [], place }: DraftView): UserInput {
  const placed = joinParagraphs([text.trim(), ...(place ? [locationBlockText(place)] : [])])
  const body = formatAttachmentBlocks(
    placed,
    files.map((file) => file.ref ?? refOnPhone(file)),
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
  const fileOf = (ref: string, at: number) => {
    const idOnPhone = fileOnPhone(ref)
    return {
      id: idOnPhone ?? `${id} ${at}`,
      name: attachmentDisplayName(ref),
      size: 0,
      isVideo: videos.includes(ref),
      ...(!idOnPhone && { ref }),
    }
  }
  return {
    text: typed.trim(),
    quote,
    attachments: images.map((image) => ({ kind: 'image', image })),
    files: [...files, ...videos].map(fileOf),
    place: locations[0],
  }
}
