import { keyValue } from '#platform/keyValue.ts'
import { boundId } from '../notes/note.ts'
import {
  createDeviceUnlock,
  deviceUnlockKey,
  deviceUnlockKeys,
  openDeviceUnlock,
  storedDeviceUnlock,
} from '../store/deviceUnlock.ts'
import type { OpenNote } from './OpenNote.ts'

const keysOf = ({ notebook, id }: OpenNote) => deviceUnlockKeys(notebook.scope, id)

/** What a conflict has split off from a locked note has the same password. */
function keptKey({ notebook, snapshot }: OpenNote) {
  const { stored } = snapshot()
  const ids = stored ? [stored.id, boundId(stored)] : []
  return ids.flatMap((id) => deviceUnlockKeys(notebook.scope, id)).find((key) => storedDeviceUnlock(key))
}

export const hasDeviceUnlock = (note: OpenNote) => keptKey(note) !== undefined

export const unlockWithDevice = (note: OpenNote) =>
  note.unlockBy(async () => {
    const key = keptKey(note)!
    return openDeviceUnlock(storedDeviceUnlock(key)!, key)
  })

/** From now on a passkey of this device opens the note, and none that was made before. */
export const enableDeviceUnlock = (note: OpenNote) =>
  note.work(() =>
    note.withPassword(async (password) => {
      const key = deviceUnlockKey(note.notebook.scope, note.id)
      keyValue.set(key, JSON.stringify(await createDeviceUnlock(password, key)))
      for (const former of keysOf(note)) if (former !== key) keyValue.remove(former)
    }),
  )
