import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { isRecord } from '#shared/records.ts'
import { formatQuotedText } from '#shared/transcript/quotes.ts'
import { type ImagePart, imagesOf } from '#shared/transcript/sessionMessages.ts'
import { hasTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage, UserInput } from '../model.ts'
import type { Notices } from '../Notices.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { HostHistory } from '../sync/HostHistory.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { within } from '../waits.ts'
import type { ComposerDraft, DraftView } from './ComposerDraft.ts'
import { chooseRoute, type RouteState } from './chooseRoute.ts'
import { deliverPendingMessage } from './deliverPending.ts'
import { isEmptied, type LocalQueue } from './LocalQueue.ts'
import type { PendingInserts } from './PendingInserts.ts'
import type { TurnOptions, TurnRunner } from './TurnRunner.ts'

/** How long a message waits to be put by safely. */
const storingMs = 1500
const imageReadMs = 20_000

const notSent = '消息未发送：本机暂存失败，草稿已恢复'
const queuedInstead = '本机暂存失败：这条先在手机上排队，本轮结束后发出'

export interface SenderParts {
  binding: ConversationBinding
  draft: ComposerDraft
  turns: TurnRunner
  run: RunStore
  history: Pick<HostHistory, 'holds'>
  transcript: TranscriptStore
  localQueue: LocalQueue
  pending: PendingInserts
  notices: Notices
  clock: Clock
  newId: () => string
  isOpen: () => boolean
  /** Whether the user agrees to the use of AI. */
  consents: () => Promise<boolean>
  news: {
    /** The user looks for what comes now. */
    sent(): void
    /** A turn that began here is over, and what became of its message is settled. */
    turnEnded(): void
    /** A message is on its way, and nobody knows whether it arrived. */
    deliveryDue(): void
    /** The computer took a message for the turn that runs. */
    historyDue(): void
    hostQueueChanged(): void
    /** A message takes the place of the answer that the assistant waits for. */
    skipsQuestion(): void
  }
}

/** Takes what the user wrote to the computer. Whatever can't leave comes back, and nothing leaves twice. */
export class Sender {
  /** The user is being asked for consent, or the draft is on its way out. */
  #isSending = false
  #isRedelivering = false
  readonly #inTurn = oneAfterAnother()

  constructor(private readonly parts: SenderParts) {}

  /** Sends the draft, or the given text in its place; the answer is a command that the text stands for. */
  async send(state: () => RouteState, override?: string): Promise<string | undefined> {
    const { draft, turns, consents, news, localQueue } = this.parts
    const read = (): DraftView => ({
      ...draft.snapshot(),
      ...(override !== undefined && { text: override }),
    })
    const first = chooseRoute(read(), state())
    if (this.#isSending || first.kind === 'nowhere') return undefined
    const isStop = first.kind === 'command' && first.command === '/stop'
    if (!isStop && !turns.areFoldersSaved()) return undefined
    if (first.kind === 'command') {
      draft.write('')
      return first.command
    }
    this.#isSending = true
    const hasConsent = await consents().catch((error: unknown) => {
      this.parts.notices.screen(tr(errorMessage(error)))
      return false
    })
    this.#isSending = false
    const route = chooseRoute(read(), state())
    if (!hasConsent || route.kind === 'nowhere' || route.kind === 'command') return undefined

    const sent = read()
    const input = inputOf(sent)
    draft.take()
    news.sent()
    localQueue.hold(false)
    if (route.kind === 'delivery' || this.#isBehind) {
      if ((await this.deliver(input)) === 'not-stored') this.#giveBack(sent, input, notSent)
    } else {
      if (!(await this.#begin(input))) this.#giveBack(sent, input)
      news.turnEnded()
    }
    return undefined
  }

  /** Begins a turn with words that the user didn't write; they are lost when it doesn't start. */
  async say(text: string) {
    await this.#begin({ text, inputSource: 'typed' })
    this.parts.news.turnEnded()
  }

  /** Begins a turn; false when the message surely didn't leave. `stored` runs once it outlives the app. */
  async #begin(input: UserInput, { edit, stored }: { edit?: TurnOptions['edit']; stored?: () => void } = {}) {
    const { turns, pending, clock, newId, news } = this.parts
    const id = newId()
    const isPlain = !input.audio && !edit
    const entry: PendingUserMessage = { ...input, id, state: 'unknown', at: clock.now() }
    let isStored: boolean | undefined
    const beforeSending = async () => {
      isStored = await within(pending.keep(entry), storingMs, clock)
      if (isStored) stored?.()
    }
    const safekeeping = isPlain && { beforeSending, taken: () => pending.retire(id) }
    const outcome = await pending.delivering(id, () => turns.run(input, { id, edit, ...safekeeping }))
    if (outcome === 'unknown' && isStored) {
      news.deliveryDue()
      return true
    }
    if (!this.#isHandedOver(id)) pending.retire(id)
    return outcome === 'taken'
  }

  /** The computer keeps it for another turn, so it stays in sight. */
  #isHandedOver = (id: string) =>
    this.parts.pending.snapshot().items.some((item) => item.id === id && item.state !== 'unknown')

  /** Begins a turn with the first message that waits on this phone. */
  async drain() {
    const { localQueue } = this.parts
    const entry = localQueue.begin()
    if (!entry) return
    const letGo = () => localQueue.letGo(entry.id)
    const hasLeft = isEmptied(entry) || (await this.#begin(inputOfEntry(entry), { stored: letGo }))
    if (hasLeft) letGo()
    else localQueue.giveBack(entry)
    this.parts.news.turnEnded()
  }

  /** Hands a message to the turn that runs, behind those that haven't arrived yet. */
  async deliver(
    input: UserInput,
    { keepIfNotStored = false } = {},
  ): Promise<'inserted' | 'local-queue' | 'not-stored'> {
    const { pending, localQueue, notices, clock, newId, news } = this.parts
    const isBehind = this.#isBehind
    news.skipsQuestion()
    const entry: PendingUserMessage = { ...input, id: newId(), state: 'unknown', at: clock.now() }
    const isStored = await pending.delivering(entry.id, async () => {
      if (!(await within(pending.keep(entry), storingMs, clock))) {
        pending.retire(entry.id)
        return false
      }
      if (!isBehind) await this.#bring(entry)
      return true
    })
    if (isStored) {
      if (isBehind) news.deliveryDue()
      else this.#delivered()
      return 'inserted'
    }
    if (!keepIfNotStored) return 'not-stored'
    notices.screen(tr(queuedInstead), 6000)
    localQueue.add(newId(), input)
    return 'local-queue'
  }

  /** Brings messages again whose fate is unknown, one after the other, asking first whether they arrived. */
  redeliver = () =>
    this.#inTurn(async () => {
      const { pending, isOpen } = this.parts
      if (!(await pending.load())) return
      const entries = pending.undelivered
      this.#isRedelivering = true
      for (const entry of entries) {
        if (!isOpen()) break
        const wasCutOff = !(await pending.delivering(entry.id, () => this.#bring(entry, { isRetry: true })))
        if (wasCutOff) break
      }
      this.#isRedelivering = false
      if (entries.length > 0) this.#delivered()
    })

  /** False when the link went away: then later messages have to wait too. */
  async #bring(entry: PendingUserMessage, { isRetry = false } = {}) {
    const { binding, pending, isOpen } = this.parts
    const delivered = await deliverPendingMessage(binding, entry, { isRetry, isWanted: isOpen })
    if (delivered === 'cut off') return false
    if (delivered === 'unanswerable') await this.#handBack(entry)
    else if (!delivered) pending.retire(entry.id)
    else if (delivered !== entry) await pending.update(delivered)
    return true
  }

  /** Nobody but the user can tell whether the message is still wanted, unless the history has it. */
  async #handBack(entry: PendingUserMessage) {
    const { history, pending, localQueue } = this.parts
    const hasArrived = await history.holds(entry.id)
    if (hasArrived === undefined) return
    if (!hasArrived) {
      localQueue.add(entry.id, inputOfEntry(entry))
      localQueue.hold()
    }
    pending.retire(entry.id)
  }

  #delivered() {
    const { isOpen, news } = this.parts
    if (!isOpen()) return
    news.hostQueueChanged()
    news.historyDue()
  }

  /** Earlier messages are still on their way, and later ones must not overtake them. */
  get #isBehind() {
    return this.#isRedelivering || this.parts.pending.undelivered.some(({ state }) => state === 'unknown')
  }

