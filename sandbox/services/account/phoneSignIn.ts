/*
 * Signs people in by a phone number and the code sent to it. A proven number either opens the
 * account that has it bound or is parked under a random token, which the completion step redeems
 * for a new or an existing account. Parked numbers and finished completions are kept per world.
 * The Apple sign-in uses the same helpers for its own completion.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, open, type Visit } from '../../core/endpoint.ts'
import { object, oneOf, optional, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { codeStatus, provePhone, sendCode } from './codes.ts'
import { accountWithPhone, authenticated } from './identity.ts'
import { accountOf, addNewcomer, checkConsent, checkNewAccount, lang } from './signIn.ts'

const pendingMs = 10 * 60_000
const respond = oneOf('json')

/** Numbers that were proven and wait for their account, by the token that the phone was given. */
const provenPhones = stateOf((_: World) => new Map<string, string>())

/** What was answered to each completion id: the same request again gets the same account. */
const completions = stateOf((_: World) => new Map<string, Account>())

export const phoneSignInEndpoints: Endpoints = {
  'POST /auth/phone/send': open(
    { body: object({ phone: text, requestId: text, consentVersion: optional(text), lang }) },
    (visit) => {
      checkConsent(visit, visit.body.consentVersion)
      return sendCode(visit, visit.body.phone, visit.body.requestId)
    },
  ),

  'POST /auth/phone/status': open({ body: object({ challenge: text, lang }) }, (visit) =>
    codeStatus(visit, visit.body.challenge),
  ),

  'POST /auth/phone/verify': open(
    {
      body: object({ challenge: text, code: text, respond, surface: optional(oneOf('phone', 'link')), lang }),
    },
    (visit) => {
      const { world, body } = visit
      const number = provePhone(visit, body.challenge, body.code)
      const account = accountWithPhone(world, number)
      if (account) return authenticated(account, world)
      // Nobody has this number bound yet, so the phone gets a token for it and not the number
      // itself; completing reads the number back from the map and never from the request.
      const pending = randomUUID()
      provenPhones(world).set(pending, number)
      return { kind: 'binding-required', pending, expiresAt: world.clock.now() + pendingMs }
    },
  ),

  'POST /auth/phone/complete': open(
    {
      body: object({
        mode: oneOf('register', 'link'),
        pending: text,
        username: text,
        password: text,
        completionId: text,
        surface: oneOf('phone'),
        respond,
        lang,
      }),
    },
    (visit) => {
      const { world, body } = visit
      const account = once(world, body.completionId, () => {
        // Read before any account is touched: an unknown token throws here and leaves no half-made
        // account behind.
        const phone = { number: provenPhone(visit, body.pending) }
        const completed = accountFor(visit, body.mode, body.username, body.password)
        completed.phone = phone
        completed.bindRequired = false
        // Spent only once the account is there. After a wrong password or a taken name the phone
        // can try again with the same token.
        provenPhones(world).delete(body.pending)
        return completed
      })
      return authenticated(account, world)
    },
  ),
}

/**
 * A known id skips the work, which matters for a repeated request: its token is already deleted,
 * and a second run would end in a 410. If the work throws, nothing is stored, so the same id may
 * be tried again.
 */
export function once(world: World, completionId: string, complete: () => Account) {
  const done = completions(world)
  const account = done.get(completionId) ?? complete()
  done.set(completionId, account)
  return account
}

/**
 * Looks the number up without removing it; deleting the entry is left to the caller.
 */
export function provenPhone({ world, say }: Visit, pending: string) {
  const number = provenPhones(world).get(pending)
  if (number) return number
  throw new Decline(410, say('手机验证已过期，请重新验证', 'Verify your phone again.'), 'pending_expired')
}

/** A new account, or the existing one that name and password open. */
export function accountFor(
  visit: Visit,
  mode: 'register' | 'link' | 'login',
  username: string,
  password: string,
) {
  // Both 'link' and 'login' need the right password of an existing account. Only 'register' makes
  // one, and its checks come first because addNewcomer makes none of its own.
  if (mode !== 'register') return accountOf(visit, username, password)
  checkNewAccount(visit, username, password)
  return addNewcomer(visit, username, password)
}
