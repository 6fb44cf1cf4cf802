/*
 * Supplies a phone-code flow with the requests and decisions that binding or changing an account's
 * number takes. The flow object in `code` calls back into here: sending yields a challenge,
 * verifying spends it, and a proven or already bound number ends in `onDone`. The callbacks share
 * the consent version and the number as it stood before sending, both held in the constructor's
 * closure. The store itself holds just the password, which only a change sends.
 */
import type { Clock } from '#platform/clock.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type AccountIdentity, parseAccountIdentity } from '#shared/account/identity.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { type AuthFailure, parseChallenge, withCause } from '../authReplies.ts'
import { consentField, fetchSignInOptions, readDelivery } from '../authRequests.ts'
import type { ConsentAgreement } from '../login/ConsentAgreement.ts'
import type { KeptCode } from '../phone/KeptCode.ts'
import { PhoneCode } from '../phone/PhoneCode.ts'

export interface PhoneBindingResult {
  /** `verified`: the number is the user's, yet no way to sign in. */
  kind: 'bound' | 'verified' | 'changed' | 'already-bound'
  phoneMasked?: string
  /**
   * Comes with `bound` or `verified` only, and is missing when the reply held none that could be
   * parsed.
   */
  identity?: AccountIdentity
}

type Ctl = Pick<MultiNodeController, 'authMethods' | 'fetchHosted' | 'httpAuth'>

interface Surroundings {
  ctl: Ctl
  purpose: 'bind' | 'change'
  agreement: ConsentAgreement
  /** The terms that binding agrees to; asked of the relay when it's missing. */
  consentVersion?: string
  kept?: KeptCode
  onDone(result: PhoneBindingResult): void
}

const verifyTimeoutMs = 30_000

/** Binds a mobile number to the signed-in account, or replaces the one that is bound. */
export class PhoneBinding extends Store<{ password: string }> {
  readonly code: PhoneCode<Record<string, unknown>>

  constructor({ ctl, purpose, agreement, consentVersion, kept, onDone }: Surroundings, clock: Clock) {
    super({ password: '' })
    const binds = purpose === 'bind'
    // Cleared when the relay calls the consent outdated, so that the next send fetches the current
    // version instead of repeating the old one.
    let terms = consentVersion
    // A kept code was asked for before the app started.
    let numberBefore = ctl.authMethods?.phoneMasked
    // `options` is spread last, so a caller can add a timeout or override `hints`.
    const post = (path: string, body: object, options = {}) =>
      accountRequest(ctl, 'POST', path, body, { hints: true, ...options })

    this.code = new PhoneCode(
      {
        missing: () => (binds || this.snapshot().password ? undefined : '请先输入当前登录密码'),
        agree: async () => !binds || (await agreement.ensure()),
        async send(phone, requestId) {
          // A change carries no consent version. For a bind this is either a string or the failure
          // of fetching one; the failure is an object and is returned as it is, before any code is
          // asked for.
          const version = binds ? (terms ?? (await readConsentVersion(ctl))) : undefined
          if (typeof version === 'object') return version
          // Read as late as possible, just before the request, since `verify` compares against it
          // to tell whether the number has moved.
          numberBefore = ctl.authMethods?.phoneMasked
          const reply = await post('/account/phone/send', {
            phone: `+86${phone}`,
            requestId,
            purpose,
            ...consentField(version),
          })
          return reply.ok ? parseChallenge(reply.status, reply.body, clock.now()) : reply
        },
        async status(challenge) {
          const reply = await post('/auth/phone/status', { challenge }, { anonymous: true })
          return reply.ok ? { ok: true, delivery: readDelivery(reply.body) } : reply
        },
        verify: async (challenge, code) => {
          const options = { timeoutMs: verifyTimeoutMs }
          // The snapshot is spread into the body of a change, so any field added to this store
          // would be sent along with the password.
          const reply = binds
            ? await post('/account/phone/verify', { challenge, code }, options)
            : await post('/account/phone/change', { challenge, code, ...this.snapshot() }, options)
          if (reply.ok) return { ok: true, result: reply.body }
          // When the line breaks browsers ask once more by themselves, and the code has been used by then.
          const now = await numberOf(ctl)
          // A clear refusal counts as success only if the number has moved since the send. Someone
          // changing to the number they already have, with a wrong code, sees the same masked
          // number before and after, so the refusal stands. After an uncertain reply a match with
          // the number the code went to is enough.
          const mayBeNew = isUncertain(reply) || now?.phoneMasked !== numberBefore
          const isTaken = now && mayBeNew && now.phoneMasked === this.code.snapshot().sent?.maskedPhone
          return isTaken ? { ok: true, result: now } : reply
        },
        // Returns true only where `onDone` has already told the outcome. Outdated consent returns
        // false although it resets the agreement, because the user still has to agree and send
        // again.
        refused({ code, body }) {
          if (code === 'consent_outdated') {
            terms = undefined
            agreement.reset()
          }
          if (binds && code === 'phone_already_bound') {
            onDone({ kind: 'already-bound', ...maskedOf(body) })
            return true
          }
          return false
        },
        // `body` is either the relay's reply or what `numberOf` found. The latter has
        // `verifiedOnly` but no identity, so the kind still comes out right and `identity` is left
        // out.
        proven(body) {
          if (!binds) return onDone({ kind: 'changed', ...maskedOf(body) })
          const identity = parseAccountIdentity(body.identity)
          const kind = body.verifiedOnly === true ? 'verified' : 'bound'
          onDone({ kind, ...maskedOf(body), ...(identity && { identity }) })
        },
      },
      clock,
      kept,
    )
  }

  setPassword = (password: string) => this.change({ password })
}

/** What the relay tells of the account's number now: the answer to a new one may have got lost. */
async function numberOf(ctl: Ctl) {
  // A failed fetch is swallowed, and the answer then rests on what `ctl` already holds.
  await ctl.fetchHosted().catch(() => {})
  const { phoneMasked, phoneVerifiedOnly: verifiedOnly } = ctl.authMethods ?? {}
  return phoneMasked ? { phoneMasked, verifiedOnly } : undefined
}

const maskedOf = ({ phoneMasked }: Record<string, unknown> = {}) =>
  typeof phoneMasked === 'string' ? { phoneMasked } : {}

async function readConsentVersion(ctl: Ctl): Promise<string | AuthFailure> {
  const { consentVersion, error: cause = 'no consentVersion' } = await fetchSignInOptions(ctl)
  if (consentVersion) return consentVersion
  const error = withCause('拿不到当前的协议版本，请稍后重试：{cause}', cause)
  return { ok: false, code: 'network', error }
}
