import type { SessionMirror } from '#agent/mirror/SessionMirror.ts'
import { transcriptWindowCache } from '#agent/mirror/TranscriptCache.ts'
import type { TranscriptWindow } from '#agent/mirror/transcriptWindow.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import { errorMessage, isLinkDownError } from '#relay/errors.ts'
import type { RunCut } from '#shared/hosts/runCut.ts'
import { Store } from '#shared/Store.ts'
import { SessionSyncMismatchError } from '#shared/sync/sessionSync.ts'
import { redactedErrorText } from '#shared/tasks/errorCleaning.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { TranscriptFetchResult } from '../model.ts'
import type { RunIntake } from '../run/RunIntake.ts'
import type { RunOwner, RunStore } from '../run/RunStore.ts'
import type { ColleaguePlace } from '../session/ColleaguePlace.ts'
import type { ArchiveStore } from '../transcript/ArchiveStore.ts'
import { applyHistoryReset } from '../transcript/fences.ts'
import type { ApplyOptions, TranscriptStore } from '../transcript/TranscriptStore.ts'
import { Outdated, Task, unlessOutdated, within } from '../waits.ts'
import type { HostHistory, HostRun } from './HostHistory.ts'
import { type LiveCopy, restoredRun } from './LiveCopy.ts'

const copyReadMs = 1500
const statusAgainMs = 800
const goesOnMs = 1000

interface SyncView {
  /** Nobody knows yet whether this is the newest state. */
  syncing: boolean
  /** The computer couldn't be asked. */
  failed: boolean
  /** The phone itself had no link, which the app tells for all screens at once. */
  offline?: boolean
  /** The user asked to try again. */
  retrying: boolean
}

type Phase = 'catch-up' | 'live' | 'resume' | 'finish' | 'history-reset' | 'run-finish'

interface CommitOptions extends Pick<ApplyOptions, 'replace' | 'startsOver'> {
  runId?: string
  /** The history holds everything that the run produced. */
  endsRun?: boolean
}

export interface SyncParts {
  binding: ConversationBinding
  history: HostHistory
  transcript: TranscriptStore
  run: RunStore
  archive: ArchiveStore
  mirror: SessionMirror
  liveCopy: LiveCopy
  colleague: Pick<ColleaguePlace, 'isGone'>
  clock: Clock
  isOpen: () => boolean
  intake: (owner: RunOwner) => RunIntake
  /** Shows what is wrong with a run. */
  complain: (text: string) => void
}

/** Keeps the transcript in step with the computer and follows the run that is under way there. */
export class HistorySync extends Store<SyncView> {
  constructor(private readonly parts: SyncParts) {
    super({ syncing: true, failed: false, retrying: false })
  }

  /** Shows the phone's own copy until the computer answers. */
  readCopy() {
    const { binding, history, transcript, archive, mirror, isOpen } = this.parts
    const { generation } = transcript.windows
    history.copyRead ??= mirror
      .readSession(binding.id)
      .then((record) => {
        if (!record || !isOpen()) return
        const { archiveTotal = 0 } = record
        if (binding.world === 'code' && archiveTotal > 0 && !archive.isCounted) archive.count(archiveTotal)
        if (!transcript.hasAnswer) transcript.applyTranscriptWindow(record, generation, { isCopy: true })
      })
      .catch(() => {})
      .finally(() => {
        history.copyRead = undefined
      })
  }

