/*
 * Answers signed-in requests about colleagues and about suggestions for the next message. Only the
 * list of colleagues is drawn from a computer of the account; the suggestions are a fixed empty
 * answer, and just the switch for them is kept with the account.
 */
import { colleaguesOf } from '../assistant/colleagues.ts'
import { anything, flag, listOf, object, oneOf, text } from '../shape.ts'
import { type Endpoints, signedIn } from './endpoint.ts'

const suggestions = { suggestion: null, reason: 'none' }

export const colleagueEndpoints: Endpoints = {
  'GET /app/colleagues': signedIn({}, ({ account }) => {
    // Takes the first computer that isn't old, online or not; an account without one gets an empty
    // list.
    const computer = account.computers.find(({ old }) => !old)
    return { colleagues: computer ? colleaguesOf(computer) : [], groups: [] }
  }),

  'GET /app/colleagues/oa/session': signedIn({ query: object({ metadata: oneOf('1') }) }, ({ account }) => ({
    colleague: {
      id: 'oa',
      kind: 'oa',
      name: 'OA 专员',
      title: '',
      hostId: '',
      sessionId: `oa-${account.name}`,
    },
    ready: false,
  })),

  'GET /app/oa/orgs': signedIn({}, () => ({ orgs: [] })),

  'GET /account/next-message-suggestion': signedIn({}, ({ account }) => preference(account)),
  'PATCH /account/next-message-suggestion': signedIn(
    { body: object({ enabled: flag }) },
    ({ account, body }) => Object.assign(preference(account), body),
  ),
  'GET /app/next-message-suggestion': signedIn(
    { query: object({ scope: text, turn: text }) },
    () => suggestions,
  ),
  'POST /app/next-message-suggestion': signedIn(
    { body: object({ scopeKey: text, turnId: text, messages: listOf(anything) }) },
    () => suggestions,
  ),
}

/**
 * Off until it is changed. PATCH writes into the very object that `area` returns, and answers with
 * it.
 */
const preference = (account: { area<State>(key: string, create: () => State): State }) =>
  account.area('suggestions', () => ({ enabled: false }))
