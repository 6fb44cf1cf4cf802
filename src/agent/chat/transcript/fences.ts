import type { ChatWindow } from '#agent/mirror/transcriptWindow.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { parseRunCut, type RunCut } from '#shared/hosts/runCut.ts'
import { refreshScheduler } from '#shared/refreshScheduler.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'

/** Decides which answer about the end of the transcript still counts. */
export class WindowFence {
  /** The latest request or change; answers to earlier ones are late. */
  generation = 0
  appliedRevision = -1

  next() {
    return this.begin(this.generation + 1)
  }

  begin(generation: number) {
    this.generation = generation
    return generation
  }

  isCurrent = (generation: number) => generation === this.generation

  accept({ generation, revision }: { generation: number; revision: number }) {
    if (!this.isCurrent(generation) || revision < this.appliedRevision) return false
    this.appliedRevision = revision
    return true
  }

  /** The computer has no such session any more. */
  acceptMissing(generation: number) {
    if (!this.isCurrent(generation)) return false
    this.appliedRevision = -1
    return true
  }

  invalidate() {
    this.generation++
  }
}

interface PageMarks {
  expectedGeneration?: string
  storageGeneration?: string
  expectedMessageId?: string
  boundaryMessageId?: string
}

/** Keeps out what was read before the transcript was cut. */
export class ResetFence {
  /** The revision of the latest cut. */
  floor = -1
  /** Changes whenever older pages that are under way stop fitting the window. */
  epoch = 0

  /** Answers whether the loaded window still has to be cut. */
  reset(cut: RunCut, appliedRevision?: number) {
    if (!parseRunCut(cut) || cut.revision <= this.floor) return false
    this.floor = cut.revision
    if (appliedRevision !== undefined && appliedRevision >= cut.revision) return false
    this.invalidate()
    return true
  }

  accepts = (revision = 0) => revision >= this.floor

  ticket = () => this.epoch

  invalidate() {
    this.epoch++
  }

  acceptsPage(
    ticket: number,
    pageRevision: number | undefined,
    currentRevision: number | undefined,
    marks: PageMarks = {},
  ) {
    const { expectedGeneration, storageGeneration, expectedMessageId, boundaryMessageId } = marks
    if (ticket !== this.epoch || !this.accepts(pageRevision)) return false
    if (expectedGeneration && storageGeneration !== expectedGeneration) return false
    if (expectedMessageId && boundaryMessageId && boundaryMessageId !== expectedMessageId) return false
    return pageRevision === currentRevision
  }
}

/**
 * Keeps the loaded messages that stand before the incoming window when the two surely belong together;
 * otherwise the answer is the incoming window itself.
 */
export function mergeWindowPrefix(loaded: ChatWindow, incoming: ChatWindow): ChatWindow {
  const kept = incoming.msgOffset - loaded.msgOffset
  if (incoming.msgOffset === 0 || incoming.messages.length === 0) return incoming
  if (kept <= 0 || kept >= loaded.messages.length) return incoming
  const overlap = loaded.messages.slice(kept, kept + incoming.messages.length)
  if (overlap.some(({ id }, i) => !id || id !== incoming.messages[i]?.id)) return incoming

  const prefix = loaded.messages.slice(0, kept)
  const userTurns = prefix.filter(({ role }) => role === 'user').length
  return {
    messages: [...prefix, ...incoming.messages],
    msgOffset: loaded.msgOffset,
    userTurnsBefore: Math.max(0, incoming.userTurnsBefore - userTurns),
  }
}

/** How many of the last messages to show so that the first one shown stays in sight. */
export function anchoredShownCount(
  previous: readonly SessionMessage[],
  shown: number,
  next: readonly SessionMessage[],
  keepAnchor: boolean,
) {
  if (!keepAnchor || shown <= 0) return shown
  const anchor = previous[Math.max(0, previous.length - shown)]?.id
  if (!anchor || placesOf(anchor, previous).length > 1) return shown
  const [place, another] = placesOf(anchor, next)
  return place === undefined || another !== undefined ? shown : Math.max(shown, next.length - place)
}

const placesOf = (id: string, messages: readonly SessionMessage[]) =>
  messages.flatMap((message, i) => (message.id === id ? [i] : []))

/** What a cut leaves of the window: nothing when it is unknown where it was made. */
export function cutWindowAtMessage(window: ChatWindow, { messageId }: RunCut): ChatWindow {
  const place = messageId ? window.messages.findIndex(({ id }) => id === messageId) : -1
  if (place < 0) return { messages: [], msgOffset: 0, userTurnsBefore: 0 }
  return { ...window, messages: window.messages.slice(0, place) }
}

export interface HistoryResetSteps<Record extends { revision?: number }> {
  fence: ResetFence
  appliedRevision?: number
  window: ChatWindow
  currentRunId: string
  /** This phone edited the message itself, and the window shows that already. */
  alreadyEdited?: boolean
  /** A newer turn of this phone has taken the place of the run that was cut. */
  supersededRun?: boolean
  applyReset(window: ChatWindow): void
  clearStaleLive(): void
  fetchBaseline(): Promise<Record | undefined>
  applyBaseline(record: Record): void
  settled(): void
}

/** Cuts the window where the computer cut the transcript, then reads the transcript anew. */
export function applyHistoryReset<Record extends { revision?: number }>(
  cut: RunCut,
  steps: HistoryResetSteps<Record>,
) {
  const { fence, window, supersededRun } = steps
  if (!fence.reset(cut, steps.appliedRevision)) return
  steps.applyReset(steps.alreadyEdited || supersededRun ? window : cutWindowAtMessage(window, cut))
  if (supersededRun) {
    queueMicrotask(() => steps.settled())
    return
  }
  if (steps.currentRunId !== cut.runId) steps.clearStaleLive()
  void readBaseline(steps)
}

async function readBaseline<Record extends { revision?: number }>(steps: HistoryResetSteps<Record>) {
  try {
    const record = await steps.fetchBaseline()
    if (record && steps.fence.accepts(record.revision)) steps.applyBaseline(record)
  } catch {
    // The next catch-up reads it.
  }
  steps.settled()
}

/** Runs the task 75 ms after the first of a burst of notices, and once more when notices came meanwhile. */
export function coalesceRefresh(task: () => Promise<unknown>, clock: Clock = systemClock) {
  const { notify, dispose } = refreshScheduler({ run: task, jitterMs: 75, random: () => 1, clock })
  return { schedule: notify, dispose }
}
