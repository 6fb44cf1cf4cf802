import { tr } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { isIos } from '#platform/native.ts'
import { randomId } from '#platform/randomId.ts'
import { Listeners } from '#relay/listeners.ts'
import type { RunNotice, SessionNotice } from '#relay/notices.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { isRecord } from '#shared/records.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { rewriteUserText } from '#shared/transcript/userText.ts'
import { ArchiveStore } from './ArchiveStore.ts'
import { ComposerDraft } from './ComposerDraft.ts'
import { type ChatController, ConversationBinding, type ConversationPlace } from './ConversationBinding.ts'
import { ConversationFlow } from './ConversationFlow.ts'
import { coalesceRefresh } from './fences.ts'
import { HistoryPager } from './HistoryPager.ts'
import { HistorySync } from './HistorySync.ts'
import { HostCapabilities } from './HostCapabilities.ts'
import { HostQueue } from './HostQueue.ts'
import { LiveCopy } from './LiveCopy.ts'
import { LocalQueue } from './LocalQueue.ts'
import { mirrorScope, SessionMirror } from './mirror/SessionMirror.ts'
import type {
  HostQueueItem,
  PendingUserMessage,
  PermissionDecision,
  QuestionAnswer,
  UserInput,
} from './model.ts'
import { Notices } from './Notices.ts'
import { type OutboxStorage, outboxStorage } from './outboxStorage.ts'
import { PendingInserts } from './PendingInserts.ts'
import { type NextFrame, RunIntake } from './RunIntake.ts'
import { type RunOwner, RunStore } from './RunStore.ts'
import { Sender } from './Sender.ts'
import { SessionActions } from './SessionActions.ts'
import { reviewPrompt, slashCommandsOf } from './slashCommands.ts'
import { RunSpeedTracker } from './speedMeter.ts'
import { TranscriptStore } from './TranscriptStore.ts'
import { TurnRunner } from './TurnRunner.ts'
import { transcriptWindowCache } from './transcriptCache.ts'

const pollMs = 5000
const sessionGoesAwayMs = 400

/** What a conversation takes from the platform; a test drives these itself. */
export interface ConversationSurroundings {
  clock: Clock
  storage: KeyValueStore
  outbox: OutboxStorage
  mirror?: SessionMirror
  newId: () => string
  nextFrame: NextFrame
  /** Whether the user agrees to the use of AI, asking if need be. */
  consents: () => Promise<boolean>
  /** Calls back when the app comes to the front or leaves it. */
  onAppActive: (listener: (isActive: boolean) => void) => () => void
}

export interface ConversationOptions extends ConversationPlace {
  /** The working folder until the computer tells it. */
  initialCwd?: string
}

