import { type SignedIn, sameSignIn } from '#relay/http/signIn.ts'

/** The sign-in of now: whoever still holds it later doesn't reach the relay as somebody else. */
export function boundTo(ctl: SignedIn) {
  const isSame = sameSignIn(ctl)
  return { isSame, httpAuth: () => (isSame() ? ctl.httpAuth() : null) }
}
