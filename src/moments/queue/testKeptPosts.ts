import { TestWindow } from '#im/data/outbox/testWindow.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { createOutboxStorage } from '#shared/outboxStorage.ts'
import { KeptPosts } from './KeptPosts.ts'

/** A phone on which the app can be started anew; the window before it is closed then. */
export function phoneWithPosts() {
  const storage = createOutboxStorage(memoryKeyValue())
  const files = new Map<string, File>()
  let close = () => {}
  const start = () => {
    close()
    const window = new TestWindow()
    let isOpen = true
    close = () => {
      isOpen = false
      window.close()
    }
    return new KeptPosts({
      storage: {
        get: storage.get,
        // Nothing goes on in a window that was closed.
        change: (...change) => (isOpen ? storage.change(...change) : new Promise(() => {})),
      },
      windows: window,
      files: {
        get: async (key) => files.get(key),
        set: async (key, file) => files.set(key, file),
        async deleteAll(prefix) {
          for (const key of files.keys()) if (key.startsWith(prefix)) files.delete(key)
        },
      },
    })
  }
  return { files, start }
}
