import { tr } from '#i18n/locale.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import { errorMessage, isLinkDownError } from '#relay/errors.ts'
import { findModel } from '#shared/models/hostedModels.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage, UserInput } from '../model.ts'
import { applyDeliveryEvent, type RunIntake } from '../run/RunIntake.ts'
import type { RunOwner, RunStore } from '../run/RunStore.ts'
import { type HandoverEvent, isRunEnd } from '../run/streamEvents.ts'
import type { HistorySync } from '../sync/HistorySync.ts'
import type { Arrival, HostHistory } from '../sync/HostHistory.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { Outdated, Task, unlessOutdated } from '../waits.ts'
import { isSessionGoingAway } from './deliverPending.ts'
import { MayNotLeave } from './enclosures/MayNotLeave.ts'
import { hasContent, inputOfEntry, messageOf } from './userInput.ts'

/*
 * What is known of the message that begins a turn:
 *
 * | the computer …                           | `isHeard` | `hasMessage` | proves                                      |
 * |------------------------------------------|-----------|--------------|---------------------------------------------|
 * | says nothing                             |           |              | nothing: it is asked after some seconds     |
 * | names the run when asked                 | yes       |              | it is at work, but may not keep the message |
 * | waits, deliberates, or ends the turn     | yes       |              | no more: its end is followed by a look      |
 * | tells what the assistant does, or queues | yes       | yes          | it has the message                          |
 *
 * A line that breaks before `hasMessage` proves nothing either: the computer is asked once it is back.
 */

/**
 * "taken": the computer has the message, and this is settled. "goes on": it has it, but the history doesn't show it yet.
 * "refused": it surely hasn't, so the user gets it back. "stopped": nor has it here, for the user wanted that.
 * "unknown": it has to be asked.
 */
type TurnOutcome = 'taken' | 'goes on' | 'refused' | 'stopped' | 'unknown'

export interface TurnOptions {
  /** An earlier message is written anew: it and all after it go. */
  edit?: { messageId: string; userTurn: number }
  /** Runs after the message is on the screen and before it leaves the phone. */
  beforeSending?: () => Promise<unknown>
  /** Gives the message as it leaves, once what it carries has gone ahead. */
  prepare?: (input: UserInput, isWanted: () => boolean) => Promise<UserInput>
  /** Runs as soon as it is known that the computer has the message. */
  taken?: () => void
  /** Runs when the user stops the turn before the computer has said anything of the message. */
  stopped?: () => void
}

/** The message that begins a turn, with the id of its run. */
export type TurnMessage = PendingUserMessage & { runId: string }

interface Turn {
  message: TurnMessage
  /** What leaves, once it is ready. */
  input: UserInput
  options: TurnOptions
  task: Task
  intake: RunIntake
  /** The message was handed to the link. */
  hasLeft: boolean
  /** The link went away before the computer said anything. */
  isCut: boolean
  /** Another turn of the computer has the message. */
  isHandedOver: boolean
  /** The message stands among those on their way until that turn has read it. */
  isWaiting: boolean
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
  /** The computer keeps the message for that turn, but under an id of its own. */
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
  history: Pick<HostHistory, 'holds' | 'isRecorded' | 'takesLeanStreams'>
  sync: Pick<HistorySync, 'finishRun'>
  clock: Clock
  newId: () => string
  isOpen: () => boolean
  /** The session's working folder. */
  cwd: () => string
  /** Whether the user can buy credits: members use those of the main account. */
  canRecharge: boolean
  intake: (owner: RunOwner, promptId: string) => RunIntake
  news: TurnNews
}

