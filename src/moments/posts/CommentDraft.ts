import { tr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { type Moment, momentLimits } from '../records/moment.ts'
import type { PostActs } from './PostActs.ts'

interface View {
  /** What is being commented on; nothing while the bar is closed. */
  post: Moment | undefined
  /** Whom the comment answers. */
  replyTo: string
  text: string
  /** It came back by itself, since it couldn't be sent. */
  isBack: boolean
}

const nothing: View = { post: undefined, replyTo: '', text: '', isBack: false }

const keyOf = ({ post, replyTo }: View) => `${post?.id} ${replyTo}`

/** What was written and not sent, by what it is about. */
export type UnsentComments = Pick<KeptDrafts<{ text: string }>, 'drop' | 'get' | 'keep'>

/** What is being sent stays kept until the answer comes, but isn't offered to be written any further. */
const leaving = new Set<string>()

/** The comment that is being written on one screen. */
export class CommentDraft extends Store<View> {
  constructor(
    private readonly acts: Pick<PostActs, 'comment'>,
    private readonly unsent: UnsentComments,
    private readonly say: (text: string) => void,
  ) {
    super(nothing)
  }

  open = (post: Moment, replyTo = '') => {
    const comment = { ...nothing, post, replyTo }
    const key = keyOf(comment)
    this.change({ ...comment, text: leaving.has(key) ? '' : (this.unsent.get(key)?.text ?? '') })
  }

  write = (text: string) => {
    this.change({ text })
    this.#keep(this.snapshot())
  }

  /** What was written is there again when the same is commented on. */
  close = () => this.change(nothing)

  send = async () => {
    const { post, replyTo, text: written } = this.snapshot()
    const comment = { post, replyTo, text: written.trim(), isBack: true }
    if (!post || !comment.text) return
    if (countCodePoints(comment.text) > momentLimits.comment) return this.say(tr('评论最多 500 字'))
    const key = keyOf(comment)
    this.#keep(comment)
    const kept = this.unsent.get(key)
    leaving.add(key)
    this.change(nothing)
    const error = await this.acts.comment(post, comment.text, replyTo)
    leaving.delete(key)
    // Another one may have been begun since.
    const isLatest = this.unsent.get(key) === kept
    if (error === undefined) return isLatest && this.unsent.drop(key)
    if (error) this.say(error)
    if (isLatest && !this.snapshot().post) this.change(comment)
  }

  #keep(comment: View) {
    const { text } = comment
    if (text) this.unsent.keep(keyOf(comment), { text })
    else this.unsent.drop(keyOf(comment))
  }
}
