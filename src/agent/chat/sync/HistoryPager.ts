import { errorMessage } from '#relay/errors.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { ArchiveStore } from '../transcript/ArchiveStore.ts'
import { extendShownTail, olderRealMessageCount, realMessageTotal } from '../transcript/paging.ts'
import { readArchive, readTranscript } from '../transcript/readTranscript.ts'
import { type TranscriptStore, transcriptPageSize } from '../transcript/TranscriptStore.ts'
import { Task, unlessOutdated } from '../waits.ts'
import type { HistorySync } from './HistorySync.ts'

const archivePageSize = 40
const archiveCatchUpSize = 200
const shortestTail = 80
/** To reach a message far up, this many larger pages are read at most. */
const mostPagesBack = 12
const pageBackSize = 400
const spareBefore = 8
const spareMessages = 24

const nothingSent = '电脑未返回历史消息，请重试'
const notAdvanced = '历史页未前进，请重试'
const hasChanged = '历史记录已变化，正在同步，请重试'
const failedWithoutReason = '历史加载失败，请重试'

interface PagerView {
  loading: boolean
  /** The entry of the archive before which more was asked for last; none for what comes before the transcript. */
  before?: number
  /** Why the last page didn't come, not yet translated. */
  error?: string
}

interface PagerParts {
  binding: ConversationBinding
  transcript: TranscriptStore
  archive: ArchiveStore
  run: RunStore
  sync: Pick<HistorySync, 'replaceWindow' | 'persistArchiveTotal'>
  takesDeltas: () => Promise<boolean>
  isOpen: () => boolean
}

/** Brings up older messages, page by page: first what is loaded, then the session's, then the archive's. */
export class HistoryPager extends Store<PagerView> {
  readonly #beforePrepend = new Listeners()
  /** Calls back right before messages come in above those that are shown. */
  readonly onBeforePrepend = this.#beforePrepend.add
  #running: Promise<unknown> | undefined

  constructor(private readonly parts: PagerParts) {
    super({ loading: false })
  }

  async loadEarlier() {
    if (this.snapshot().loading) return
    const { transcript, archive, isOpen } = this.parts
    if (this.#revealLoaded()) return
    const { items, total } = archive.snapshot()
    if (transcript.window.msgOffset === 0 && items.length >= total) return
    await this.exclusively(async () => {
      // Whatever is applied meanwhile makes a page useless; then the next one fits.
      const isLoaded = await this.#loadNext()
      if (!isLoaded && isOpen() && !this.#revealLoaded()) await this.#loadNext()
    })
  }

  /** Reads what the archive has right before this entry. */
  async loadArchived(before: number) {
    if (!this.snapshot().loading) await this.exclusively(() => this.#loadArchivePage(before), before)
  }

  /** Reads the session's messages back to this place, or as far as that goes. They aren't drawn yet. */
  loadBackTo(first: number) {
    const { transcript, isOpen } = this.parts
    return this.exclusively(async () => {
      for (let pages = 0; pages < mostPagesBack && isOpen(); pages++) {
        const { msgOffset } = transcript.window
        if (msgOffset <= first) return
        await this.#loadPage(Math.min(pageBackSize, msgOffset - first + spareBefore), 0)
      }
    })
  }

  /** Lets one load run at a time; others wait. A failure is told where older messages are asked for. */
  async exclusively(load: () => Promise<unknown>, before?: number) {
    while (this.snapshot().loading) await this.#running
    this.change({ loading: true, error: undefined, before })
    this.#running = load().catch((error) => {
      if (this.parts.isOpen()) this.change({ error: errorMessage(error) || failedWithoutReason })
    })
    await this.#running
    this.change({ loading: false })
  }

  /** Shows more of what the phone has; false when older messages have to be fetched. */
  #revealLoaded() {
    const { transcript } = this.parts
    const { messages, msgOffset, shownCount } = transcript.snapshot()
    const older = olderRealMessageCount(messages, shownCount)
    const isEnough = older >= transcriptPageSize
    if (!isEnough && msgOffset > 0) return false
    if (older > 0) this.#beforePrepend.tell()
    const all = Math.max(shownCount, messages.length)
    transcript.reveal(isEnough ? extendShownTail(messages, shownCount, transcriptPageSize) : all)
    return older > 0
  }

