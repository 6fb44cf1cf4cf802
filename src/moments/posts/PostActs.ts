import type { Clock } from '#platform/clock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { finiteNumber, type GivenId } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { isGoneReply, isMissingReply } from '../isGoneReply.ts'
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
  /** Asks the relay again what it has. */
  lookAgain: () => void
  unanswered: ReturnType<typeof unansweredComments>
}

/** Why a comment isn't there, or how the relay has it and how many there are. */
interface CommentAnswer {
  error?: string
  stored?: MomentComment | undefined
  count?: number | undefined
}

const byTime = (comments: readonly MomentComment[]) => [...comments].sort((a, b) => a.createdAt - b.createdAt)

const withComments = (post: Moment, comments: readonly MomentComment[]): Moment => ({
  ...post,
  comments,
  commentCount: Math.max(0, post.commentCount + comments.length - post.comments.length),
})

/** What can be done with a post that is out. Each shows at once, and is undone when the relay refuses it. */
export class PostActs {
  /** Whether the user likes the posts of which the relay is being told. It is told the last wish last. */
  readonly #likes = new Map<string, boolean>()
  /** Comments that are being sent. */
  readonly #underWay = new Set<string>()
  /** What becomes of comments that show already, by the ids that they have until the relay gives them others. */
  readonly #answers = new Map<GivenId, Promise<CommentAnswer>>()

  constructor(private readonly parts: Parts) {}

  like = async ({ id }: Moment, on: boolean) => {
    const { edit, signIn } = this.parts
    edit(id, (post) => applyLike(post, signIn.me, on))
    const isUnderWay = this.#likes.has(id)
    this.#likes.set(id, on)
    if (isUnderWay) return
    let isLiked = !on
    let told: boolean
    let reply: Answer | undefined
    do {
      told = this.#likes.get(id)!
      reply = await signIn.ask('POST', '/app/im/moments/like', { body: { id, on: told } })
      const now = await this.#after(reply, id)
      // Of a popular post the relay names only some who like it.
      const isTaken = now?.likes.length === now?.likeCount && now?.likes.includes(signIn.me) === told
      if (now && isTaken) reply = { ok: { likes: now.likes, likeCount: now.likeCount } }
      if (reply?.ok) isLiked = told
    } while (reply && told !== this.#likes.get(id))
    this.#likes.delete(id)
    if (!reply) return
    if (!reply.ok) {
      edit(id, (post) => applyLike(post, signIn.me, isLiked))
      return this.#tellFailure(reply.error)
    }
    const { likeCount, likes } = reply.ok
    edit(id, (post) => {
      const names = Array.isArray(likes) ? readNames(likes) : post.likes
      const others = names.filter((name) => name !== signIn.me)
      return {
        ...post,
        // The relay may name only some of many.
        likes: isLiked ? [...others, signIn.me] : others,
        likeCount: finiteNumber(likeCount) ?? post.likeCount,
      }
    })
  }

  /** Answers what went wrong. */
  comment = async (post: Moment, text: string, replyTo = ''): Promise<string | undefined> => {
    const { clock, edit, lookAgain, signIn } = this.parts
    const createdAt = clock.now()
    const local = { id: `local:${createdAt}`, author: signIn.me, replyTo, text, createdAt }
    edit(post.id, (it) => withComments(it, [...it.comments, local]))
    const answer = this.#send(post, local)
    this.#answers.set(local.id, answer)
    const { count, error, stored } = await answer
    edit(post.id, (it) => {
      const others = it.comments.filter(({ id }) => id !== local.id && id !== stored?.id)
      if (error !== undefined) return withComments(it, others)
      const next = withComments(it, byTime([...others, stored ?? local]))
      return { ...next, commentCount: Math.max(next.comments.length, count ?? next.commentCount) }
    })
    if (error !== undefined) lookAgain()
    return error
  }

  async #send({ comments, id }: Moment, { replyTo, text }: MomentComment): Promise<CommentAnswer> {
    const { signIn, unanswered } = this.parts
    const key = JSON.stringify([id, replyTo, text])
    const before = this.#underWay.has(key) ? undefined : unanswered.get(key)
    const { known } = before ?? { known: comments.map((comment) => comment.id) }
    /** Whether a try without an answer has got there; nothing when it hasn't. */
    const look = async (): Promise<CommentAnswer | undefined> => {
      const reply = await this.#askFor(id)
      if (!reply?.ok) return { error: reply?.error ?? '' }
      const post = readMoment(reply.ok.moment)
      const isThisOne = (it: MomentComment) =>
        it.author === signIn.me && it.text === text && it.replyTo === replyTo && !known.includes(it.id)
      const stored = post?.comments.find(isThisOne)
      if (!stored) return undefined
      unanswered.drop(key)
      return { stored, count: post?.commentCount }
    }
    const earlier = before && (await look())
    if (earlier) return earlier
    const body = { id, text, ...(replyTo && { replyTo }) }
    // Should the app end now, the next try has to know of this one.
    unanswered.keep(key, { known })
    this.#underWay.add(key)
    const reply = await signIn.ask('POST', '/app/im/moments/comment', { body })
    this.#underWay.delete(key)
    if (!reply) return { error: '' }
    if (isUncertain(reply)) return (await look()) ?? { error: reply.error }
    unanswered.drop(key)
    if (!reply.ok) return { error: reply.error }
    return { stored: readComment(reply.ok.comment), count: finiteNumber(reply.ok.commentCount) }
  }

