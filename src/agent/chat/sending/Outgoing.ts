import { isSubAccountName } from '#account/members/memberNames.ts'
import { MeetingRecorder } from '#media/audio/meeting/MeetingRecorder.ts'
import type { MeetingReport } from '#media/audio/meeting/meetingCapture.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import type { AppEvents } from '#shared/events.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, readRows } from '#shared/records.ts'
import { filesOnPhone, namedFiles } from '#shared/transcript/attachments/stillOnPhone.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { closeReplaced, type MessageEdits, messageEdits } from '../../render/message/own/messageEdits.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import { OtherWindows } from '../left/OtherWindows.ts'
import type { PendingUserMessage, UserInput } from '../model.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { HostCapabilities } from '../session/HostCapabilities.ts'
import type { ConversationSurroundings } from '../surroundings.ts'
import type { ConversationHistory } from '../sync/ConversationHistory.ts'
import { ComposerDraft, unsettledComposer } from './ComposerDraft.ts'
import type { RouteState } from './chooseRoute.ts'
import { EditsAdrift } from './EditsAdrift.ts'
import { AwaitedPhotos } from './enclosures/AwaitedPhotos.ts'
import { DraftFiles } from './enclosures/DraftFiles.ts'
import { DraftPictures } from './enclosures/DraftPictures.ts'
import { ImageDrafts } from './enclosures/ImageDrafts.ts'
import { isRecordingIn } from './enclosures/isRecordingIn.ts'
import { meetingOwner } from './enclosures/meetingOwner.ts'
import { Preparation } from './enclosures/Preparation.ts'
import { uploadDraftFile } from './enclosures/uploadDraftFile.ts'
import { VoiceMessage } from './enclosures/VoiceMessage.ts'
import { HostQueue } from './HostQueue.ts'
import { LeavingNotes } from './LeavingNotes.ts'
import { LocalQueue, loadLocalQueue } from './LocalQueue.ts'
import { hasBegun, PendingInsertStore } from './PendingInsertStore.ts'
import { QueueActions } from './QueueActions.ts'
import { Sender, type SenderParts } from './Sender.ts'
import { TurnCourier } from './TurnCourier.ts'
import { type TurnParts, TurnRunner } from './TurnRunner.ts'

const sessionGoesAwayMs = 400

interface OutgoingParts
  extends Pick<TurnParts, 'cwd' | 'intake' | 'isOpen'>,
    Pick<SenderParts, 'showsUnseen'> {
  binding: ConversationBinding
  run: RunStore
  notices: ConversationNotices
  history: ConversationHistory
  capabilities: HostCapabilities
  around: ConversationSurroundings
  isInSight: () => boolean
  /** What a message depends on when it is sent. */
  routeState: () => RouteState
  /** Ends the present turn without holding what waits. */
  stop: () => Promise<unknown>
  news: {
    due(what: { history?: boolean; deliveries?: boolean; queue?: boolean }): void
    /** Nothing may begin from the queue for a while. */
    restQueue(ms: number): void
    /** The user looks for what comes now. */
    sent(): void
    /** A message takes the place of the answer that the assistant waits for. */
    skipsQuestion(questionId: string): void
    /** The user's order to stop overtook the turn, which only begins now. */
    begunAfterStop(runId: string): void
  }
}

/**
 * What the user writes, says and adds, from the composer until the computer has it. A message is in
 * - `draft`, or `voice` if it was recorded, until it is sent and its pictures are small enough;
 * - `pending` from then on, until the assistant has it;
 * - `localQueue` if it may not leave yet or came back: there it waits for a turn of its own, or for the user;
 * - `hostQueue` as well if the computer keeps it for its next turn, as it does for other devices.
 *
 * Two hand it to the computer: `turns` begins a turn with it, `courier` brings what was sent while something ran or was
 * on its way already. `sender` chooses at the tap, `ConversationFlow` says when the courier and the queue go on, and
 * `pending` keeps each from sending what the other has, or another window.
 */
export class Outgoing {
  readonly draft: ComposerDraft
  readonly pictures: DraftPictures
  readonly voice: VoiceMessage
  readonly meeting = new MeetingRecorder()
  readonly edits: MessageEdits
  readonly pending: PendingInsertStore
  readonly localQueue: LocalQueue
  readonly hostQueue: HostQueue
  readonly turns: TurnRunner
  readonly sender: Sender
  readonly courier: TurnCourier
  readonly queues: QueueActions
  readonly #others: OtherWindows
  readonly #adrift: EditsAdrift

