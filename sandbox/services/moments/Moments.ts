/*
 * Keeps the posts, likes, comments and notices of one world in memory and decides who may see
 * what. A change puts a new array on the live post or on the class, then tell() pushes an event to
 * the accounts concerned. Sight is decided in two steps: knows() compares two accounts, and sees()
 * adds the visibility and audience of the post. Posts and notices are put in front, so both lists
 * stay newest first, and other code relies on that order.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { organisationsOf } from '../organisations/state.ts'
import { contactsOf } from '../people/state.ts'
import { castPosts } from './castPosts.ts'

export const visibilities = ['friends', 'private', 'include', 'exclude'] as const

export interface Audience {
  users: string[]
  groups: ('friends' | 'colleagues')[]
  orgs: string[]
}

export interface Picture {
  file: string
  video?: { thumb?: string; durationMs: number; width: number; height: number }
}

export interface Comment {
  id: number
  author: string
  /** Whom it answers; empty for a plain one. */
  replyTo: string
  text: string
  createdAt: number
}

export interface Post {
  id: string
  author: string
  text: string
  images: Picture[]
  visibility: (typeof visibilities)[number]
  audience: Audience
  createdAt: number
  likes: string[]
  comments: Comment[]
}

interface Notice {
  id: number
  /** Whom it is for. */
  to: string
  actor: string
  kind: 'like' | 'comment'
  post: Post
  text: string
  createdAt: number
  seen: boolean
}

export const emptyAudience = (): Audience => ({ users: [], groups: [], orgs: [] })

/** What an account has seen, and the picture above its posts. */
export const shelfOf = stateOf((_: Account) => ({ seenAt: Date.now(), cover: null as string | null }))

/** Everybody's posts, newest first, with what is told of them. */
export class Moments {
  posts: Post[] = []
  notices: Notice[] = []
  #latest = 0
  /**
   * Comments and notices draw their ids from this one counter, which begins at 1001, above the ids
   * that castPosts gives.
   */
  #made = 1000

  constructor(private readonly world: World) {
    this.posts = castPosts(world)
  }

  /** No two are alike, so that pages neither repeat nor leave out a post. */
  #now() {
    // The clock may read the same twice: with 5000 read two times, the first call gives 5000 and
    // the second 5001.
    this.#latest = Math.max(this.world.clock.now(), this.#latest + 1)
    return this.#latest
  }

  add(author: Account, post: Pick<Post, 'text' | 'images' | 'visibility' | 'audience'>) {
    const made: Post = {
      ...post,
      id: `mo-${randomUUID()}`,
      author: author.name,
      createdAt: this.#now(),
      likes: [],
      comments: [],
    }
    this.posts = [made, ...this.posts]
    this.tell('post', made)
    return made
  }

  find = (id: string, viewer: Account) => this.posts.find((post) => post.id === id && this.sees(viewer, post))

  /**
   * Compares by identity, so post has to be the stored object. Its notices stay, and the endpoint
   * marks them as deleted.
   */
  remove(post: Post) {
    this.posts = this.posts.filter((other) => other !== post)
    this.tell('delete', post)
  }

  like(post: Post, { name }: Account, on: boolean) {
    // Asking for what already holds changes nothing, so a repeated like adds no second name and no
    // second notice.
    if (post.likes.includes(name) === on) return
    post.likes = on ? [...post.likes, name] : post.likes.filter((other) => other !== name)
    if (on) this.#notify(post.author, name, 'like', post)
    else
      this.notices = this.notices.filter(
        (it) => !(it.post === post && it.actor === name && it.kind === 'like'),
      )
    this.tell('like', post)
  }

  comment(post: Post, { name }: Account, text: string, replyTo = '') {
    const comment = { id: ++this.#made, author: name, replyTo, text, createdAt: this.#now() }
    post.comments = [...post.comments, comment]
    // The set keeps an author who is also the one answered from getting two notices; the empty
    // replyTo of a plain comment is skipped.
    for (const to of new Set([post.author, replyTo])) if (to) this.#notify(to, name, 'comment', post, comment)
    this.tell('comment', post)
    return comment
  }

  removeComment(post: Post, id: number) {
    post.comments = post.comments.filter((comment) => comment.id !== id)
    // A notice of a comment carries the comment's id, so this drops it for the author and for the
    // one answered.
    this.notices = this.notices.filter((notice) => notice.id !== id)
    this.tell('comment-delete', post)
  }

  #notify(to: string, actor: string, kind: Notice['kind'], post: Post, comment?: Comment) {
    if (to === actor) return
    // Without a comment, as for a like, the notice gets a time and an id of its own.
    const { createdAt = this.#now(), id = ++this.#made, text = '' } = comment ?? {}
    this.notices = [{ id, to, actor, kind, post, text, createdAt, seen: false }, ...this.notices]
  }

  /** Friends and colleagues see each other's posts, unless one has blocked the other. */
  knows(viewer: Account, author: Account) {
    if (viewer === author) return true
    const isBlocked =
      contactsOf(viewer).blocked.has(author.name) || contactsOf(author).blocked.has(viewer.name)
    return (
      !isBlocked && (contactsOf(author).friends.has(viewer.name) || areColleagues(this.world, viewer, author))
    )
  }

  sees(viewer: Account, { audience, author, visibility }: Post) {
    const writer = this.world.accounts.get(author)
    if (!writer || !this.knows(viewer, writer)) return false
    if (writer === viewer || visibility === 'friends') return true
    if (visibility === 'private') return false
    // Somebody who is both friend and colleague counts as a colleague here, so a 'friends' group
    // doesn't match them.
    const group = areColleagues(this.world, viewer, writer) ? 'colleagues' : 'friends'
    const isMeant =
      audience.users.includes(viewer.name) ||
      audience.groups.includes(group) ||
      organisationsOf(this.world, viewer).some(({ id }) => audience.orgs.includes(id))
    // For 'exclude' the answer is turned round: a friend outside an excluded 'colleagues' group
    // has isMeant false, false === false holds, and the post is seen.
    return isMeant === (visibility === 'include')
  }

  /** Tells everybody whom a post concerns. Its author knows who may see it. */
  tell(op: string, post: Post) {
    const { author, id } = post
    const writer = this.world.accounts.get(author)!
    for (const account of this.world.accounts.values()) {
      // After a change of visibility, sees() would leave out those who have just lost the post, so
      // everybody else who knows the author is told.
      const isConcerned =
        op === 'visibility' ? account !== writer && this.knows(account, writer) : this.sees(account, post)
      if (isConcerned) this.world.relay.push(account, { t: 'im', event: 'moments', op, id })
    }
  }
}

export const momentsOf = stateOf((world: World) => new Moments(world))

const areColleagues = (world: World, one: Account, other: Account) =>
  organisationsOf(world, one).some((organisation) => organisation.member(other.name))
