import type { CachedTranscript, Proposal } from '#agent/mirror/TranscriptCache.ts'
import type { ChatWindow, TranscriptWindow } from '#agent/mirror/transcriptWindow.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'
import type { PendingUserMessage } from '../model.ts'
import { wordsOf } from '../sync/SentMessages.ts'
import { anchoredShownCount, mergeWindowPrefix, ResetFence, WindowFence } from './fences.ts'
import { extendShownTail } from './paging.ts'

export const transcriptPageSize = 40

export const emptyWindow: ChatWindow = { messages: [], msgOffset: 0, userTurnsBefore: 0 }

export interface TranscriptView extends ChatWindow {
  /** The session as it was last read, none before that. */
  record?: TranscriptWindow
  /** How many of the last messages are drawn. */
  shownCount: number
  /** There is something to draw, even if it is an empty conversation. */
  loaded: boolean
}

interface ShownProposal extends Proposal {
  /** The next answer of the computer says how it really went. */
  isSettled: boolean
}

export interface ApplyOptions {
  /** The loaded messages go, instead of staying in front of the new ones. */
  replace?: boolean
  /** The computer counts its changes anew, so what is known of the old count keeps nothing out. */
  startsOver?: boolean
  /** The phone's own copy, which no request stands behind. */
  isCopy?: boolean
}

/**
 * The transcript as the computer last confirmed it, and on top of it what the user just sent. Only what is
 * confirmed is kept, compared and written to the phone's copy.
 */
export class TranscriptStore extends Store<TranscriptView> {
  readonly windows = new WindowFence()
  readonly resets = new ResetFence()
  /** Since the conversation was opened, the computer has told how it stands. */
  hasAnswer = false
  /** The user reads further up, so the first shown message has to stay. */
  isReaderAway = false
  #window: ChatWindow
  #record: TranscriptWindow | undefined
  #proposals: readonly ShownProposal[] = []
  readonly #answers = new Listeners()

  constructor(
    private readonly sessionId: string,
    cached?: CachedTranscript,
  ) {
    const window = cached?.window ?? emptyWindow
    const arrived = cached?.arrived ?? []
    super({
      ...window,
      messages: withProposals(window.messages, arrived),
      ...(cached && { record: cached.record }),
      shownCount: cached?.shownCount ?? transcriptPageSize,
      loaded: Boolean(cached),
    })
    this.#window = window
    this.#record = cached?.record
    const knownIds = idsOf(window.messages)
    this.#proposals = arrived.map((proposal) => ({ knownIds, ...proposal, isSettled: false }))
  }

  /** The confirmed messages. */
  get window() {
    return this.#window
  }

  /** The last record with all of the messages that are loaded; none before the first. */
  get currentWindowRecord(): TranscriptWindow | undefined {
    return this.#record && { ...this.#record, ...this.#window }
  }

  /** What the computer has been sent, and hasn't confirmed yet. */
  get arrived(): readonly Proposal[] {
    return this.#proposals.filter(({ messages }) => !messages.some(({ isLeaving }) => isLeaving))
  }

  /** The confirmed messages without those that the user is writing anew. */
  get windowWithoutReplaced(): ChatWindow {
    const messages = this.#proposals.reduce(beforeReplaced, this.#window.messages)
    return messages === this.#window.messages ? this.#window : { ...this.#window, messages }
  }

