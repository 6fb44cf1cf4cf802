import type { LeanBlockSource } from '#agent/render/contexts.ts'
import type { QuestionAnswer } from '#attention/answer/asks.ts'
import { tr } from '#i18n/locale.ts'
import type { MeetingReport } from '#media/audio/meeting/meetingCapture.ts'
import { isIos } from '#platform/native.ts'
import type { AppEvents } from '#shared/events.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { mirrorScope, SessionMirror } from '../mirror/SessionMirror.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import { type MessageEdits, messageEdits } from '../render/message/own/messageEdits.ts'
import { type ChatController, ConversationBinding, type ConversationPlace } from './ConversationBinding.ts'
import { ConversationFlow } from './ConversationFlow.ts'
import { ConversationWatch } from './ConversationWatch.ts'
import type { PendingUserMessage, UserInput } from './model.ts'
import { Notices } from './Notices.ts'
import { type NextFrame, RunIntake } from './run/RunIntake.ts'
import { type RunOwner, RunStore } from './run/RunStore.ts'
import { RunSpeedTracker } from './run/speedMeter.ts'
import { ComposerDraft } from './sending/ComposerDraft.ts'
import { Courier } from './sending/Courier.ts'
import { DraftFiles } from './sending/enclosures/DraftFiles.ts'
import { DraftPictures } from './sending/enclosures/DraftPictures.ts'
import { ImageDraftStore } from './sending/enclosures/ImageDraftStore.ts'
import { ImageDrafts } from './sending/enclosures/ImageDrafts.ts'
import { Preparation } from './sending/enclosures/Preparation.ts'
import { uploadDraftFile } from './sending/enclosures/uploadDraftFile.ts'
import { VoiceMessage } from './sending/enclosures/VoiceMessage.ts'
import { HostQueue } from './sending/HostQueue.ts'
import { LeavingNotes } from './sending/LeavingNotes.ts'
import { LocalQueue } from './sending/LocalQueue.ts'
import { PendingInserts } from './sending/PendingInserts.ts'
import { QueueActions } from './sending/QueueActions.ts'
import { Sender } from './sending/Sender.ts'
import { TurnRunner } from './sending/TurnRunner.ts'
import { ColleaguePlace } from './session/ColleaguePlace.ts'
import { FusionSettings } from './session/FusionSettings.ts'
import { HostCapabilities } from './session/HostCapabilities.ts'
import { ModelChoice } from './session/ModelChoice.ts'
import { PhoneThinking } from './session/PhoneThinking.ts'
import { SessionActions } from './session/SessionActions.ts'
import { reviewPrompt, slashCommandsOf } from './session/slashCommands.ts'
import { appSurroundings, type ConversationSurroundings } from './surroundings.ts'
import { HistoryPager } from './sync/HistoryPager.ts'
import { HistorySync } from './sync/HistorySync.ts'
import { HostHistory } from './sync/HostHistory.ts'
import { LiveCopy } from './sync/LiveCopy.ts'
import { ArchiveStore } from './transcript/ArchiveStore.ts'
import { leanBlockSource } from './transcript/leanBlocks.ts'
import { TranscriptStore } from './transcript/TranscriptStore.ts'

