import { knownAccount } from '#account/knownAccount.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

type SignedIn = Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

/** Whose calls are saved: the signed-in account's name in the ledger; empty when nobody is signed in. */
export const callSaveAccount = (ctl: SignedIn, store?: KeyValueStore) =>
  ctl.httpAuth() ? knownAccount(ctl, store) || ctl.username : ''
