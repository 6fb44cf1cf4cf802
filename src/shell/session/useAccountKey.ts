import { useState } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { storedSession } from '#account/storedSession.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'

/**
 * Another one for each account and user. The relay tells the account of somebody new here only once it is reached: that one
 * is no other, and whatever has been opened by then stays.
 */
export function usePersonKey(ctl: MultiNodeController) {
  const user = useController(ctl, (ctl) => ctl.username || storedSession.user)
  const account = useController(ctl, knownAccount)
  const [person, setPerson] = useState({ user, account, count: 0 })
  if (person.user !== user || person.account !== account) {
    const isOnlyTold = person.user === user && person.account === ''
    setPerson({ user, account, count: person.count + (isOnlyTold ? 0 : 1) })
  }
  return String(person.count)
}

/**
 * Another one for each account, user and relay, which start with fresh screens. An iPhone shows what it has kept before
 * a relay is found: that one is no other, and whatever has been opened by then stays.
 */
export function useAccountKey(ctl: MultiNodeController) {
  const person = usePersonKey(ctl)
  const base = useController(ctl, (ctl) => ctl.httpAuth()?.base)
  const [relay, setRelay] = useState({ base, count: 0 })
  if (relay.base !== base) setRelay({ base, count: relay.count + (relay.base === undefined ? 0 : 1) })
  return `${relay.count} ${person}`
}
