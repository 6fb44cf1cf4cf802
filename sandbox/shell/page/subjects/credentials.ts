/*
 * Plays the phone's store for credentials on top of the page's local storage, so entries outlast a
 * reload. Each name gets a prefix of its own there, which keeps these entries apart from the
 * page's others and is cut off again when names are listed.
 */
import { anything, flag, object, optional, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const shelf = 'played-phone-credentials:'
const key = { prefixedKey: text, sync: optional(flag) }

/** The phone's secure store. With "unreadable=token" the system can't open what is kept under such a name any more. */
export const credentials: Subject = (phone) => ({
  SecureStorage: {
    internalGetItem: method(object(key), ({ prefixedKey }) => {
      const unreadable = phone.option('unreadable')
      // Compares the end of the name, because the app puts its own prefix in front. The entry
      // itself stays, and can still be overwritten or removed.
      if (unreadable && prefixedKey.endsWith(unreadable)) throw new Refusal('Decryption failed', 'osError')
      // A name that was never stored gives null, not an error.
      return { data: localStorage.getItem(shelf + prefixedKey) }
    }),
    internalSetItem: method(object({ ...key, data: text, access: anything }), ({ prefixedKey, data }) =>
      localStorage.setItem(shelf + prefixedKey, data),
    ),
    internalRemoveItem: method(object(key), ({ prefixedKey }) => {
      // Looked up before the removal, which doesn't tell whether there was anything to remove.
      const success = localStorage.getItem(shelf + prefixedKey) !== null
      localStorage.removeItem(shelf + prefixedKey)
      return { success }
    }),
    internalGetPrefixedKeys: method(object({ prefix: text, sync: optional(flag) }), ({ prefix }) => ({
      keys: Object.keys(localStorage)
        .filter((name) => name.startsWith(shelf + prefix))
        .map((name) => name.slice(shelf.length)),
    })),
  },
})
