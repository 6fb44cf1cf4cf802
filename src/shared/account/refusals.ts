import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'

export const phoneBindingRequiredCode = 'phone_binding_required'

/** The relay refuses until the user has bound a phone number. */
export interface PhoneBindingRequired {
  status: 451
  code: typeof phoneBindingRequiredCode
  message: string
  /** The path that leads to the binding. */
  action: string
}

/** Reads that refusal from a reply's status and its body, parsed or not. */
export function parsePhoneBindingError(status: number, body: unknown): PhoneBindingRequired | undefined {
  const reply = status === 451 && (typeof body === 'string' ? parseJson(body) : body)
  if (!isRecord(reply)) return
  const nested = isRecord(reply.error) ? reply.error : undefined
  if (reply.code !== phoneBindingRequiredCode && nested?.code !== phoneBindingRequiredCode) return
  const message = nested ? nested.message : reply.error
  const action = reply.action ?? nested?.action
  return {
    status: 451,
    code: phoneBindingRequiredCode,
    message: typeof message === 'string' && message.trim() ? message : `HTTP 451 ${phoneBindingRequiredCode}`,
    action: typeof action === 'string' && /^\/[A-Za-z0-9/_-]{0,63}$/.test(action) ? action : '/account',
  }
}

/** The reason why an account can't be deleted yet although the user has just signed in again. */
export const signInMethodRecentlyAddedCode = 'sign_in_method_recently_added'
