import type { PaperDraft } from './keptPapers.ts'
import { trimmed, type Written } from './sendOnce.ts'

/** A paper that is there already, as the relay has it now. */
export interface StoredPaper extends Written {
  updatedAt: number
}

/** The draft with which a change of a paper begins. */
export function beginEdit({ body, title, updatedAt }: StoredPaper): PaperDraft {
  const original = { title, body }
  return { ...original, original, updatedAt }
}

const isSame = (one: Written, other: Written) => one.title === other.title && one.body === other.body

/** The change is there, perhaps since before the app was started anew. */
export const isSaved = (draft: Written, stored: Written) => isSame(stored, trimmed(draft))

/** Somebody else has changed it since the draft was begun; what an earlier try has saved is no such change. */
export const isOutdated = (draft: PaperDraft, stored: StoredPaper) =>
  !isSaved(draft, stored) && (!isSame(stored, draft.original) || stored.updatedAt !== draft.updatedAt)

/** The draft, to go on with over what the others have written. */
export const overNewer = (draft: PaperDraft, { body, title, updatedAt }: StoredPaper): PaperDraft => ({
  ...draft,
  original: { title, body },
  updatedAt,
})
