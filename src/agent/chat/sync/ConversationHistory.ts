/*
 * Builds the parts that load and hold one conversation's history, and carries what is shown over
 * to the next time it is opened. The transcript and the archive begin with the cached window if
 * there is one; otherwise the phone's copy is read. Once started, a change in either store writes
 * the window back to the cache under the binding's cacheKey. The function that start returns has
 * to be called to end this.
 */
import type { LeanBlockSource } from '#agent/render/contexts.ts'
import type { Clock } from '#platform/clock.ts'
import { mirrorScope, SessionMirror } from '../../mirror/SessionMirror.ts'
import { transcriptWindowCache } from '../../mirror/TranscriptCache.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { RunStore } from '../run/RunStore.ts'
import { ArchiveStore } from '../transcript/ArchiveStore.ts'
import { leanBlockSource } from '../transcript/leanBlocks.ts'
import { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { HistoryPager } from './HistoryPager.ts'
import { HistorySync, type SyncParts } from './HistorySync.ts'
import { HostHistory } from './HostHistory.ts'
import { LiveCopy } from './LiveCopy.ts'

interface Parts extends Pick<SyncParts, 'colleague' | 'complain' | 'intake' | 'isOpen'> {
  binding: ConversationBinding
  run: RunStore
  clock: Clock
  /** The phone's own copy of the account's conversations on this computer, when it isn't the usual one. */
  mirror?: SessionMirror
  /** Whether the computer sends only what changed. */
  takesDeltas: () => Promise<boolean>
}

/** What was said in a conversation, as its computer and this phone have it. */
export class ConversationHistory {
  readonly transcript: TranscriptStore
  readonly archive: ArchiveStore
  readonly onComputer: HostHistory
  readonly sync: HistorySync
  readonly pager: HistoryPager
  readonly liveCopy: LiveCopy
  readonly leanBlocks: LeanBlockSource

  constructor(private readonly parts: Parts) {
    const { binding, run, clock, takesDeltas } = parts
    const { account, hostScope, world, id, cacheKey } = binding
    // Looked up once, so that the window and the archive's total come from the same entry.
    const cached = transcriptWindowCache.get(cacheKey)
    const mirror = parts.mirror ?? SessionMirror.forScope(mirrorScope(account, hostScope, world))
    const transcript = new TranscriptStore(id, cached)
    const archive = new ArchiveStore(cached?.archiveTotal)
    const history = new HostHistory({ binding, transcript, takesDeltas, clock })
    const liveCopy = new LiveCopy(id, run, mirror, clock)
    this.transcript = transcript
    this.archive = archive
    this.onComputer = history
    this.liveCopy = liveCopy
    // Built before the pager, which hands it the windows it has read anew.
    this.sync = new HistorySync({ ...parts, transcript, archive, mirror, history, liveCopy })
    this.pager = new HistoryPager({ ...parts, transcript, archive, sync: this.sync })
    this.leanBlocks = leanBlockSource(binding, takesDeltas)
    // It comes while the screen is being drawn for the first time.
    if (!cached) this.sync.readCopy()
  }

  start() {
    const stops = [
      this.liveCopy.start(),
      this.transcript.subscribe(this.#saveTranscriptWindow),
      this.archive.subscribe(this.#saveTranscriptWindow),
    ]
    // Tried again for a conversation that still has nothing loaded, whether or not the constructor
    // has asked already.
    if (!this.transcript.snapshot().loaded) this.sync.readCopy()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /**
   * An arrow function in a field, so it keeps its this when it is passed to subscribe.
   */
  #saveTranscriptWindow = () => {
    const { arrived, currentWindowRecord: record, window } = this.transcript
    const { shownCount } = this.transcript.snapshot()
    const archiveTotal = this.archive.snapshot().total
    // Without a record there is nothing to begin with next time, and an earlier entry is left as
    // it is.
    if (!record) return
    const { cacheKey } = this.parts.binding
    transcriptWindowCache.set(cacheKey, { record, window, shownCount, archiveTotal, arrived })
  }
}
