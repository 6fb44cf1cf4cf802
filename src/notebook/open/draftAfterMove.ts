import { sameJson } from '#shared/sameJson.ts'
import type { NotebookPage } from '../notes/note.ts'

/**
 * The draft in the place that its note got meanwhile: another folder, other tags, a pin. Nothing when the text has
 * changed too, for then there are two.
 */
export function draftAfterMove(
  draft: NotebookPage,
  before: NotebookPage,
  now: NotebookPage,
): NotebookPage | undefined {
  if (now.title !== before.title || now.markdown !== before.markdown) return undefined
  return {
    ...now,
    title: draft.title,
    markdown: draft.markdown,
    folder: draft.folder === before.folder ? now.folder : draft.folder,
    tags: sameJson(draft.tags, before.tags) ? now.tags : draft.tags,
    pinned: draft.pinned === before.pinned ? now.pinned : draft.pinned,
  }
}