  /** Writes an earlier message anew; the computer drops it and everything after it. */
  async editAndResend(messageId: string, text: string) {
    const { transcript, run, pending, notices, turns, isOpen } = this.parts
    const find = () => {
      const { messages, userTurnsBefore } = transcript.window
      const place = messages.findIndex(({ id, role }) => id === messageId && role === 'user')
      const userTurn = userTurnsBefore + messages.slice(0, place).filter(({ role }) => role === 'user').length
      return { message: messages[place], userTurn }
    }
    const { message } = find()
    if (run.running || !message || !turns.areFoldersSaved()) return
    let images: ImagePart[]
    try {
      images = await Promise.all(imagesOf(message).map((image) => this.#withBytes(image)))
    } catch {
      // Sending it without them would delete them from the conversation.
      return notices.screen(tr('图片读取失败'))
    }
    const { userTurn } = find()
    if (!isOpen() || !find().message || (!text.trim() && images.length === 0)) return
    pending.retire(messageId)
    const inputSource = hasTranscriptionNote(text) ? 'audio' : 'typed'
    const input: UserInput = { text, inputSource, ...(images.length > 0 && { images }) }
    if (!(await this.#begin(input, { edit: { messageId, userTurn } }))) {
      this.#giveBack({ text, attachments: images.map((image) => ({ kind: 'image', image })) }, input)
    }
    this.parts.news.turnEnded()
  }

  async #withBytes(image: ImagePart): Promise<ImagePart> {
    if (image.dataBase64) return image
    const reply = await this.parts.binding.command('media.read', { path: image.source }, imageReadMs)
    const { mediaType = image.mediaType, dataBase64 } = isRecord(reply) ? reply : {}
    if (typeof dataBase64 !== 'string' || !dataBase64) throw new Error('empty image')
    return { ...image, mediaType: String(mediaType), dataBase64 }
  }

  /** Puts back what didn't leave; if the user wrote on meanwhile, it waits in the queue. */
  #giveBack(draft: DraftView, input: UserInput, reason?: string) {
    const { localQueue, notices, newId } = this.parts
    if (!this.parts.draft.restore(draft)) {
      localQueue.addFirst(newId(), input)
      localQueue.hold()
    } else if (reason) notices.composer(tr(reason))
  }
}

function inputOf({ text, quote, attachments }: DraftView): UserInput {
  const body = text.trim()
  const whole = quote ? formatQuotedText(quote, body) : body
  const images = attachments.flatMap((attachment) => (attachment.kind === 'image' ? [attachment.image] : []))
  return {
    text: whole,
    inputSource: hasTranscriptionNote(whole) ? 'audio' : 'typed',
    ...(images.length > 0 && { images }),
  }
}

const inputOfEntry = ({ text, images, imageRefs, audio, inputSource }: UserInput): UserInput => ({
  text,
  ...(images?.length && { images }),
  ...(imageRefs && { imageRefs }),
  ...(audio && { audio }),
  ...(inputSource && { inputSource }),
})
