import { Store } from '#shared/Store.ts'
import type { Moment } from '../records/moment.ts'

interface PostsView {
  posts: readonly Moment[]
  /** There are older ones. */
  more: boolean
  isLoading: boolean
  /** The relay has answered, or failed to. */
  isLoaded: boolean
  /** Of the last load; empty when that went well. */
  error: string
}

/** The posts of one screen. */
export abstract class PostList extends Store<PostsView> {
  constructor(posts: readonly Moment[]) {
    super({ posts, more: false, isLoading: false, isLoaded: false, error: '' })
  }

  /** Changes one post, if it is here; without an answer it goes. */
  edit(id: string, change: (post: Moment) => Moment | undefined) {
    const { posts } = this.snapshot()
    const post = posts.find((other) => other.id === id)
    const next = post && change(post)
    if (next === post) return
    this.change({ posts: posts.flatMap((other) => (other === post ? (next ?? []) : other)) })
  }
}
