import type { LeanBlockSource } from '#agent/render/contexts.ts'
import type { OpenAsks, QuestionAnswer } from '#attention/answer/asks.ts'
import { tr } from '#i18n/locale.ts'
import type { MeetingRecorder } from '#media/audio/meeting/MeetingRecorder.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import type { MessageEdits } from '../render/message/own/messageEdits.ts'
import { NewSession } from '../sessions/list/NewSession.ts'
import { type ChatController, ConversationBinding, type ConversationPlace } from './ConversationBinding.ts'
import { ConversationFlow } from './ConversationFlow.ts'
import { ConversationNotices } from './ConversationNotices.ts'
import { ConversationWatch } from './ConversationWatch.ts'
import { noteUnfinished, unfinishedAt, unfinishedKey } from './left/unfinished.ts'
import { type NextFrame, RunIntake } from './run/RunIntake.ts'
import { type RunOwner, RunStore } from './run/RunStore.ts'
import { RunSpeedTracker } from './run/speedMeter.ts'
import type { ComposerDraft } from './sending/ComposerDraft.ts'
import type { DraftPictures } from './sending/enclosures/DraftPictures.ts'
import type { VoiceMessage } from './sending/enclosures/VoiceMessage.ts'
import type { HostQueue } from './sending/HostQueue.ts'
import type { LocalQueue } from './sending/LocalQueue.ts'
import { Outgoing } from './sending/Outgoing.ts'
import type { PendingInsertStore } from './sending/PendingInsertStore.ts'
import type { ColleaguePlace } from './session/ColleaguePlace.ts'
import { ConversationActions } from './session/ConversationActions.ts'
import type { FusionSettings } from './session/FusionSettings.ts'
import type { HostCapabilities } from './session/HostCapabilities.ts'
import type { ModelChoice } from './session/ModelChoice.ts'
import type { PhoneThinking } from './session/PhoneThinking.ts'
import { givenIn, RequestAnswers } from './session/RequestAnswers.ts'
import { SessionSettings } from './session/SessionSettings.ts'
import { reviewPrompt, slashCommandsOf } from './session/slashCommands.ts'
import { appSurroundings, type ConversationSurroundings } from './surroundings.ts'
import { ConversationHistory } from './sync/ConversationHistory.ts'
import type { HistoryPager } from './sync/HistoryPager.ts'
import type { HistorySync } from './sync/HistorySync.ts'
import type { ArchiveStore } from './transcript/ArchiveStore.ts'
import type { TranscriptStore } from './transcript/TranscriptStore.ts'

const unseenFrameMs = 250

export interface ConversationOptions extends ConversationPlace {
  /** The working folder until the computer tells it. */
  initialCwd?: string
}

/** Something that the user asked for by typing, and that only the screen can do. */
export type ScreenRequest = 'add-image' | 'choose-model' | 'new-chat'

/**
 * One conversation with an assistant, without its screen. The stores own what is shown; this alone hears what
 * happens to them and decides what comes next.
 */
export class ConversationCoordinator {
  readonly binding: ConversationBinding
  /** The turn that goes on, the output of those before it, and what the assistant asks. */
  readonly run = new RunStore()
  readonly speed = new RunSpeedTracker()
  readonly notices: ConversationNotices

  /** The messages, with what the user just sent. */
  readonly transcript: TranscriptStore
  readonly archive: ArchiveStore
  /** Whether the transcript is up to date. */
  readonly sync: HistorySync
  /** Older messages; `onBeforePrepend` tells when some are about to come in above. */
  readonly pager: HistoryPager
  /** What the computer left out of the transcript until somebody looks. */
  readonly leanBlocks: LeanBlockSource

  readonly draft: ComposerDraft
  /** Puts pictures into the draft. */
  readonly pictures: DraftPictures
  /** A recording that waits to be sent. */
  readonly voice: VoiceMessage
  readonly meeting: MeetingRecorder
  /** Messages that are being written anew. */
  readonly edits: MessageEdits
  /** Messages on their way. */
  readonly pending: PendingInsertStore
  /** Messages that wait on this phone, and on the computer. */
  readonly localQueue: LocalQueue
  readonly hostQueue: HostQueue

  readonly capabilities: HostCapabilities
  readonly models: ModelChoice
  readonly fusion: FusionSettings
  readonly phoneThinking: PhoneThinking
  readonly colleague: ColleaguePlace
  readonly actions: ConversationActions
  /** What the user says to what the assistant waits for. */
  readonly answers: RequestAnswers

