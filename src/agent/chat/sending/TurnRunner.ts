import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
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
import { Outdated, Task, unlessOutdated } from '../waits.ts'
import { hasContent } from './userInput.ts'

/**
 * "taken": the computer has the message. "refused": it surely hasn't, so the user gets it back. "unknown": the link
 * went away before the computer said anything.
 */
export type TurnOutcome = 'taken' | 'refused' | 'unknown'

export interface TurnOptions {
  /** The message's id, here and on the computer. */
  id: string
  /** An earlier message is written anew: it and all after it go. */
  edit?: { messageId: string; userTurn: number }
  /** Runs after the message is on the screen and before it leaves the phone. */
  beforeSending?: () => Promise<unknown>
  /** Runs as soon as the computer works on the message. */
  taken?: () => void
}

interface Turn {
  id: string
  input: UserInput
  /** A new message that is no recording: the computer keeps it under the same id. */
  isPlain: boolean
  task: Task
  intake: RunIntake
  wasRecorded: () => boolean
  /** Another turn of the computer has the message. */
  isHandedOver: boolean
}

export interface TurnNews {
  /** A turn begins, so whatever held up the queue or was wrong before is over. */
  turnBegins(): void
  complain(text: string): void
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
  history: Pick<HostHistory, 'holds' | 'takesLeanStreams'>
  sync: Pick<HistorySync, 'finish'>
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

const sessionGoesAwayText = '会话正在删除'
const unsavedFoldersText = '项目目录保存尚未确认，请先核对保存结果'

/** Runs turns that begin with a message from this phone, one at a time. */
export class TurnRunner {
  constructor(private readonly parts: TurnParts) {}

  async run(input: UserInput, options: TurnOptions): Promise<TurnOutcome> {
    const { transcript, run, isOpen, news } = this.parts
    if (!isOpen() || !hasContent(input) || run.running || !this.areFoldersSaved()) return 'refused'
    if (this.parts.binding.isComputerOff) {
      news.complain('该电脑已离线')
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

  async #play(input: UserInput, { id, edit, beforeSending, taken }: TurnOptions): Promise<TurnOutcome> {
    const { transcript, run, newId, isOpen } = this.parts
    const isPlain = !edit && !input.audio
    const message = this.#message(id, input, isPlain)
    const wasRecorded = transcript.propose({ messages: [message], replaces: edit?.messageId })
    const owner = run.begin(newId(), { isEdit: edit !== undefined })
    const task = new Task(() => isOpen() && run.owns(owner))
    const intake = this.parts.intake(owner, id)
    const turn: Turn = { id, input, isPlain, task, intake, wasRecorded, isHandedOver: false }

    const onEvent = (event: unknown) => {
      const wasTaken = intake.hasProgress
      const own = intake.take(event)
      if (own?.type === 'queued' || own?.type === 'inserted') {
        turn.isHandedOver = true
        this.#handOver(own, turn)
      } else if (intake.hasProgress && !wasTaken) {
        taken?.()
        if (run.stopped.has(owner.runId)) this.parts.news.begunAfterStop(owner.runId)
      }
    }
    const failure = await failureOf(async () => {
      await beforeSending?.()
      task.check()
      if (!this.areFoldersSaved()) throw new Error(unsavedFoldersText)
      await this.#send(turn, edit, onEvent)
    })
    intake.flush()
    owner.isStreaming = false
    return this.#conclude(turn, failure)
  }

  /** Nothing comes any more of the turn: finds out whether the computer has the message. */
  async #conclude(turn: Turn, failure: { error: unknown } | undefined): Promise<TurnOutcome> {
    const { transcript, run, history, isOpen, news } = this.parts
    const { id, isPlain, task, intake } = turn
    let isTaken = intake.hasProgress || !failure
    if (!isOpen()) return isTaken ? 'taken' : this.#unconfirmed(isPlain)
    if (task.isWanted()) {
      const outcome = failure && this.#fail(turn, failure.error)
      if (outcome || turn.isHandedOver) {
        run.end()
        if (turn.isHandedOver) news.othersGoOn()
        return outcome ?? 'taken'
      }
      transcript.settle(id)
      const read = await unlessOutdated(() => this.parts.sync.finish('run-finish', task))
      // A turn that ended before it began is nowhere but in the history, if at all.
      if (read && !intake.hasProgress) isTaken = false
      if (task.isWanted()) run.end()
    } else if (isPlain && !intake.hasProgress && !(failure?.error instanceof Outdated)) {
      // Stopped before it showed a sign of life, and yet the computer may have it.
      isTaken = (await history.holds(id)) ?? isTaken
    }
    if (isTaken || turn.wasRecorded()) {
      transcript.settle(id)
      return 'taken'
    }
    transcript.withdraw(id)
    if (intake.failure) news.complain(intake.failure)
    return 'refused'
  }