const sessionGoesAwayMs = 400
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
  /** The messages, with what the user just sent. */
  readonly transcript: TranscriptStore
  /** The turn that goes on, the output of those before it, and what the assistant asks. */
  readonly run: RunStore
  /** Whether the transcript is up to date. */
  readonly sync: HistorySync
  readonly archive: ArchiveStore
  /** Older messages; `onBeforePrepend` tells when some are about to come in above. */
  readonly pager: HistoryPager
  readonly draft: ComposerDraft
  /** Puts pictures into the draft. */
  readonly pictures: DraftPictures
  /** A recording that waits to be sent. */
  readonly voice: VoiceMessage
  /** Messages that are being written anew. */
  readonly edits: MessageEdits
  /** Messages on their way. */
  readonly pending: PendingInserts
  /** Messages that wait on this phone, and on the computer. */
  readonly localQueue: LocalQueue
  readonly hostQueue: HostQueue
  readonly notices: Notices
  readonly capabilities: HostCapabilities
  readonly models: ModelChoice
  readonly fusion: FusionSettings
  readonly phoneThinking: PhoneThinking
  readonly colleague: ColleaguePlace
  /** What the computer left out of the transcript until somebody looks. */
  readonly leanBlocks: LeanBlockSource
  readonly actions: SessionActions
  readonly speed = new RunSpeedTracker()

  readonly #sent = new Listeners()
  readonly #screenRequest = new Listeners<[ScreenRequest]>()
  /** Calls back when the list should go to its end: the user sent something. */
  readonly onSent = this.#sent.add
  readonly onScreenRequest = this.#screenRequest.add

  readonly #around: ConversationSurroundings
  readonly #files: DraftFiles
  readonly #sender: Sender
  readonly #queues: QueueActions
  readonly #liveCopy: LiveCopy
  readonly #flow: ConversationFlow
  readonly #watch: ConversationWatch
  readonly #initialCwd: string

  #isOpen = false
  #isShown = true
  #isRestoring = false

  constructor(
    ctl: ChatController,
    { initialCwd = '', ...place }: ConversationOptions,
    around: Partial<ConversationSurroundings> = {},
  ) {
    this.#around = { ...appSurroundings, ...around }
    this.#initialCwd = initialCwd
    const { clock, storage, outbox, newId } = this.#around
    const binding = new ConversationBinding(ctl, place, storage)
    const { account, hostScope, world, id } = binding
    const cached = transcriptWindowCache.get(binding.cacheKey)
    const mirror = around.mirror ?? SessionMirror.forScope(mirrorScope(account, hostScope, world))
    const isOpen = () => this.#isOpen

    this.binding = binding
    this.transcript = new TranscriptStore(id, cached)
    this.run = new RunStore()
    this.archive = new ArchiveStore(cached?.archiveTotal)
    const { imageDraftKey } = binding
    const images = new ImageDrafts(new ImageDraftStore(storage), `${account}|${imageDraftKey}`, imageDraftKey)
    const files = new DraftFiles({
      kept: this.#around.keptFiles,
      key: `${account}|${imageDraftKey}`,
      clock,
      newId,
      upload: (file, upload) => uploadDraftFile(binding, this.cwd, file, upload),
      isInReach: () => binding.reach === 'there',
    })
    this.draft = new ComposerDraft(storage, binding.draftKey, account, images, files)
    this.#files = files
    this.voice = new VoiceMessage({
      binding,
      drafts: this.#around.voiceDrafts,
      newId,
      sendAgain: () => void this.#sender.sendVoice(),
    })
    this.edits = messageEdits(storage, `${binding.draftKey}.edits.${encodeURIComponent(account)}`)
    this.localQueue = new LocalQueue(storage, binding.queueKey, account, outbox)
    const notes = new LeavingNotes(storage, binding.leavingKey)
    this.pending = new PendingInserts(outbox, binding.pendingKey, notes)
    this.hostQueue = new HostQueue(binding)
    this.notices = new Notices(clock)
    this.capabilities = new HostCapabilities(binding)
    this.models = new ModelChoice(binding, this.transcript, this.notices, () => this.cwd)
    this.fusion = new FusionSettings(binding, this.notices)
    this.phoneThinking = new PhoneThinking(binding, this.notices)
    this.colleague = new ColleaguePlace(binding, this.transcript, this.#around.rosterFor)
    this.leanBlocks = leanBlockSource(binding, this.capabilities.takesDeltas)
    this.#liveCopy = new LiveCopy(id, this.run, mirror, clock)

    const { transcript, run, archive, notices, localQueue, hostQueue, pending, draft, edits, capabilities } =
      this
    const { takesDeltas } = capabilities
    const stores = {
      transcript,
      run,
      archive,
      notices,
      localQueue,
      hostQueue,
      pending,
      draft,
      edits,
      capabilities,
    }
    const history = new HostHistory({ binding, transcript, takesDeltas, clock })
    const common = { ...stores, binding, history, liveCopy: this.#liveCopy, clock, isOpen, newId }
    const auth = () => binding.ctl.httpAuth()
    this.pictures = new DraftPictures({ draft, notices, capabilities, auth })
    const preparation = new Preparation({ binding, capabilities, notices, clock, newId })
    const complain = notices.run.bind(notices)
    const news = {
      historyDue: () => this.#flow.due({ history: true }),
      queueDue: () => this.#flow.due({ queue: true }),
      hostQueueChanged: this.#refreshHostQueue,
    }

    this.sync = new HistorySync({
      ...common,
      mirror,
      intake: this.#intake,
      complain,
      colleague: this.colleague,
    })
    this.pager = new HistoryPager({ ...common, sync: this.sync, takesDeltas })
    const turns = new TurnRunner({
      ...common,
      sync: this.sync,
      cwd: () => this.cwd,
      canRecharge: isIos,
      intake: this.#intake,
      news: {
        turnBegins: this.#turnBegins,
        complain,
        heard: () => this.#flow.due({}),
        handedOver: this.#handedOver,
        queuedUnnamed: this.#queuedUnnamed,
        sessionGoesAway: this.#sessionGoesAway,
        othersGoOn: news.historyDue,
        begunAfterStop: (runId) => void this.actions.abort(runId, this.localQueue.snapshot().held),
        wasRead: this.#wasRead,
        messageRead: this.#messageRead,
      },
    })
    this.#sender = new Sender({
      ...common,
      turns,
      preparation,
      voice: this.voice,
      consents: this.#around.consents,
      news: {
        ...news,
        sent: () => this.#sent.tell(),
        turnEnded: this.#turnEnded,
        skipsQuestion: () => void this.skipQuestion(),
      },
    })
    this.actions = new SessionActions({ ...common, news })
    this.#queues = new QueueActions({
      ...common,
      stop: () => this.actions.stop({ holdQueue: false }),
      say: (text) => this.#sender.say(text),
      news,
    })
    this.#flow = new ConversationFlow({
      ...common,
      turns,
      sync: this.sync,
      pager: this.pager,
      sender: this.#sender,
      courier: new Courier({ ...common, turns, preparation, news }),
      actions: this.actions,
    })
    this.#watch = new ConversationWatch({
      ...common,
      sync: this.sync,
      models: this.models,
      actions: this.actions,
      flow: this.#flow,
      ...this.#around,
      isShown: () => this.#isShown,
      refreshHostQueue: this.#refreshHostQueue,
    })
    // It comes while the screen is being drawn for the first time.
    if (!cached) this.sync.readCopy()
  }

  /** Opens the conversation; the answer closes it. It may be opened again. */
  start(): () => void {
    this.#isOpen = true
    const stops = [
      this.#watch.start(),
      this.#liveCopy.start(),
      this.#files.start(),
      this.voice.start(),
      this.colleague.start(),
      this.transcript.subscribe(this.#transcriptChanged),
      this.pending.subscribe(this.#pendingChanged),
      this.archive.subscribe(this.#keepInCache),
      this.edits.subscribe(() => this.#flow.due({})),
      this.#around.onDraftMove(this.#draftMoves),
    ]
    if (!this.transcript.snapshot().loaded) this.sync.readCopy()
    this.#refreshHostQueue()
    void this.fusion.load()
    void this.#sendOwed()
    void this.localQueue.loadPictures().then(() => this.#flow.due({}))
    this.#readModels()
    this.#flow.due({ history: true, deliveries: true })
    return () => {
      this.#isOpen = false
      this.run.release()
      this.notices.dispose()
      for (const stop of stops) stop()
    }
  }

  // What the user does

  /** Sends what the composer holds, or the given text in its place. */
  async send(text?: string) {
    const command = await this.#sender.send(this.#routeState, text)
    if (command) await this.runCommand(command)
  }

  async #sendOwed() {
    if ((await this.draft.isOwed()) && this.#isOpen) await this.send()
  }

  sendVoice = () => this.#sender.sendVoice()
  sendMeetingRecord = (record: MeetingReport) => this.#sender.sendMeetingRecord(record)

  stop = (options?: { holdQueue?: boolean }) => this.actions.stop(options)

  quote = (quote?: Quote) => this.draft.quote(quote)

  /** Writes an earlier message anew; everything after it goes. */
  editAndResend = (messageId: string, text: string) => this.#sender.editAndResend(messageId, text)

  /** Lets the assistant go on where the way to its model broke off. */
  continueAfterError = () => this.#sender.say('continue')

  loadEarlier = () => this.pager.loadEarlier()

  retrySync() {
    this.sync.retry()
    this.#flow.due({ history: true })
  }

  async answerQuestion(answer: QuestionAnswer) {
    const { question } = this.run.snapshot().asks
    if (question) await this.actions.answerQuestion(question.questionId, answer)
  }

  skipQuestion = () => this.answerQuestion({ selected: [] })

  /** The commands that the conversation knows itself. */
  get commands() {
    const { colleague, colleagueId } = this.transcript.snapshot().record ?? {}
    const isWorkspace = this.binding.world === 'workspace'
    return slashCommandsOf({ isWorkspace, isColleague: Boolean(colleague || colleagueId) })
  }

  async runCommand(command: string) {
    const { actions, notices } = this
    this.draft.write('')
    switch (command) {
      case '/stop':
        if (this.run.running) return actions.stop()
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
        return this.#sender.say(reviewPrompt())
      case '/compact':
        return actions.compact()
    }
  }

  // What waits

  resumeQueue = () => this.#queues.resume()
  /** Takes a message back that never left the phone, or that the computer refused. */
  takeBack = (id: string) => this.#sender.takeBack(id)
  cancelLocalQueued = (id: string) => this.localQueue.remove(id)
  cancelHostQueued = (id: string) => this.#queues.cancelOnHost(id)
  runQueuedNow = (id: string) => this.#queues.runNow(id)
  promoteHostQueued = (id: string) => this.#queues.promote(id)
  keepQueuedHere = (id: string) => this.#queues.keepHere(id)
  saveQueuedEdit = (edit: { id: string; isHost: boolean; draft: string }) => this.#queues.rewrite(edit)

  // What the screen tells

  /** Another page hides the conversation, or shows it again. */
  setShown(isShown: boolean) {
    const returns = isShown && !this.#isShown
    this.#isShown = isShown
    if (returns) this.#flow.due({ history: true })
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
    const news = { progress, messageRead: this.#messageRead }
    return new RunIntake({ run, transcript, speed, news, nextFrame: this.#nextFrame }, owner, promptId)
  }

  /** What nobody looks at is put together now and then. */
  #nextFrame: NextFrame = (action) =>
    this.#isShown ? this.#around.nextFrame(action) : this.#around.clock.after(unseenFrameMs, action)

  #messageRead = (id: string) => {
    this.pending.retire(id)
    this.hostQueue.remove(id)
  }

  #wasRead = (id: string) =>
    this.pending.isRetired(id) ||
    this.transcript
      .snapshot()
      .messages.some((message) => message.id === id && message.deliveryConsumed === true)

  #handedOver = (message: PendingUserMessage) => {
    void this.pending.keep(message, { atOnce: true })
    this.#refreshHostQueue()
    this.#flow.due({ history: true })
  }

  #queuedUnnamed = (messageId: string, input: UserInput) => {
    this.hostQueue.expect(messageId, input)
    this.#refreshHostQueue()
  }

  /** The message begins the session that takes the place of the one that goes away. */
  #sessionGoesAway = (input: UserInput) => {
    this.localQueue.addFirst(this.#around.newId(), input)
    this.#flow.restQueue(sessionGoesAwayMs)
  }

  /** Whatever held up the queue or was wrong before is over. */
  #turnBegins = () => {
    this.localQueue.hold(false)
    this.notices.run()
  }

  #turnEnded = () => {
    this.#flow.due({ history: this.sync.snapshot().failed, queue: true })
    void this.pager.refreshArchive()
  }

  #refreshHostQueue = () => void this.#readHostQueue()

  async #readHostQueue() {
    const { hasStarted, listed } = await this.hostQueue.refresh(this.pending.isRetired)
    for (const messageId of listed) this.transcript.withdraw(messageId)
    if (hasStarted) this.#flow.due({ history: true })
  }

  #pendingChanged = () => {
    this.#retireShown()
    this.#flow.due({})
  }

  #retireShown = () => this.pending.retireShown(this.transcript.window.messages)

  #transcriptChanged = () => {
    this.#retireShown()
    this.#keepInCache()
  }

  #keepInCache = () => {
    const { record, window } = this.transcript
    const { shownCount } = this.transcript.snapshot()
    const archiveTotal = this.archive.snapshot().total
    if (record) transcriptWindowCache.set(this.binding.cacheKey, { record, window, shownCount, archiveTotal })
  }

  #draftMoves = (move: AppEvents['tovra:oa-route-draft']) => {
    const { id, host, world } = this.binding
    if (world === 'workspace' || move.sessionId !== id || move.from !== host) return
    move.hadAttachments ||= this.draft.snapshot().attachments.length > 0
    if (!this.draft.copyTo(`tovra.chat.draft.code.${move.to}.${id}`)) move.failed = true
  }

  #readModels() {
    const { binding, transcript } = this
    binding.observeModel(transcript.record)
    void binding.ctl.fetchHosted()
    if (binding.ctl.host === binding.host) void binding.ctl.fetchLocalModels()
  }

  #routeState = () => ({
    isBlocked: !this.#isOpen || this.#isRestoring || this.colleague.snapshot().moved !== undefined,
    running: this.run.running,
    // Colleagues have no "/new", but whoever types it is told so.
    commands: [...this.commands.map(({ cmd }) => cmd), '/new'],
  })
}