  readonly #sent = new Listeners()
  readonly #replied = new Listeners<[text: string]>()
  readonly #screenRequest = new Listeners<[ScreenRequest]>()
  readonly #unseen = new Listeners()
  /** Calls back when the list should go to its end: the user sent something. */
  readonly onSent = this.#sent.add
  /** Calls back with each message that the assistant has finished. */
  readonly onReply = this.#replied.add
  readonly onScreenRequest = this.#screenRequest.add
  /** Calls back in place of a message that would refuse what the user hasn't seen yet. */
  readonly whileUnseen = this.#unseen.add

  readonly #around: ConversationSurroundings
  readonly #history: ConversationHistory
  readonly #settings: SessionSettings
  readonly #outgoing: Outgoing
  readonly #flow: ConversationFlow
  readonly #watch: ConversationWatch
  readonly #initialCwd: string

  #isOpen = false
  #begin = () => {}
  readonly #hasBegun = new Promise<void>((resolve) => {
    this.#begin = resolve
  })
  #isShown: boolean
  #isRestoring = false
  /** What the phone remembers of it while it isn't finished. */
  #noted: string | undefined
  /** Whoever begins a new conversation gets another one from now on. */
  #hasFirstMessage = false

  constructor(
    ctl: ChatController,
    { initialCwd = '', ...place }: ConversationOptions,
    around: Partial<ConversationSurroundings> = {},
  ) {
    this.#around = { ...appSurroundings, ...around }
    this.#initialCwd = initialCwd
    this.#isShown = !this.#around.isUnseen
    const { clock, storage, mirror, rosterFor } = this.#around
    const binding = new ConversationBinding(ctl, place, storage)
    const notices = new ConversationNotices(clock, () => this.isInSight)
    this.binding = binding
    this.notices = notices
    const { run } = this
    const common = {
      binding,
      run,
      notices,
      clock,
      isOpen: () => this.#isOpen,
      intake: this.#intake,
      cwd: () => this.cwd,
    }

    const history = new ConversationHistory({
      ...common,
      mirror,
      complain: notices.run.bind(notices),
      colleague: { isGone: () => this.colleague.isGone() },
      takesDeltas: () => this.capabilities.takesDeltas(),
    })
    const { transcript, liveCopy, sync, pager } = history
    this.#history = history
    this.transcript = transcript
    this.archive = history.archive
    this.sync = sync
    this.pager = pager
    this.leanBlocks = history.leanBlocks

    const settings = new SessionSettings({ ...common, transcript, rosterFor })
    this.#settings = settings
    this.capabilities = settings.capabilities
    this.models = settings.models
    this.fusion = settings.fusion
    this.phoneThinking = settings.phoneThinking
    this.colleague = settings.colleague

    const outgoing = new Outgoing({
      ...common,
      history,
      capabilities: settings.capabilities,
      around: this.#around,
      isInSight: () => this.isInSight,
      routeState: this.#routeState,
      showsUnseen: this.#showsUnseen,
      stop: () => this.actions.stopRun({ holdQueue: false }),
      news: {
        due: (what) => this.#flow.due(what),
        restQueue: (ms) => this.#flow.restQueue(ms),
        sent: () => this.#sent.tell(),
        skipsQuestion: (questionId) => void this.answers.answerQuestion(questionId, { selected: [] }),
        begunAfterStop: (runId) => void this.actions.abort(runId, this.localQueue.snapshot().held),
      },
    })
    const { draft, edits, pending, localQueue, hostQueue, turns, sender, courier } = outgoing
    this.#outgoing = outgoing
    this.draft = draft
    this.pictures = outgoing.pictures
    this.voice = outgoing.voice
    this.meeting = outgoing.meeting
    this.edits = edits
    this.pending = pending
    this.localQueue = localQueue
    this.hostQueue = hostQueue
    if (unfinishedAt(storage, binding.account, binding)?.isHeld) localQueue.hold()

    const stores = { ...common, transcript, liveCopy, sync, pager, edits, pending, localQueue, hostQueue }
    const answers = new RequestAnswers(common, givenIn(binding))
    this.answers = answers
    const actions = new ConversationActions({
      ...stores,
      answers,
      storage: this.#around.storage,
      news: {
        historyDue: () => {
          if (this.#isOpen) this.#noteUnfinished()
          this.#flow.due({ history: true })
        },
        queueDue: () => this.#flow.due({ queue: true }),
      },
    })
    this.actions = actions
    this.#flow = new ConversationFlow({
      ...stores,
      history: history.onComputer,
      turns,
      sender,
      courier,
      queues: outgoing.queues,
      actions,
      colleague: settings.colleague,
    })
    this.#watch = new ConversationWatch({
      ...this.#around,
      ...stores,
      history: history.onComputer,
      models: settings.models,
      actions,
      flow: this.#flow,
      isShown: () => this.#isShown,
      refreshHostQueue: outgoing.refreshHostQueue,
    })
  }

  /** Opens the conversation; the answer closes it. It may be opened again. */
  start(): () => void {
    this.#isOpen = true
    if (this.isInSight) this.notices.seen()
    this.#begin()
    const stops = [
      this.#watch.start(),
      this.#history.start(),
      this.#settings.start(),
      this.#outgoing.start(),
      this.pending.subscribe(this.#noteProgress),
      this.draft.subscribe(this.#noteProgress),
      this.localQueue.subscribe(this.#noteProgress),
      this.edits.subscribe(this.#noteProgress),
      this.#around.onStorageChange(this.#noteAgain),
    ]
    this.#noteUnfinished()
    this.#flow.due({ history: true, deliveries: true })
    return () => {
      this.#isOpen = false
      this.run.release()
      this.notices.dispose()
      for (const stop of stops) stop()
      this.#noteUnfinished()
    }
  }

  get isOpen() {
    return this.#isOpen
  }

  get isInSight() {
    return this.#isOpen && this.#isShown
  }

  /** The computer has yet to hear something that the user wrote or ordered here. */
  get isUnfinished() {
    const { cancels, isCorrecting } = this.#outgoing.queues
    return this.#isSending || this.actions.stops.any || cancels.any || isCorrecting
  }

  get #isSending() {
    const isUnknown = this.pending.snapshot().items.some(({ state }) => state === 'unknown')
    const isUnsent = isUnknown || this.pending.isKeeping || this.localQueue.isDue(this.edits.has)
    const isDeparting = this.draft.snapshot().departure !== undefined
    return isUnsent || isDeparting || this.#outgoing.turns.isBeginning
  }

  /** Between two stores a message is in neither for a moment: another window mustn't take it for left. */
  #noteProgress = () => {
    if (this.isUnfinished) this.#noteUnfinished()
    else this.#around.clock.after(0, this.#noteUnfinished)
  }

  #noteFirstMessage() {
    const { binding, transcript, run } = this
    const isThere = this.#isSending || run.running || transcript.currentWindowRecord !== undefined
    if (!binding.isNew || isThere === this.#hasFirstMessage) return
    this.#hasFirstMessage = isThere
    new NewSession(binding.account, binding.host, this.#around.storage).note(binding.id, isThere)
  }

  #noteUnfinished = () => {
    this.#noteFirstMessage()
    const { isUnfinished, binding, cwd } = this
    const { storage, windows } = this.#around
    const { id, host, world, account } = binding
    const isNew = binding.isNew && !this.transcript.currentWindowRecord
    const isHeld = this.localQueue.snapshot().held
    const window = this.#isOpen ? windows.own : undefined
    const place = { id, host, world, isNew, initialCwd: cwd, isHeld, window }
    const noted = isUnfinished ? JSON.stringify(place) : undefined
    if (noted === this.#noted) return
    this.#noted = noted
    noteUnfinished(storage, account, place, isUnfinished)
  }

  /** Another window that is done takes the note away for both. */
  #noteAgain = (key: string | undefined) => {
    const { account } = this.binding
    if (key !== unfinishedKey(account) || unfinishedAt(this.#around.storage, account, this.binding)) return
    this.#noted = undefined
    this.#noteUnfinished()
  }

  // What the user does

  /** Sends what the composer holds, once the conversation is open, if it isn't yet. */
  async send() {
    await this.#hasBegun
    const command = await this.#outgoing.send()
    if (command) await this.runSlashCommand(command)
  }

  sendVoiceDraft = () => this.#outgoing.sendVoiceDraft()

  async stop(options?: { holdQueue?: boolean }) {
    const stopped = this.actions.stopRun(options)
    this.#noteUnfinished()
    return await stopped
  }

  quote = (quote?: Quote) => this.draft.quote(quote)

  /** Writes an earlier message anew; everything after it goes. */
  editAndResend = (messageId: string, text: string) => this.#outgoing.sender.editAndResend(messageId, text)

  /** Lets the assistant go on where the way to its model broke off. */
  continueAfterUpstreamError = () => this.#outgoing.say('continue')

  loadEarlier = () => this.pager.loadEarlier()

  /** Shows what was to be set aside and wasn't; whatever has begun here since goes on. */
  readOldMessages() {
    this.sync.readCopy()
    this.#flow.due({ history: true })
  }

  retrySync() {
    this.sync.retry()
    this.#flow.due({ history: true })
  }

  async answerQuestion(answer: QuestionAnswer) {
    const { question } = this.run.snapshot().asks
    if (question) await this.answers.answerQuestion(question.questionId, answer)
  }

  skipQuestion = () => this.answerQuestion({ selected: [] })

  /** The commands that the conversation knows itself. */
  get commands() {
    const { colleague, colleagueId } = this.transcript.snapshot().record ?? {}
    const isWorkspace = this.binding.world === 'workspace'
    return slashCommandsOf({ isWorkspace, isColleague: Boolean(colleague || colleagueId) })
  }

  async runSlashCommand(command: string) {
    const { actions, notices } = this
    this.draft.write('')
    switch (command) {
      case '/stop':
        if (this.run.running) return this.stop()
        return notices.screen(tr('现在没有正在执行的对话。'))
      case '/model':
        return this.#screenRequest.tell('choose-model')
      case '/image':
        return this.#screenRequest.tell('add-image')
      case '/new':
        if (this.commands.some(({ cmd }) => cmd === '/new')) return this.#screenRequest.tell('new-chat')
        return notices.screen(tr('同事对话没有「新对话」。'))
      case '/help':
        return actions.tellCommands(this.commands)
      case '/balance':
        return actions.tellBalance()
      case '/status':
        return actions.tellStatus()
      case '/whoami':
        return notices.screen(tr('手机端就是你本人，无需身份绑定（仅消息通道内需要绑定发送者）。'))
      case '/review':
        return this.#outgoing.say(reviewPrompt())
      case '/compact':
        return (await this.#around.consents()) ? actions.compact() : undefined
    }
  }

  // What waits

  resumeQueue = () => this.#outgoing.queues.resume()
  /** Takes a message back that never left the phone, or that the computer refused. */
  takeBack = (id: string) => this.#outgoing.sender.takeBack(id)
  cancelLocalQueued = (id: string) => this.#outgoing.drop(id)
  async cancelHostQueued(id: string) {
    const cancelled = this.#outgoing.queues.cancelOnHost(id)
    this.#noteUnfinished()
    await cancelled
  }
  runQueuedNow = (id: string) => this.#outgoing.queues.runNow(id)
  promoteHostQueued = (id: string) => this.#outgoing.queues.promote(id)
  keepQueuedHere = (id: string) => this.#outgoing.queues.keepHere(id)
  saveQueuedEdit = (id: string) => this.#outgoing.queues.saveEdit(id)
  cancelQueuedEdit = (id: string) => this.#outgoing.queues.cancelEdit(id)

  // What the screen tells

  /** Another page hides the conversation, or shows it again. */
  setShown(isShown: boolean) {
    const returns = isShown && !this.#isShown
    this.#isShown = isShown
    if (!returns) return
    this.notices.seen()
    this.#flow.due({ history: true })
  }

  /** The cloud assistant is being restored: nothing can be sent. */
  setRestoring(isRestoring: boolean) {
    this.#isRestoring = isRestoring
  }

  /** The user reads further up, so the list must not move under the finger. */
  setReaderAway(isAway: boolean) {
    this.transcript.isReaderAway = isAway
  }

  /** The session's working folder. */
  get cwd() {
    return this.binding.project?.snapshot?.cwd || this.transcript.snapshot().record?.cwd || this.#initialCwd
  }

  // What happens

  #intake = (owner: RunOwner, promptId?: string) => {
    const { run, transcript, speed, hostQueue, notices } = this
    const progress = () => {
      hostQueue.acknowledge()
      notices.run()
    }
    const { messageRead } = this.#outgoing
    const replied = (text: string) => this.#replied.tell(text)
    const asked = (ask: OpenAsks) => this.answers.asked(ask)
    const news = { progress, messageRead, replied, asked }
    return new RunIntake({ run, transcript, speed, news, nextFrame: this.#nextFrame }, owner, promptId)
  }

  /** What nobody looks at is put together now and then. */
  #nextFrame: NextFrame = (action) =>
    this.#isShown ? this.#around.nextFrame(action) : this.#around.clock.after(unseenFrameMs, action)

  #showsUnseen = () => {
    const isAny = this.#unseen.any()
    this.#unseen.tell()
    return isAny
  }

  #routeState = () => ({
    isBlocked: !this.#isOpen || this.#isRestoring || this.colleague.snapshot().moved !== undefined,
    running: this.run.running,
    // Colleagues have no "/new", but whoever types it is told so.
    commands: [...this.commands.map(({ cmd }) => cmd), '/new'],
  })
}