  /** False when the transcript changed while the page was on its way. */
  async #loadNext() {
    const { transcript, archive } = this.parts
    if (transcript.window.msgOffset > 0) {
      const { messages, shownCount } = transcript.snapshot()
      return this.#loadPage(transcriptPageSize - olderRealMessageCount(messages, shownCount))
    }
    await this.#loadArchivePage(archive.snapshot().total)
    return true
  }

  /** Draws so many of the messages at once. */
  async #loadPage(wanted: number, drawn = transcriptPageSize): Promise<boolean> {
    const { binding, transcript, isOpen, takesDeltas } = this.parts
    const { messages, msgOffset: end } = transcript.window
    const carried = Math.min(end, realMessageTotal(messages, transcript.currentWindowRecord?.carriedTotal))
    const ticket = transcript.resets.ticket()
    const task = new Task(() => isOpen() && transcript.window.msgOffset === end)
    const page = await unlessOutdated(async () => {
      const isLean = await task.wait(takesDeltas())
      const request = { id: binding.id, before: end, limit: wanted + carried, ...binding.worldParams }
      const reply = await task.wait(
        binding.hostCommand('sessions.get', { ...request, ...(isLean && { lean: 1 }) }),
      )
      return { record: readTranscript(reply) }
    })
    if (!page) return false
    const { record } = page
    if (!record) throw new Error(nothingSent)

    const fits = transcript.resets.acceptsPage(ticket, record.revision, transcript.revision, {
      expectedGeneration: transcript.currentWindowRecord?.storageGeneration,
      storageGeneration: record.storageGeneration,
      expectedMessageId: transcript.window.messages[0]?.id,
      boundaryMessageId: record.boundaryMessageId,
    })
    if (!fits) {
      if (transcript.resets.ticket() !== ticket) return false
      return this.#widenWindow(end, Math.max(0, end - wanted), ticket, record.msgTotal)
    }
    const { messages: added = [], msgOffset = end, userTurnsBefore = 0 } = record
    if (msgOffset >= end || msgOffset + added.length !== end) throw new Error(notAdvanced)
    this.#beforePrepend.tell()
    transcript.prepend({ messages: added, msgOffset, userTurnsBefore }, drawn)
    return true
  }

  /** Reads the end of the transcript anew, long enough to reach back to the wanted message. */
  async #widenWindow(end: number, first: number, ticket: number, total: unknown): Promise<boolean> {
    const { binding, transcript, run, sync, isOpen } = this.parts
    const { runId } = run
    const task = new Task(
      () =>
        isOpen() &&
        transcript.resets.ticket() === ticket &&
        transcript.window.msgOffset === end &&
        run.runId === runId,
    )
    const read = async (tail: number) =>
      readTranscript(
        await task.wait(
          binding.hostCommand('sessions.get', { id: binding.id, tail, ...binding.worldParams }),
        ),
      )
    const reaching = (messageTotal: unknown) =>
      Number.isSafeInteger(messageTotal) ? Number(messageTotal) - first + spareMessages : 0
    const answer = await unlessOutdated(async () => {
      const tail = transcript.window.messages.length + end - first + spareMessages
      const record = await read(Math.max(shortestTail, tail, reaching(total)))
      const isTooShort = record && (record.msgOffset ?? 0) > first && reaching(record.msgTotal) > 0
      return { record: isTooShort ? await read(reaching(record.msgTotal)) : record }
    })
    if (!answer) return false
    const { record } = answer
    const { messages = [], msgOffset, revision = 0 } = record ?? {}
    const isOlder = revision < (transcript.revision ?? 0) || !transcript.resets.accepts(revision)
    if (!record || isOlder || msgOffset === undefined || msgOffset > first) throw new Error(hasChanged)

    this.#beforePrepend.tell()
    const { shownCount } = transcript.snapshot()
    if (!sync.replaceWindow(record, runId)) throw new Error(hasChanged)
    transcript.reveal(
      Math.max(shownCount, Math.min(messages.length, shownCount + Math.max(0, end - msgOffset))),
    )
    return true
  }

  async #loadArchivePage(before: number) {
    const { archive, isOpen } = this.parts
    const gap = archive.gapBefore(before, archivePageSize)
    if (!gap) return
    const { generation } = archive
    const page = await this.#readArchive(gap)
    if (!page?.items.length || !isOpen() || archive.generation !== generation) return
    this.#beforePrepend.tell()
    archive.mergeArchiveItems(page.items)
    if (page.total > archive.snapshot().total) await this.refreshArchiveCount()
  }

  /** Learns how much is archived, and reads what was added to the part that is loaded. */
  async refreshArchiveCount() {
    const { binding, archive, sync, isOpen } = this.parts
    if (binding.world === 'workspace') return
    const { total: before, items } = archive.snapshot()
    const task = new Task(() => isOpen() && archive.snapshot().total === before)
    await unlessOutdated(async () => {
      const counted = await task.wait(this.#readArchive({ offset: 0, limit: 1 }).catch(() => undefined))
      if (!counted) return
      archive.count(counted.total)
      if (counted.total !== before) sync.persistArchiveTotal()
      const isEndLoaded = before > 0 && items.at(-1)?.index === before - 1
      if (isEndLoaded) await this.#readArchived(before, counted.total)
    })
  }

  async #readArchived(from: number, total: number) {
    const { archive, isOpen } = this.parts
    const { generation } = archive
    const task = new Task(() => isOpen() && archive.generation === generation)
    for (let offset = from; offset < total; ) {
      const limit = Math.min(archiveCatchUpSize, total - offset)
      const page = await task.wait(this.#readArchive({ offset, limit }).catch(() => undefined))
      if (!page?.items.length) return
      archive.mergeArchiveItems(page.items)
      offset += page.items.length
    }
  }

  async #readArchive(range: { offset: number; limit: number }) {
    const { binding } = this.parts
    const request = { id: binding.id, ...range, carried: 1, ...binding.worldParams }
    return readArchive(await binding.hostCommand('sessions.archive', request), range.offset)
  }
}
