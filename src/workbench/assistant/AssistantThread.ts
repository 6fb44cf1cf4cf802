import type { Clock } from '#platform/clock.ts'
import { aiConsentAccepted, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { definedFields } from '#shared/definedFields.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import type { AssistantAsk, AssistantReply } from '../records/assistant.ts'
import type { WorkbenchTranslate } from '../texts/workbenchTr.ts'
import {
  type AssistantQuestion,
  assistantAsk,
  assistantErrorText,
  cleanQuestion,
  isSuggested,
} from './askAssistant.ts'
import { type KeptThread, type KeptThreads, parseAssistantThreadsStore } from './KeptThreads.ts'
import { type AssistantMessage, assistantMessagesKept, joinMessages, messageId } from './messages.ts'
import { StagedImages } from './StagedImages.ts'

interface View {
  messages: readonly AssistantMessage[]
  /** What is being typed. */
  draft: string
  /** When the question was sent that waits for its answer. */
  startedAt: number | undefined
  /** Answers that came while nobody looked. */
  unreadCount: number
  /** The last question failed while nobody looked. */
  unreadError: boolean
}

interface Parts {
  scope: string
  workbenchId: string
  kept: KeptThreads
  clock: Clock
  /** Whether the same person is still signed in. */
  isCurrent: () => boolean
  /** Tells of what other windows of the app store. */
  watch: (onChange: (key: string | undefined, value: string | undefined) => void) => () => void
  onHidden: (action: () => void) => () => void
  ask: (ask: AssistantAsk, options: { signal: AbortSignal }) => Promise<AssistantReply | undefined>
  /** The assistant has changed something in the workbench, or may have. */
  onActions: () => void
  locale: () => string
  tr: WorkbenchTranslate
}

const draftRestsMs = 400
/** After that nobody waits for an answer any more. */
const longestWaitMs = 120_000

/** A conversation with the assistant, about one space of a group's workbench. */
export class AssistantThread extends Store<View> {
  /** They wait with what is being typed, also while somebody looks elsewhere. */
  readonly images = new StagedImages()
  #asking: { request: AbortController; question: Required<AssistantQuestion> } | undefined
  #visibleCount = 0
  #updatedAt: number
  #clears: number
  /** Cancels the writing that is due. */
  #writesLater: (() => void) | undefined
  #looksLater = () => {}

  constructor(private readonly parts: Parts) {
    const kept = parts.kept.read(parts.scope)
    super({
      messages: kept?.messages ?? [],
      draft: kept?.draft ?? '',
      startedAt: undefined,
      unreadCount: 0,
      unreadError: false,
    })
    this.#updatedAt = kept?.updatedAt ?? 0
    this.#clears = kept?.clears ?? 0
  }

  protected override whileHeard() {
    const { kept, onHidden, scope, watch } = this.parts
    this.#catchUp()
    this.#endLost()
    const stops = [
      watch((key, value) => {
        if (key === undefined || key === kept.key) this.#follow(parseAssistantThreadsStore(value).get(scope))
      }),
      onHidden(this.#writeDue),
    ]
    return () => {
      for (const stop of stops) stop()
      this.#looksLater()
      this.#writeDue()
    }
  }

  setDraft = (draft: string) => {
    if (draft === this.snapshot().draft) return
    this.#updatedAt = this.parts.clock.now()
    this.change({ draft })
    this.#writesLater ??= this.parts.clock.after(draftRestsMs, this.#write)
  }

  /** Whoever was asking about a space that is gone goes on here. */
  takeOver = (gone: AssistantThread) => {
    const drafts = [this, gone].map((thread) => thread.snapshot().draft)
    if (drafts[1]) this.setDraft(drafts.filter(Boolean).join('\n'))
    gone.setDraft('')
    const images = gone.images.uploads.take().map(({ item }) => item)
    if (images.length > 0) this.images.add(images)
  }

  /** Answers that come until the returned function is called are read at once. */
  show = () => {
    this.#visibleCount++
    this.change({ unreadCount: 0, unreadError: false })
    let isShown = true
    return () => {
      if (isShown) this.#visibleCount--
      isShown = false
    }
  }

  /** Whoever has seen the tasks knows whether it was done, and may ask for it again. */
  sawTasks = (failure: AssistantMessage) => {
    const { mayBeDone: _, ...known } = failure
    this.#replace(failure, known)
    this.#write()
  }

  /** Sends once more what has failed, and leaves alone what is being typed. */
  retry = async (failure: AssistantMessage): Promise<boolean> => {
    const { retryImages, retryQuestion = '', ...settled } = failure
    if (failure.mayBeDone) return false
    return this.#ask(() => {
      this.#replace(failure, settled)
      return { text: retryQuestion, ...(retryImages && { images: retryImages }) }
    })
  }

  /** Whether an answer came. What is being typed stays. */
  ask = (asked: AssistantQuestion): Promise<boolean> => this.#ask(() => asked)

  /** Asks what has been typed by now, with the pictures beside it. */
  send = (): Promise<boolean> => {
    const { draft: text } = this.snapshot()
    const uploads = this.images.uploads.rows()
    return this.#ask(() => {
      if (this.snapshot().draft === text) this.change({ draft: '' })
      return { text, images: this.images.send(uploads) }
    })
  }

  /** The question is taken from where it stands once it may go. */
  async #ask(take: () => AssistantQuestion): Promise<boolean> {
    if (!aiConsentAccepted() && !(await ensureAiConsent())) return false
    if (this.#asking) return false
    this.#catchUp()
    const question = cleanQuestion(take())
    if (!question) return false
    const asking = { request: new AbortController(), question }
    this.#asking = asking
    const { clock, locale, onActions, workbenchId } = this.parts
    const before = this.snapshot().messages
    const { images, text } = question
    const startedAt = clock.now()
    this.#add(
      {
        id: messageId('u', startedAt),
        role: 'user',
        text,
        at: startedAt,
        ...(images.length > 0 && { images }),
      },
      { startedAt, unreadError: false },
    )
    try {
      const ask = assistantAsk(question, before, { locale: locale(), workbenchId })
      const reply = await this.parts.ask(ask, { signal: asking.request.signal })
      if (!this.#isWanted(asking)) return false
      if (!reply) throw new Error()
      this.#asking = undefined
      this.#answered(reply)
      if (reply.actions.some(({ ok }) => ok)) onActions()
      return true
    } catch (error) {
      if (this.#isWanted(asking))
        this.#failed(
          question,
          assistantErrorText(error, this.parts.tr),
          isUncertain(error as { status?: number }),
        )
      return false
    }
  }

  /** The assistant may go on all the same: only the answer is given up. */
  stop = () => {
    const asking = this.#asking
    if (!asking) return
    this.#giveUp()
    this.#failed(asking.question, this.parts.tr('已停止'), true)
  }

  /** The app may have ended while a question waited, here or in another window. */
  #endLost = () => {
    const last = this.snapshot().messages.at(-1)
    if (this.#asking || last?.role !== 'user') return
    const { clock, tr } = this.parts
    const { at, images = [], text } = last
    const leftMs = at + longestWaitMs - clock.now()
    if (leftMs > 0) this.#looksLater = clock.after(leftMs, this.#endLost)
    else this.#failed({ images, text }, assistantErrorText(undefined, tr), true)
  }

  #giveUp() {
    const asking = this.#asking
    this.#asking = undefined
    this.change({ startedAt: undefined })
    asking?.request.abort()
  }

  /** Begins anew; what is being typed stays. */
  clear = () => {
    this.#updatedAt = this.parts.clock.now()
    this.#clears++
    this.change({ messages: [], unreadCount: 0, unreadError: false })
    this.#giveUp()
    this.#write()
  }

  #isWanted = (asking: object) => this.#asking === asking && this.parts.isCurrent()

  #answered({ actions, answer, generatedAt, modelLabel, snapshot }: AssistantReply) {
    const at = generatedAt || this.parts.clock.now()
    const message: AssistantMessage = definedFields({
      id: messageId('a', at),
      role: 'assistant',
      text: answer,
      at,
      modelLabel,
      snapshot,
      actions: actions.length > 0 ? actions : undefined,
    })
    const unreadCount = this.#visibleCount > 0 ? 0 : this.snapshot().unreadCount + 1
    this.#add(message, { startedAt: undefined, unreadCount, unreadError: false })
  }

  #failed(question: Required<AssistantQuestion>, why: string, isOpen: boolean) {
    this.#asking = undefined
    const at = this.parts.clock.now()
    const { images, text } = question
    const mayBeDone = isOpen && !isSuggested(question, this.parts.tr)
    const message: AssistantMessage = {
      id: messageId('e', at),
      role: 'assistant',
      text: why,
      at,
      error: true,
      retryQuestion: text,
      ...(images.length > 0 && { retryImages: images }),
      ...(mayBeDone && { mayBeDone }),
    }
    this.#add(message, { startedAt: undefined, unreadError: this.#visibleCount === 0 })
    if (mayBeDone) this.parts.onActions()
  }

  #replace(message: AssistantMessage, by: AssistantMessage) {
    this.#updatedAt = this.parts.clock.now()
    const { messages } = this.snapshot()
    this.change({ messages: messages.map((known) => (known.id === message.id ? by : known)) })
  }

  #add(message: AssistantMessage, changes: Partial<View>) {
    this.#updatedAt = this.parts.clock.now()
    const messages = [...this.snapshot().messages, message].slice(-assistantMessagesKept)
    this.change({ ...changes, messages })
    this.#write()
  }

  /** Nobody may have listened when another window stored something. */
  #catchUp() {
    const { kept, scope } = this.parts
    const stored = kept.read(scope)
    if (stored) this.#follow(stored)
  }

  /** Joins what another window has stored; without it nobody is signed in there any more. */
  #follow(stored: KeptThread | undefined) {
    if (!stored) {
      if (!this.#asking) this.change({ messages: [], unreadCount: 0, unreadError: false })
      return
    }
    const { clears = 0 } = stored
    if (clears < this.#clears) return
    if (clears > this.#clears) {
      // The question that waits was cleared, too.
      this.#clears = clears
      this.change({ messages: [], unreadCount: 0, unreadError: false })
      this.#giveUp()
    }
    const { draft, messages, unreadCount, unreadError } = this.snapshot()
    const isNewer = stored.updatedAt > this.#updatedAt
    const joined = isNewer ? joinMessages(stored.messages, messages) : joinMessages(messages, stored.messages)
    const last = joined.at(-1)
    const isNewReply =
      last?.role === 'assistant' && !messages.some(({ id }) => id === last.id) && this.#visibleCount === 0
    this.#updatedAt = Math.max(stored.updatedAt, this.#updatedAt)
    this.change({
      messages: joined,
      draft: draft || !isNewer ? draft : stored.draft,
      unreadCount: isNewReply && !last.error ? unreadCount + 1 : unreadCount,
      unreadError: isNewReply && last.error ? true : unreadError,
    })
  }

  #writeDue = () => {
    if (this.#writesLater) this.#write()
  }

  /** Never after the sign-out, which has deleted it all. */
  #write = () => {
    this.#writesLater?.()
    this.#writesLater = undefined
    const { isCurrent, kept, scope } = this.parts
    if (!isCurrent()) return
    this.#catchUp()
    const { draft, messages } = this.snapshot()
    kept.write(scope, { messages, draft, updatedAt: this.#updatedAt, clears: this.#clears })
  }
}
