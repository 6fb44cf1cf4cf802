/*
 * Keeps, for each account, whether its owner agreed to the use of AI, and lets them agree or
 * withdraw. All three endpoints answer with the same full state, so a client need not ask again
 * after a change.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { object, oneOf, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const version = 'ai-2026-10-21'

interface Agreement {
  accepted: boolean
  acceptedAt?: number
  surface?: string
  withdrawnAt?: number
}

/**
 * The agreement sits inside a holder, so that it can be replaced as a whole. An account that was
 * never asked counts as not accepted.
 */
const agreements = stateOf((_: Account): { current: Agreement } => ({ current: { accepted: false } }))

const state = (account: Account) => ({
  version,
  ...agreements(account).current,
  recorded: true,
  providers: [
    { name: '玉衡智能', models: ['玉衡 Large 3', '玉衡 Mini 3'] },
    { name: 'Lumen Lab', models: ['Lumen 4'] },
  ],
  services: [
    { name: '玉衡智能', features: ['image', 'speech', 'search'] },
    { name: 'Harbor Cloud', features: ['phone-call'] },
  ],
})

export const aiConsentEndpoints: Endpoints = {
  'GET /account/ai-consent': signedIn({}, ({ account }) => state(account)),

  'POST /account/ai-consent': signedIn(
    { body: object({ version: text, surface: oneOf('first-use', 'settings', 'sync') }) },
    ({ account, body, world, say }) => {
      // Only agreement to exactly this version counts; with any other the earlier answer stays as
      // it was.
      if (body.version !== version)
        throw new Decline(409, say('AI 使用说明已更新', 'The AI notice has changed'), 'consent_outdated')
      // Replaces everything, so the time of an earlier withdrawal disappears. Withdrawing likewise
      // drops acceptedAt and surface.
      agreements(account).current = { accepted: true, acceptedAt: world.clock.now(), surface: body.surface }
      return state(account)
    },
  ),

  'POST /account/ai-consent/withdraw': signedIn({}, ({ account, world }) => {
    agreements(account).current = { accepted: false, withdrawnAt: world.clock.now() }
    return state(account)
  }),
}
