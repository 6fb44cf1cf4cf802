import type { Asker } from '#im/data/SignIn.ts'
import type { Clock } from '#platform/clock.ts'
import { finiteNumber } from '#shared/records.ts'
import { isGoneReply } from '../isGoneReply.ts'
import { type MomentAudience, type MomentVisibility, normalizeAudience } from '../records/audience.ts'
import { type Moment, type MomentComment, readComment, readMoment, readNames } from '../records/moment.ts'
import { applyLike } from './applyLike.ts'

interface Parts {
  signIn: Asker
  clock: Clock
  say: (text: string) => void
  /** Changes a post wherever it is shown. */
  edit: (id: string, change: (post: Moment) => Moment | undefined) => void
  /** Shows a post again that was taken away. */
  restore: (post: Moment) => void
}

const withComments = (post: Moment, comments: readonly MomentComment[]): Moment => ({
  ...post,
  comments,
  commentCount: Math.max(0, post.commentCount + comments.length - post.comments.length),
})

/** What can be done with a post that is out. Each shows at once, and is undone when the relay refuses it. */
export class PostActs {
  /** Comments of which nobody knows whether the relay has them, with the ids of those that were there before. */
  readonly #unanswered = new Map<string, ReadonlySet<string>>()

  constructor(private readonly parts: Parts) {}

  like = async ({ id }: Moment, on: boolean) => {
    const { edit, say, signIn } = this.parts
    edit(id, (post) => applyLike(post, signIn.me, on))
    const reply = await signIn.ask('POST', '/app/im/moments/like', { id, on })
    if (!reply) return
    if (!reply.ok) {
      edit(id, (post) => applyLike(post, signIn.me, !on))
      return say(reply.error)
    }
    const { likeCount, likes } = reply.ok
    edit(id, (post) => ({
      ...post,
      ...(Array.isArray(likes) && { likes: readNames(likes) }),
      likeCount: finiteNumber(likeCount) ?? post.likeCount,
    }))
  }

  /** Answers what went wrong. */
  comment = async (post: Moment, text: string, replyTo = ''): Promise<string | undefined> => {
    const { clock, edit, signIn } = this.parts
    const createdAt = clock.now()
    const local = { id: `local:${createdAt}`, author: signIn.me, replyTo, text, createdAt }
    edit(post.id, (it) => withComments(it, [...it.comments, local]))
    const { count, error, stored } = await this.#send(post, local)
    edit(post.id, (it) => {
      const others = it.comments.filter(({ id }) => id !== local.id && id !== stored?.id)
      if (error !== undefined) return withComments(it, others)
      const next = withComments(it, [...others, stored ?? local])
      return { ...next, commentCount: Math.max(next.comments.length, count ?? next.commentCount) }
    })
    return error
  }

  async #send({ comments, id }: Moment, { replyTo, text }: MomentComment) {
    const { signIn } = this.parts
    const key = JSON.stringify([id, replyTo, text])
    const before = this.#unanswered.get(key)
    if (before) {
      const reply = await signIn.ask('GET', `/app/im/moments/one?id=${encodeURIComponent(id)}`)
      if (!reply?.ok) return { error: reply?.error ?? '' }
      const post = readMoment(reply.ok.moment)
      const isThisOne = (it: MomentComment) =>
        it.author === signIn.me && it.text === text && it.replyTo === replyTo && !before.has(it.id)
      const stored = post?.comments.find(isThisOne)
      this.#unanswered.delete(key)
      if (stored) return { stored, count: post?.commentCount }
    }
    const body = { id, text, ...(replyTo && { replyTo }) }
    const reply = await signIn.ask('POST', '/app/im/moments/comment', body)
    if (reply?.ok)
      return { stored: readComment(reply.ok.comment), count: finiteNumber(reply.ok.commentCount) }
    if (reply?.status === undefined)
      this.#unanswered.set(key, before ?? new Set(comments.map((comment) => comment.id)))
    return { error: reply?.error ?? '' }
  }

  removeComment = async ({ id }: Moment, comment: MomentComment) => {
    const { edit, say, signIn } = this.parts
    const others = (post: Moment) => post.comments.filter((other) => other.id !== comment.id)
    edit(id, (post) => withComments(post, others(post)))
    const body = { id, commentId: comment.id }
    const reply = await signIn.ask('POST', '/app/im/moments/comment/delete', body)
    if (!reply || reply.ok || isGoneReply(reply)) return
    edit(id, (post) => {
      const comments = [...others(post), comment].sort((a, b) => a.createdAt - b.createdAt)
      return withComments(post, comments)
    })
    say(reply.error)
  }

  remove = async (post: Moment) => {
    const { edit, restore, say, signIn } = this.parts
    edit(post.id, () => undefined)
    const reply = await signIn.ask('POST', '/app/im/moments/delete', { id: post.id })
    if (!reply || reply.ok || isGoneReply(reply)) return
    restore(post)
    say(reply.error)
  }

  /** Answers whether the relay has taken it. */
  setVisibility = async ({ id }: Moment, visibility: MomentVisibility, audience: MomentAudience) => {
    const { edit, say, signIn } = this.parts
    const body = { id, visibility, audience }
    const reply = await signIn.ask('POST', '/app/im/moments/visibility', body)
    if (!reply?.ok) {
      if (reply) say(reply.error)
      return false
    }
    const taken = readMoment(reply.ok.moment) ?? { visibility, audience: normalizeAudience(audience) }
    edit(id, (post) => ({ ...post, visibility: taken.visibility, audience: taken.audience }))
    return true
  }
}
