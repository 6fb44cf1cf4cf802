import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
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
  scope: string
  stored(id: string): NotebookNote | undefined
  save(edit: NoteEdit): Promise<unknown>
}

export const keptDraftKey = (scope: string) => `tovra.notebook.draft.${scope}`

export const keepDraft = (scope: string, draft: KeptDraft, store: KeyValueStore = keyValue) =>
  store.set(keptDraftKey(scope), JSON.stringify(draft))

export const dropDraft = (scope: string, store: KeyValueStore = keyValue) => store.remove(keptDraftKey(scope))

/** Puts it where it belongs, once the notebook has been read. */
export async function storeKeptDraft(notebook: Stored, store: KeyValueStore = keyValue) {
  const kept = readDraft(store.get(keptDraftKey(notebook.scope)))
  if (!kept) return
  const { id, updated } = kept
  const page = normalPage(kept.page)
  const stored = notebook.stored(id)
  if (!samePage(page, stored && pageOf(stored))) {
    const history = stored?.content.document?.history ?? []
    const base = stored?.updated === updated ? stored : undefined
    await notebook.save({ id, base, content: { document: { page, history } } })
  }
  dropDraft(notebook.scope, store)
}

function readDraft(text: string | undefined): KeptDraft | undefined {
  const draft = parseJson(text ?? '')
  const page = isRecord(draft) && isRecord(draft.page) ? draft.page : {}
  const isWhole =
    [page.title, page.folder, page.markdown].every((part) => typeof part === 'string') &&
    Array.isArray(page.tags)
  return isWhole ? (draft as unknown as KeptDraft) : undefined
}
