/*
 * Takes a message out of the composer, shows it in the chat straight away and posts it when its
 * turn comes. Until the relay has it, the letter is held in a list in memory and noted in storage.
 * The note gains the number of equal messages the chat held before the post, so a higher count
 * later on tells of an arrival that had no answer. A letter that fails takes those behind it in
 * the same chat back to the composer. Loaded chats are held against the notes too, and a send
 * waits for that before it reads its text.
 */
import { tr } from '#i18n/locale.ts'
import { maxImagesPerMessage } from '#media/picker/options/sizeChecks.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { type ComposerDraft, type DraftView, isEmptyDraft } from '../chat/sending/ComposerDraft.ts'
import type { HostedChatApi } from './HostedChatApi.ts'
import { ChatApiError, hasStatus, mayBeDone } from './hostedChatRequest.ts'
import { type Chat, isSameChat, type OpenChat } from './OpenChat.ts'
import type { TopChatMessage, TopChatSession } from './records.ts'
import {
  copiesIn,
  isSameLetter,
  type LetterContent,
  type LetterMarks,
  pictureMark,
  SentLetters,
} from './SentLetters.ts'
import type { TopChatDrafts } from './TopChatDrafts.ts'
import { localId } from './TopChatReply.ts'

export interface SenderParts {
  account: string
  api: HostedChatApi
  drafts: TopChatDrafts
  storage: KeyValueStore
  now: () => number
  isSignedIn: () => boolean
  /** Whether the user agrees to the use of AI, asking if need be. */
  consents: () => Promise<boolean>
  /** The model that answers; where there is none yet, the list is asked for. */
  model: () => string
  /** Runs what changes chats at the relay one after the other. */
  inTurn: <T>(task: () => Promise<T>) => Promise<T>
}

/** One message on its way. */
interface Letter extends LetterContent, LetterMarks {
  chat: Chat
  message: TopChatMessage
  model: string
  /** A reply was being written when the user sent it. */
  wasRunning: boolean
  composer: ComposerDraft
  taken: DraftView
}

/** Brings messages to the relay, in their order and once each. What doesn't arrive is in the composer again. */
export class TopChatSender {
  readonly #sent: SentLetters
  /** Puts the composers right, one letter after the other. */
  readonly #settling = oneAfterAnother()
  /**
   * Letters from the press until they arrive or go back. Being in here is what lets `#deliver`
   * post a letter, and what keeps `#compare` from judging its note too early.
   */
  #leaving: readonly Letter[] = []

  constructor(
    private readonly open: OpenChat,
    private readonly parts: SenderParts,
  ) {
    const { account, drafts, storage } = parts
    this.#sent = new SentLetters(account, storage)
    // The app was closed before these had a chat.
    for (const { id, text } of this.#sent.in(undefined)) {
      drafts.add(undefined, { text, attachments: [] })
      this.#sent.remove(id)
    }
    open.onLoaded(this.#compare)
  }

  sendTopChatMessage = async () => {
    const { open, parts } = this
    const { chat } = open
    const { composer } = open.snapshot()
    if (!parts.isSignedIn()) return open.tell(tr('请先登录中继账号'))
    const written = composer.snapshot()
    // A departure that is set means an earlier press is still waiting, so a second one does
    // nothing. Pictures in preparation let an otherwise empty composer pass, since `#mayLeave`
    // waits for them.
    if (written.departure || (composer.isEmpty && !composer.isPreparing)) return
    const model = parts.model()
    if (!model) return open.tell(tr('模型列表还没加载好,请稍候再发送。'), true)
    composer.depart({ written })
    const mayLeave = await this.#mayLeave(chat, composer)
    // Of what came back earlier only what never arrived leaves again.
    const { text } = composer.snapshot().departure!.written
    // The mark goes before the checks below, or a press that ends in one of them would block the
    // next. Emptiness is tested anew, as settling may have changed the text during the wait.
    composer.depart()
    const isEmpty = composer.isEmpty || isEmptyDraft({ ...composer.snapshot(), text })
    if (!mayLeave || !open.isInSight(chat) || isEmpty) return
    if (composer.snapshot().attachments.length > maxImagesPerMessage) {
      return open.note(tr('一条消息最多 5 张图片,请分批发送'))
    }
    await this.#send(chat, composer, { ...written, text }, model)
  }

  async #mayLeave(chat: Chat, composer: ComposerDraft) {
    const isAllowed = await this.parts.consents().catch((error) => this.open.fail(error, chat))
    return isAllowed && (await composer.picturesArrive()) && this.#isSorted(chat)
  }