/** Something that the user asked for by typing, and that only the screen can do. */
export type ScreenRequest = 'choose-model' | 'new-chat'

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
  /** Messages on their way. */
  readonly pending: PendingInserts
  /** Messages that wait on this phone, and on the computer. */
  readonly localQueue: LocalQueue
  readonly hostQueue: HostQueue
  readonly notices: Notices
  readonly capabilities: HostCapabilities
  readonly actions: SessionActions
  readonly speed = new RunSpeedTracker()

  readonly #sent = new Listeners()
  readonly #screenRequest = new Listeners<[ScreenRequest]>()
  /** Calls back when the list should go to its end: the user sent something. */
  readonly onSent = this.#sent.add
  readonly onScreenRequest = this.#screenRequest.add

  readonly #around: ConversationSurroundings
  readonly #turns: TurnRunner
  readonly #sender: Sender
  readonly #liveCopy: LiveCopy
  readonly #flow: ConversationFlow
  readonly #initialCwd: string
  /** Messages that the computer queued under ids of its own, by what they hold. */
  readonly #unnamed = new Map<string, string>()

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
    this.draft = new ComposerDraft(storage, binding.draftKey, account)
    this.localQueue = new LocalQueue(storage, binding.queueKey, account)
    this.pending = new PendingInserts(outbox, binding.pendingKey)
    this.hostQueue = new HostQueue(binding)
    this.notices = new Notices(clock)
    this.capabilities = new HostCapabilities(binding)
    this.#liveCopy = new LiveCopy(id, this.run, mirror, clock)

    const { transcript, run, archive, notices, localQueue, hostQueue, pending, draft } = this
    const { takesDeltas } = this.capabilities
    const liveCopy = this.#liveCopy
    const common = { binding, transcript, run, archive, notices, localQueue, hostQueue, clock, isOpen, newId }
    const complain = (text: string) => notices.run(text)
    this.sync = new HistorySync({ ...common, mirror, liveCopy, takesDeltas, intake: this.#intake, complain })
    this.pager = new HistoryPager({ ...common, sync: this.sync, takesDeltas })
    this.#turns = new TurnRunner({
      ...common,
      sync: this.sync,
      cwd: () => this.cwd,
      canRecharge: isIos,
      intake: this.#intake,
      news: {
        turnBegins: () => {
          localQueue.hold(false)
          notices.run()
        },
        complain,
        handedOver: this.#handedOver,
        queuedUnnamed: this.#queuedUnnamed,
        sessionGoesAway: this.#sessionGoesAway,
        wasRead: (messageId) => this.#wasRead(messageId),
        messageRead: this.#messageRead,
      },
    })
    this.#sender = new Sender({
      ...common,
      draft,
      pending,
      turns: this.#turns,
      consents: this.#around.consents,
      news: {
        sent: () => this.#sent.tell(),
        turnEnded: () => this.#turnEnded(),
        deliveryDue: () => this.#flow.due({ deliveries: true }),
        delivered: () => {
          this.#refreshHostQueue()
          this.#flow.due({ history: true })
        },
        skipsQuestion: () => void this.skipQuestion(),
      },
    })
    this.actions = new SessionActions({
      ...common,
      liveCopy,
      news: {
        historyDue: () => this.#flow.due({ history: true }),
        hostQueueChanged: () => this.#refreshHostQueue(),
        queueDue: () => this.#flow.due({ queue: true }),
      },
    })
    this.#flow = new ConversationFlow({
      ...common,
      sync: this.sync,
      pager: this.pager,
      sender: this.#sender,
      pending,
    })
  }

  /** Opens the conversation; the answer closes it. It may be opened again. */
  start(): () => void {
    this.#isOpen = true
    const stops = this.#watch()
    if (!this.transcript.snapshot().loaded) this.sync.readCopy()
    this.#refreshHostQueue()
    void this.capabilities.readConfig()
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

  async answerPermission(decision: PermissionDecision) {
    const { permission } = this.run.snapshot().asks
    if (permission) await this.actions.answerPermission(permission.permissionId, decision)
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

  /** Lets everything go on that waits. */
  resumeQueue = () => this.actions.resumeQueue(() => void this.#sender.say(tr('继续')))

  cancelLocalQueued = (id: string) => this.localQueue.remove(id)

  /** Stops the present turn for a message that waits on this phone. */
  async runQueuedNow(id: string) {
    this.localQueue.moveToFront(id)
    this.localQueue.hold(false)
    if (this.run.running) await this.actions.stop({ holdQueue: false })
    else this.#flow.due({ queue: true })
  }

  /** The same for one that waits on the computer. */
  async promoteHostQueued(id: string) {
    this.localQueue.hold(false)
    await this.hostQueue.promote(id).catch(() => {})
    if (this.run.running) await this.actions.stop({ holdQueue: false })
    this.#refreshHostQueue()
  }

  async cancelHostQueued(id: string) {
    await this.hostQueue.cancel(id).catch(() => {})
    this.#refreshHostQueue()
  }

  /** Changes what the user wrote in a waiting message; its quote and attachments stay. */
  async saveQueuedEdit({ id, isHost, draft }: { id: string; isHost: boolean; draft: string }) {
    const entries = isHost ? this.hostQueue.snapshot().items : this.localQueue.snapshot().entries
    const entry = entries.find((candidate) => candidate.id === id)
    if (!entry) return
    const text = rewriteUserText(entry.text, draft)
    if (!text.trim()) return
    if (!isHost) return this.localQueue.rewrite(id, text)
    try {
      await this.hostQueue.rewrite(id, text)
      this.#refreshHostQueue()
    } catch {
      this.notices.screen(tr('电脑端版本过旧，暂不支持编辑排队消息'), 5000)
    }
  }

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

  #watch() {
    const { binding, transcript, pending, archive, run } = this
    const { ctl, host } = binding
    const { clock, onAppActive } = this.#around
    const refresh = coalesceRefresh(async () => this.#flow.due({ history: true }), clock)
    return [
      this.#liveCopy.start(),
      refresh.dispose,
      transcript.subscribe(this.#transcriptChanged),
      archive.subscribe(this.#keepInCache),
      pending.subscribe(this.#transcriptChanged),
      clock.every(pollMs, () => void this.#poll()),
      ctl.onLinkRestored(() => {
        if (run.phase === 'ending') run.release()
        this.#flow.due({ history: true, deliveries: true })
      }),
      onAppActive((isActive) => {
        if (isActive) this.#flow.due({ history: true, deliveries: true })
        else this.#liveCopy.write()
      }),
      ...(host
        ? [
            ctl.watchHost(host, {
              sessions: (notice) => this.#sessionsChanged(notice, refresh.schedule),
              run: this.#runChanged,
              queue: (notice) => {
                if (isRecord(notice) && notice.sessionId === binding.id) this.#refreshHostQueue()
              },
              config: () => void this.capabilities.readConfig(),
            }),
          ]
        : []),
    ]
  }

  #sessionsChanged(notice: SessionNotice, refresh: () => void) {
    const { binding, transcript, sync } = this
    const { world = 'code', sessionId, title, historyReset, model } = notice
    if (world !== binding.world) return
    if (sessionId && sessionId !== binding.id) {
      const isAboutModel = world === 'workspace' && !binding.isPhone && !model
      // Reading any session tells the controller which model the assistant has now.
      if (isAboutModel)
        void binding.command('sessions.get', { id: binding.id, tail: 1, world }).catch(() => {})
      return
    }
    if (world === 'code' && sessionId && typeof title === 'string' && title) transcript.rename(title)
    if (sessionId && historyReset) sync.reset(historyReset, this.#resetSettled)
    else refresh()
  }

  #runChanged = ({ sessionId, historyReset }: RunNotice) => {
    if (sessionId !== this.binding.id) return
    if (historyReset && this.binding.world === 'code') this.sync.reset(historyReset, this.#resetSettled)
    if (this.run.phase !== 'followed') this.#flow.due({ history: true })
  }

  #resetSettled = () => {
    if (!this.run.running) this.#flow.due({ history: true })
  }

  /** Runs that begin elsewhere are found even if no notice comes. */
  async #poll() {
    if (!this.#isShown || this.run.phase === 'followed' || this.run.phase === 'ending') return
    const isUnsure = this.sync.snapshot().failed || this.run.phase === 'lost'
    const status = isUnsure ? undefined : await this.sync.readStatus()
    if (isUnsure || status?.inProgress) this.#flow.due({ history: true })
  }

  #transcriptChanged = () => {
    this.pending.retireShown(this.transcript.window.messages)
    this.#keepInCache()
  }

  #keepInCache = () => {
    const { record, window } = this.transcript
    const { shownCount } = this.transcript.snapshot()
    const archiveTotal = this.archive.snapshot().total
    if (record) transcriptWindowCache.set(this.binding.cacheKey, { record, window, shownCount, archiveTotal })
  }

  #intake = (owner: RunOwner, promptId?: string) => {
    const { run, transcript, speed, hostQueue, notices } = this
    const progress = () => {
      hostQueue.acknowledge()
      notices.run()
    }
    const news = { progress, messageRead: this.#messageRead }
    return new RunIntake({ run, transcript, speed, news, nextFrame: this.#around.nextFrame }, owner, promptId)
  }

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

  #queuedUnnamed = (messageId: string, { text, images = [] }: UserInput) => {
    this.#unnamed.set(messageId, signatureOf(images.length, text))
    this.#refreshHostQueue()
  }

  /** The message begins the session that takes the place of the one that goes away. */
  #sessionGoesAway = (input: UserInput) => {
    this.localQueue.addFirst(this.#around.newId(), input)
    this.#flow.restQueue(sessionGoesAwayMs)
  }

  #turnEnded() {
    this.#flow.due({ history: this.run.phase === 'none' && this.sync.snapshot().failed, queue: true })
    void this.pager.refreshArchive()
  }

  #refreshHostQueue = () => void this.#readHostQueue()

  async #readHostQueue() {
    const hasStarted = await this.hostQueue.refresh(this.pending.isRetired)
    if (!this.#isOpen) return
    for (const [messageId, signature] of this.#unnamed) {
      const isListed = ({ imageCount, text }: HostQueueItem) => signatureOf(imageCount, text) === signature
      if (!this.hostQueue.snapshot().items.some(isListed)) continue
      this.#unnamed.delete(messageId)
      this.transcript.withdraw(messageId)
    }
    if (hasStarted) this.#flow.due({ history: true })
  }

  #routeState = () => ({
    isBlocked: !this.#isOpen || this.#isRestoring,
    running: this.run.running,
    commands: this.commands.map(({ cmd }) => cmd),
  })
}

const signatureOf = (images: number, text: string) => `${images} ${text}`

const appSurroundings: ConversationSurroundings = {
  clock: systemClock,
  storage: keyValue,
  outbox: outboxStorage,
  newId: randomId,
  nextFrame(action) {
    const frame = requestAnimationFrame(action)
    return () => cancelAnimationFrame(frame)
  },
  async consents() {
    try {
      await aiConsentStore.ensure('first-use')
      return true
    } catch (error) {
      if (isAiConsentDeclined(error)) return false
      throw error
    }
  },
  onAppActive: onAppActiveChange,
}
