import { tr } from '#i18n/locale.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import { errorMessage, isLinkDownError } from '#relay/errors.ts'
import { findModel } from '#shared/models/hostedModels.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingMessageState, PendingUserMessage, UserInput } from '../model.ts'
import { applyDeliveryEvent, type RunIntake } from '../run/RunIntake.ts'
import type { RunOwner, RunStore } from '../run/RunStore.ts'
import type { HandoverEvent } from '../run/streamEvents.ts'
import type { HistorySync } from '../sync/HistorySync.ts'
import type { HostHistory } from '../sync/HostHistory.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { Outdated, Task, unlessOutdated, within } from '../waits.ts'
import { askAfterMessage, isSessionGoingAway } from './deliverPending.ts'
import { MayNotLeave } from './enclosures/MayNotLeave.ts'
import { hasContent } from './userInput.ts'

/**
 * "taken": the computer has the message. "refused": it surely hasn't, so the user gets it back. "stopped": the same, for
 * the user wanted that. "unknown": the computer never said anything of it, so it has to be asked.
 */
type TurnOutcome = 'taken' | 'refused' | 'stopped' | 'unknown'

/** What the computer answers to the question for a message. */
type DeliveryFate = 'inserted' | 'queued' | 'unknown'

export interface TurnOptions {
  /** The message's id, here and on the computer. */
  id: string
  /** An earlier message is written anew: it and all after it go. */
  edit?: { messageId: string; userTurn: number }
  /** Runs after the message is on the screen and before it leaves the phone. */
  beforeSending?: () => Promise<unknown>
  /** Gives the message as it leaves, once what it carries has gone ahead. */
  prepare?: (input: UserInput, isWanted: () => boolean) => Promise<UserInput>
  /** Runs as soon as the computer works on the message. */
  taken?: () => void
  /** Runs when the user stops the turn before the computer has said anything of the message. */
  stopped?: () => void
}

interface Turn {
  id: string
  input: UserInput
  /** An earlier message is written anew. */
  isEdit: boolean
  /** A new message that is no recording: the computer keeps it under the same id. */
  isNamed: boolean
  task: Task
  intake: RunIntake
  wasRecorded: () => boolean
  /** The message was handed to the link. */
  hasLeft: boolean
  /** Another turn of the computer has the message. */
  isHandedOver: boolean
  /** Nothing more is expected of the call. */
  isOver: boolean
}

interface TurnNews {
  /** A turn begins, so whatever held up the queue or was wrong before is over. */
  turnBegins(): void
  /** Tells what is wrong; what only keeps the computer out of reach passes by itself. */
  complain(text: string, options?: { isPassing?: boolean }): void
  /** The computer has said something of the message, so that later ones may follow. */
  heard(): void
  /** The computer keeps the message for a turn that runs already. */
  handedOver(message: PendingUserMessage): void
  /** Whether that turn has read a message already. */
  wasRead(id: string): boolean
  messageRead(id: string): void
  /** The same, under an id of the computer's own. */
  queuedUnnamed(messageId: string, input: UserInput): void
  /** The session is being deleted; the message begins the next one. */
  sessionGoesAway(input: UserInput): void
  /** The computer has the message, but works on something that nobody here follows yet. */
  othersGoOn(): void
  /** The user's order to stop overtook the turn, which only begins now. */
  begunAfterStop(runId: string): void
}

export interface TurnParts {
  binding: ConversationBinding
  transcript: TranscriptStore
  run: RunStore
  history: Pick<HostHistory, 'holds' | 'readStatus' | 'takesLeanStreams'>
  sync: Pick<HistorySync, 'finishRun'>
  clock: Clock
  newId: () => string
  isOpen: () => boolean
  /** The session's working folder. */
  cwd: () => string
  /** Who can recharge credits by themselves. */
  canRecharge: boolean
  intake: (owner: RunOwner, promptId: string) => RunIntake
  news: TurnNews
}

/** How long the computer may say nothing of a message before it is asked. */
const silenceMs = 5000
const answerMs = 8000
const unsavedFoldersText = '项目目录保存尚未确认，请先核对保存结果'

/** Runs turns that begin with a message from this phone, one at a time. */
export class TurnRunner {
  #turn: Turn | undefined

  constructor(private readonly parts: TurnParts) {}

  /** A message is on its way to begin a turn, and others have to stay behind it. */
  get isBeginning() {
    const { task, intake, isOver } = this.#turn ?? {}
    return isOver === false && task?.isWanted() === true && !intake?.owner.isHeard
  }

