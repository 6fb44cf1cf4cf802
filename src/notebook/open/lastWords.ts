import type { onAppActiveChange } from '#platform/appLifecycle.ts'
import { dropDraft } from '../store/keptDraft.ts'
import type { OpenNote } from './OpenNote.ts'

/** Stores a note when the app goes out of sight, and has its last words outlive a page that ends that very moment. */
export function storeWhenAppLeaves(note: OpenNote, onActive: typeof onAppActiveChange) {
  const { notebook } = note
  async function leave() {
    const { draft, stored, isDirty, isUnlocked } = note.snapshot()
    if (!draft || !isDirty) return
    // A locked note is nowhere in clear.
    if (!isUnlocked) notebook.keepDraft({ id: note.id, updated: stored?.updated, page: draft })
    if (await note.store()) dropDraft(notebook.scope)
  }
  const stop = onActive((isActive) => !isActive && void leave())
  const ended = new AbortController()
  window.addEventListener('pagehide', () => void leave(), { signal: ended.signal })
  return () => {
    stop()
    ended.abort()
  }
}
