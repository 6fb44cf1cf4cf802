/*
 * Turns notices, link changes, app activity and a regular poll into requests to `flow`, which
 * decides what is read and when. `start` subscribes to all of these and returns the function that
 * ends them. Notices are first matched against the binding's session, and resets go to `sync`
 * instead of straight to a reading. The poll covers lost notices: without a followed run it looks
 * for one that began elsewhere, and with one it checks whether a silent run is over.
 */
import type { HostReach } from '#relay/multiNodeController.ts'
import type { RunNotice, SessionNotice } from '#relay/socket/HostNotices.ts'
import { isRecord } from '#shared/records.ts'
import { refreshScheduler } from '#shared/refreshScheduler.ts'
import { forgetPassingErrors, type MessageEdits } from '../render/message/own/messageEdits.ts'
import type { ConversationBinding } from './ConversationBinding.ts'
import type { ConversationFlow } from './ConversationFlow.ts'
import type { ConversationNotices } from './ConversationNotices.ts'
import type { RunStore } from './run/RunStore.ts'
import type { PendingInsertStore } from './sending/PendingInsertStore.ts'
import type { ConversationActions } from './session/ConversationActions.ts'
import type { ModelChoice } from './session/ModelChoice.ts'
import type { ConversationSurroundings } from './surroundings.ts'
import type { HistorySync } from './sync/HistorySync.ts'
import type { HostHistory } from './sync/HostHistory.ts'
import { type LiveCopy, sameRunOrUnknown } from './sync/LiveCopy.ts'
import { coalesceRefresh } from './transcript/fences.ts'
import type { TranscriptStore } from './transcript/TranscriptStore.ts'
import { within } from './waits.ts'

const pollMs = 5000
const answerMs = 8000

interface WatchParts extends Pick<ConversationSurroundings, 'clock' | 'onAppActive' | 'onOnboardingChanged'> {
  binding: ConversationBinding
  transcript: TranscriptStore
  run: RunStore
  history: Pick<HostHistory, 'readStatus'>
  sync: HistorySync
  pending: Pick<PendingInsertStore, 'begun'>
  notices: ConversationNotices
  /** Messages that the user is writing anew. */
  edits: MessageEdits
  actions: Pick<ConversationActions, 'stopAgain'>
  liveCopy: LiveCopy
  models: ModelChoice
  flow: Pick<ConversationFlow, 'due' | 'readHistory'>
  /** Whether anybody sees the conversation. */
  isShown: () => boolean
  refreshHostQueue: () => void
}

/** Hears from outside that something may have changed: from the computer, the link and the app. */
export class ConversationWatch {
  /**
   * The reach at the last look; comparing with it lets recovery run once per return of the link,
   * not at each change that `ctl` reports.
   */
  #reach: HostReach = 'there'
  #isAppActive = true
  /** How much had been told of the run that is followed, at the last look. */
  #eventSeq = -1

  constructor(private readonly parts: WatchParts) {}

