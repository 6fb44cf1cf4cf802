/*
 * Carries out what the user asks of a conversation besides sending: ending a run, starting a new
 * topic, compacting the history and short reports. Orders go to the computer through the binding;
 * their outcome appears as a notice, and news asks for the history to be read again. A stop
 * changes the state on the phone before the order leaves, and stops remembers it until the
 * computer has heard it. When the answer to a new topic or a compaction is lost, the transcript is
 * read again and compared with what was noted before the order.
 */
import { currentLocale, tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { errorMessage, isLinkDownError, isUnconfirmed, isUnknownMethodError } from '#relay/errors.ts'
import { parseQueueDrainState } from '#shared/hosts/queueDrain.ts'
import { isRecord } from '#shared/records.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { HostQueue } from '../sending/HostQueue.ts'
import type { LocalQueue } from '../sending/LocalQueue.ts'
import type { LiveCopy } from '../sync/LiveCopy.ts'
import { contextTokensUsed } from '../transcript/contextTokens.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import type { RequestAnswers } from './RequestAnswers.ts'
import type { SlashCommand } from './slashCommands.ts'
import { UnheardOrders } from './UnheardOrders.ts'

const longNoteMs = 6000
const helpMs = 10_000
const compactingMs = 120_000
const recycle = '♻️ '
const stopsLater = '电脑没连上，连上后就停下'

interface ActionParts {
  binding: ConversationBinding
  run: RunStore
  answers: Pick<RequestAnswers, 'forget'>
  transcript: TranscriptStore
  liveCopy: LiveCopy
  localQueue: LocalQueue
  hostQueue: HostQueue
  notices: ConversationNotices
  clock: Clock
  storage: KeyValueStore
  /**
   * Asked again after waiting, since the conversation may have been closed meanwhile and should
   * then show no notice.
   */
  isOpen: () => boolean
  news: {
    historyDue(): void
    /** The messages that wait on this phone may go on. */
    queueDue(): void
  }
}

/** What the user can do with the conversation beside writing. */
export class ConversationActions {
  /** Runs that the user stopped. */
  readonly stops: UnheardOrders

  constructor(private readonly parts: ActionParts) {
    const { binding, run, storage } = parts
    this.stops = new UnheardOrders(storage, binding.stopsKey)
    // Runs whose stop is still unheard count as stopped from the beginning, so they don't appear
    // as running again.
    for (const runId of this.stops.unheard) run.stoppedRunIds.add(runId)
  }

  /**
   * Frees the screen at once, then tells the computer; if that fails, the run comes back into sight. The answer tells
   * whether it has stopped.
   */
  async stopRun({ holdQueue = true } = {}) {
    const { run, answers, transcript, liveCopy, localQueue, hostQueue, clock, news } = this.parts
    if (!run.running) return false
    // Taken before supersede, because the order to the computer must still name this run.
    const { runId } = run
    answers.forget()
    hostQueue.forgetAcknowledged()
    transcript.windows.invalidate()
    liveCopy.cancel()
    run.retainLiveRun(transcript.snapshot().messages.at(-1)?.id, clock.now())
    // The id can be empty. Then nothing is remembered, and the order names only the session.
    if (runId) run.stoppedRunIds.add(runId)
    // Before anything can take the place of the run.
    localQueue.hold(holdQueue)
    run.supersede()
    const hasStopped = await this.abort(runId, holdQueue)
    // Waits for the order to settle, whether it succeeded or not, before the messages on this
    // phone go on.
    if (!holdQueue) news.queueDue()
    return hasStopped
  }

  /** Tells the computer to end a run, and looks what it does then. */
  async abort(runId: string, holdQueue: boolean) {
    const { binding, run, hostQueue, notices, isOpen, news } = this.parts
    const hadQueue = hostQueue.snapshot().items.length > 0
    // Noted before the order, since the reach may change while it is under way. The catch block
    // needs to know whether the notice about a missing line was already shown.
    const wasThere = binding.reach === 'there'
    let hasStopped = false
    // Remembered before the order leaves, so that it isn't forgotten if the answer never comes.
    if (runId) this.stops.begin(runId)
    // Without a line the order itself takes long to fail.
    if (runId && !wasThere) notices.screen(tr(stopsLater), longNoteMs)
    try {
      const request = { ...(runId && { runId }), sessionId: binding.id, world: binding.world, holdQueue }
      const state = parseQueueDrainState(await binding.hostCommand('agent.abort', request))
      // Comes before the check for a closed conversation, so an order that was heard is settled
      // even when nobody looks any more.
      this.stops.settle(runId)
      if (!isOpen()) return false
      hasStopped = true
      // Clears only the notice about the missing line; a text that something else has put there
      // since stays.
      if (notices.snapshot().screen === tr(stopsLater)) notices.screen(undefined)
      // Without a state in the reply the computer can't hold its queue. The user is warned only if
      // holding was asked for and something was queued before or after the order.
      if (state) hostQueue.takeDrainState(state)
      else if (holdQueue && (hadQueue || hostQueue.snapshot().items.length > 0)) {
        notices.screen(tr('这台电脑版本旧，停止后排队的会接着跑'), longNoteMs)
      }
    } catch (error) {
      // A line that is down by now counts as well, whatever the error says.
      const isUnheard = isLinkDownError(error) || binding.reach !== 'there'
      if (runId && isUnheard) {
        this.stops.fail(runId)
        if (wasThere && isOpen()) notices.screen(tr(stopsLater), longNoteMs)
      } else {
        this.stops.settle(runId)
        // The computer refused the order, so the run goes on and must be allowed back into sight.
        run.stoppedRunIds.delete(runId)
        if (isOpen()) notices.screen(tr(errorMessage(error)))
      }
    }
    news.historyDue()
    return hasStopped
  }

  /** The computer goes on with a run that the user stopped: tells it, if it hasn't heard of that. */
  async stopAgain(runId: string) {
    // Passes on how the local queue stands now, so that repeating the order doesn't change whether
    // messages are held.
    if (this.stops.take(runId)) await this.abort(runId, this.parts.localQueue.snapshot().held)
  }

  /** Puts the conversation into the archive and begins anew in the same session. */
  async startNewTopic() {
    const { binding, notices, transcript, news } = this.parts
    // Serves as evidence if the answer gets lost: after a new topic this message should no longer
    // be there as an ordinary one.
    const last = transcript.window.messages.at(-1)?.id
    const mayLeave = binding.reach === 'there'
    notices.screen(recycle + tr('正在开始新话题…'), Number.POSITIVE_INFINITY)
    try {
      const reply = await binding.hostCommand('sessions.newTopic', {
        sessionId: binding.id,
        ...binding.worldParams,
      })
      // A refusal arrives as a normal reply. Throwing it leads to the same failure notice as an
      // error of the call.
      if (isRecord(reply) && reply.ok === false) throw new Error(String(reply.error ?? ''))
      notices.screen(recycle + tr('已开始新话题'))
      news.historyDue()
    } catch (error) {
      if (mayLeave && last && isUnconfirmed(error)) {
        await this.#readAgain()
        // A carried message doesn't count as still there. If the last one was m9 and the window
        // now has m9 only as carried, the new topic has begun.
        const isThere = transcript.window.messages.some(({ id, carried }) => id === last && !carried)
        if (!isThere) return notices.screen(recycle + tr('已开始新话题'))
      }
      const reason = isUnknownMethodError(error)
        ? tr('这台电脑上的 Pemberlo 版本旧，还不支持开始新话题，请先更新那台电脑')
        : tr('新话题失败：') + tr(errorMessage(error))
      notices.failed(reason, longNoteMs)
    }
  }

  /** Settles when the transcript shows whether an order whose answer got lost was carried out. */
  #readAgain() {
    const { transcript, news } = this.parts
    news.historyDue()
    return transcript.nextAnswer()
  }

  /** Sums the history up on the computer, so that the model reads less. */
  async compact() {
    const { binding, notices, transcript, news } = this.parts
    const { id: sessionId, model, worldParams } = binding
    const findLast = () => transcript.window.messages.findLast(({ compaction }) => compaction)
    // Compared by id later, so that an older compaction isn't taken for the result of this order.
    const earlier = findLast()
    const mayLeave = binding.reach === 'there'
    const tellSizes = ({ tokensBefore, tokensAfter }: Record<string, unknown>) => {
      // Rounds to whole thousands: 48,600 before and 7,400 after are shown as 49k → 7k.
      const thousands = (tokens: unknown) => Math.round(Number(tokens) / 1000)
      const sizes = `${thousands(tokensBefore)}k → ${thousands(tokensAfter)}k tokens`
      notices.screen(`${recycle + tr('已压缩：约')} ${sizes}`, longNoteMs)
    }
    notices.screen(recycle + tr('正在压缩上下文…'), Number.POSITIVE_INFINITY)
    try {
      const params = { sessionId, providerId: model?.providerId, model: model?.model, ...worldParams }
      const reply = await binding.hostCommand('agent.compact', params, compactingMs)
      // A reply that is no record, such as null, means that there was nothing to compress, so
      // there are no sizes to tell.
      if (!isRecord(reply)) return notices.screen(tr('历史太短，无需压缩。'))
      tellSizes(reply)
      news.historyDue()
    } catch (error) {
      if (mayLeave && isUnconfirmed(error)) {
        await this.#readAgain()
        const { id, compaction } = findLast() ?? {}
        // Only a compaction with a new id proves that the order was carried out; its own record
        // supplies the sizes that the lost reply would have brought.
        if (compaction && id !== earlier?.id) return tellSizes(compaction)
      }
      notices.failed(tr('压缩失败：') + tr(errorMessage(error)), longNoteMs)
    }
  }

  tellCommands(commands: readonly SlashCommand[]) {
    const lines = commands.map(({ cmd, desc }) => `${cmd} — ${tr(desc)}`)
    this.parts.notices.screen(lines.join('\n'), helpMs)
  }

  tellBalance() {
    const { binding, notices } = this.parts
    const { balance, isBalanceKnown } = binding.ctl
    // Shows a dash while the balance is unknown, because the number held until then would mislead.
    notices.screen(
      `✨ ${tr('官方积分余额：')}${isBalanceKnown ? balance.toLocaleString(currentLocale()) : '–'}`,
    )
  }

  tellStatus() {
    const { binding, notices, run, transcript } = this.parts
    const { model } = binding
    // Takes the usage of the live run into account, so the figure doesn't have to wait for the
    // history.
    const { tokens } = contextTokensUsed(transcript.snapshot().messages, run.snapshot().live?.lastUsage)
    // Left out when the model has no context length or a length of 0.
    const limit = model?.contextLength ? ` / ${model.contextLength.toLocaleString(currentLocale())}` : ''
    const name = model ? model.label + (model.official ? tr('（官方）') : '') : tr('未选择')
    const lines = [
      tr('当前模型：') + name,
      `${tr('上下文：')}${tokens.toLocaleString(currentLocale())}${limit} tokens`,
    ]
    notices.screen(lines.join('\n'), longNoteMs)
  }
}
