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
    this.change({ ...comment, text: this.unsent.get(keyOf(comment))?.text ?? '' })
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
    this.unsent.drop(keyOf(comment))
    this.change(nothing)
    const error = await this.acts.comment(post, comment.text, replyTo)
    if (error === undefined) return
    if (error) this.say(error)
    const open = this.snapshot()
    // It never takes the place of another one that was begun since.
    if (open.text && keyOf(open) === keyOf(comment)) return
    this.#keep(comment)
    if (!open.post) this.change(comment)
  }

  #keep(comment: View) {
    const { text } = comment
    if (text) this.unsent.keep(keyOf(comment), { text })
    else this.unsent.drop(keyOf(comment))
  }
}