  /** Where a message that leaves now comes to stand, so that it can be told later whether that was cleared away. */
  get end(): Pick<PendingUserMessage, 'after' | 'history'> {
    const recorded = new Set(this.#record?.messages?.map(({ id }) => id))
    // What a turn has only told of may still be written anew.
    const messages = this.#window.messages.filter(({ id }) => recorded.has(id))
    return {
      after: (messages.findLast(({ role }) => role === 'user') ?? messages.at(-1))?.id,
      history: this.hasAnswer || this.#record ? historyOf(this.#record) : undefined,
    }
  }

  /** Where a message comes to stand that takes the place of this one. */
  placeOf(messageId: string): Pick<PendingUserMessage, 'after' | 'history'> {
    const { messages } = this.#window
    const place = messages.findIndex(({ id }) => id === messageId)
    return { after: messages[place - 1]?.id, history: historyOf(this.#record) }
  }

  get revision() {
    return this.#record?.revision
  }

  /** Takes what the computer sent, unless something newer is known; answers whether it did. */
  applyTranscriptWindow(
    record: TranscriptWindow,
    generation: number,
    { replace = false, startsOver = false, isCopy = false }: ApplyOptions = {},
  ) {
    const { revision = 0, messages = [], msgOffset = 0, userTurnsBefore = 0 } = record
    if (startsOver && this.windows.isCurrent(generation)) this.#forgetRevisions()
    if (!this.resets.accepts(record.revision)) return false
    if (!isCopy && !this.windows.accept({ generation, revision })) return false

    const loaded = this.#window
    const incoming = { messages, msgOffset, userTurnsBefore }
    const known = this.#record?.storageGeneration
    const isRebuilt = Boolean(known && record.storageGeneration && known !== record.storageGeneration)
    const window = replace || isRebuilt ? incoming : mergeWindowPrefix(loaded, incoming)
    if (window === incoming && !replace && loaded.messages.length > 0 && loaded.msgOffset < msgOffset) {
      const cause = isRebuilt ? 'storage-generation' : 'unverified-tail'
      logWindow(`window replaced session=${this.sessionId.slice(0, 8)} cause=${cause}`, loaded, record)
    }
    this.resets.invalidate()
    this.#record = record
    this.#window = window
    if (!isCopy) {
      this.#proposals = this.#proposals.filter(
        (proposal) => !proposal.isSettled && !hasNewUserText(proposal, window.messages),
      )
    }
    const keepsFirst = !this.hasAnswer || this.isReaderAway
    const before = this.snapshot()
    const shownCount = anchoredShownCount(
      before.messages,
      before.shownCount,
      this.#shownMessages(),
      keepsFirst,
    )
    this.hasAnswer ||= !isCopy
    this.#show({ record, loaded: true, shownCount })
    if (!isCopy) this.#answers.tell()
    return true
  }

  /** Settles when the computer next tells how the transcript stands. */
  nextAnswer = () =>
    new Promise<void>((resolve) => {
      const stop = this.#answers.add(() => {
        stop()
        resolve()
      })
    })

  /** The computer said that nothing has changed. */
  confirm() {
    this.hasAnswer = true
    this.#answers.tell()
    this.#propose(this.#proposals.filter(({ isSettled }) => !isSettled))
  }

