/*
 * Lets a signed-in account bind, change or remove its phone number. A send starts a code
 * challenge, verify or change proves it and stores the number, and unbinding needs only the
 * password. Each step that takes a number also makes sure that no other account has it bound.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { object, oneOf, optional, text } from '../../core/shape.ts'
import { provePhone, sendCode } from './codes.ts'
import { accountWithPhone, identityOf, maskedPhone } from './identity.ts'
import { checkConsent } from './signIn.ts'

const purpose = oneOf('bind', 'change')

export const phoneBindingEndpoints: Endpoints = {
  'POST /account/phone/send': signedIn(
    { body: object({ phone: text, requestId: text, purpose, consentVersion: optional(text) }) },
    (visit) => {
      const { account, body, say } = visit
      checkConsent(visit, body.consentVersion)
      // An account that still has to bind may ask for a code although it holds a number, and the
      // purpose 'change' passes here in either case.
      if (body.purpose === 'bind' && account.phone && !account.bindRequired) {
        const reason = say('已经绑定过手机号了', 'A phone number is already linked')
        throw new Decline(409, reason, 'phone_already_bound', {
          phoneMasked: maskedPhone(account.phone.number),
        })
      }
      checkFree(visit, body.phone)
      return sendCode(visit, body.phone, body.requestId)
    },
  ),

  'POST /account/phone/verify': signedIn({ body: object({ challenge: text, code: text }) }, (visit) => {
    const { account, world, body } = visit
    const number = provePhone(visit, body.challenge, body.code)
    // Somebody else may have bound the number since the code was sent, so the check is made again
    // before it is stored.
    checkFree(visit, number)
    // Replaces the whole phone object, so a verifiedOnly mark from before goes with it and the
    // number counts as bound.
    account.phone = { number }
    account.bindRequired = false
    return { phoneMasked: maskedPhone(number), verifiedOnly: false, identity: identityOf(account, world) }
  }),

  'POST /account/phone/change': signedIn(
    { body: object({ challenge: text, code: text, password: text }) },
    (visit) => {
      const { account, body } = visit
      // A wrong password ends the request before the code is looked at.
      checkPassword(visit, body.password)
      const number = provePhone(visit, body.challenge, body.code)
      checkFree(visit, number)
      account.phone = { number }
      return { phoneMasked: maskedPhone(number) }
    },
  ),

  'POST /account/phone/unbind': signedIn({ body: object({ password: text }) }, (visit) => {
    checkPassword(visit, visit.body.password)
    delete visit.account.phone
    return { ok: true }
  }),
}

/**
 * The account's own number counts as free, so it can be proven again without a 409.
 */
function checkFree({ account, world, say }: SignedInVisit, number: string) {
  const owner = accountWithPhone(world, number)
  if (owner && owner !== account)
    throw new Decline(
      409,
      say('这个手机号已绑定别的账号', 'This number belongs to another account'),
      'phone_taken',
    )
}

export function checkPassword({ account, say }: SignedInVisit, password: string | undefined) {
  if (password !== account.password)
    throw new Decline(403, say('当前密码不对', 'The current password is wrong'), 'password_wrong')
}
