/*
 * Simulates codes sent by text message: a challenge is created for a number, its delivery is
 * derived from its age, and the right code proves the number. Challenges live in one map per
 * world, so two sandboxes do not see each other's. No timer runs; delivery and expiry are worked
 * out from the clock whenever someone asks.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Visit } from '../../core/endpoint.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { smsCode } from '../../sms.ts'
import { maskedPhone } from './identity.ts'

const validMs = 10 * 60_000
const resendMs = 60_000
const maxAttempts = 5

interface Challenge {
  id: string
  phone: string
  requestId: string
  sentAt: number
  resendAt: number
  expiresAt: number
  attempts: number
}

const challengesOf = stateOf((_: World) => new Map<string, Challenge>())

/** Sends a code, unless the last one to this number is too young. The same request id means the same message. */
export function sendCode({ world, say }: Visit, phone: string, requestId: string) {
  if (!/^\+861[3-9]\d{9}$/.test(phone))
    throw new Decline(
      400,
      say('手机号不对，请检查后再试', 'That phone number looks wrong. Check it.'),
      'phone_invalid',
    )
  const challenges = challengesOf(world)
  const now = world.clock.now()
  // A map keeps the order of insertion, so the last match is the newest challenge for this number.
  const last = [...challenges.values()].findLast((challenge) => challenge.phone === phone)
  // Must come before the check of the wait, or a repeated request would be refused instead of
  // getting its challenge back.
  if (last?.requestId === requestId) return describe(last, world)
  if (last && now < last.resendAt) {
    const text = say('发送太频繁，请稍后再试', 'Too many codes. Try again in a moment.')
    throw new Decline(429, text, 'sms_too_soon', { resendAt: last.resendAt })
  }
  const challenge: Challenge = {
    id: randomUUID(),
    phone,
    requestId,
    sentAt: now,
    resendAt: now + resendMs / world.clock.speed,
    expiresAt: now + validMs,
    attempts: 0,
  }
  challenges.set(challenge.id, challenge)
  return describe(challenge, world)
}

function describe(challenge: Challenge, world: World) {
  const { id, phone, expiresAt, resendAt } = challenge
  return {
    challenge: id,
    maskedPhone: maskedPhone(phone),
    status: statusOf(challenge, world),
    expiresAt,
    resendAt,
  }
}

/** A message takes some seconds to arrive; one to a number that ends in 0000 never does. */
function statusOf({ phone, sentAt, expiresAt }: Challenge, { clock }: World) {
  // Age in simulated milliseconds. At speed 100, 10 ms on the clock count as 1000 and end
  // "queued", and 40 ms count as 4000 and give "delivered".
  const age = (clock.now() - sentAt) * clock.speed
  if (clock.now() > expiresAt) return 'expired'
  if (age < 1000) return 'queued'
  if (phone.endsWith('0000')) return 'failed'
  return age < 4000 ? 'accepted' : 'delivered'
}

export function codeStatus({ world, say }: Visit, id: string) {
  const challenge = challengesOf(world).get(id)
  if (!challenge)
    throw new Decline(404, say('验证码已过期，请重新获取', 'This code has expired.'), 'challenge_unknown')
  return describe(challenge, world)
}

/** The number that the right code proves. */
export function provePhone({ world, say }: Visit, id: string, code: string) {
  const challenge = challengesOf(world).get(id)
  // Five wrong codes use a challenge up, so a sixth try fails even with the right code. Unknown,
  // expired and used-up challenges get the same answer.
  if (!challenge || world.clock.now() > challenge.expiresAt || challenge.attempts >= maxAttempts) {
    const text = say('验证码已失效，请重新获取', 'This code no longer works. Get a new one.')
    throw new Decline(410, text, 'code_expired')
  }
  // Success leaves the challenge in place, so the same code proves the number again until it
  // expires.
  if (code === smsCode) return challenge.phone
  challenge.attempts++
  throw new Decline(
    400,
    say('验证码不对，请再看一下短信', 'Wrong code. Check the message again.'),
    'code_wrong',
  )
}
