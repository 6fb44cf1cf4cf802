/*
 * Makes an account post, like or comment without a request from its phone. The orders call the
 * same Moments methods as the endpoints, so notices and pushes follow as usual, but a post is
 * looked up without asking whether the acting account may see it.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { anyText, count, flag, object, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { landscape } from './landscape.ts'
import { emptyAudience, momentsOf } from './Moments.ts'

export const momentOrders: Orders = {
  /** Lets somebody post something. */
  moment: order(
    object({ from: text, text: anyText, pictures: optional(count) }),
    ({ from, pictures = 0, text: words }, world) => {
      // Numbering starts at 0 for each post, so two posts with pictures show the same first view.
      const images = Array.from({ length: pictures }, (_, at) => ({
        file: relayFilesOf(world).keep(`photo-${at}.png`, landscape(at), 'image/png').id,
      }))
      const post = { text: words, images, visibility: 'friends', audience: emptyAudience() } as const
      return { id: momentsOf(world).add(accountOf(world, from), post).id }
    },
    { 'A post of a friend': { from: 'lin', text: '今天的晚霞', pictures: 2 } },
  ),

  /** Lets somebody like a post: the account's newest one unless told otherwise. */
  likeMoment: order(
    object({ ...whose, from: text, id: optional(text), on: optional(flag) }),
    ({ account, from, id, on = true }, world) =>
      momentsOf(world).like(postOf(world, account, id), accountOf(world, from), on),
    { 'A like for your newest post': { from: 'lin' } },
  ),

  commentMoment: order(
    object({ ...whose, from: text, id: optional(text), text, replyTo: optional(text) }),
    ({ account, from, id, replyTo, text: words }, world) =>
      momentsOf(world).comment(postOf(world, account, id), accountOf(world, from), words, replyTo),
    { 'A comment on your newest post': { from: 'lin', text: '拍得真好' } },
  ),
}

/**
 * An id wins over the account's newest post. Without one, the first match is the newest, because
 * posts are kept newest first; an account without posts ends in a ShapeError.
 */
function postOf(world: World, account: string | undefined, id: string | undefined) {
  const { name } = accountOf(world, account)
  const post = momentsOf(world).posts.find((row) => (id ? row.id === id : row.author === name))
  if (!post) throw new ShapeError(`there is no post ${id ?? `of ${name}`}`)
  return post
}