  /** An earlier message without an answer may have arrived, and then it mustn't leave again with the rest. */
  async #isSorted(chat: Chat): Promise<boolean> {
    const { id } = chat
    if (!id || !this.#sent.in(id).some(({ isBack }) => isBack)) return true
    try {
      await this.open.loadTopChatSession(id)
      // Loading has queued the settling of this chat's notes through `#compare`; this empty task
      // ends after them, so the caller reads a settled text.
      await this.#settling(async () => {})
      return true
    } catch (error) {
      if (hasStatus(error, 404)) this.open.vanished(id)
      else this.open.fail(error, chat)
      return false
    }
  }

  async #send(chat: Chat, composer: ComposerDraft, written: DraftView, model: string) {
    const { open, parts } = this
    const taken = composer.take(written)
    const text = taken.text.trim()
    const images = taken.attachments.map(({ image }) => image)
    const message: TopChatMessage = {
      id: localId(),
      role: 'user',
      createdAt: parts.now(),
      content: [...(text ? [{ type: 'text', text } as const] : []), ...images],
    }
    // Read before `isRunning` is set below; otherwise `#takeBack` would take the new state for an
    // older reply and leave the chat running after a failure.
    const wasRunning = open.snapshot().isRunning
    const pictures = images.map(pictureMark)
    const content = { text, pictures, images: images.length }
    const letter = { ...content, chat, message, model, wasRunning, composer, taken }
    this.#leaving = [...this.#leaving, letter]
    this.#note(letter)
    if (!wasRunning) open.reply.clear()
    open.show({ error: undefined, banner: undefined, isRunning: true })
    open.addLeaving(message)
    await this.parts.inTurn(() => this.#deliver(letter))
  }

  async #deliver(letter: Letter) {
    // It went back to the composer with the one before it.
    if (!this.#leaving.includes(letter)) return
    const { open } = this
    const { chat, composer, message, taken } = letter
    try {
      const id = chat.id ?? (await this.#create(chat))
      const outcome = await this.#post(id, letter)
      // Off the list first, so that a failure further down can't put this text into the composer
      // though the relay has it.
      this.#leaving = this.#leaving.filter((other) => other !== letter)
      this.#sent.remove(message.id)
      composer.letGo(taken)
      if (outcome === 'started') open.begun(id, message.id)
      else {
        open.removeLeaving(chat, message.id)
        if (outcome !== 'arrived') this.#showQueued(letter, outcome.queued)
        const session = await open.loadTopChatSession(id, !open.reply.line).catch(() => undefined)
        // A browser repeats a request by itself when the line breaks before its answer.
        const isTwice = outcome !== 'arrived' && session && copiesIn(session, letter) > outcome.before + 1
        // With `before` at 1, one send makes 2 copies; 3 mean the request went through twice, and
        // the queued one is taken out. If that fails, it stays.
        if (isTwice && outcome.queued) await this.parts.api.deleteQueued(id, outcome.queued).catch(() => {})
      }
    } catch (error) {
      this.#takeBack(letter, error)
    }
    void open.loadTopChatSessions()
  }

  async #create(chat: Chat): Promise<string> {
    const { api } = this.parts
    // Taken before the request, as this list tells a new chat from the old ones. With a and b
    // known, and a, b and an untitled c in the relay's list, c is taken for the one just made.
    // Without a known list the error stands.
    const { sessions } = this.open.snapshot()
    const id = await api.create().catch(async (error) => {
      if (!mayBeDone(error) || !sessions) throw error
      const rows = await api.sessions()
      const made = rows.find((row) => !row.title && !sessions.some((known) => known.id === row.id))
      if (!made) throw error
      return made.id
    })
    if (!id) throw new ChatApiError(0, tr('服务器未返回会话编号'))
    this.open.named(chat, id)
    return id
  }

