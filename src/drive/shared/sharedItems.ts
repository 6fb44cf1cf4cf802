import { perSignIn } from '#relay/http/perSignIn.ts'
import { KeptWriting } from './KeptWriting.ts'
import { SharedItem } from './SharedItem.ts'
import type { SharedCtl, SharedKind } from './sharedKind.ts'
import { unsentWritingKey } from './unsentWriting.ts'

/**
 * The tables or the documents of whoever is signed in: one object for each, whoever asks, for as long as somebody
 * uses it or it has something to send. What an earlier run of the app didn't get out is sent as soon as anybody asks.
 */
export const sharedItems = <Item, Op, Place>(kind: SharedKind<Item, Op, Place>) =>
  perSignIn((_: SharedCtl, account, signIn) => {
    const kept = new KeptWriting(unsentWritingKey(account))
    const known = new Map<string, WeakRef<SharedItem<Item, Op, Place>>>()
    /** A new one would write over what these keep on the phone, which the relay may have refused. */
    const unsent = new Map<string, SharedItem<Item, Op, Place>>()
    const create = (id: string) => {
      const item: SharedItem<Item, Op, Place> = new SharedItem(
        {
          signIn,
          kind,
          kept: {
            keep(path, ops) {
              unsent.set(id, item)
              return kept.keep(path, ops)
            },
            drop(path) {
              unsent.delete(id)
              kept.drop(path)
            },
          },
        },
        id,
      )
      known.set(id, new WeakRef(item))
      return item
    }
    const open = (id: string) => unsent.get(id) ?? known.get(id)?.deref() ?? create(id)
    const start = `${kind.path}/`
    kept.takeOver(start, signIn.isCurrent, (path, ...left) =>
      open(decodeURIComponent(path.slice(start.length))).takeOver(...left),
    )
    return open
  })
