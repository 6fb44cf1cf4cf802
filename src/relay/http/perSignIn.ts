import { accountKeyOf } from './requests.ts'
import { signOutGeneration } from './signIn.ts'

interface SignedIn {
  account: string
  username: string
  /** The app-wide controller, when this one is a view of it. */
  readonly skillDirectory?: object
}

/**
 * What belongs to whoever is signed in: made when it is first asked for, and anew after each sign-out. Components read
 * it with `useController`, so that they go over to the next one.
 */
export function perSignIn<Ctl extends SignedIn, Value>(create: (ctl: Ctl, account: string) => Value) {
  const made = new WeakMap<object, { owner: string; value: Value }>()
  return (ctl: Ctl): Value => {
    const whole = (ctl.skillDirectory ?? ctl) as Ctl
    const account = accountKeyOf(whole)
    const owner = `${signOutGeneration()} ${account}`
    const known = made.get(whole)
    if (known?.owner === owner) return known.value
    const value = create(whole, account)
    made.set(whole, { owner, value })
    return value
  }
}