  async runTurn(input: UserInput, options: TurnOptions): Promise<TurnOutcome> {
    const { binding, transcript, run, isOpen, news } = this.parts
    if (!isOpen() || !hasContent(input) || run.running || this.projectSaveUnconfirmed()) return 'refused'
    if (binding.reach !== 'there') {
      news.complain(binding.reach === 'away' ? '该电脑已离线' : '连接已断开', { isPassing: true })
      return 'refused'
    }
    if (this.#lacksCredits()) {
      const { id, edit } = options
      transcript.propose({ messages: this.#creditsWarning(id, input), replaces: edit?.messageId })
      transcript.settle(id)
      return 'refused'
    }
    transcript.windows.next()
    transcript.resets.invalidate()
    news.turnBegins()
    return this.#play(input, options)
  }

  async #play(input: UserInput, options: TurnOptions): Promise<TurnOutcome> {
    const { id, edit, beforeSending, prepare, taken } = options
    const { transcript, run, newId, isOpen, news } = this.parts
    const isEdit = edit !== undefined
    const isNamed = !isEdit && !input.audio
    const message = { ...this.#message(id, input), isLeaving: true }
    const wasRecorded = transcript.propose({ messages: [message], replaces: edit?.messageId })
    const owner = run.begin(newId(), { isEdit })
    const task = new Task(() => isOpen() && run.owns(owner))
    const intake = this.parts.intake(owner, id)
    const states = { hasLeft: false, isHandedOver: false, isOver: false }
    const turn: Turn = { id, input, isEdit, isNamed, task, intake, wasRecorded, ...states }
    this.#turn = turn

    const onEvent = (event: unknown) => {
      const { isHeard } = owner
      const wasTaken = intake.hasProgress
      const own = intake.take(event)
      if (own?.type === 'queued' || own?.type === 'inserted') {
        turn.isHandedOver = true
        this.#handOver(own, turn)
      } else if (intake.hasProgress && !wasTaken) {
        transcript.revise((messages) => withArrived(messages, id, isNamed))
        taken?.()
        if (run.stoppedRunIds.has(owner.runId)) news.begunAfterStop(owner.runId)
      }
      if (!isHeard) news.heard()
    }
    const play = async () => {
      await beforeSending?.()
      task.check()
      if (prepare) {
        turn.input = await task.wait(prepare(input, task.isWanted))
        transcript.revise((messages) => withContent(messages, this.#message(id, turn.input)))
      }
      if (this.projectSaveUnconfirmed()) throw new Error(unsavedFoldersText)
      return Promise.race([this.#send(turn, edit, onEvent), this.#askAfter(turn)])
    }
    let fate: DeliveryFate | undefined
    const failure = await failureOf(async () => {
      fate = await this.#unlessStopped(turn, play(), options.stopped)
    })
    intake.flush()
    owner.isStreaming = false
    turn.isOver = true
    const outcome = await (fate ? this.#resolve(turn, fate) : this.#conclude(turn, failure))
    if (outcome !== 'refused') return outcome
    // Whoever has the conversation by then goes on with the message.
    if (!isOpen()) return 'unknown'
    return run.stoppedRunIds.has(owner.runId) ? 'stopped' : 'refused'
  }

  /** It may take long until a message leaves: whoever stops the turn doesn't wait for that, and may go away at once. */
  #unlessStopped<T>(turn: Turn, work: Promise<T>, tellStopped = () => {}) {
    const { run } = this.parts
    const { owner } = turn.intake
    let unfollow = () => {}
    const stopped = new Promise<never>((_, reject) => {
      unfollow = run.subscribe(() => {
        if (turn.task.isWanted()) return
        if (run.stoppedRunIds.has(owner.runId) && !owner.isHeard) tellStopped()
        if (!turn.hasLeft) reject(new Outdated())
      })
    })
    return Promise.race([work, stopped]).finally(unfollow)
  }

  /** Settles when the computer is silent and can say, when asked, what became of the message. */
  async #askAfter(turn: Turn): Promise<DeliveryFate> {
    const { binding, history, clock, isOpen } = this.parts
    const { id, isNamed, intake } = turn
    const isSilent = () => isOpen() && !turn.isOver && !intake.owner.isHeard
    const ask = async () => {
      if (isNamed) return askAfterMessage(binding, id)
      const status = await history.readStatus()
      return status && (status.runId === intake.owner.runId ? 'inserted' : 'unknown')
    }
    for (;;) {
      await sleep(silenceMs, clock)
      if (!isSilent()) return new Promise(() => {})
      if (!turn.hasLeft) continue
      binding.checkLink()
      const fate = await within(ask(), answerMs, clock)
      const isKnown = fate === 'inserted' || fate === 'queued' || fate === 'unknown'
      if (isKnown && isSilent()) return fate
    }
  }

  /** The computer was asked, for it said nothing by itself. */
  #resolve(turn: Turn, fate: DeliveryFate): TurnOutcome | Promise<TurnOutcome> {
    const { run, transcript, news } = this.parts
    const { id, isNamed, task, intake } = turn
    const { runId } = intake.owner
    if (fate === 'unknown') return this.#lose(turn)
    if (fate === 'queued') this.#handOver({ type: 'queued', id }, turn)
    else {
      transcript.revise((messages) => withArrived(messages, id, isNamed))
      transcript.settle(id)
    }
    // What it told of the turn so far got lost: whoever finds the turn hears it all again.
    if (task.isWanted()) run.end()
    if (run.stoppedRunIds.has(runId)) news.begunAfterStop(runId)
    else news.othersGoOn()
    return 'taken'
  }

  /** Nothing comes any more of the turn: finds out whether the computer has the message. */
  async #conclude(turn: Turn, failure: { error: unknown } | undefined): Promise<TurnOutcome> {
    const { transcript, run, history, isOpen, news } = this.parts
    const { id, isEdit, task, intake } = turn
    const isLost = failure !== undefined && isLinkDownError(failure.error)
    let isTaken = intake.hasProgress || !failure
    if (!isOpen()) return isTaken ? 'taken' : 'unknown'
    if (isLost && !isTaken) return this.#lose(turn)
    if (failure?.error instanceof MayNotLeave) {
      transcript.withdraw(id)
      if (task.isWanted()) run.end()
      return 'refused'
    }
    if (task.isWanted()) {
      if (failure && isSessionGoingAway(failure.error)) {
        transcript.withdraw(id)
        news.sessionGoesAway(turn.input)
        run.end()
        return 'taken'
      }
      if (isLost || turn.isHandedOver) {
        // Somebody may be writing an answer to what it asks.
        if (isLost) run.release()
        else run.end()
        if (isLost) transcript.settle(id)
        news.othersGoOn()
        return 'taken'
      }
      if (failure) this.#complain(turn, failure.error)
      transcript.settle(id)
      const read = await unlessOutdated(() => this.parts.sync.finishRun('run-finish', task))
      // A turn that ended before it began is nowhere but in the history, if at all.
      if (read && !intake.hasProgress) isTaken = false
      if (task.isWanted()) run.end()
    } else if (!isEdit && !intake.hasProgress && !(failure?.error instanceof Outdated)) {
      // Stopped before it showed a sign of life, and yet the computer may have it.
      isTaken = (await history.holds({ id, ...turn.input })) ?? isTaken
    }
    if (isTaken || turn.wasRecorded()) {
      transcript.settle(id)
      return 'taken'
    }
    transcript.withdraw(id)
    if (intake.failure) news.complain(intake.failure)
    return 'refused'
  }

  #complain({ intake }: Turn, error: unknown) {
    const reason = errorMessage(error)
    this.parts.news.complain(reason)
    if (intake.failure === undefined) this.parts.run.fail(reason)
  }

  /** The link went away, or the message got lost on it, before the computer said anything. */
  async #lose({ id, input, isEdit, hasLeft, task, intake, wasRecorded }: Turn): Promise<TurnOutcome> {
    const { transcript, run, history, isOpen, news } = this.parts
    const isStopped = run.stoppedRunIds.has(intake.owner.runId)
    if (task.isWanted()) run.end()
    if (!isStopped && (!isEdit || !hasLeft)) {
      transcript.withdraw(id)
      return isEdit ? 'refused' : 'unknown'
    }
    transcript.settle(id)
    news.othersGoOn()
    // Nobody wants a message brought that was stopped, and what was written anew has no id to ask for.
    const isThere = isEdit
      ? await transcript.nextAnswer().then(wasRecorded)
      : await history.holds({ id, ...input })
    if (isThere) return 'taken'
    if (isOpen()) transcript.withdraw(id)
    return 'refused'
  }

  /** Whether the assistant might work in other folders than the user chose; complains if so. */
  projectSaveUnconfirmed() {
    const { phase } = this.parts.binding.project ?? {}
    const isOpenSave = phase === 'saving' || phase === 'unknown'
    if (isOpenSave) this.parts.news.complain(unsavedFoldersText)
    return isOpenSave
  }

  async #send(turn: Turn, edit: TurnOptions['edit'], onEvent: (event: unknown) => void) {
    const { binding, history, cwd } = this.parts
    const { id, input, isNamed, task, intake } = turn
    const { text, images, imageRefs, audio, inputSource } = input
    const { ctl, host, id: sessionId, worldParams, modelScope, project, model } = binding
    ctl.acknowledgeSessionModelError(modelScope)
    const isLean = await task.wait(history.takesLeanStreams())
    const folder = project?.snapshot ? '' : cwd()
    const source = audio ? 'audio' : inputSource
    const pictures = imageRefs?.length ? { imageRefs } : images?.length ? { images } : {}
    const leaving = () => {
      task.check()
      turn.hasLeft = true
    }
    await ctl.runOn(
      host,
      {
        runId: intake.owner.runId,
        sessionId,
        ...(isNamed && { clientMessageId: id }),
        ...(folder && { cwd: folder }),
        prompt: text,
        ...(source && { inputSource: source }),
        ...worldParams,
        ...(isLean && { lean: 1 }),
        permissionMode: 'global-auto',
        ...pictures,
        ...(audio && { audio }),
        ...(edit && { editFromUserTurn: edit.userTurn, editFromMessageId: edit.messageId }),
        ...(model && { providerId: model.providerId, model: model.model }),
      },
      onEvent,
      { leaving },
    )
    return undefined
  }

