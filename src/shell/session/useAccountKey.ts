import { useState } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { storedSession } from '#account/storedSession.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'

/** Another one for each person. */
export const usePersonKey = (ctl: MultiNodeController) => useController(ctl, personOf)

/**
 * Another one for each person and relay, which start with fresh screens. An iPhone shows what it has kept before
 * a relay is found: that one is no other, and whatever has been opened by then stays.
 */
export function useAccountKey(ctl: MultiNodeController) {
  const person = usePersonKey(ctl)
  const base = useController(ctl, (ctl) => ctl.httpAuth()?.base)
  const [relay, setRelay] = useState({ base, count: 0 })
  if (relay.base !== base) setRelay({ base, count: relay.count + (relay.base === undefined ? 0 : 1) })
  return `${relay.count} ${person}`
}

/** By the account's id, where it is known: the relay may write the name differently than it was typed. */
const personOf = (ctl: MultiNodeController) => knownAccount(ctl) || ctl.username || (storedSession.user ?? '')
