import type { RunNotice, SessionNotice } from '#relay/socket/HostNotices.ts'
import { isRecord } from '#shared/records.ts'
import { refreshScheduler } from '#shared/refreshScheduler.ts'
import type { ConversationBinding } from './ConversationBinding.ts'
import type { ConversationFlow } from './ConversationFlow.ts'
import type { RunStore } from './run/RunStore.ts'
import type { HostCapabilities } from './session/HostCapabilities.ts'
import type { ModelChoice } from './session/ModelChoice.ts'
import type { ConversationSurroundings } from './surroundings.ts'
import type { HistorySync } from './sync/HistorySync.ts'
import type { HostHistory } from './sync/HostHistory.ts'
import type { LiveCopy } from './sync/LiveCopy.ts'
import { coalesceRefresh } from './transcript/fences.ts'
import type { TranscriptStore } from './transcript/TranscriptStore.ts'

const pollMs = 5000

export interface WatchParts
  extends Pick<ConversationSurroundings, 'clock' | 'onAppActive' | 'onOnboardingChanged'> {
  binding: ConversationBinding
  transcript: TranscriptStore
  run: RunStore
  history: Pick<HostHistory, 'readStatus'>
  sync: HistorySync
  liveCopy: LiveCopy
  capabilities: HostCapabilities
  models: ModelChoice
  flow: Pick<ConversationFlow, 'due' | 'readHistory'>
  /** Whether anybody sees the conversation. */
  isShown: () => boolean
  refreshHostQueue: () => void
}

/** Hears from outside that something may have changed: from the computer, the link and the app. */
export class ConversationWatch {
  constructor(private readonly parts: WatchParts) {}

  /** Begins to listen; the answer ends it. */
  start(): () => void {
    const { binding, run, clock, onAppActive, liveCopy, models, flow, refreshHostQueue, capabilities } =
      this.parts
    const { ctl, host, id } = binding
    const refresh = coalesceRefresh(() => flow.readHistory(), clock)
    const poll = refreshScheduler({ run: () => this.#poll(), minGapMs: 0, clock })
    const stops = [
      refresh.dispose,
      poll.dispose,
      clock.every(pollMs, () => poll.reconcile()),
      ctl.onLinkRestored(() => {
        if (run.phase === 'ending') run.release()
        flow.due({ history: true, deliveries: true })
        refreshHostQueue()
        void capabilities.readConfig()
      }),
      onAppActive((isActive) => {
        if (!isActive) return liveCopy.write()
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
        config: () => void capabilities.readConfig(),
      })
      stops.push(watching)
      if (binding.isMain)
        stops.push(this.parts.onOnboardingChanged(ctl, host, () => flow.due({ history: true })))
    }
    return () => {
      for (const stop of stops) stop()
    }
  }

  #sessionsChanged(notice: SessionNotice, refresh: () => void) {
    const { binding, transcript, sync, capabilities } = this.parts
    const { world = 'code', sessionId, title, historyReset, model } = notice
    if (world !== binding.world) return
    if (!sessionId || model || (binding.isPhone && sessionId === binding.id)) void capabilities.readConfig()
    if (sessionId && sessionId !== binding.id) {
      // Reading any session tells the controller which model the assistant has now.
      const mayTellModel = world === 'workspace' && !binding.isPhone && !model
      if (mayTellModel)
        void binding.command('sessions.get', { id: binding.id, tail: 1, world }).catch(() => {})
      return
    }
    if (world === 'code' && sessionId && typeof title === 'string' && title) transcript.rename(title)
    if (sessionId && historyReset) sync.reset(historyReset, this.#resetSettled)
    else refresh()
  }

  #runChanged = ({ sessionId, historyReset }: RunNotice) => {
    const { binding, run, sync, flow } = this.parts
    if (sessionId !== binding.id) return
    if (historyReset && binding.world === 'code') sync.reset(historyReset, this.#resetSettled)
    if (run.phase !== 'followed') flow.due({ history: true })
  }

  #resetSettled = () => {
    if (!this.parts.run.running) this.parts.flow.due({ history: true })
  }

  /** Runs that begin elsewhere are found even if no notice comes, and so is a computer that was away. */
  async #poll() {
    const { run, history, sync, flow, isShown } = this.parts
    if (!isShown() || run.phase === 'followed' || run.phase === 'ending') return
    const isUnsure = sync.snapshot().failed || run.phase === 'lost'
    const status = isUnsure ? undefined : await history.readStatus()
    if (!status || (status.inProgress && !run.stopped.has(status.runId))) await flow.readHistory()
  }
}
