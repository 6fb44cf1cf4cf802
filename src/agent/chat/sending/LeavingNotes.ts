import type { KeyValueStore } from '#platform/keyValue.ts'
import type { PendingUserMessage } from '../model.ts'
import { loadPendingMessages, storedForm } from './storedMessages.ts'

const longestNote = 1_000_000

/**
 * Messages taken down in the moment in which they are sent. The outbox needs a while for that, and a page may go away
 * meanwhile.
 */
export class LeavingNotes {
  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
  ) {}

  read = () => loadPendingMessages(this.storage.get(this.key))

  /** False when there is no room. */
  add(entry: PendingUserMessage) {
    const notes = this.read()
    const note = storedForm(entry)
    const isNoted = notes.some(({ id }) => id === entry.id)
    const all = isNoted ? notes.map((other) => (other.id === entry.id ? note : other)) : [...notes, note]
    const text = JSON.stringify(all)
    return text.length <= longestNote && this.storage.set(this.key, text)
  }

  /** The messages are safe elsewhere, or not wanted any more. */
  remove(ids: readonly string[]) {
    const notes = this.read()
    const left = notes.filter(({ id }) => !ids.includes(id))
    if (left.length === notes.length) return
    if (left.length > 0) this.storage.set(this.key, JSON.stringify(left))
    else this.storage.remove(this.key)
  }
}