/** How long the computer may say nothing of a message before it is asked. */
const silenceMs = 5000
/** Between two looks whether a link is back. */
const lookMs = 500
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

  async runTurn(message: TurnMessage, options: TurnOptions): Promise<TurnOutcome> {
    const { binding, transcript, run, isOpen, news } = this.parts
    if (!isOpen() || !hasContent(message) || run.running || this.projectSaveUnconfirmed()) return 'refused'
    if (binding.reach !== 'there') {
      news.complain(binding.reach === 'away' ? '该电脑已离线' : '连接已断开', { isPassing: true })
      return 'refused'
    }
    if (this.#lacksCredits()) {
      const replaces = options.edit?.messageId
      transcript.propose({ messages: this.#creditsWarning(message), replaces })
      transcript.settle(message.id)
      return 'refused'
    }
    transcript.windows.next()
    transcript.resets.invalidate()
    news.turnBegins()
    return this.#play(message, options)
  }

  async #play(message: TurnMessage, options: TurnOptions): Promise<TurnOutcome> {
    const { id, runId } = message
    const { edit, beforeSending, prepare } = options
    const { transcript, run, clock, isOpen, news } = this.parts
    const input = inputOfEntry(message)
    const shown = { ...messageOf(id, input, clock.now()), isLeaving: true }
    transcript.propose({ messages: [shown], replaces: edit?.messageId })
    const owner = run.begin(runId, { isEdit: edit !== undefined })
    const task = new Task(() => isOpen() && run.owns(owner))
    const intake = this.parts.intake(owner, id)
    const states = { hasLeft: false, isCut: false, isHandedOver: false, isWaiting: false, isOver: false }
    const turn: Turn = { message, input, options, task, intake, ...states }
    this.#turn = turn

    const onEvent = (event: unknown) => {
      const { isHeard } = owner
      const own = intake.take(event)
      if (own?.type === 'queued' || own?.type === 'inserted') this.#handOver(own, turn)
      else if (!isHeard && !isRunEnd(event)) this.#arrives(turn)
      if (!isHeard) news.heard()
    }
    const play = async () => {
      await beforeSending?.()
      task.check()
      if (prepare) {
        turn.input = await task.wait(prepare(input, task.isWanted))
        transcript.revise((messages) => withContent(messages, messageOf(id, turn.input, clock.now())))
      }
      if (this.projectSaveUnconfirmed()) throw new Error(unsavedFoldersText)
      const call = this.#send(turn, onEvent).catch((error) => this.#askOnceBack(turn, error))
      return Promise.race([call, this.#askInSilence(turn)])
    }
    let arrival: Arrival | false | undefined
    const failure = await failureOf(async () => {
      arrival = await this.#unlessStopped(turn, play())
    })
    intake.flush()
    owner.isStreaming = false
    turn.isOver = true
    const outcome = await this.#outcomeOf(turn, arrival, failure)
    if (outcome === 'taken' && turn.isWaiting) return 'goes on'
    if (outcome !== 'refused') return outcome
    // Whoever has the conversation by then goes on with the message. A rewritten one may have taken the old one along.
    if (!isOpen() || (edit && turn.hasLeft)) return 'unknown'
    return run.stoppedRunIds.has(runId) ? 'stopped' : 'refused'
  }

  #outcomeOf(turn: Turn, arrival: Arrival | false | undefined, failure: Failure | undefined) {
    if (arrival) return this.#goOn(turn, arrival)
    return arrival === false ? this.#lose(turn) : this.#conclude(turn, failure)
  }

  /** It may take long until a message leaves: whoever stops the turn doesn't wait for that, and may go away at once. */
  #unlessStopped<T>(turn: Turn, work: Promise<T>) {
    const { run } = this.parts
    const { owner } = turn.intake
    let unfollow = () => {}
    const stopped = new Promise<never>((_, reject) => {
      unfollow = run.subscribe(() => {
        if (turn.task.isWanted()) return
        if (run.stoppedRunIds.has(owner.runId) && !turn.intake.hasMessage) turn.options.stopped?.()
        if (!turn.hasLeft) reject(new Outdated())
      })
    })
    return Promise.race([work, stopped]).finally(unfollow)
  }

  #find = ({ message, input }: Turn) => this.parts.history.holds({ ...message, ...input })

  /** Settles when the computer is silent and says, when asked, that nothing will come of the call. */
  async #askInSilence(turn: Turn): Promise<Arrival | false> {
    const { binding, run, clock, isOpen, news } = this.parts
    const { owner } = turn.intake
    const isSilent = () => isOpen() && !turn.isOver && !turn.isCut && !owner.isHeard
    for (;;) {
      await sleep(silenceMs, clock)
      if (!isSilent()) return new Promise(() => {})
      if (!turn.hasLeft) continue
      binding.checkLink()
      const arrival = await this.#find(turn)
      if (arrival === undefined || !isSilent()) continue
      const isAtWork = arrival && arrival.in === 'turn'
      if (!isAtWork) return arrival
      // The assistant thinks, and its words will come.
      run.hear(owner)
      this.#arrives(turn)
      news.heard()
    }
  }

  /** The link went away before the computer said anything: it is asked as soon as it can be. */
  async #askOnceBack(turn: Turn, error: unknown): Promise<Arrival | false> {
    const { binding, clock, isOpen } = this.parts
    if (!isLinkDownError(error) || !turn.hasLeft || turn.intake.hasMessage) throw error
    turn.isCut = true
    while (isOpen()) {
      const arrival = binding.reach === 'there' ? await this.#find(turn) : undefined
      if (arrival !== undefined) return arrival
      // Each question may bring the whole end of the history.
      await sleep(binding.reach === 'there' ? silenceMs : lookMs, clock)
    }
    throw error
  }

  #arrives({ message: { id, runId }, input, options: { edit, taken } }: Turn) {
    const { run, transcript, news } = this.parts
    transcript.revise((messages) => withArrived(messages, id, !edit && !input.audio))
    taken?.()
    if (run.stoppedRunIds.has(runId)) news.begunAfterStop(runId)
  }

  /** The computer has the message, but nothing of what it tells of the turn comes here: whoever finds it hears it anew. */
  #goOn(turn: Turn, { in: place, id }: Arrival): TurnOutcome {
    const { run, news } = this.parts
    if (place === 'queue') this.#handOver({ type: 'queued', id }, turn)
    else this.#arrives(turn)
    if (turn.task.isWanted()) {
      if (place === 'queue') run.end()
      else run.release()
    }
    news.othersGoOn()
    return place === 'queue' ? 'taken' : 'goes on'
  }

  /** Nothing comes any more of the turn: finds out whether the computer has the message. */
  async #conclude(turn: Turn, failure: Failure | undefined): Promise<TurnOutcome> {
    const { transcript, run, history, isOpen, news } = this.parts
    const { message, task, intake } = turn
    const { id } = message
    const isLost = failure !== undefined && isLinkDownError(failure.error)
    let isTaken = intake.hasMessage || !failure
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
        news.othersGoOn()
        return isLost ? 'goes on' : 'taken'
      }
      if (failure) this.#complain(turn, failure.error)
      transcript.settle(id)
      const read = await unlessOutdated(() => this.parts.sync.finishRun('run-finish', task))
      // A turn that ended before it began is nowhere but in the history, if at all.
      if (read && !intake.hasMessage) isTaken = false
      if (task.isWanted()) run.end()
      if (!read && isTaken) return 'goes on'
    } else if (!intake.hasMessage && !(failure?.error instanceof Outdated)) {
      // Stopped before it showed a sign of life, and yet the computer may have it.
      const arrival = await this.#find(turn)
      if (arrival === undefined && !turn.options.edit) {
        transcript.withdraw(id)
        return 'unknown'
      }
      isTaken = Boolean(arrival)
    }
    if (isTaken || history.isRecorded({ ...turn.message, ...turn.input })) {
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

  /** The message never came to the computer. Nobody wants one brought that was stopped, or a rewritten one that late. */
  #lose({ message: { id, runId }, options: { edit }, task }: Turn): TurnOutcome {
    const { transcript, run } = this.parts
    transcript.withdraw(id)
    if (task.isWanted()) run.end()
    return edit || run.stoppedRunIds.has(runId) ? 'refused' : 'unknown'
  }

  /** Whether the assistant might work in other folders than the user chose; complains if so. */
  projectSaveUnconfirmed() {
    const { phase } = this.parts.binding.project ?? {}
    const isOpenSave = phase === 'saving' || phase === 'unknown'
    if (isOpenSave) this.parts.news.complain(unsavedFoldersText)
    return isOpenSave
  }

  async #send(turn: Turn, onEvent: (event: unknown) => void) {
    const { binding, history, cwd } = this.parts
    const { message, input, task } = turn
    const { edit } = turn.options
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
        runId: message.runId,
        sessionId,
        ...(!edit && !audio && { clientMessageId: message.id }),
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

  /** Another turn runs on the computer, and the message joins or follows it. */
  #handOver({ type, id: named, deliveryConsumed }: HandoverEvent, turn: Turn) {
    const { transcript, clock, news } = this.parts
    const { message, input } = turn
    const { id, runId } = message
    turn.isHandedOver = true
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
    turn.isWaiting = true
    const place =
      type === 'queued'
        ? ({ state: 'queued', runId } as const)
        : ({ state: 'sent', runId: undefined } as const)
    news.handedOver({ ...message, ...input, ...place, wasTried: true, at: clock.now() })
  }

  #lacksCredits() {
    const { ctl, model } = this.parts.binding
    // The relay tells the balance and the prices apart, and one of them may fail.
    const isAccountKnown = ctl.isBalanceKnown && ctl.hostedModels.length > 0
    if (!model?.official || !isAccountKnown || ctl.balance > 0) return false
    return findModel(ctl.hostedModels, model.model)?.creditsPerToken !== 0
  }

  #creditsWarning(message: PendingUserMessage): SessionMessage[] {
    const { newId, canRecharge, clock } = this.parts
    const text = canRecharge
      ? '⚠️ 官方积分不足，可在「我的」页点「充值」购买积分。'
      : '⚠️ 官方积分不足，请联系管理员充值。'
    return [
      { ...messageOf(message.id, message, clock.now()), isUnsent: true },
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

interface Failure {
  error: unknown
}

async function failureOf(work: () => Promise<unknown>): Promise<Failure | undefined> {
  try {
    await work()
    return undefined
  } catch (error) {
    return { error }
  }
}
