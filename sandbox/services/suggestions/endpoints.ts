import type { Account } from '../../core/account.ts'
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anything, flag, listOf, object, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const none = { suggestion: null, reason: 'none' }

const preferenceOf = stateOf((_: Account) => ({ enabled: false }))

export const suggestionEndpoints: Endpoints = {
  'GET /account/next-message-suggestion': signedIn({}, ({ account }) => preferenceOf(account)),

  'PATCH /account/next-message-suggestion': signedIn(
    { body: object({ enabled: flag }) },
    ({ account, body }) => Object.assign(preferenceOf(account), body),
  ),

  'GET /app/next-message-suggestion': signedIn({ query: object({ scope: text, turn: text }) }, () => none),

  'POST /app/next-message-suggestion': signedIn(
    { body: object({ scopeKey: text, turnId: text, messages: listOf(anything) }) },
    () => none,
  ),
}
