import type { Clock } from '#platform/clock.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/RequestKeys.ts'
import { finiteNumber } from '#shared/records.ts'
import { isGoneReply } from '../isGoneReply.ts'
import { type MomentAudience, type MomentVisibility, normalizeAudience } from '../records/audience.ts'
import { type Moment, type MomentComment, readComment, readMoment, readNames } from '../records/moment.ts'
import { applyLike } from './applyLike.ts'
import type { unansweredComments } from './unansweredComments.ts'

interface Parts {
  signIn: Asker
  clock: Clock
  say: (text: string) => void
  /** Changes a post wherever it is shown. */
  edit: (id: string, change: (post: Moment) => Moment | undefined) => void
  /** Shows a post again that was taken away. */
  restore: (post: Moment) => void
  unanswered: ReturnType<typeof unansweredComments>
}

const withComments = (post: Moment, comments: readonly MomentComment[]): Moment => ({
  ...post,
  comments,
  commentCount: Math.max(0, post.commentCount + comments.length - post.comments.length),
})

/** What can be done with a post that is out. Each shows at once, and is undone when the relay refuses it. */
export class PostActs {
  /** Comments that are being sent. */
  readonly #underWay = new Set<string>()

  constructor(private readonly parts: Parts) {}

  like = async ({ id }: Moment, on: boolean) => {
    const { edit, say, signIn } = this.parts
    edit(id, (post) => applyLike(post, signIn.me, on))
    const reply = await signIn.ask('POST', '/app/im/moments/like', { body: { id, on } })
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
    const { signIn, unanswered } = this.parts
    const key = JSON.stringify([id, replyTo, text])
    const before = this.#underWay.has(key) ? undefined : unanswered.get(key)
    if (before) {
      const reply = await signIn.ask('GET', `/app/im/moments/one?id=${encodeURIComponent(id)}`)
      if (!reply?.ok) return { error: reply?.error ?? '' }
      const post = readMoment(reply.ok.moment)
      const isThisOne = (it: MomentComment) =>
        it.author === signIn.me && it.text === text && it.replyTo === replyTo && !before.known.includes(it.id)
      const stored = post?.comments.find(isThisOne)
      unanswered.drop(key)
      if (stored) return { stored, count: post?.commentCount }
    }
    const body = { id, text, ...(replyTo && { replyTo }) }
    // Should the app end now, the next try has to know of this one.
    unanswered.keep(key, before ?? { known: comments.map((comment) => comment.id) })
    this.#underWay.add(key)
    const reply = await signIn.ask('POST', '/app/im/moments/comment', { body })
    this.#underWay.delete(key)
    if (reply && (reply.ok || !isUncertain(reply))) unanswered.drop(key)
    if (reply?.ok)
      return { stored: readComment(reply.ok.comment), count: finiteNumber(reply.ok.commentCount) }
    return { error: reply?.error ?? '' }
  }

  removeComment = async ({ id }: Moment, comment: MomentComment) => {
    const { edit, say, signIn } = this.parts
    const others = (post: Moment) => post.comments.filter((other) => other.id !== comment.id)
    edit(id, (post) => withComments(post, others(post)))
    const body = { id, commentId: comment.id }
    const reply = await signIn.ask('POST', '/app/im/moments/comment/delete', { body })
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
    const reply = await signIn.ask('POST', '/app/im/moments/delete', { body: { id: post.id } })
    if (!reply || reply.ok || isGoneReply(reply)) return
    restore(post)
    say(reply.error)
  }

  /** Answers whether the relay has taken it. */
  setVisibility = async ({ id }: Moment, visibility: MomentVisibility, audience: MomentAudience) => {
    const { edit, say, signIn } = this.parts
    const body = { id, visibility, audience }
    const reply = await signIn.ask('POST', '/app/im/moments/visibility', { body })
    if (!reply?.ok) {
      if (reply) say(reply.error)
      return false
    }
    const taken = readMoment(reply.ok.moment) ?? { visibility, audience: normalizeAudience(audience) }
    edit(id, (post) => ({ ...post, visibility: taken.visibility, audience: taken.audience }))
    return true
  }
}
