/*
 * Makes sure that a chosen turn is loaded and shown before anybody scrolls to it. The value alone
 * tells where the turn lies: an archived one is fetched with its neighbours and merged into the
 * archive, a message is reached by loading back to it and revealing enough of the list. Both ways
 * end in `bring`, which gives the place only if no later jump or cancel came between.
 */
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { HistoryPager } from '../sync/HistoryPager.ts'
import type { ArchiveStore } from '../transcript/ArchiveStore.ts'
import { readArchive } from '../transcript/readTranscript.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { archiveIndexOf, archiveTurnValue } from './turns.ts'

const entriesBefore = 2
const fewestEntries = 16
const mostEntries = 28
const messagesBefore = 3

interface JumpParts {
  binding: Pick<ConversationBinding, 'hostCommand' | 'id' | 'worldParams'>
  transcript: Pick<TranscriptStore, 'reveal' | 'snapshot'>
  archive: Pick<ArchiveStore, 'generation' | 'mergeArchiveItems' | 'snapshot'>
  pager: Pick<HistoryPager, 'exclusively' | 'loadBackTo'>
}

/** Brings what the user once said into the list, wherever it lies. */
export class TurnJumps {
  /**
   * The jump that is still wanted. A new one replaces it and `cancel` clears it; neither stops a
   * fetch, so what was loaded stays and only the answer is withheld.
   */
  #newest: symbol | undefined

  constructor(private readonly parts: JumpParts) {}

  /** The value of the turn that is in the list now; nothing when it can't be had, or the user has gone elsewhere. */
  async bring(value: number): Promise<number | undefined> {
    const jump = Symbol('jump')
    this.#newest = jump
    const archived = archiveIndexOf(value)
    const found =
      archived === undefined ? await this.#bringMessage(value) : await this.#bringArchived(archived)
    return this.#newest === jump ? found : undefined
  }

  /** Nobody waits for the turn any more. */
  cancel = () => {
    this.#newest = undefined
  }

  async #bringArchived(index: number) {
    const { binding, archive, pager } = this.parts
    // Asked again after the fetch, since the page may have been dropped or may lack the entry.
    const isLoaded = () => archive.snapshot().items.some((item) => item.index === index)
    if (!isLoaded()) {
      await pager.exclusively(async () => {
        const { generation } = archive
        const offset = Math.max(0, index - entriesBefore)
        // With 300 entries, number 100 gives offset 98 and 202 left, so 28 are asked for. For
        // number 299 only 3 are left, and 16 are asked for.
        const left = archive.snapshot().total - offset
        const limit = Math.min(mostEntries, Math.max(fewestEntries, left))
        const request = { id: binding.id, offset, limit, carried: 1, ...binding.worldParams }
        const page = readArchive(await binding.hostCommand('sessions.archive', request), offset)
        // A page that was asked of an earlier generation of the archive must not be mixed into the
        // present one.
        if (page && archive.generation === generation) archive.mergeArchiveItems(page.items)
      })
    }
    return isLoaded() ? archiveTurnValue(index) : undefined
  }

  async #bringMessage(place: number) {
    const { transcript, pager } = this.parts
    if (place < transcript.snapshot().msgOffset) await pager.loadBackTo(place)
    const { messages, msgOffset, shownCount } = transcript.snapshot()
    // As far back as it went.
    const target = Math.max(place, msgOffset)
    // Counted from the end of the list: with 100 messages from place 20 on, target 50 needs 100 -
    // 30 + 3 = 73, so that the first one shown is 47.
    const needed = Math.min(messages.length, messages.length - (target - msgOffset) + messagesBefore)
    if (needed > shownCount) transcript.reveal(needed)
    return target
  }
}