  removeComment = async ({ id }: Moment, shown: MomentComment) => {
    const { edit, signIn } = this.parts
    const answer = await this.#answers.get(shown.id)
    if (answer?.error !== undefined) return
    const comment = answer?.stored ?? shown
    const others = (post: Moment) => post.comments.filter((other) => other.id !== comment.id)
    const take = () => edit(id, (post) => withComments(post, others(post)))
    take()
    const body = { id, commentId: comment.id }
    const reply = await signIn.ask('POST', '/app/im/moments/comment/delete', { body })
    if (!reply) return
    const now = await this.#after(reply, id)
    const isGone = now?.comments.every((other) => other.id !== comment.id)
    // Posts that came meanwhile may have brought it again.
    if (reply.ok || isMissingReply(reply) || isGone) return take()
    edit(id, (post) => {
      return withComments(post, byTime([...others(post), comment]))
    })
    this.#tellFailure(reply.error)
  }

  remove = async (post: Moment) => {
    const { edit, restore, signIn } = this.parts
    const take = () => edit(post.id, () => undefined)
    take()
    const reply = await signIn.ask('POST', '/app/im/moments/delete', { body: { id: post.id } })
    if (!reply) return
    const isGone = isUncertain(reply) && isGoneReply(await this.#askFor(post.id))
    if (reply.ok || isMissingReply(reply) || isGone) return take()
    restore(post)
    this.#tellFailure(reply.error)
  }

  /** Answers whether the relay has taken it. */
  setVisibility = async ({ id }: Moment, visibility: MomentVisibility, audience: MomentAudience) => {
    const { edit, signIn } = this.parts
    const wanted = { visibility, audience: normalizeAudience(audience) }
    const reply = await signIn.ask('POST', '/app/im/moments/visibility', {
      body: { id, visibility, audience },
    })
    if (!reply) return false
    const isLost = isUncertain(reply)
    const stored = readMoment((isLost ? await this.#askFor(id) : reply)?.ok?.moment)
    const taken = stored && { visibility: stored.visibility, audience: stored.audience }
    if (!reply.ok && !sameJson(taken, wanted)) {
      this.#tellFailure(reply.error)
      return false
    }
    edit(id, (post) => ({ ...post, ...(taken ?? wanted) }))
    return true
  }

  #askFor = (id: string) => this.parts.signIn.ask('GET', `/app/im/moments/one?id=${encodeURIComponent(id)}`)

  /** The post after a request that may have been carried out although its answer got lost. */
  #after = async (reply: Answer | undefined, id: string) =>
    isUncertain(reply) ? readMoment((await this.#askFor(id))?.ok?.moment) : undefined

  #tellFailure(error: string) {
    if (!this.parts.signIn.isCurrent()) return
    this.parts.say(error)
    this.parts.lookAgain()
  }
}
