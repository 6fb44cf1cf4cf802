/*
 * Handles what phones send over the link: a ping gets its pong, and a sealed message is opened,
 * put to the computer and answered through the relay.
 */
import { answer } from '../../computer/answer.ts'
import { unseal } from '../../core/cipher.ts'
import { object, ShapeError, text } from '../../core/shape.ts'
import { type Frames, frame } from '../../relay/frames.ts'
import { computersRegion } from '../../relay/relay.ts'

export const linkFrames: Frames = {
  ping: frame(object({}), (_, phone) => phone.send({ t: 'pong' })),

  'to-host': frame(object({ host: text, payload: text }), async ({ host, payload }, phone, world) => {
    const { account } = phone
    const computer = account.computerOf(host)
    // Dropped without an answer, and before the payload is opened.
    if (account.approval !== 'approved' || phone.region !== computersRegion || !computer?.online) return
    const { message, bytes } = unsealStrictly(account.key, payload)
    await answer(computer, message, bytes, world, (reply, body) =>
      world.relay.fromHost(computer, reply, body),
    )
  }),
}

/**
 * Any failure to open becomes a ShapeError, as for other malformed input.
 */
function unsealStrictly(key: Buffer, payload: string) {
  try {
    return unseal(key, payload)
  } catch (error) {
    throw new ShapeError(error instanceof Error ? error.message : String(error))
  }
}
