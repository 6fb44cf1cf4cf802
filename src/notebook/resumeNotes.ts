import { keyValue } from '#platform/keyValue.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { NotebookCtl } from './store/notebooks.ts'
import { unsentNotebooksKey } from './store/unsentNotebooks.ts'

/** Sends what an earlier run of the app has stored of notes, whether anybody opens the notebook or not. */
export async function resumeNotes(ctl: NotebookCtl) {
  if (keyValue.get(unsentNotebooksKey(accountKeyOf(ctl))) === undefined) return
  const fetched = await import('./store/notebooks.ts').catch(() => undefined)
  fetched?.sendLeftNotes(ctl)
}
