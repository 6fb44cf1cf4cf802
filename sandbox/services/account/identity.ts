/*
 * Turns an account into what replies tell about it: its identity block, its sign-in methods, its
 * masked number and the reply that signs it in. Signing in stamps the account from the world's
 * clock before a token is issued, and isFreshSignIn later measures from that stamp.
 */
import type { Account, PhoneNumber } from '../../core/account.ts'
import type { World } from '../../core/world.ts'

const freshSignInMs = 10 * 60_000

/** The identity block of sign-in and account replies. */
export function identityOf(account: Account, world: World) {
  const current = world.consentVersion
  // Only an answer to the version in force counts: whoever accepted "1" is prompted again once the
  // world is at "2". A refusal of the current version gives accepted false and prompt false.
  const answered = account.consent?.version === current
  return {
    bindRequired: account.bindRequired,
    regime: account.regime,
    reason: null,
    bindMethods: account.bindRequired ? ['phone_cn'] : [],
    consent: { current, accepted: answered && account.consent?.accepted === true, prompt: !answered },
    suggestQuickLogin: account.suggestQuickLogin,
  }
}

/** How the account can sign in. */
export const securityOf = ({ password, googleLinked, appleLinked, phone }: Account) => ({
  hasPassword: password !== '',
  googleLinked,
  appleLinked,
  phoneBound: phone !== undefined && !phone.verifiedOnly,
  phoneMasked: phone ? maskedPhone(phone.number) : null,
  phoneVerifiedOnly: phone?.verifiedOnly === true,
})

/** "+8613800138000": "138****8000". */
export const maskedPhone = (number: PhoneNumber['number']) => `${number.slice(3, 6)}****${number.slice(-4)}`

/** The reply that signs somebody in. */
export function authenticated(account: Account, world: World) {
  account.signedInAt = world.clock.now()
  return {
    kind: 'authenticated',
    token: world.tokens.issue(account),
    username: account.name,
    identity: identityOf(account, world),
    escrow: account.escrow,
  }
}

export const isFreshSignIn = (account: Account, world: World) =>
  world.clock.now() - account.signedInAt < freshSignInMs

/**
 * Skips a number that is merely verified, so it neither signs anybody in nor keeps another account
 * from binding it.
 */
export const accountWithPhone = (world: World, number: string) =>
  [...world.accounts.values()].find(({ phone }) => phone?.number === number && !phone.verifiedOnly)
