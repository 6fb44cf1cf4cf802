import { keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { isRecord } from '#shared/records.ts'
import { SharedItem } from './SharedItem.ts'
import type { SharedCtl, SharedKind } from './sharedKind.ts'
import { unsentWritingKey } from './unsentWriting.ts'

interface Unsent {
  ops: readonly unknown[]
}

const unsentOf = perSignIn(
  (_: SharedCtl, account) =>
    new KeptDrafts<Unsent>({
      storage: keyValue,
      key: unsentWritingKey(account),
      read: (value) => (isRecord(value) && Array.isArray(value.ops) ? { ops: value.ops } : undefined),
      clean: (draft) => draft,
    }),
)

/**
 * The tables or the documents of whoever is signed in: one object for each, whoever asks, for as long as somebody
 * uses it or it has something to send.
 */
export function sharedItems<Item, Op, Place>(kind: SharedKind<Item, Op, Place>) {
  const open = perSignIn((ctl: SharedCtl, _, signIn) => {
    const kept = unsentOf(ctl)
    const known = new Map<string, WeakRef<SharedItem<Item, Op, Place>>>()
    return (id: string) => {
      const item = known.get(id)?.deref() ?? new SharedItem({ signIn, kind, kept }, id)
      known.set(id, new WeakRef(item))
      return item
    }
  })
  /** Sends what an earlier run of the app didn't get out. */
  const sendLeft = (ctl: SharedCtl) => {
    const start = `${kind.path}/`
    for (const path of unsentOf(ctl).snapshot().drafts.keys())
      if (path.startsWith(start)) void open(ctl)(decodeURIComponent(path.slice(start.length))).send()
  }
  return Object.assign(open, { sendLeft })
}
