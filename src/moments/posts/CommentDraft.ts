import { tr } from '#i18n/locale.ts'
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

/** The comment that is being written on one screen. */
export class CommentDraft extends Store<View> {
  /** What was written and not sent: it is there again when the same is commented on. */
  readonly #unsent = new Map<string, string>()

  constructor(
    private readonly acts: Pick<PostActs, 'comment'>,
    private readonly say: (text: string) => void,
  ) {
    super(nothing)
  }

  open = (post: Moment, replyTo = '') => {
    const comment = { ...nothing, post, replyTo }
    this.change({ ...comment, text: this.#unsent.get(keyOf(comment)) ?? '' })
  }

  write = (text: string) => this.change({ text })

  close = () => {
    this.#keep(this.snapshot())
    this.change(nothing)
  }

  send = async () => {
    const { post, replyTo, text: written } = this.snapshot()
    const comment = { post, replyTo, text: written.trim(), isBack: true }
    if (!post || !comment.text) return
    if (countCodePoints(comment.text) > momentLimits.comment) return this.say(tr('评论最多 500 字'))
    this.#unsent.delete(keyOf(comment))
    this.change(nothing)
    const error = await this.acts.comment(post, comment.text, replyTo)
    if (error === undefined) return
    if (error) this.say(error)
    if (this.snapshot().post) this.#keep(comment)
    else this.change(comment)
  }

  #keep = (comment: View) => this.#unsent.set(keyOf(comment), comment.text)
}
