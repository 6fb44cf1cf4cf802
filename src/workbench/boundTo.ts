import { type AccountController, sameSignIn } from '#relay/http/signIn.ts'

/** The sign-in of now: whoever still holds it later doesn't reach the relay as somebody else. */
export function boundTo(ctl: AccountController) {
  const isSame = sameSignIn(ctl)
  return { isSame, httpAuth: () => (isSame() ? ctl.httpAuth() : null) }
}
