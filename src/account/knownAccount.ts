import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

type Account = Pick<MultiNodeController, 'account' | 'username'>

export const accountIdKey = (username: string) => `tovra.account.${username}`

/**
 * The account that is signed in. The relay tells it only once the phone is connected; until then it is the one that
 * it told last time, so that what was kept for it is found offline too.
 */
export const knownAccount = ({ account, username }: Account, store: KeyValueStore = keyValue) =>
  account || (username && store.get(accountIdKey(username))) || ''

/** Keeps each account that the relay tells for the starts without a network; the answer ends it. */
export function rememberAccount(
  ctl: Account & Pick<MultiNodeController, 'changes'>,
  store: KeyValueStore = keyValue,
) {
  let kept = ''
  return ctl.changes.subscribe(() => {
    const { account, username } = ctl
    if (!account || !username || account === kept) return
    kept = account
    store.set(accountIdKey(username), account)
  })
}
