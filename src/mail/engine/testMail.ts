/*
 * Builds the real mail back end on top of a phone that lives in memory. What the back end asks of
 * the plug-in lands in `calls`, `cancelled` and `released`, while `emit` plays the other direction
 * and hands events to the listeners it added. Clock, store, files and edits sit in `phone`:
 * passing the returned one to another call continues with them, whereas the records of calls and
 * the listeners begin empty.
 */
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { MailDirectEvents, MailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import type { MailAccountDirectory } from '../accounts/MailAccountDirectory.ts'
import type { IndexFolder } from './graph/GraphIndexes.ts'
import { HandOffs } from './HandOffs.ts'
import { createMailBackend } from './mailBackendOf.ts'
import type { ManualOutbox, ManualOutboxEdit } from './manual/manualOutbox.ts'

type Execute = Parameters<MailDirectPlugin['execute']>[0]
type Heard = (event: never) => void

const memoryFolder = (files: Map<string, string>): IndexFolder => ({
  async read(name) {
    // An empty file still counts as a file, so the check is for undefined and not for a falsy
    // text.
    const text = files.get(name)
    if (text === undefined) throw new Error('File does not exist')
    return text
  },
  write: async (name, text) => void files.set(name, text),
  remove: async (name) => void files.delete(name),
  removeAll: async () => files.clear(),
})

const memoryOutbox = (edits: Map<string, ManualOutboxEdit>): ManualOutbox => ({
  read: async (scope) => [...edits.values()].filter((edit) => edit.scope === scope),
  // Edits are compared and swapped: `expected` has to equal the `sealed` of the edit that is kept,
  // or be undefined where none is. Without `next` the edit is deleted.
  async swap(_, id, expected, next) {
    if (edits.get(id)?.sealed !== expected) throw new Error('本机待同步的邮箱设置已更改，请重新打开后再保存')
    if (next) edits.set(id, next)
    else edits.delete(id)
  },
})

/** The mail of a phone whose plug-in answers as a test says; a new one on the same phone finds what was kept. */
export function testMail(
  directory: () => MailAccountDirectory | undefined,
  phone = {
    clock: new ManualClock(),
    isOffline: false,
    store: memoryKeyValue(),
    files: new Map<string, string>(),
    edits: new Map<string, ManualOutboxEdit>(),
  },
  fetch: typeof globalThis.fetch = globalThis.fetch,
) {
  const handOffs = new HandOffs(phone.clock)
  const listeners = new Map<string, Heard>()
  const calls: Execute[] = []
  const cancelled: string[] = []
  const released: object[] = []
  // The plug-in below looks these up at each call, so a test may replace them after the back end
  // was made.
  const plugin = {
    /** Before it tells of anything. */
    wake: async () => {},
    answer: (_: Execute): unknown => ({}),
    manualAccounts: async () => ({ supported: true, accounts: [] as unknown[] }),
    configureManual: async (_: Parameters<MailDirectPlugin['configureManual']>[0]) => ({ cancelled: true }),
  }
  const backend = createMailBackend({
    ...{ directory, handOffs, fetch, clock: phone.clock, store: phone.store },
    scope: () => '["relay","ann"]',
    me: 'ann',
    network: { isDown: () => phone.isOffline },
    look: () => ({ locale: 'zh' }),
    indexes: memoryFolder(phone.files),
    outbox: memoryOutbox(phone.edits),
    plugin: () => ({
      async execute(request) {
        calls.push(request)
        return plugin.answer(request)
      },
      cancel: async ({ requestId }) => cancelled.push(requestId),
      release: async (what) => void released.push(what),
      manualAccounts: () => plugin.manualAccounts(),
      configureManual: (request) => plugin.configureManual(request),
      restoreDiscovery: async () => {},
      remoteImage: async () => ({ dataUrl: '' }),
      async addListener(event, listener) {
        // The listener is added only when `wake` has resolved; whatever is emitted before that
        // reaches nobody. A test can hold `wake` back to play a plug-in that starts slowly.
        await plugin.wake()
        listeners.set(event, listener as Heard)
        return { remove: async () => void listeners.delete(event) }
      },
    }),
  })
  // One listener is kept for each event name; without one, the event is dropped silently.
  const emit = <Name extends keyof MailDirectEvents>(event: Name, data: MailDirectEvents[Name]) =>
    listeners.get(event)?.(data as never)
  return { backend, calls, cancelled, emit, handOffs, phone, plugin, released }
}
