/*
 * Wipes an account's notebooks from the phone in two stages: the table deletes by scope first, and
 * the scopes it answers with then say which unlocks and drafts go.
 */
import { keyValue } from '#platform/keyValue.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { parseJson } from '#shared/json.ts'
import { keptPictures } from '../pictures/keptPictures.ts'
import { forgetDeviceUnlocks } from './deviceUnlock.ts'
import { forgetDrafts } from './keptDraft.ts'
import { deleteNotebooks } from './NotebookTable.ts'
import { unsentNotebooksKey } from './unsentNotebooks.ts'

/** Drops an account's notes and what opens the locked ones, whichever relay they belong to. */
export async function forgetNotebook(former: { account: string; username: string }) {
  const name = accountKeyOf(former)
  const scopes = await deleteNotebooks((scope) => {
    const parts = parseJson(scope)
    return Array.isArray(parts) && normalizeAccount(parts[0]) === name
  })
  forgetDeviceUnlocks(scopes)
  for (const scope of scopes) forgetDrafts(scope)
  keyValue.remove(unsentNotebooksKey(name))
  await keptPictures.clear()
}
