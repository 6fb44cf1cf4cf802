import type { Moment } from '../records/moment.ts'

/** Of a popular post the relay names only some who like it: the user stays among them if `known` has them there. */
export function keepLike(post: Moment, known: Moment | undefined, me: string): Moment {
  const isShortened = post.likes.length < post.likeCount
  if (!isShortened || !known?.likes.includes(me) || post.likes.includes(me)) return post
  return { ...post, likes: [...post.likes, me] }
}

export function applyLike(post: Moment, me: string, on: boolean): Moment {
  if (post.likes.includes(me) === on) return post
  const likes = on ? [...post.likes, me] : post.likes.filter((name) => name !== me)
  return { ...post, likes, likeCount: Math.max(0, post.likeCount + (on ? 1 : -1)) }
}
