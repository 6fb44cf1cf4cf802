/*
 * Tracks for each account whether a real name is demanded and when it was proven. The endpoints
 * report that state and record a verification, while the order sets the demand from outside. Names
 * and ID numbers are checked by shape alone, before the verify handler runs.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { flag, object, type Reader, ShapeError } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { lang } from './signIn.ts'

/** Whether the account has to prove its owner's name before it may make groups, and when it did. */
export const realNameOf = stateOf((_: Account) => ({ required: false, verifiedAt: 0 }))

const cleanName: Reader<string> = (value, name) => {
  // Dots may only stand between two parts: 甲·乙 passes, while 甲·, ·乙, 甲··乙 and anything with a
  // space fail.
  if (/^\p{Script=Han}+(·\p{Script=Han}+)*$/u.test(String(value))) return String(value)
  throw new ShapeError(`${name} must be a Chinese name without anything around it`)
}

const cleanId: Reader<string> = (value, name) => {
  // A check character X must be upper case. Only the form is tested; the character isn't computed
  // from the digits.
  if (/^\d{17}[\dX]$/.test(String(value))) return String(value)
  throw new ShapeError(`${name} must be 17 digits and a check character`)
}

export const realNameEndpoints: Endpoints = {
  'GET /account/realname/status': signedIn({}, ({ account, say }) => {
    const { required, verifiedAt } = realNameOf(account)
    // Zero stands for never verified, and the reply turns it into null.
    const verified = verifiedAt > 0
    return {
      enabled: true,
      required: required && !verified,
      verified,
      verifiedAt: verifiedAt || null,
      exempt: account.regime === 'overseas',
      reason: required ? say('创建群聊前需要实名认证', 'Verify your name before creating a group') : null,
    }
  }),

  /** Nobody is called 不符. */
  'POST /account/realname/verify': signedIn(
    { body: object({ userName: cleanName, identifyNum: cleanId, lang }) },
    ({ account, body, world, say }) => {
      if (body.userName === '不符') {
        const reason = say('姓名与身份证号不一致', 'The name does not match the ID number')
        throw new Decline(422, reason, 'real_name_mismatch')
      }
      realNameOf(account).verifiedAt = world.clock.now()
      return { ok: true }
    },
  ),
}

export const realNameOrders: Orders = {
  'real-name': order(
    object({ ...whose, required: flag }),
    ({ account, required }, world) => {
      // Resets the time as well, so the order can ask again for a name that was already verified;
      // with the old time kept, the status would go on saying that nothing is required.
      Object.assign(realNameOf(accountOf(world, account)), { required, verifiedAt: 0 })
    },
    { 'Ask for the real name': { required: true } },
  ),
}
