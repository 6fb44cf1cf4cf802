import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { noteAttachmentIds } from '../notes/links.ts'
import { type NotebookNote, type NotebookPage, pageOf } from '../notes/note.ts'
import { normalPage, samePage } from '../notes/pages.ts'
import type { NoteEdit } from './changes.ts'

/** What somebody typed in the last moment of the page, when the phone's database would have been too slow. */
export interface KeptDraft {
  id: string
  /** When the note was stored that it belongs to; nothing for a new one. */
  updated: number | undefined
  page: NotebookPage
}

interface Stored {
  stored(id: string): NotebookNote | undefined
  save(edit: NoteEdit): Promise<unknown>
}

export const keptDraftKey = (scope: string) => `tovra.notebook.draft.${scope}`

export const forgetDrafts = (scope: string) => keyValue.remove(keptDraftKey(scope))

/** The drafts of one notebook that outlive the page, by their notes. */
export class KeptDrafts {
  readonly #key
  /** Those that an earlier run has left. Any other belongs to a note that is open, maybe in another window. */
  readonly #left

  constructor(
    scope: string,
    private readonly store: KeyValueStore = keyValue,
  ) {
    this.#key = keptDraftKey(scope)
    this.#left = new Set(this.#read().map(({ id }) => id))
  }

  hasAny = () => this.#read().length > 0

  hasLeft = () => this.#left.size > 0

  /** The answer drops it again. */
  keep(draft: KeptDraft) {
    this.#left.delete(draft.id)
    this.#write([...this.#without(draft.id), draft])
    return () => this.drop(draft.id)
  }

  drop(id: string) {
    this.#left.delete(id)
    this.#write(this.#without(id))
  }

  /** Puts what an earlier run has left where it belongs, once the notebook has been read. */
  async restore(notebook: Stored) {
    for (const draft of this.#read().filter(({ id }) => this.#left.has(id))) {
      await restore(notebook, draft)
      this.drop(draft.id)
    }
    this.#left.clear()
  }

  #without = (id: string) => this.#read().filter((draft) => draft.id !== id)

  /** An earlier app kept a single one. */
  #read() {
    const kept = parseJson(this.store.get(this.#key) ?? '')
    return (Array.isArray(kept) ? kept : [kept]).filter(isDraft)
  }

  #write(drafts: readonly KeptDraft[]) {
    if (drafts.length > 0) this.store.set(this.#key, JSON.stringify(drafts))
    else this.store.remove(this.#key)
  }
}

/** Nothing comes back in clear that was locked since, and nothing at all that was deleted. */
async function restore(notebook: Stored, { id, updated, page: draft }: KeptDraft) {
  const stored = notebook.stored(id)
  const isGone = stored ? stored.deleted : updated !== undefined
  const page = normalPage(draft)
  if (isGone || stored?.content.cipher || samePage(page, stored && pageOf(stored))) return
  const history = stored?.content.document?.history ?? []
  const base = stored?.updated === updated ? stored : undefined
  const attachments = noteAttachmentIds(page.markdown)
  await notebook.save({ id, base, content: { document: { page, history } }, attachments })
}

function isDraft(draft: unknown): draft is KeptDraft {
  const page = isRecord(draft) && isRecord(draft.page) ? draft.page : {}
  return (
    [page.title, page.folder, page.markdown].every((part) => typeof part === 'string') &&
    Array.isArray(page.tags)
  )
}