  /** Tells why the turn broke off; the outcome when it is certain without another look at the history. */
  #fail({ id, input, isPlain, intake }: Turn, error: unknown): TurnOutcome | undefined {
    const { transcript, run, news } = this.parts
    const reason = errorMessage(error)
    if (reason.includes(sessionGoesAwayText)) {
      transcript.withdraw(id)
      news.sessionGoesAway(input)
      return 'taken'
    }
    news.complain(reason)
    if (!intake.hasProgress && isLinkDownError(error)) {
      transcript.withdraw(id)
      return this.#unconfirmed(isPlain)
    }
    if (intake.failure === undefined) run.fail(reason)
    return undefined
  }

  /** A plain message can follow by itself, but a new session learns its folder and its model only from a turn. */
  #unconfirmed(isPlain: boolean): TurnOutcome {
    const { binding, transcript } = this.parts
    return isPlain && (transcript.record || !binding.isNew) ? 'unknown' : 'refused'
  }

  /** Whether the assistant would work in the folders that the user chose; complains when that isn't sure. */
  areFoldersSaved() {
    const { phase } = this.parts.binding.project ?? {}
    const isOpenSave = phase === 'saving' || phase === 'unknown'
    if (isOpenSave) this.parts.news.complain(unsavedFoldersText)
    return !isOpenSave
  }

  async #send(
    { id, input, isPlain, task, intake }: Turn,
    edit: TurnOptions['edit'],
    onEvent: (event: unknown) => void,
  ) {
    const { binding, history, cwd } = this.parts
    const { text, images, imageRefs, audio, inputSource } = input
    const { ctl, host = '', id: sessionId, worldParams, modelScope, project, model } = binding
    ctl.acknowledgeSessionModelError(modelScope)
    const isLean = await task.wait(history.takesLeanStreams())
    const folder = project?.snapshot ? '' : cwd()
    const source = audio ? 'audio' : inputSource
    const pictures = imageRefs?.length ? { imageRefs } : images?.length ? { images } : {}
    await ctl.runOn(
      host,
      {
        runId: intake.owner.runId,
        sessionId,
        ...(isPlain && { clientMessageId: id }),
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
    )
  }

  #message(id: string, { text, images = [], audio }: UserInput, isPlain: boolean): SessionMessage {
    const content: SessionMessagePart[] = [
      ...(text ? [{ type: 'text' as const, text }] : []),
      ...images,
      ...(audio ? [audio] : []),
    ]
    const createdAt = this.parts.clock.now()
    return { id, role: 'user', content, createdAt, ...(isPlain && { deliveryUnread: true }) }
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
    news.handedOver({ ...input, id, state, at: clock.now() })
  }

  #lacksCredits() {
    const { ctl, model } = this.parts.binding
    const isAccountKnown = ctl.hostedModels.length > 0
    if (!model?.official || !isAccountKnown || ctl.balance > 0) return false
    return findModel(ctl.hostedModels, model.model)?.creditsPerToken !== 0
  }

  #creditsWarning(id: string, input: UserInput): SessionMessage[] {
    const { newId, canRecharge, clock } = this.parts
    const text = canRecharge
      ? '⚠️ 官方积分不足，可在「我的」页点「充值」购买积分。'
      : '⚠️ 官方积分不足，请联系管理员充值。'
    return [
      this.#message(id, input, false),
      { id: newId(), role: 'assistant', content: [{ type: 'text', text: tr(text) }], createdAt: clock.now() },
    ]
  }
}

async function failureOf(work: () => Promise<unknown>): Promise<{ error: unknown } | undefined> {
  try {
    await work()
    return undefined
  } catch (error) {
    return { error }
  }
}