  #message(id: string, { text, images = [], audio }: UserInput): SessionMessage {
    const content: SessionMessagePart[] = [
      ...(text ? [{ type: 'text' as const, text }] : []),
      ...images,
      ...(audio ? [audio] : []),
    ]
    return { id, role: 'user', content, createdAt: this.parts.clock.now() }
  }

  /** Another turn runs on the computer, and the message joins or follows it. */
  #handOver({ type, id: named, deliveryConsumed }: HandoverEvent, { id, input }: Turn) {
    const { transcript, clock, news } = this.parts
    if (named !== id || input.audio) {
      if (type === 'queued') news.queuedUnnamed(id, input)
      return
    }
    if (deliveryConsumed || news.wasRead(id)) {
      transcript.revise((messages) =>
        applyDeliveryEvent(messages, { type: 'delivery-consumed', message: { id } }),
      )
      return news.messageRead(id)
    }
    transcript.withdraw(id)
    const state: PendingMessageState = type === 'queued' ? 'queued' : 'sent'
    news.handedOver({ ...input, id, state, wasTried: true, at: clock.now() })
  }

  #lacksCredits() {
    const { ctl, model } = this.parts.binding
    // The relay tells the balance and the prices apart, and one of them may fail.
    const isAccountKnown = ctl.isBalanceKnown && ctl.hostedModels.length > 0
    if (!model?.official || !isAccountKnown || ctl.balance > 0) return false
    return findModel(ctl.hostedModels, model.model)?.creditsPerToken !== 0
  }

  #creditsWarning(id: string, input: UserInput): SessionMessage[] {
    const { newId, canRecharge, clock } = this.parts
    const text = canRecharge
      ? '⚠️ 官方积分不足，可在「我的」页点「充值」购买积分。'
      : '⚠️ 官方积分不足，请联系管理员充值。'
    return [
      this.#message(id, input),
      { id: newId(), role: 'assistant', content: [{ type: 'text', text: tr(text) }], createdAt: clock.now() },
    ]
  }
}

/** The message as it leaves: with the words that were spoken, and its files named as the computer does. */
const withContent = (messages: readonly SessionMessage[], { id, content }: SessionMessage) =>
  messages.some((message) => message.id === id)
    ? messages.map((message) => (message.id === id ? { ...message, content } : message))
    : messages

/** The message has reached the computer; one that it knows by the id is noted as read once the turn does that. */
const withArrived = (messages: readonly SessionMessage[], id: string, isNamed: boolean) =>
  messages.some((message) => message.id === id && message.isLeaving)
    ? messages.map((message) =>
        message.id === id
          ? { ...message, isLeaving: undefined, ...(isNamed && { deliveryUnread: true }) }
          : message,
      )
    : messages

async function failureOf(work: () => Promise<unknown>): Promise<{ error: unknown } | undefined> {
  try {
    await work()
    return undefined
  } catch (error) {
    return { error }
  }
}