  /** Begins to listen; the answer ends it. */
  start(): () => void {
    const { binding, clock, onAppActive, liveCopy, models, flow, refreshHostQueue } = this.parts
    const { ctl, host, id } = binding
    // The reach may have changed since construction, and an old value would make the next change
    // look like a recovery or hide one.
    this.#reach = binding.reach
    const refresh = coalesceRefresh(() => flow.readHistory(), clock)
    const poll = refreshScheduler({ run: () => this.#poll(), minGapMs: 0, clock })
    const stops = [
      refresh.dispose,
      poll.dispose,
      clock.every(pollMs, () => poll.reconcile()),
      ctl.changes.subscribe(this.#recoverRunOnLinkRestored),
      onAppActive((isActive) => {
        this.#isAppActive = isActive
        // Going to the background only saves the live copy; history, deliveries and the host's
        // queue are asked for on the return.
        if (!isActive) return liveCopy.writeLiveSnapshot()
        flow.due({ history: true, deliveries: true })
        refreshHostQueue()
      }),
      ctl.onSessionModelsChanged(() => models.tellError()),
    ]
    if (host) {
      const watching = ctl.watchHost(host, {
        sessions: (notice) => this.#sessionsChanged(notice, refresh.schedule),
        run: this.#runChanged,
        queue: (notice) => {
          if (isRecord(notice) && notice.sessionId === id) refreshHostQueue()
        },
      })
      stops.push(watching)
      if (binding.isMain)
        stops.push(this.parts.onOnboardingChanged(ctl, host, () => flow.due({ history: true })))
    }
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Once the computer can be asked again: what it said meanwhile is lost, and some of what was said to it. */
  #recoverRunOnLinkRestored = () => {
    const { binding, run, notices, edits, flow, refreshHostQueue } = this.parts
    const before = this.#reach
    this.#reach = binding.reach
    if (this.#reach === before || this.#reach !== 'there') return
    notices.passed()
    forgetPassingErrors(edits)
    // `flow.due` picks its next step at once from the run's phase, so the run has to be released
    // before the call.
    if (run.isHeard) run.release()
    flow.due({ history: true, deliveries: true })
    refreshHostQueue()
  }

  #sessionsChanged(notice: SessionNotice, refresh: () => void) {
    const { binding, transcript, sync } = this.parts
    // A notice that names no world counts as one about `code`.
    const { world = 'code', sessionId, title, historyReset, model } = notice
    if (world !== binding.world) return
    // A notice without a session id passes this check and leads to a refresh, but it can neither
    // rename nor reset the conversation.
    if (sessionId && sessionId !== binding.id) {
      // Reading any session tells the controller which model the assistant has now.
      const mayTellModel = world === 'workspace' && !binding.isPhone && !model
      if (mayTellModel)
        void binding.hostCommand('sessions.get', { id: binding.id, tail: 1, world }).catch(() => {})
      return
    }
    if (world === 'code' && sessionId && typeof title === 'string' && title) transcript.rename(title)
    if (sessionId && historyReset) sync.handleHistoryReset(historyReset, this.#resetSettled)
    else refresh()
  }

  #runChanged = ({ sessionId, historyReset }: RunNotice) => {
    const { binding, run, sync, flow } = this.parts
    if (sessionId !== binding.id) return
    if (historyReset && binding.world === 'code') sync.handleHistoryReset(historyReset, this.#resetSettled)
    // While a run is followed, its notices ask for no reading here.
    if (run.phase !== 'followed') flow.due({ history: true })
  }

  #resetSettled = () => {
    // With a run still going, no reading is requested after the reset.
    if (!this.parts.run.running) this.parts.flow.due({ history: true })
  }

  /** Runs that begin elsewhere are found even if no notice comes, and so is a computer that was away. */
  async #poll() {
    const { binding, run, history, sync, pending, actions, flow, isShown } = this.parts
    if (!this.#isAppActive || !isShown() || run.phase === 'ending' || binding.reach !== 'there') return
    if (run.phase === 'followed') return this.#askAfterRun()
    // In these cases a status wouldn't be enough, so `status` stays undefined and the history is
    // read without asking. Otherwise an idle status ends the poll with nothing read.
    const isUnsure = sync.snapshot().failed || run.phase === 'lost' || pending.begun.length > 0
    const status = isUnsure ? undefined : await history.readStatus()
    if (status?.inProgress && run.stoppedRunIds.has(status.runId)) void actions.stopAgain(status.runId)
    else if (!status || status.inProgress) await flow.readHistory()
  }

  /** A run of which nothing was heard since the last look may be over: its end can get lost. */
  async #askAfterRun() {
    const { binding, run, history, flow, clock } = this.parts
    // Both values are taken before the wait below, so that the answer is judged against the run as
    // it was when asked.
    const { runId, eventSeq } = run
    const isSilent = () => run.phase === 'followed' && run.isHeard && run.eventSeq === eventSeq
    // Two looks must find the same number: if one look stores 12 and the next, about 5 seconds
    // later, still sees 12, the computer is asked; if it sees 13, that is stored and the count of
    // silence starts over.
    const wasSilent = this.#eventSeq === eventSeq
    this.#eventSeq = eventSeq
    if (!wasSilent || !isSilent()) return
    binding.checkLink()
    const status = await within(history.readStatus(), answerMs, clock)
    // No status counts as still running, so a slow or failed answer never ends a run. An idle
    // status, or one that names a different run, means that this one is over.
    const goesOn = !status || (status.inProgress && sameRunOrUnknown(status.runId, runId))
    // Events may have arrived during the wait, and then the run is alive whatever the status said.
    if (goesOn || !isSilent()) return
    run.release()
    await flow.readHistory()
  }
}
