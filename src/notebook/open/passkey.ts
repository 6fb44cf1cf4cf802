import { keyValue } from '#platform/keyValue.ts'
import {
  createDeviceUnlock,
  deviceUnlockKey,
  openDeviceUnlock,
  storedDeviceUnlock,
} from '../store/deviceUnlock.ts'
import type { OpenNote } from './OpenNote.ts'

const keyOf = ({ notebook, id }: OpenNote) => deviceUnlockKey(notebook.scope, id)

export const hasDeviceUnlock = (note: OpenNote) => storedDeviceUnlock(keyOf(note)) !== undefined

export const unlockWithDevice = (note: OpenNote) =>
  note.unlockBy(async () => {
    const key = keyOf(note)
    return openDeviceUnlock(storedDeviceUnlock(key)!, key)
  })

/** From now on a passkey of this device opens the note. */
export const enableDeviceUnlock = (note: OpenNote) =>
  note.work(() =>
    note.withPassword(async (password) => {
      const key = keyOf(note)
      keyValue.set(key, JSON.stringify(await createDeviceUnlock(password, key)))
    }),
  )
