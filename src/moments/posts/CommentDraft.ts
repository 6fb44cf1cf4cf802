import { tr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { Over } from '#ui/layers/Over.tsx'
import { type Moment, momentLimits } from '../records/moment.ts'
import type { PostActs } from './PostActs.ts'

interface Comment {
  post: Moment
  /** Whom it answers. */
  replyTo: string
  /** It came back by itself, since it couldn't be sent. */
  isBack: boolean
}

const keyOf = ({ post, replyTo }: Comment) => `${post.id} ${replyTo}`

/** What was written and not sent, by what it is about. */
export type UnsentComments = Pick<KeptDrafts<{ text: string }>, 'drop' | 'get' | 'keep'>

/** What is being sent stays kept until the answer comes, but isn't offered to be written any further. */
const leaving = new Set<string>()

/** The comment that is being written on one screen. */
export class CommentDraft extends Store<{ text: string }> {
  /** What is being commented on. */
  readonly bar = new Over<Comment>()

  constructor(
    private readonly acts: Pick<PostActs, 'comment'>,
    private readonly unsent: UnsentComments,
    private readonly say: (text: string) => void,
  ) {
    super({ text: '' })
  }

  /** What was written is there again when the same is commented on. */
  open = (post: Moment, replyTo = '') => {
    const comment = { post, replyTo, isBack: false }
    const key = keyOf(comment)
    this.#show(comment, leaving.has(key) ? '' : (this.unsent.get(key)?.text ?? ''))
  }

  write = (text: string) => {
    this.change({ text })
    const { now } = this.bar.snapshot()
    if (!now) return
    if (text) this.unsent.keep(keyOf(now.what), { text })
    else this.unsent.drop(keyOf(now.what))
  }

  send = async () => {
    const comment = this.bar.snapshot().now?.what
    const text = this.snapshot().text.trim()
    if (!comment || !text) return
    if (countCodePoints(text) > momentLimits.comment) return this.say(tr('评论最多 500 字'))
    const key = keyOf(comment)
    this.write(text)
    const kept = this.unsent.get(key)
    leaving.add(key)
    this.bar.clear()
    const error = await this.acts.comment(comment.post, text, comment.replyTo)
    leaving.delete(key)
    // Another one may have been begun since.
    const isLatest = this.unsent.get(key) === kept
    if (error === undefined) return isLatest && this.unsent.drop(key)
    if (error) this.say(error)
    if (isLatest && !this.bar.snapshot().now) this.#show({ ...comment, isBack: true }, text)
  }

  #show(comment: Comment, text: string) {
    this.change({ text })
    this.bar.open(comment)
  }
}