  /** The computer gave the session another name. */
  rename(title: string) {
    if (!this.#record) return
    this.#record = { ...this.#record, title }
    this.change({ record: this.#record })
  }

  /** Nothing is known, but the wait for it is over. */
  markLoaded() {
    this.change({ loaded: true })
  }

  /** The messages that a cut has left. */
  reset(window: ChatWindow) {
    this.hasAnswer = true
    this.#window = window
    this.#record = this.#record && { ...this.#record, revision: undefined }
    this.#show()
  }

  /** The computer has no such session any more; another one under its id counts its changes anew. */
  forget() {
    this.hasAnswer = true
    this.#forgetRevisions()
    this.#window = emptyWindow
    this.#record = undefined
    this.#proposals = []
    this.#show({ record: undefined })
  }

  #forgetRevisions() {
    this.windows.appliedRevision = -1
    this.resets.floor = -1
  }

  /** Puts an older page in front of what is loaded, and shows so many messages more. */
  prepend(page: ChatWindow, more: number) {
    this.resets.invalidate()
    this.#window = { ...page, messages: [...page.messages, ...this.#window.messages] }
    const { shownCount } = this.snapshot()
    this.#show({ shownCount: extendShownTail(this.#shownMessages(), shownCount, more) })
  }

  reveal(shownCount: number) {
    this.change({ shownCount })
  }

  /** Shows what the user sent before the conversation was opened, and what the computer works on by now. */
  proposeEarlier(message: SessionMessage & { createdAt: number }) {
    const before = this.#window.messages.filter(({ createdAt = 0 }) => createdAt <= message.createdAt)
    this.propose({ messages: [message], knownIds: idsOf(before) })
  }

  /** Shows what the user sent, until the computer has it. */
  propose(proposal: Proposal) {
    const isWindowKnown = this.hasAnswer || proposal.replaces !== undefined
    const known = isWindowKnown && { knownIds: idsOf(this.#window.messages) }
    this.#propose([...this.#proposals, { ...known, ...proposal, isSettled: false }])
  }

  /** The turn is over, or nothing runs at all: the next answer of the computer takes the place of what was shown. */
  settle(messageId?: string) {
    this.#propose(
      this.#proposals.map((proposal) =>
        messageId === undefined || holds(proposal, messageId) ? { ...proposal, isSettled: true } : proposal,
      ),
    )
  }

  /** The message was not sent after all, or goes another way. */
  withdraw(messageId: string) {
    this.#propose(this.#proposals.filter((proposal) => !holds(proposal, messageId)))
  }

  /** Lets the stream of a turn change the messages it speaks of; the same list stands for no change. */
  revise(revision: (messages: readonly SessionMessage[]) => readonly SessionMessage[]) {
    const messages = revision(this.#window.messages)
    const proposals = this.#proposals.map((proposal) => {
      const revised = revision(proposal.messages)
      return revised === proposal.messages ? proposal : { ...proposal, messages: revised }
    })
    const isSame = proposals.every((proposal, i) => proposal === this.#proposals[i])
    if (messages === this.#window.messages && isSame) return
    this.#window = { ...this.#window, messages }
    this.#proposals = proposals
    this.#show()
  }

  has = (messageId: string) => this.snapshot().messages.some(({ id }) => id === messageId)

  #propose(proposals: readonly ShownProposal[]) {
    if (proposals.length === 0 && this.#proposals.length === 0) return
    this.#proposals = proposals
    this.#show()
  }

  #shownMessages = () => withProposals(this.#window.messages, this.#proposals)

  #show(changes: Partial<TranscriptView> = {}) {
    this.change({ ...this.#window, messages: this.#shownMessages(), ...changes })
  }
}

/** Tells one history from the next; older computers only count its changes. */
export const historyOf = (record?: TranscriptWindow) =>
  record?.storageGeneration ?? String(record?.revision ?? '')

const idsOf = (messages: readonly SessionMessage[]) => new Set(messages.map(({ id }) => id))

const holds = ({ messages }: Proposal, messageId: string) => messages.some(({ id }) => id === messageId)

function hasNewUserText(
  { messages: proposed, knownIds }: ShownProposal,
  messages: readonly SessionMessage[],
) {
  const news = knownIds ? messages.slice(messages.findLastIndex(({ id }) => knownIds.has(id)) + 1) : []
  return proposed.some(
    (sent) =>
      messages.some((message) => message.id === sent.id || isSameRecording(message, sent)) ||
      news.some((message) => message.role === 'user' && saysSame(message, sent)),
  )
}

/** What was spoken is put into words on its way, so a recording is known by its file. */
function saysSame(message: SessionMessage, sent: SessionMessage) {
  const recording = recordingOf(sent)
  return recording
    ? recordingOf(message) === recording
    : wordsOf(visibleText(message)) === wordsOf(visibleText(sent))
}

const isSameRecording = (one: SessionMessage, other: SessionMessage) =>
  recordingOf(one) !== undefined && recordingOf(one) === recordingOf(other)

const recordingOf = ({ content }: SessionMessage) => content.find((part) => part.type === 'audio')?.source

function beforeReplaced(messages: readonly SessionMessage[], { replaces }: Proposal) {
  const place = replaces ? messages.findIndex(({ id }) => id === replaces) : -1
  return place < 0 ? messages : messages.slice(0, place)
}

function withProposals(confirmed: readonly SessionMessage[], proposals: readonly Proposal[]) {
  return proposals.reduce((messages, proposal) => {
    const kept = beforeReplaced(messages, proposal)
    const missing = proposal.messages.filter(({ id }) => !kept.some((message) => message.id === id))
    if (missing.length === 0) return kept
    const place = placeOf(proposal, kept)
    return [...kept.slice(0, place), ...missing, ...kept.slice(place)]
  }, confirmed)
}

/** A computer may show what a turn has done before it shows the message that began it. */
function placeOf({ messages: [sent], knownIds }: Proposal, messages: readonly SessionMessage[]) {
  const sentAt = sent?.createdAt ?? Number.POSITIVE_INFINITY
  return messages.findLastIndex(({ id, createdAt = 0 }) => knownIds?.has(id) || createdAt <= sentAt) + 1
}

/** A line about a window that took the place of another, with where each begins and how long it is. */
export function logWindow(text: string, loaded: ChatWindow, record: TranscriptWindow) {
  const { messages = [], msgOffset = 0, msgTotal = '?' } = record
  console.info(
    `[chat-sync] ${text} loaded=${loaded.msgOffset}+${loaded.messages.length} incoming=${msgOffset}+${messages.length} total=${msgTotal}`,
  )
}
