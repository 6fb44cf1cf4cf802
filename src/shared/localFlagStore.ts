/*
 * Keeps a yes or no under one storage key and spreads its changes, by an event within the app and
 * by watching the storage for writes from elsewhere.
 */
import { type KeyValueStore, keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { emit, listen } from './events.ts'

type FlagEvent = 'tovra-auto-read-changed' | 'tovra-im-auto-read-changed'

/** A yes or no of this device, kept as "1" or "0" and followed across the app's windows. */
export function localFlagStore(storageKey: string, eventName: FlagEvent, store: KeyValueStore = keyValue) {
  let unsaved: boolean | undefined
  return {
    get: () => unsaved ?? store.get(storageKey) === '1',

    set(value: boolean) {
      // When the write fails, the value stays in memory and get prefers it until a later write
      // succeeds.
      unsaved = store.set(storageKey, value ? '1' : '0') ? undefined : value
      emit(eventName, value)
    },

    subscribe(listener: (value: boolean) => void) {
      const stopHere = listen(eventName, listener)
      const stopElsewhere = watchKeyValue((key, written) => {
        // A change without a key counts for this flag too; anything written but "1" reads as no.
        if (key === undefined || key === storageKey) listener(written === '1')
      })
      return () => {
        stopHere()
        stopElsewhere()
      }
    },
  }
}
