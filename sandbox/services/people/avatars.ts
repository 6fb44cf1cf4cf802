/*
 * Serves and stores profile pictures. Reading looks for an account first and then for a bot of
 * that name, while uploading sets the picture of whoever is signed in and tells all accounts about
 * it.
 */
import { createHash } from 'node:crypto'
import { bytes, Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { botNamed } from './bots.ts'
import { faceOf } from './state.ts'

/**
 * This is 20 × 1,048,576 = 20,971,520 bytes; a picture of exactly that size is still accepted.
 */
const largestPicture = 20 << 20

export const avatarEndpoints: Endpoints = {
  'GET /app/im/avatar/:name': signedIn({}, ({ header, path, say, world }) => {
    const name = path.name!.toLowerCase()
    const account = world.accounts.get(name)
    const { picture } = account ? faceOf(account) : (botNamed(world, name) ?? {})
    if (!picture) throw new Decline(404, say('没有头像', 'No picture'))
    // The tag comes from the picture's content, so it changes with a new upload, and a client that
    // still holds the same picture gets a 304 without a body.
    const etag = `"${createHash('sha256').update(picture).digest('hex').slice(0, 16)}"`
    if (header('if-none-match') === etag) return new Response(null, { status: 304, headers: { etag } })
    return new Response(new Uint8Array(picture), { headers: { etag, 'content-type': 'image/png' } })
  }),

  'POST /app/im/avatar': signedIn({ body: bytes }, ({ account, body, say, world }) => {
    if (body.length > largestPicture)
      throw new Decline(413, say('图片太大', 'This picture is too large'), 'IMAGE_TOO_LARGE')
    faceOf(account).picture = body
    for (const other of world.accounts.values())
      world.relay.push(other, { t: 'im', event: 'avatar', username: account.name })
  }),
}
