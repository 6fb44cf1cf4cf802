import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { HistoryPager } from '../sync/HistoryPager.ts'
import type { ArchiveStore, ArchiveView } from '../transcript/ArchiveStore.ts'
import { readArchive } from '../transcript/readTranscript.ts'
import type { TranscriptStore, TranscriptView } from '../transcript/TranscriptStore.ts'
import {
  archivedTurn,
  archiveTurnValue,
  mergeTurns,
  type NavigatorTurn,
  navigableUserTurns,
} from './turns.ts'

const outlinePage = 60
const scanPages = 8
const scanPage = 100
const enoughTurns = 16

interface OutlineView {
  /** The session's turns as the computer lists them; it may not be able to. */
  session: readonly NavigatorTurn[]
  /** Turns of the archive that are known beside the loaded ones. */
  archived: readonly NavigatorTurn[]
  /** The archive may have turns before this entry that nobody has looked for. */
  archiveBefore: number | undefined
}

export interface OutlineParts {
  binding: Pick<ConversationBinding, 'hostCommand' | 'id' | 'world' | 'worldParams'>
  transcript: Pick<TranscriptStore, 'currentWindowRecord' | 'snapshot'>
  archive: Pick<ArchiveStore, 'count' | 'generation' | 'snapshot'>
  pager: Pick<HistoryPager, 'exclusively' | 'loadEarlier' | 'snapshot'>
}

/** What the user said in the whole of a conversation, loaded or not. */
export class Outline extends Store<OutlineView> {
  /** Of which storage the session's outline is, and how far it goes; older messages never change within one. */
  #listed: { generation: string; end: number } | undefined
  #archiveGeneration = 0
  #canListArchive = true

  constructor(private readonly parts: OutlineParts) {
    super({ session: [], archived: [], archiveBefore: undefined })
  }

  get #hasArchive() {
    const { binding, archive } = this.parts
    return binding.world === 'code' && unseenArchive(this.snapshot(), archive.snapshot()) > 0
  }

  /** For somebody who looks at the outline now. */
  async open() {
    await this.#listSession()
    if (this.#hasArchive && this.snapshot().archiveBefore === undefined) await this.loadMoreOutline()
  }

  /** Looks for earlier turns: in the archive's own outline, among its entries, or by loading messages. */
  async loadMoreOutline() {
    const { archive, pager } = this.parts
    const isAnother = archive.generation !== this.#archiveGeneration
    if (isAnother) {
      this.#archiveGeneration = archive.generation
      this.change({ archived: [], archiveBefore: undefined })
    }
    if (pager.snapshot().loading) return
    if (!this.#hasArchive) return pager.loadEarlier()
    await pager.exclusively(async () => {
      if (!this.#canListArchive || !(await this.#loadArchiveOutlinePage())) await this.#scanArchive()
    })
  }

  async #listSession() {
    const { binding, transcript } = this.parts
    const { storageGeneration: generation = '' } = transcript.currentWindowRecord ?? {}
    const { messages, msgOffset } = transcript.snapshot()
    const isListed = this.#listed?.generation === generation && msgOffset <= this.#listed.end
    if (msgOffset === 0 || isListed) return
    const request = { id: binding.id, outline: true, ...binding.worldParams }
    const reply = await binding.hostCommand('sessions.get', request).catch(() => undefined)
    if (!isRecord(reply)) return
    this.#listed = { generation, end: msgOffset + messages.length }
    this.change({ session: readTurns(reply.turns) ?? [] })
  }

  /** False when the computer can't list its archive. */
  async #loadArchiveOutlinePage() {
    const { binding, archive } = this.parts
    const { generation } = archive
    const { archiveBefore: before, archived } = this.snapshot()
    const request = {
      id: binding.id,
      outline: true,
      ...(before !== undefined && { before }),
      limit: outlinePage,
      carried: 1,
      ...binding.worldParams,
    }
    const reply = await binding.hostCommand('sessions.archive', request)
    if (archive.generation !== generation) return true
    const turns = isRecord(reply) ? readTurns(reply.turns) : undefined
    this.#canListArchive = turns !== undefined
    if (!turns || !isRecord(reply)) return false
    const { nextBefore, hasMore } = reply
    this.change({
      archived: mergeTurns(
        archived,
        turns.map(({ i, preview }) => ({ i: archiveTurnValue(i), preview })),
      ),
      archiveBefore: hasMore === true && typeof nextBefore === 'number' ? nextBefore : 0,
    })
    return true
  }

  /** Reads entries until there are some turns among them. */
  async #scanArchive() {
    const { binding, archive } = this.parts
    const { generation } = archive
    const { items, total } = archive.snapshot()
    let { archived, archiveBefore: before = items[0]?.index ?? total } = this.snapshot()
    const found: NavigatorTurn[] = []
    for (let page = 0; page < scanPages && before > 0 && found.length < enoughTurns; page++) {
      const limit = Math.min(scanPage, before)
      const range = { offset: before - limit, limit }
      const request = { id: binding.id, ...range, carried: 1, ...binding.worldParams }
      const read = readArchive(await binding.hostCommand('sessions.archive', request), range.offset)
      if (archive.generation !== generation) return
      found.push(...(read?.items ?? []).flatMap((item) => archivedTurn(item)))
      before = read?.items.length ? range.offset : 0
    }
    archived = mergeTurns(archived, found)
    this.change({ archived, archiveBefore: before })
  }
}

/** So many entries at the beginning of the archive may hold turns that aren't known. */
const unseenArchive = ({ archiveBefore }: OutlineView, { items, total }: ArchiveView) =>
  archiveBefore ?? items[0]?.index ?? total

/** All turns that are known, in their order; what is loaded counts before what was listed. */
export function outlineTurns(
  { session, archived }: OutlineView,
  { messages, msgOffset }: TranscriptView,
  { items }: ArchiveView,
): readonly NavigatorTurn[] {
  const loaded = navigableUserTurns(messages).map((turn) => ({ ...turn, i: turn.i + msgOffset }))
  const fromArchive = items.flatMap((item) => archivedTurn(item))
  return [...mergeTurns(archived, fromArchive), ...session.filter(({ i }) => i < msgOffset), ...loaded]
}

export const hasEarlierTurns = (view: OutlineView, { msgOffset }: TranscriptView, archive: ArchiveView) =>
  (msgOffset > 0 && view.session.length === 0) || unseenArchive(view, archive) > 0

function readTurns(value: unknown): NavigatorTurn[] | undefined {
  if (!Array.isArray(value)) return undefined
  return value
    .filter(isRecord)
    .flatMap(({ i, preview }) =>
      Number.isSafeInteger(i) && Number(i) >= 0 && typeof preview === 'string'
        ? { i: Number(i), preview }
        : [],
    )
}