  constructor(private readonly parts: OutgoingParts) {
    const { binding, run, notices, history, capabilities, around, isOpen, news } = parts
    const { clock, storage, outbox, newId } = around
    const { account, draftKey, queueKey } = binding
    const mayLeave = async () => (await around.consents()) && around.isThere(binding.id, binding.host)
    const awaitedKey = `${draftKey}.awaited.${encodeURIComponent(account)}`
    const awaited = new AwaitedPhotos({ storage, newId, key: awaitedKey })
    this.draft = unsettledComposer(storage, draftKey, account) ?? this.#openDraft(awaited)
    const auth = () => binding.ctl.httpAuth()
    const signOuts = signOutGeneration()
    const isWanted = () => signOutGeneration() === signOuts
    this.pictures = new DraftPictures({ draft: this.draft, notices, capabilities, auth, isWanted, awaited })
    this.voice = new VoiceMessage({
      binding,
      drafts: around.voiceDrafts,
      newId,
      sentIds: () => this.#namedBySent(({ voiceId }) => (voiceId ? [voiceId] : [])),
      tellTaken: this.#tellTaken,
    })
    this.edits = messageEdits(storage, `${draftKey}.edits.${encodeURIComponent(account)}`)
    this.localQueue = new LocalQueue(storage, queueKey, account, outbox)
    this.#others = new OtherWindows({
      ...around,
      account,
      place: binding,
      takeOver: () => void this.#takeOver(),
      othersAreDone: this.#othersAreDone,
    })
    this.pending = new PendingInsertStore(
      outbox,
      binding.pendingKey,
      new LeavingNotes(storage, binding.leavingKey),
      this.#others,
      () => this.queues.takeOver(),
    )
    this.#letGoOfReturned()
    this.hostQueue = new HostQueue(binding)

    const { draft, voice, edits, localQueue, pending, hostQueue } = this
    const { transcript } = history
    const stores = { draft, voice, edits, localQueue, pending, hostQueue, transcript, run, notices }
    const common = { ...stores, binding, history: history.onComputer, clock, newId, isOpen }
    this.#adrift = new EditsAdrift(common)
    const revise = async (id: string, input: UserInput) => {
      const sent = pending.snapshot().items.find((message) => message.id === id)
      return sent !== undefined && pending.update({ ...sent, ...input })
    }
    const preparation = new Preparation({ ...common, capabilities, mayLeave, revise })
    const due = {
      historyDue: () => news.due({ history: true }),
      queueDue: () => news.due({ queue: true }),
      hostQueueChanged: this.refreshHostQueue,
    }
    this.turns = new TurnRunner({
      ...common,
      sync: history.sync,
      cwd: parts.cwd,
      canRecharge: !isSubAccountName(account),
      intake: parts.intake,
      news: {
        turnBegins: this.#turnBegins,
        complain: notices.run.bind(notices),
        heard: () => news.due({}),
        handedOver: this.#handedOver,
        queuedUnnamed: this.#queuedUnnamed,
        sessionGoesAway: this.#sessionGoesAway,
        othersGoOn: due.historyDue,
        begunAfterStop: news.begunAfterStop,
        wasRead: this.#wasRead,
        messageRead: this.messageRead,
      },
    })
    const { turns } = this
    this.sender = new Sender({
      ...common,
      turns,
      preparation,
      showsUnseen: parts.showsUnseen,
      news: { ...due, sent: news.sent, turnEnded: this.#turnEnded, skipsQuestion: news.skipsQuestion },
    })
    const { sender } = this
    this.courier = new TurnCourier({
      ...common,
      turns,
      preparation,
      begin: (message) => void sender.begin(message),
      returns: (id) => !around.isUnseen && sender.returns(id),
      news: due,
    })
    this.queues = new QueueActions({ ...common, storage, stop: parts.stop, say: this.say, news: due })
  }

  #openDraft(awaited: AwaitedPhotos) {
    const { binding, around, cwd } = this.parts
    const { storage, clock, newId, imageDrafts, keptFiles } = around
    const { account, draftKey, imageDraftKey } = binding
    const key = `${account}|${imageDraftKey}`
    const files = new DraftFiles({
      kept: keptFiles,
      key,
      clock,
      newId,
      upload: (file, upload) => uploadDraftFile(binding, cwd(), file, upload),
      isInReach: () => binding.reach === 'there',
      sent: () => this.#namedBySent(({ text }) => namedFiles(text)),
    })
    const images = new ImageDrafts(imageDrafts, key, imageDraftKey, (marks) => awaited.settle(marks))
    return new ComposerDraft(storage, draftKey, account, images, files, this.#tellTaken)
  }

  get #takenKey() {
    const { draftKey, account } = this.parts.binding
    return `${draftKey}.taken.${encodeURIComponent(account)}`
  }

  /** Other windows may show the same composer: what has left it here mustn't be sent there once more. */
  #tellTaken = (marks: readonly string[]) => {
    if (marks.length === 0) return
    const { storage } = this.parts.around
    storage.set(this.#takenKey, JSON.stringify(marks))
    storage.remove(this.#takenKey)
  }

  #othersTook(marks: readonly string[]) {
    this.draft.othersTook(marks)
    this.voice.othersTook(marks)
  }

  /** What the messages name that have left the composer. */
  async #namedBySent(namesIn: (message: UserInput) => readonly string[]) {
    const waiting = () => this.localQueue.snapshot().entries
    // A message may go from one to the other meanwhile.
    return [...waiting(), ...(await this.pending.everywhere()), ...waiting()].flatMap(namesIn)
  }

  /** Goes on with what was left unsent; the answer ends that. */
  start() {
    const { binding, history, around, cwd, isInSight, news } = this.parts
    const { world } = binding
    const owner = meetingOwner(binding, cwd, (report) => this.sendMeetingRecord(report), isInSight)
    const stops = [
      this.draft.start(),
      this.voice.start(),
      // A meeting that was cut short comes back only to somebody who sees it.
      this.meeting.attach(owner, world === 'workspace' && !around.isUnseen ? this.voice.key : undefined),
      history.transcript.subscribe(this.#retireShown),
      this.#adrift.start(),
      this.pending.subscribe(this.#pendingChanged),
      this.edits.subscribe(() => news.due({})),
      around.onDraftMove(this.#draftMoves),
      around.onStorageChange((key, value) => {
        if (key === this.#takenKey) this.#othersTook(readRows(parseJson(value ?? ''), filledText))
        this.draft.follow(key)
        this.#others.follow(key)
      }),
    ]
    void this.#others.look()
    if (this.pending.isLoaded) this.queues.takeOver()
    void this.sender.sendPrepared(this.parts.routeState)
    this.refreshHostQueue()
    const areLoaded = this.draft.loadImages()
    // What can't be read is told to somebody who sees it.
    if (!around.isUnseen) this.pictures.resume(areLoaded)
    void this.localQueue.loadPictures().then(() => news.due({ queue: this.localQueue.isDue() }))
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** A message that was on its way back to this phone when its window ended is there twice. */
  #letGoOfReturned() {
    this.pending.letGo(this.localQueue.snapshot().entries.map(({ id }) => id))
  }

  /** What they hold back by now may still be stored as on its way. */
  #othersAreDone = () => {
    const { binding, around } = this.parts
    this.pending.letGo(loadLocalQueue(around.storage, binding.queueKey).map(({ id }) => id))
    void this.pending.load().then(this.#askAfterBegun)
  }

  /** Only whoever asks after a message learns that a turn has it, and shows it above what comes of that. */
  #askAfterBegun = () => this.parts.news.due({ deliveries: this.pending.begun.length > 0 })

  /** Goes on with what another window has left here. */
  async #takeOver() {
    const { isOpen, news } = this.parts
    if (!isOpen()) return
    const waiting = this.localQueue.readAgain()
    this.#letGoOfReturned()
    await Promise.all([this.pending.readAgain(), waiting])
    this.#askAfterBegun()
    news.due({ queue: this.localQueue.isDue() })
  }

  /** Sends what the composer holds; the answer is a command that it stands for. */
  send = () => this.sender.sendComposer(this.parts.routeState)

  sendVoiceDraft = () => this.sender.sendVoiceDraft(this.parts.routeState)

  say = (text: string) => this.sender.say(text)

  sendMeetingRecord = (report: MeetingReport) => this.sender.sendMeetingRecord(report)

  /** The user doesn't want a message that waits here; what only it named goes too. */
  drop(id: string) {
    const { draft, localQueue, voice } = this
    const dropped = localQueue.snapshot().entries.find((entry) => entry.id === id)
    localQueue.remove(id)
    if (!dropped) return
    draft.letGoOfFiles(filesOnPhone(dropped.text))
    if (dropped.voiceId) void voice.letGo(dropped.voiceId)
  }

  refreshHostQueue = () => void this.#readHostQueue()

  async #readHostQueue() {
    const { history } = this.parts
    await this.queues.cancelAgain()
    const { begun, listed, isAnew } = await this.hostQueue.refresh(this.pending.isRetired)
    // Another window may have taken them back from there.
    this.hostQueue.letGo(begun.filter(this.pending.isTaken))
    this.pending.leaveToOthers()
    this.queues.saveAgain()
    if (isAnew) this.parts.news.due({ deliveries: true })
    for (const messageId of listed) {
      history.transcript.withdraw(messageId)
      this.pending.retire(messageId)
    }
    if (begun.length > 0) void this.#showUntilRecorded(begun)
  }

  /** Nothing is out of sight between the queue and the history. */
  async #showUntilRecorded(ids: readonly string[]) {
    const { history, news } = this.parts
    // The first answer may have been on its way already, and somebody else may have cancelled them.
    for (let answers = 0; answers < 2 && !ids.every(history.transcript.has); answers++) {
      news.due({ history: true })
      await history.transcript.nextAnswer()
    }
    this.hostQueue.letGo(ids)
    for (const message of this.pending.undelivered.filter(({ id }) => ids.includes(id))) {
      const isCancelled = (await history.onComputer.holds(message)) === false
      if (isCancelled && !this.edits.has(message.id)) this.pending.retire(message.id)
    }
  }

  /** The assistant has read a message. */
  messageRead = (id: string) => {
    const isRead = (message: PendingUserMessage) => message.id === id && !hasBegun(message)
    if (this.pending.snapshot().items.some(isRead)) this.pending.retire(id)
    this.hostQueue.remove(id)
  }

  #wasRead = (id: string) =>
    this.pending.isRetired(id) ||
    this.parts.history.transcript
      .snapshot()
      .messages.some((message) => message.id === id && message.deliveryConsumed === true)

  #handedOver = (message: PendingUserMessage) => {
    void this.pending.keep(message, { optimistic: true })
    this.refreshHostQueue()
    this.parts.news.due({ history: true })
  }

  #queuedUnnamed = (messageId: string, input: UserInput) => {
    this.hostQueue.expect(messageId, input)
    this.refreshHostQueue()
  }

  /** The message begins the session that takes the place of the one that goes away. */
  #sessionGoesAway = (input: UserInput) => {
    this.localQueue.addFirst(this.parts.around.newId(), input)
    this.parts.news.restQueue(sessionGoesAwayMs)
  }

  /** Whatever held up the queue or was wrong before is over. */
  #turnBegins = () => {
    this.localQueue.hold(false)
    this.parts.notices.run()
  }

  #turnEnded = () => {
    const { history, news } = this.parts
    news.due({ history: history.sync.snapshot().failed, queue: true })
    void history.pager.refreshArchiveCount()
  }

  #pendingChanged = () => {
    this.#retireShown()
    this.parts.news.due({})
  }

  #retireShown = () => {
    const { transcript, onComputer } = this.parts.history
    const { messages } = transcript.window
    onComputer.sent.note(this.pending.snapshot().items)
    this.pending.retireShown((sent) => {
      const found = onComputer.sent.findIn(messages, sent)
      // The app may end before the turn does, and nobody would close the editor then.
      if (found) closeReplaced(this.edits, sent)
      return found
    })
    const sent = this.pending.snapshot().items
    // Between two stores a message is there twice for a moment, in which the app may have ended.
    for (const { id, audio } of this.localQueue.snapshot().entries) {
      const isIt = (message: SessionMessage) => message.id === id || isRecordingIn(message, audio)
      if (sent.some((message) => message.id === id) || messages.some(isIt)) this.localQueue.remove(id)
    }
  }

  #draftMoves = (move: AppEvents['tovra:oa-route-draft']) => {
    const { id, host, world } = this.parts.binding
    if (world === 'workspace' || move.sessionId !== id || move.from !== host) return
    const { attachments, files = [] } = this.draft.snapshot()
    move.hadAttachments ||= attachments.length + files.length > 0
    if (!this.draft.copyTo(`tovra.chat.draft.code.${move.to}.${id}`)) move.failed = true
  }
}
