import type { Clock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { codeValidMs, type PhoneChallenge } from '../authReplies.ts'

/** A code that was sent, with the number that it went to. */
export interface SentCode extends PhoneChallenge {
  phone: string
}

/** Where the code that was sent last is known until it's used or over: phones end apps while their users look it up. */
export class KeptCode {
  constructor(
    private readonly store: KeyValueStore,
    private readonly key: string,
  ) {}

  get({ now }: Pick<Clock, 'now'>): SentCode | undefined {
    const code = readSentCode(parseJson(this.store.get(this.key) ?? ''))
    const leftMs = code ? code.expiresAt - now() : 0
    // The phone's clock may have been set back since.
    if (leftMs > 0 && leftMs <= codeValidMs) return code
    this.forget()
    return undefined
  }

  set = (code: SentCode) => void this.store.set(this.key, JSON.stringify(code))

  forget = () => this.store.remove(this.key)
}

/** The one of the sign-in, whatever it's for. */
export const keptSignInCode = new KeptCode(keyValue, 'tovra.sentCode')

function readSentCode(value: unknown): SentCode | undefined {
  if (!isRecord(value)) return undefined
  const { challenge, expiresAt, maskedPhone, phone, resendAt } = value
  const areTexts =
    typeof challenge === 'string' && typeof phone === 'string' && typeof maskedPhone === 'string'
  if (!areTexts || typeof expiresAt !== 'number' || typeof resendAt !== 'number') return undefined
  // How far the message has come is asked anew.
  return { challenge, phone, maskedPhone, expiresAt, resendAt, status: 'unknown' }
}
