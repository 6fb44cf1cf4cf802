import { type LateController, type SignedIn, signedInTo } from './SignedIn.ts'

/**
 * What belongs to whoever is signed in: made when it is first asked for, and anew after each sign-out. Components read
 * it with `useController`, so that they go over to the next one.
 */
export function perSignIn<Ctl extends LateController, Value>(
  create: (ctl: Ctl, account: string, signIn: SignedIn<Ctl>) => Value,
) {
  const made = new WeakMap<object, { value: Value }>()
  return (ctl: Ctl & { readonly skillDirectory?: object }): Value => {
    // A scoped view of the app-wide controller has the same sign-in.
    const signIn = signedInTo((ctl.skillDirectory ?? ctl) as Ctl)
    const known = made.get(signIn)
    if (known) return known.value
    const value = create(signIn.ctl, signIn.me, signIn)
    made.set(signIn, { value })
    return value
  }
}
