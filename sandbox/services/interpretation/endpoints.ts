/*
 * Tells what the interpretation service offers an account and hands out the tickets for its
 * sessions. Both handlers can decline, with 503 for a set refusal or 402 without credits.
 */
import { createHash, randomUUID } from 'node:crypto'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { interpretationsOf, ticketsOf } from './state.ts'

export const interpretationEndpoints: Endpoints = {
  'GET /v1/voice/interpretation/capabilities': signedIn({}, ({ account, say }) => {
    // Read anew for each request, so a changed price or refusal shows at once.
    const { pairs, captionPairs, voices, creditsPerMinute, refusal } = interpretationsOf(account).service
    if (refusal) throw new Decline(503, refusal)
    return {
      pairs,
      captionPairs,
      publicVoices: voices,
      price: say(
        `每分钟 ${creditsPerMinute} 积分，不足一分钟按一分钟算`,
        `${creditsPerMinute} credits per minute; a part minute counts as a full minute`,
      ),
      preferenceScope: createHash('sha256').update(`preferences of ${account.name}`).digest('hex'),
    }
  }),

  'POST /v1/voice/interpretation/ticket': signedIn({}, ({ account, say, world }) => {
    if (account.credits <= 0) throw new Decline(402, say('积分不足,请充值后再试', 'Not enough credits'))
    const ticket = randomUUID()
    // Stored with its account, its time of issue and a mark that it is unused.
    ticketsOf(world).set(ticket, { account, issuedAt: world.clock.now(), isUsed: false })
    return { ticket }
  }),
}
