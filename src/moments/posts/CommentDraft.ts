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

/** What was written and not sent, by what it is about; what was sent has its own words in its key as well. */
export type UnsentComments = Pick<KeptDrafts<{ text: string }>, 'all' | 'drop' | 'get' | 'keep' | 'subscribe'>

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

  protected override whileHeard() {
    this.#follow()
    return this.unsent.subscribe(this.#follow)
  }

  /** Another window of the app may have written on, or sent it. */
  #follow = () => {
    const { now } = this.bar.snapshot()
    if (now) this.change({ text: this.unsent.get(keyOf(now.what))?.text ?? '' })
  }

  /** What was written is there again when the same is commented on. */
  open = (post: Moment, replyTo = '') => {
    this.#show({ post, replyTo, isBack: false })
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
    const sent = `${key}\n${text}`
    this.unsent.keep(sent, { text })
    this.unsent.drop(key)
    leaving.add(sent)
    this.bar.clear()
    const error = await this.acts.comment(comment.post, text, comment.replyTo)
    leaving.delete(sent)
    if (error === undefined) return this.unsent.drop(sent)
    this.unsent.keep(sent, { text })
    if (error) this.say(error)
    // Another one may have been begun since.
    const { now } = this.bar.snapshot()
    if (!now) this.#show({ ...comment, isBack: true })
    else if (keyOf(now.what) === key) this.change({ text: this.#textOf(key) })
  }

  #show(comment: Comment) {
    this.change({ text: this.#textOf(keyOf(comment)) })
    this.bar.open(comment)
  }

  /** What came back comes before what was begun since. */
  #textOf(key: string) {
    const back = [...this.unsent.all()].filter(([id]) => id.startsWith(`${key}\n`) && !leaving.has(id))
    const text = [...back.map(([, draft]) => draft.text), this.unsent.get(key)?.text]
      .filter(Boolean)
      .join('\n')
    if (back.length > 0) this.unsent.keep(key, { text })
    for (const [id] of back) this.unsent.drop(id)
    return text
  }
}
