import type { Moment } from '../records/moment.ts'

export function applyLike(post: Moment, me: string, on: boolean): Moment {
  if (post.likes.includes(me) === on) return post
  const likes = on ? [...post.likes, me] : post.likes.filter((name) => name !== me)
  return { ...post, likes, likeCount: Math.max(0, post.likeCount + (on ? 1 : -1)) }
}