  async #post(
    id: string,
    letter: Letter,
  ): Promise<'arrived' | 'started' | { queued: string; before: number }> {
    const { api } = this.parts
    const before = await this.#copiesBefore(id, letter)
    if (before === 'arrived') return before
    this.#note(letter, before)
    const { model, taken, text } = letter
    const images = taken.attachments.map(({ image: { dataBase64, mediaType } }) => {
      return { type: 'image', mediaType, dataBase64 } as const
    })
    try {
      const { queued } = await api.send(id, { text, images, model })
      return queued === undefined ? 'started' : { queued, before }
    } catch (error) {
      const isOpen = mayBeDone(error) || hasStatus(error, 409)
      const session = isOpen ? await api.session(id).catch(() => undefined) : undefined
      // With 2 copies before and 3 now, it has arrived in spite of the error. If the chat can't be
      // read, the first error goes on.
      if (session && copiesIn(session, letter) > before) return 'arrived'
      throw error
    }
  }

  /** How often the chat has the same already, or that an earlier try has arrived after all. */
  async #copiesBefore(id: string, letter: Letter): Promise<number | 'arrived'> {
    const tried = this.#sent.in(id).filter(({ isBack }) => isBack)
    const known = tried.length > 0 ? undefined : this.open.copiesIn(letter.chat, letter)
    if (known !== undefined) return known
    const copies = copiesIn((await this.parts.api.session(id)) ?? noSession, letter)
    // Removed after the chat was read, so that a failed read leaves the notes in place for the
    // next try.
    this.#sent.remove(...tried.map((earlier) => earlier.id))
    const earlier = tried.find((one) => isSameLetter(one, letter))
    // If the earlier try noted 1 copy, 2 now mean that it arrived and nothing is posted; 1 is
    // returned as the count for the new post.
    return earlier?.before !== undefined && copies > earlier.before ? 'arrived' : copies
  }

  /**
   * Called twice for a letter: first without `before`, then with it just ahead of the post, so the
   * count outlasts a closed app. A note that lacks it is of a letter not yet posted, and
   * `#compare` takes that as not arrived.
   */
  #note({ chat, images, message, pictures, text }: Letter, before?: number, isBack = false) {
    this.#sent.put({
      id: message.id,
      text,
      images,
      pictures,
      ...(chat.id && { chat: chat.id }),
      ...(before !== undefined && { before }),
      ...(isBack && { isBack }),
    })
  }

  #showQueued({ chat, images, model, text }: Letter, id: string) {
    const { queued } = this.open.snapshot()
    if (!this.open.isInSight(chat) || queued.some((entry) => entry.id === id)) return
    const entry = { id: id || `q${localId()}`, text, imageCount: images, model, createdAt: this.parts.now() }
    this.open.show({ queued: [...queued, entry] })
  }

  /** It didn't arrive; neither shall those that the user has written after it. */
  #takeBack(failed: Letter, error: unknown) {
    const { open } = this
    const { chat, wasRunning } = failed
    // If A has arrived and B fails while C waits in the same chat, B and C go back. C's turn still
    // comes, but `#deliver` finds it off the list and posts nothing.
    const back = this.#leaving.filter((letter) => isSameChat(letter.chat, chat))
    this.#leaving = this.#leaving.filter((letter) => !back.includes(letter))
    // Whoever signs in again finds it.
    if (!this.parts.isSignedIn()) return
    for (const { message } of back) open.removeLeaving(chat, message.id)
    if (open.isDeleted(chat)) return this.#forget(back)
    this.#giveBack(back)
    // Read before the notes are removed. Those behind the failed letter weren't posted, so its
    // note alone may return, marked as back, for a later load to decide whether it arrived.
    const tried = this.#sent.in(chat.id).find(({ id }) => id === failed.message.id)
    this.#sent.remove(...back.map(({ message }) => message.id))
    if (mayBeDone(error) && tried?.before !== undefined) this.#sent.put({ ...tried, isBack: true })
    if (chat.id && hasStatus(error, 404)) return open.vanished(chat.id)
    if (!open.isInSight(chat)) return open.fail(error, chat)
    if (!wasRunning) {
      open.reply.clear()
      open.show({ isRunning: false })
    }
    if (!hasStatus(error, 409) || !chat.id) return open.fail(error)
    open.show({ banner: tr('上一轮还在生成,已为你接上直播;等它完成后再发送。') })
    if (!open.reply.line) void open.loadTopChatSession(chat.id).catch(() => {})
  }

  #giveBack(letters: readonly Letter[]) {
    const text = letters.map((letter) => letter.taken.text).join('\n')
    const attachments = letters.flatMap(({ taken }) => taken.attachments)
    // The letters are of one chat, so the first one's id serves for them together, and their texts
    // become one draft, joined by line breaks.
    this.parts.drafts.add(letters[0]?.chat.id, { text, attachments })
    for (const { composer, taken } of letters) composer.letGo(taken)
  }

  #forget(letters: readonly Letter[]) {
    this.#sent.remove(...letters.map(({ message }) => message.id))
    for (const { composer, taken } of letters) composer.letGo(taken)
  }

  /** Finds out what became of letters that had no answer, some before the app was started anew. */
  #compare = (session: TopChatSession) => {
    const isLeaving = (id: string) => this.#leaving.some(({ message }) => message.id === id)
    for (const letter of this.#sent.in(session.id).filter(({ id }) => !isLeaving(id))) {
      // A missing `before` becomes infinity, which no count exceeds, so the letter counts as not
      // arrived. With `before` at 1, 2 copies mean arrival.
      const { before = Number.POSITIVE_INFINITY, id, isBack } = letter
      const hasArrived = copiesIn(session, letter) > before
      // It is back already and the chat still lacks it, so there is nothing new to settle.
      if (isBack && !hasArrived) continue
      if (hasArrived) this.#sent.remove(id)
      else this.#sent.put({ ...letter, isBack: true })
      void this.#settling(() => this.parts.drafts.settle(session.id, letter, hasArrived))
    }
  }
}

/**
 * Used where the relay gives no session: it holds no messages, so no copies are found in it.
 */
const noSession: TopChatSession = { id: '', messages: [], queued: [], running: false }
