import type { SessionMessage, SessionMessagePart } from '#agent/render/messages.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage, isLinkDownError } from '#relay/errors.ts'
import { findModel } from '#shared/models/hostedModels.ts'
import type { ConversationBinding } from './ConversationBinding.ts'
import type { HistorySync } from './HistorySync.ts'
import type { HostHistory } from './HostHistory.ts'
import type { PendingMessageState, PendingUserMessage, UserInput } from './model.ts'
import { applyDeliveryEvent, type RunIntake } from './RunIntake.ts'
import type { RunOwner, RunStore } from './RunStore.ts'
import type { HandoverEvent } from './streamEvents.ts'
import type { TranscriptStore } from './TranscriptStore.ts'
import { hasContent } from './userInput.ts'
import { Outdated, Task } from './waits.ts'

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
}

export interface TurnParts {
  binding: ConversationBinding
  transcript: TranscriptStore
  run: RunStore
  history: Pick<HostHistory, 'takesLeanStreams'>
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

  async #play(input: UserInput, { id, edit, beforeSending }: TurnOptions): Promise<TurnOutcome> {
    const { transcript, run, newId, isOpen, news } = this.parts
    const isPlain = !edit && !input.audio
    const message = this.#message(id, input, isPlain)
    const known = new Set(transcript.window.messages.map((stored) => stored.id))
    transcript.propose({ messages: [message], replaces: edit?.messageId })
    const owner = run.begin(newId(), { isEdit: edit !== undefined })
    const task = new Task(() => isOpen() && run.owns(owner))
    const intake = this.parts.intake(owner, id)

    let handover: HandoverEvent | undefined
    const call = await settle(async () => {
      await beforeSending?.()
      task.check()
      if (!this.areFoldersSaved()) throw new Error(unsavedFoldersText)
      await this.#send(owner, input, { id: isPlain ? id : undefined, edit }, (event) => {
        const own = intake.take(event)
        if (own?.type !== 'queued' && own?.type !== 'inserted') return
        handover = own
        this.#handOver(own, message, input)
      })
    })
    intake.flush()
    owner.isStreaming = false

    const isAnswered = intake.hasProgress || !call.failed
    if (!isOpen()) return isAnswered ? 'taken' : isPlain ? 'unknown' : 'refused'
    if (!task.isWanted()) {
      if (isAnswered) transcript.settle(id)
      else transcript.withdraw(id)
      return isAnswered ? 'taken' : 'refused'
    }
    if (call.failed) {
      const reason = errorMessage(call.error)
      if (reason.includes(sessionGoesAwayText)) {
        transcript.withdraw(id)
        run.end()
        news.sessionGoesAway(input)
        return 'taken'
      }
      news.complain(reason)
      if (!isAnswered && isLinkDownError(call.error)) {
        transcript.withdraw(id)
        run.end()
        return isPlain ? 'unknown' : 'refused'
      }
      if (!intake.hasFailed) run.fail(reason)
    }
    if (handover) {
      run.end()
      return 'taken'
    }

    transcript.settle(id)
    try {
      const fetched = await this.parts.sync.finish('run-finish', task)
      run.end()
      const { messages } = transcript.window
      if (isAnswered || (fetched?.kind === 'record' && hasNewUserText(messages, known, input.text)))
        return 'taken'
    } catch (error) {
      if (!(error instanceof Outdated)) throw error
      if (isAnswered) return 'taken'
    }
    transcript.withdraw(id)
    return 'refused'
  }

  /** Whether the assistant would work in the folders that the user chose; complains when that isn't sure. */
  areFoldersSaved() {
    const { phase } = this.parts.binding.project ?? {}
    const isOpenSave = phase === 'saving' || phase === 'unknown'
    if (isOpenSave) this.parts.news.complain(tr(unsavedFoldersText))
    return !isOpenSave
  }

  async #send(
    { runId }: RunOwner,
    { text, images, imageRefs, audio, inputSource }: UserInput,
    { id, edit }: { id?: string; edit?: TurnOptions['edit'] },
    onEvent: (event: unknown) => void,
  ) {
    const { binding, history, cwd } = this.parts
    const { ctl, host = '', id: sessionId, worldParams, modelScope, project, model } = binding
    ctl.acknowledgeSessionModelError(modelScope)
    const isLean = await history.takesLeanStreams()
    const folder = project?.snapshot ? '' : cwd()
    const source = audio ? 'audio' : inputSource
    const pictures = imageRefs?.length ? { imageRefs } : images?.length ? { images } : {}
    await ctl.runOn(
      host,
      {
        runId,
        sessionId,
        ...(id && { clientMessageId: id }),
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
  #handOver({ type, id, deliveryConsumed }: HandoverEvent, message: SessionMessage, input: UserInput) {
    const { transcript, clock, news } = this.parts
    if (id !== message.id || input.audio) {
      if (type === 'queued') news.queuedUnnamed(message.id, input)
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

/** Whether the transcript has got a message of the user with this text. */
export const hasNewUserText = (
  messages: readonly SessionMessage[],
  knownIds: ReadonlySet<string>,
  text: string,
) =>
  messages.some(
    ({ id, role, content }) =>
      role === 'user' &&
      id !== '' &&
      !knownIds.has(id) &&
      content.some((part) => part.type === 'text' && part.text === text),
  )

const settle = async (
  work: () => Promise<unknown>,
): Promise<{ failed: false } | { failed: true; error: unknown }> => {
  try {
    await work()
    return { failed: false }
  } catch (error) {
    return { failed: true, error }
  }
}
