/*
 * Handles what a phone sends over the relay for an assistance. Binding makes a FriendLink from the
 * phone's public key and keeps it on the assistance; later payloads go through that link and are
 * dropped without one. Ending finishes the session and tells the account. Each frame first finds
 * its assistance by sessionId and fails for an account that has no part in it.
 */
import { object, type Reader, ShapeError, text } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { type Frames, frame } from '../../../relay/frames.ts'
import type { Phone } from '../../../relay/phone.ts'
import { assistancesOf } from './Assistance.ts'
import { FriendLink } from './FriendLink.ts'

const longestPayload = 262_144

const publicKey: Reader<Buffer> = (value, name) => {
  const given = text(value, name)
  const point = Buffer.from(given, 'base64')
  // Buffer.from skips characters that aren't base64, so only the round trip proves the text exact.
  // The 65 bytes are the leading 4 and two coordinates of 32 bytes.
  if (point.toString('base64') === given && point.length === 65 && point[0] === 4) return point
  throw new ShapeError(`${name} is no uncompressed point in base64`)
}

function find(world: World, phone: Phone, sessionId: string) {
  const assistance = assistancesOf(world).get(sessionId)
  if (assistance?.isOf(phone.account)) return assistance
  throw new ShapeError(`there is no assistance ${sessionId}`)
}

export const assistanceFrames: Frames = {
  'friend-remote-bind': frame(object({ sessionId: text, publicKey }), (given, phone, world) => {
    const { sessionId } = given
    const assistance = find(world, phone, sessionId)
    const { computer, controller, isAgreed } = assistance
    if (controller !== phone.account || !computer || !isAgreed)
      return phone.send({ t: 'friend-remote-error', sessionId })
    // A phone may bind again; the old link ends before the assistance loses hold of it.
    assistance.link?.end()
    const link = new FriendLink(sessionId, computer, phone, given.publicKey)
    assistance.link = link
    assistance.activate()
    phone.send({
      t: 'friend-remote-peer',
      role: 'controller',
      session: assistance.row(phone.account),
      sessionId,
      publicKey: link.publicKey,
    })
  }),

  'friend-remote-to-host': frame(object({ sessionId: text, payload: text }), async (given, phone, world) => {
    const assistance = find(world, phone, given.sessionId)
    const { isAgreed, link } = assistance
    // What was under way when the session ended.
    if (!isAgreed || !link?.isFor(phone)) return
    // Comes after the silent return, so a late payload is dropped whatever its length.
    if (given.payload.length > longestPayload) throw new ShapeError('payload is too long')
    const { isDone, method } = await link.take(given.payload, (what) =>
      world.faults.note('remote desktop', what, phone.account.name),
    )
    // Asks the assistance again, because the session may end during the await and the isAgreed
    // above was read before it.
    if (isDone && method === 'remote.desktop.exchange' && assistance.isAgreed) assistance.connected()
  }),

  'friend-remote-end': frame(object({ sessionId: text }), ({ sessionId }, phone, world) => {
    const assistance = find(world, phone, sessionId)
    assistance.finish('ended')
    assistance.tell(phone.account)
  }),
}
