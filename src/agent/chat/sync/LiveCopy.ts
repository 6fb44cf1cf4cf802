import type { SessionMirror } from '#agent/mirror/SessionMirror.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { emptyOutputRetryingText } from '#shared/transcript/emptyOutput.ts'
import type { LiveRun, LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { RunStore } from '../run/RunStore.ts'

const writeEveryMs = 400

/** Keeps the running turn on the phone, so that it is there at once when the conversation is opened again. */
export class LiveCopy {
  #cancel: (() => void) | undefined
  #writtenSeq = 0

  constructor(
    private readonly sessionId: string,
    private readonly run: RunStore,
    private readonly mirror: Pick<SessionMirror, 'readLive' | 'writeLive'>,
    private readonly clock: Clock,
  ) {}

  /** Follows the run and writes it down now and then; the answer ends this with a last copy. */
  start() {
    const unsubscribe = this.run.subscribe(() => {
      if (this.run.snapshot().live && this.run.eventSeq !== this.#writtenSeq) {
        this.#cancel ??= this.clock.after(writeEveryMs, () => this.writeLiveSnapshot())
      }
    })
    return () => {
      unsubscribe()
      this.writeLiveSnapshot()
    }
  }

  writeLiveSnapshot() {
    this.cancel()
    const { live } = this.run.snapshot()
    const { runId, eventSeq } = this.run
    if (!live || eventSeq === this.#writtenSeq) return
    this.#writtenSeq = eventSeq
    const copy = withoutCompaction(structuredClone(live))
    const record = { sessionId: this.sessionId, runId, eventSeq, live: copy, updatedAt: this.clock.now() }
    void this.mirror.writeLive(record).catch(() => {})
  }

  cancel() {
    this.#cancel?.()
    this.#cancel = undefined
  }

  /** The copy of that run, if it is the one that was kept. */
  async read(runId: string): Promise<{ live: LiveRun; eventSeq: number } | undefined> {
    const record = await this.mirror.readLive(this.sessionId).catch(() => undefined)
    if (!record?.live || !sameRunOrUnknown(record.runId, runId)) return undefined
    return { live: record.live, eventSeq: record.eventSeq }
  }
}

/** What to show of a run until its events come again. */
export function restoredRun(live: LiveRun): LiveRun {
  const phase = live.noOutputReason
    ? tr(emptyOutputRetryingText(live.noOutputReason))
    : live.pausedMessage
      ? null
      : tr('未确认的流式缓存，正在与电脑同步…')
  return { ...withoutCompaction(live), phase }
}

/** The dividers come again with the transcript. */
function withoutCompaction(live: LiveRun): LiveRun {
  const isDivider = ({ kind }: LiveRunBlock) => kind === 'compaction'
  const start = live.currentMessageStart
  const dropped = start ? live.blocks.slice(0, start.block).filter(isDivider).length : 0
  return {
    ...live,
    blocks: live.blocks.filter((block) => !isDivider(block)),
    ...(start && { currentMessageStart: { ...start, block: start.block - dropped } }),
  }
}

export const sameRunOrUnknown = (a: string | undefined, b: string | undefined) => !a || !b || a === b