  /** Brings the transcript up to date while nobody follows a run; the answer is what the assistant does. */
  syncConversation(): Promise<HostRun | undefined> {
    const { history, transcript } = this.parts
    const generation = transcript.windows.next()
    const task = this.#task(() => transcript.windows.isCurrent(generation))
    const { revision, window } = transcript
    const condition = revision !== undefined && window.messages.length > 0 ? { ifRevision: revision } : {}

    return unlessOutdated(async () => {
      const statusAsked = history.readStatus()
      const fetched = await this.#fetch('catch-up', task, () =>
        history
          .fetchTranscriptWindow(condition)
          // What changed may not fit what is loaded; then only the whole helps.
          .catch((error: unknown) =>
            history.fetchTranscriptWindow(
              error instanceof SessionSyncMismatchError ? { baseline: true } : condition,
            ),
          ),
      )
      const status = await task.wait(statusAsked)
      // A turn may have begun in this very moment, of which the answer knows nothing.
      task.check()
      const isIdle = status?.inProgress === false
      if (isIdle) transcript.settle()
      if (fetched?.kind === 'missing') {
        if (isIdle) await this.#forgetSession(generation, task)
        // A turn may have begun meanwhile, which isn't lost.
        task.check()
      } else if (fetched) {
        const isRecord = fetched.kind === 'record'
        const sentRevision = isRecord ? fetched.record.revision : fetched.revision
        const isLate = sentRevision !== undefined && !transcript.resets.accepts(sentRevision)
        if (isLate && !(isRecord && fetched.startsOver)) return undefined
        if (isRecord) {
          this.#commitTranscriptWindow(fetched.record, generation, {
            ...fetched,
            runId: status?.runId,
            endsRun: isIdle,
          })
        } else {
          transcript.confirm()
        }
      }
      if (isIdle) this.#endLostRun()
      transcript.markLoaded()
      this.change({ syncing: false })
      return status
    })
  }

  /** The link went away under a run, which has ended since. */
  #endLostRun() {
    const { transcript, run, clock } = this.parts
    if (run.running) {
      run.retainLiveRun(transcript.snapshot().messages.at(-1)?.id, clock.now())
      run.end()
    }
    run.dropRecorded(transcript.window.messages)
  }

  /** Brings the transcript up to date beside a run that is followed. */
  async refresh() {
    const { history, transcript, run } = this.parts
    const { runId } = run
    const generation = transcript.windows.next()
    const task = this.#task(() => transcript.windows.isCurrent(generation) && run.runId === runId)
    await unlessOutdated(async () => {
      const fetched = await this.#fetch('live', task, () => history.fetchTranscriptWindow())
      if (fetched?.kind === 'record')
        this.#commitTranscriptWindow(fetched.record, generation, { ...fetched, runId })
    })
    this.change({ syncing: false })
  }

  /**
   * Shows a run that is under way on the computer until it ends. "goesOn" means that only the stream ended, "lost"
   * that somebody else took over.
   */
  async follow({ runId }: HostRun): Promise<'ended' | 'goesOn' | 'lost'> {
    const { history, run, transcript, liveCopy, clock } = this.parts
    const mayKeep = this.#reachesBack
    const seen = mayKeep ? run.lastSeen(runId) : undefined
    const owner = run.follow(runId, seen ? restoredRun(seen) : { blocks: [] })
    const task = this.#task(() => run.owns(owner))
    const outcome = await unlessOutdated(async () => {
      const mayRead = mayKeep && !seen
      const copy = mayRead ? await task.wait(within(liveCopy.read(runId), copyReadMs, clock)) : undefined
      if (copy) run.restore(restoredRun(copy.live), copy.eventSeq)
      await this.#listen(owner, task)

      let status = await task.wait(history.readStatus())
      if (!status?.inProgress) {
        await task.wait(sleep(statusAgainMs, clock))
        status = await task.wait(history.readStatus())
      }
      if (status?.inProgress) {
        await task.wait(sleep(goesOnMs, clock))
        const generation = transcript.windows.next()
        const fetched = await this.#fetch('resume', task, () => history.fetchTranscriptWindow())
        if (fetched?.kind === 'record')
          this.#commitTranscriptWindow(fetched.record, generation, { ...fetched, runId })
        run.release()
        return 'goesOn'
      }
      await this.finishRun('finish', task, { endsRun: status !== undefined })
      run.end()
      return 'ended'
    })
    return outcome ?? 'lost'
  }

  /**
   * Whether the message that began the run is loaded. If it isn't, what the phone kept of the run stands further up,
   * where nobody sees it: below the newest messages it would look like a new beginning.
   */
  get #reachesBack() {
    const { messages, msgOffset } = this.parts.transcript.window
    return msgOffset === 0 || messages.some(({ role, insertedMidRun }) => role === 'user' && !insertedMidRun)
  }

  /** Takes the events of the run until they end, in one way or another. */
  async #listen(owner: RunOwner, task: Task) {
    const { binding, history, complain } = this.parts
    const { ctl, host, id, world, cloudIdentity } = binding
    const lean = await task.wait(history.takesLeanStreams())
    const intake = this.parts.intake(owner)
    const onEvent = (event: unknown) => void intake.take(event)
    const stream = host
      ? ctl.subscribeOn(host, id, onEvent, { world, ...(lean && { lean }) })
      : ctl.subscribe(id, onEvent, { lean: true })
    const [outcome] = await Promise.allSettled([stream])
    intake.flush()
    owner.isStreaming = false
    const failure = outcome.status === 'rejected' ? outcome.reason : undefined
    if (failure && cloudIdentity && intake.isWanted && !isLinkDownError(failure))
      complain(errorMessage(failure))
    task.check()
  }

  /**
   * Lets the history take the place of what a run produced; without it the output stays in sight. The answer is
   * what the computer sent.
   */
  async finishRun(phase: 'finish' | 'run-finish', task: Task, { endsRun = true } = {}) {
    const { history, transcript, run, clock } = this.parts
    const generation = transcript.windows.next()
    const fetched = await this.#fetch(phase, task, () => history.fetchTranscriptWindow())
    if (endsRun) transcript.settle()
    const changes = fetched?.kind === 'record' ? fetched : undefined
    const record = fetched?.kind === 'unchanged' ? transcript.currentWindowRecord : changes?.record
    const isShown =
      record && this.#commitTranscriptWindow(record, generation, { ...changes, runId: run.runId, endsRun })
    if (!isShown || !endsRun) run.retainLiveRun(transcript.snapshot().messages.at(-1)?.id, clock.now())
    return fetched
  }

  /** Cuts the transcript where the computer cut it, and reads it anew. */
  handleHistoryReset(cut: RunCut, settled: () => void) {
    const { binding, history, transcript, run, liveCopy, mirror } = this.parts
    const supersededRun = run.isSuperseded(cut.runId)
    const isOwnEdit = run.isOwnEdit(cut.runId)
    let generation = 0
    applyHistoryReset<TranscriptWindow>(cut, {
      fence: transcript.resets,
      appliedRevision: transcript.revision,
      window: isOwnEdit ? transcript.windowWithoutReplaced : transcript.window,
      currentRunId: run.runId,
      supersededRun,
      alreadyEdited: isOwnEdit,
      applyReset: (window) => {
        generation = transcript.windows.next()
        transcript.reset(window)
        transcriptWindowCache.delete(binding.cacheKey)
        liveCopy.cancel()
        const keptRun = supersededRun ? run.runId : cut.runId
        void mirror.invalidateSession(binding.id, cut.revision, keptRun).catch(() => {})
      },
      clearStaleLive: () => {
        run.supersede()
        run.clearOutput()
      },
      fetchBaseline: async () => {
        const task = this.#task(() => transcript.windows.isCurrent(generation))
        const fetched = await this.#fetch('history-reset', task, () =>
          history.fetchTranscriptWindow({ baseline: true }),
        )
        return fetched?.kind === 'record' ? fetched.record : undefined
      },
      applyBaseline: (record) =>
        void this.#commitTranscriptWindow(record, generation, { runId: cut.runId, replace: true }),
      settled,
    })
  }

  /** Takes a longer window in place of the loaded one. */
  replaceWindow(record: TranscriptWindow, runId: string) {
    return this.#commitTranscriptWindow(record, this.parts.transcript.windows.next(), {
      runId,
      replace: true,
    })
  }

  retry() {
    this.change({ failed: false, offline: undefined, retrying: true, syncing: true })
  }

  /** Writes the phone's copy again, with the archive as it is now. */
  persistArchiveTotal() {
    const copy = this.#copy()
    if (copy) void this.parts.mirror.writeSession(copy).catch(() => {})
  }

  #task = (isWanted: () => boolean) => new Task(() => this.parts.isOpen() && isWanted())

  /** Asks for the window and notes whether that worked; nothing when it didn't. */
  async #fetch(phase: Phase, task: Task, fetch: () => Promise<TranscriptFetchResult>) {
    try {
      const fetched = await fetch()
      task.check()
      this.change({ failed: false, offline: undefined, retrying: false })
      return fetched
    } catch (error) {
      if (error instanceof Outdated) throw error
      this.#reportSyncFailure(phase, !task.isWanted(), error)
      task.check()
      return undefined
    }
  }

  #reportSyncFailure(phase: Phase, isSuperseded: boolean, error: unknown) {
    const { id, host = '-', world, reach } = this.parts.binding
    if (!isSuperseded) {
      const offline = reach === 'no link' || undefined
      this.change({ failed: true, offline, retrying: false })
    }
    const late = isSuperseded ? ' superseded=1' : ''
    const reason = redactedErrorText(errorMessage(error)).slice(0, 300)
    console.warn(
      `[chat-sync] ${phase} sessions.get failed session=${id} host=${host} world=${world}${late}: ${reason}`,
    )
  }

  #commitTranscriptWindow(record: TranscriptWindow, generation: number, options: CommitOptions) {
    const { binding, transcript, run, mirror, liveCopy } = this.parts
    const { runId, endsRun, replace, startsOver } = options
    if (!transcript.applyTranscriptWindow(record, generation, { replace, startsOver })) return false
    binding.observeModel(record)
    if (endsRun) {
      run.clearOutput()
      liveCopy.cancel()
    }
    const copy = this.#copy()
    if (!copy) return true
    const written = endsRun
      ? mirror.commitSession(copy, runId, { startsOver })
      : mirror.writeSession(copy, { startsOver })
    written.catch(() => {})
    return true
  }

  #copy() {
    const { binding, transcript, archive } = this.parts
    const { total } = archive.snapshot()
    const isCounted = binding.world === 'code' && (total > 0 || archive.isCounted)
    return (
      transcript.currentWindowRecord && {
        ...transcript.currentWindowRecord,
        ...(isCounted && { archiveTotal: total }),
      }
    )
  }

  /** The computer has no such session any more, so neither has the phone. */
  async #forgetSession(generation: number, task: Task) {
    const { binding, transcript, run, mirror, liveCopy } = this.parts
    if (this.#belongsToColleague() && !(await task.wait(this.parts.colleague.isGone()))) return
    if (!transcript.windows.acceptMissing(generation)) return
    transcript.forget()
    run.clearOutput()
    liveCopy.cancel()
    await task.wait(Promise.allSettled([mirror.deleteSession(binding.id), mirror.clearLive(binding.id)]))
    transcriptWindowCache.delete(binding.cacheKey)
  }

  /** A colleague may have moved to another computer, and the phone still has the history. */
  #belongsToColleague() {
    const { colleagueId, colleague } = this.parts.transcript.currentWindowRecord ?? {}
    return Boolean(colleagueId || colleague)
  }
}
