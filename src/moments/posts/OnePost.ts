/*
 * Keeps a store of at most one post in step with the relay: `whileHeard` starts a load and asks
 * for another at each change notice.
 */
import type { Asker } from '#relay/http/SignedIn.ts'
import { isGoneReply } from '../isGoneReply.ts'
import type { MomentsNews } from '../MomentsNews.ts'
import { readMoment } from '../records/moment.ts'
import { keepLike } from './applyLike.ts'
import { PostList } from './PostList.ts'

/** A post that is shown by itself: one in the list, or none once it is gone. */
export class OnePost extends PostList {
  #newest = 0

  constructor(
    private readonly id: string,
    private readonly signIn: Asker,
    private readonly news: Pick<MomentsNews, 'onChanged'>,
  ) {
    super([])
  }

  protected override whileHeard() {
    void this.load()
    return this.news.onChanged(() => void this.load())
  }

  load = async () => {
    const run = ++this.#newest
    this.change({ isLoading: true })
    const reply = await this.signIn.ask('GET', `/app/im/moments/one?id=${encodeURIComponent(this.id)}`)
    // Loads can overlap. If a second begins before the first is answered, `#newest` is 2 while the
    // first holds 1, so its late answer is dropped and the second clears `isLoading`.
    if (run !== this.#newest) return
    const isGone = isGoneReply(reply)
    const post = reply?.ok && readMoment(reply.ok.moment)
    const [known] = this.snapshot().posts
    // Any other failure leaves the known post standing beside the error.
    if (post || isGone) this.change({ posts: post ? [keepLike(post, known, this.signIn.me)] : [] })
    this.change({ isLoading: false, isLoaded: true, error: isGone ? '' : (reply?.error ?? '') })
  }
}
