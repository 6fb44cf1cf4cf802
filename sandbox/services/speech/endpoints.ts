/*
 * Lists voices, reads text aloud as MP3 and turns a recording into text. Both speech endpoints go
 * through spoken, which checks the credits, then the voice, and then makes the sound; one returns
 * it whole as base64, the other in timed pieces. Whether streaming works, where it breaks off and
 * what is heard come from speechOf, which the speech order changes.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn, type Visit } from '../../core/endpoint.ts'
import { object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { babble } from './babble.ts'
import { speechOf } from './state.ts'

const voices = [
  { id: 'sandbox-lan', name: '岚', recommended: true },
  { id: 'sandbox-he', name: '和' },
  { id: 'sandbox-wren', name: 'Wren' },
]

/**
 * One piece goes out per wait: 20,000 bytes are sent as 8192, 8192 and 3616.
 */
const pieceBytes = 8192
const pieceMs = 40

export const speechEndpoints: Endpoints = {
  'GET /v1/audio/voices': signedIn({}, () => voices),

  'POST /v1/audio/speech': signedIn(
    { body: object({ text, voice: optional(text), format: oneOf('mp3') }) },
    ({ account, body, say }) => ({ audio: spoken(account, body, say).toString('base64') }),
  ),

  'POST /v1/audio/speech/stream': signedIn(
    { body: object({ text, voice: optional(text) }) },
    ({ account, body, say, world }) => {
      const { canStream, breaksAfter } = speechOf(world)
      if (!canStream) throw new Decline(404, 'Not found')
      const speech = spoken(account, body, say)
      let sent = 0
      const stream = new ReadableStream<Uint8Array>({
        async pull(controller) {
          await world.clock.wait(pieceMs)
          // Tested between pieces only, so a long speech with breaksAfter at 10,000 still sends
          // two whole pieces, 16,384 bytes, before the error.
          if (breaksAfter !== undefined && sent >= breaksAfter)
            return controller.error(new Error('broken off'))
          if (sent >= speech.length) return controller.close()
          controller.enqueue(speech.subarray(sent, sent + pieceBytes))
          sent += pieceBytes
        },
      })
      return new Response(stream, { headers: { 'content-type': 'audio/mpeg' } })
    },
  ),

  'POST /v1/el/stt': signedIn(
    { body: object({ audio: text, filename: text }) },
    async ({ account, body, say, world }) => {
      payFor(account, say)
      // Buffer skips characters that aren't base64 instead of throwing, so only encoding the bytes
      // again and comparing reveals bad input, missing padding included.
      if (Buffer.from(body.audio, 'base64').toString('base64') !== body.audio)
        throw new ShapeError('body.audio must be base64')
      await world.clock.wait(900)
      return { text: speechOf(world).heard }
    },
  ),
}

function spoken(account: Account, body: { text: string; voice?: string }, say: Visit['say']) {
  payFor(account, say)
  if (body.voice && !voices.some(({ id }) => id === body.voice))
    throw new Decline(400, say('没有这个音色', 'No such voice'), 'voice_unknown')
  return babble(body.text)
}

/**
 * Looks at the balance and takes nothing from it; 0 is refused, 1 is enough.
 */
function payFor(account: Account, say: Visit['say']) {
  if (account.credits <= 0) throw new Decline(402, say('积分不足,请充值后再试', 'Not enough credits'))
}
