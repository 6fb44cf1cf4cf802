/*
 * Imitates a summary: it picks the text messages after a given sequence number, pauses as if
 * thinking, and quotes the last three.
 */
import { personOf } from '../../core/cast.ts'
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { count, object, text } from '../../core/shape.ts'
import { chatOf } from '../messaging/endpoints.ts'

const mostSummedUp = 200
const quoted = 3
const thinkingMs = 1800

export const recapEndpoints: Endpoints = {
  /** What was said in a conversation after a place in it, in a few lines. */
  'POST /app/im/tldr': signedIn({ body: object({ conv: text, sinceSeq: count }) }, async (visit) => {
    const { body, say, world } = visit
    const said = chatOf(visit, body.conv).messages.filter(
      ({ seq, type }) => seq > body.sinceSeq && type === 'text',
    )
    // Keeps the newest 200. Of 250 messages, count is 200 and omitted is 50. The choice is made
    // before the wait, so messages that arrive during it aren't counted.
    const summedUp = said.slice(-mostSummedUp)
    await world.clock.wait(thinkingMs)
    const lines = summedUp
      .slice(-quoted)
      .map((message) => `- **${personOf(message.sender)?.name ?? message.sender}**: ${message.body}`)
    return {
      text: [say('大家主要说了这些：', 'What it was about:'), '', ...lines].join('\n'),
      count: summedUp.length,
      omitted: said.length - summedUp.length,
    }
  }),
}
