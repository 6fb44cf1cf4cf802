/*
 * Holds what one sign-in sees of the posts, and makes each list, draft and latest view the first
 * time it is asked for. Feeds and single posts lie in one map, so that a change made through
 * `edit` reaches every place where the post is shown. A post that the queue has brought out goes
 * through `#show` into two feeds: everybody's and its author's. News of removals, of contacts and
 * of being online again is wired up once in the constructor, which is why `momentsFor` keeps one
 * instance for each `Messaging`.
 */
import { rememberImageUrl } from '#files/relay/chatMedia.ts'
import { tr } from '#i18n/locale.ts'
import { type Messaging, messagingFor } from '#im/data/Messaging.ts'
import { makeVideoPoster } from '#media/capture/makeVideoPoster.ts'
import { uploadWholeFile } from '#media/upload/uploadWholeFile.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { keptTexts } from '#shared/KeptDrafts.ts'
import { showToast } from '#ui/layers/toast.ts'
import { Composing } from './compose/Composing.ts'
import { Latest } from './LatestMoments.ts'
import { type MomentsNews, momentsNewsFor } from './MomentsNews.ts'
import { fetchMomentNotices, MomentNotices } from './notices/MomentNotices.ts'
import { onlineAgain } from './onlineAgain.ts'
import { CommentDraft, type UnsentComments } from './posts/CommentDraft.ts'
import { Feed } from './posts/Feed.ts'
import { OnePost } from './posts/OnePost.ts'
import { PostActs } from './posts/PostActs.ts'
import type { PostList } from './posts/PostList.ts'
import { unansweredComments } from './posts/unansweredComments.ts'
import { CoverPreviews } from './profile/CoverPreviews.ts'
import type { PostQueue } from './queue/PostQueue.ts'
import { pendingMomentQueue } from './queue/pendingMomentQueue.ts'
import { type Moment, readLatest } from './records/moment.ts'

/** Everything that the phone knows of the posts that one sign-in may see. */
export class Moments {
  readonly news: MomentsNews
  readonly acts: PostActs
  readonly composing: Composing
  readonly notices: MomentNotices
  readonly covers: CoverPreviews
  readonly #comments = new Map<string, CommentDraft>()
  readonly #unsentComments: UnsentComments
  /**
   * Keys are `feed <author>` or `post <id>`, so an id can't meet a name; everybody's feed has
   * nothing after the space.
   */
  readonly #lists = new Map<string, PostList>()
  readonly #latest = new Map<string, Latest>()
  readonly #parts

  constructor(
    messaging: Messaging,
    readonly queue: PostQueue = pendingMomentQueue,
    say: (text: string) => void = showToast,
  ) {
    const { forms, signIn, surroundings } = messaging
    const { clock, keyValue, onSeen } = surroundings
    this.news = momentsNewsFor(messaging)
    this.notices = new MomentNotices(signIn, this.news)
    this.covers = new CoverPreviews(signIn, keyValue)
    const onNewest = queue.noteShown
    // Feeds and latest views are built from this, so it has to be set before anything below can
    // call `#show`.
    this.#parts = { signIn, clock, keyValue, say, news: this.news, covers: this.covers, onNewest }
    // The user's name is part of the key, which keeps the drafts of two accounts on one phone
    // apart.
    this.#unsentComments = keptTexts(keyValue, `tovra.moments.comments.${JSON.stringify([signIn.me])}`)
    // `edit` is a method of the class and is handed over as a bare function: without `bind` it
    // would lose `this`. `#show` is an arrow function and needs none.
    const edit = this.edit.bind(this)
    const unanswered = unansweredComments(keyValue, signIn.me)
    this.acts = new PostActs({
      ...{ signIn, clock, say, edit, unanswered },
      restore: this.#show,
      lookAgain: this.news.changed,
    })
    // A post that stands alone asks by itself whether it may still be seen.
    this.news.momentRemovalListeners.add((id, isDeleted) => {
      // Only feeds are told. `isDeleted` is false when the post still exists but this user may no
      // longer see it.
      for (const list of this.#lists.values())
        if (list instanceof Feed) list.edit(id, () => undefined, isDeleted)
    })
    this.#followPeople()
    queue.serve(signIn, this.#show)
    this.composing = new Composing({ forms, queue, makePoster: makeVideoPoster, say })
    onlineAgain(signIn, queue.retry)
    // Once the sign-in has ended, the next call ends the subscription instead of retrying. `stop`
    // has no value until `onSeen` has returned.
    const stop = onSeen(() => (signIn.isCurrent() ? queue.retry() : stop()))
  }

  /** Who is blocked, and who is a friend, changes what the user sees. */
  #followPeople() {
    const { signIn } = this.#parts
    const contacts = contactsFor(signIn.ctl)
    let known = contacts.snapshot()
    const stop = contacts.subscribe(() => {
      if (!signIn.isCurrent()) return stop()
      const { blocked, friends } = known
      // The two old values are taken out before `known` is replaced. They are compared by
      // identity, so other changes to the contacts don't make the feeds ask again.
      known = contacts.snapshot()
      if (known.blocked !== blocked || known.friends !== friends) this.news.changed()
    })
  }

  /** Everybody's posts, or one person's. */
  feedOf = (author?: string) => this.#listOf(`feed ${author ?? ''}`, () => new Feed(this.#parts, author))

  postOf = (id: string) => this.#listOf(`post ${id}`, () => new OnePost(id, this.#parts.signIn, this.news))

  latestOf = (username: string) => {
    const latest = this.#latest.get(username) ?? new Latest(this.#parts, username)
    this.#latest.set(username, latest)
    return latest
  }

  /** The comment that is being written on a screen. */
  commentOn = (screen: string) => {
    // The same screen name gives the same draft, so what was typed is still there when the bar
    // opens again.
    const draft =
      this.#comments.get(screen) ?? new CommentDraft(this.acts, this.#unsentComments, this.#parts.say)
    this.#comments.set(screen, draft)
    return draft
  }

  /** Gives up a post that isn't out yet; one that got out meanwhile is deleted. */
  discard = async (key: string) => {
    // Answers the post only if it had already got out; otherwise nothing is left to delete on the
    // relay.
    const posted = this.queue.discard(key)
    if (posted) await this.acts.remove(posted)
  }

  newestNotices = () => fetchMomentNotices(this.#parts.signIn, 6)

  /** Answers what went wrong. */
  setCover = async (picture: Blob): Promise<string | undefined> => {
    const { signIn } = this.#parts
    // Asked for only when the upload needs it, so a sign-in that has ended meanwhile gives no
    // credentials.
    const auth = () => (signIn.isCurrent() ? signIn.ctl.httpAuth() : null)
    const file = { auth, file: picture, name: 'cover.jpg', timeoutMs: 60_000, retries: false }
    const sent = await uploadWholeFile(file)
    if (!sent.ok) return tr('封面上传失败')
    const reply = await signIn.ask('POST', '/app/im/moments/cover', { body: { fileId: sent.id } })
    // After an uncertain reply the relay may still have taken the cover, so it is asked which one
    // it has. If 'f1' was sent and the answer names 'f1', that is success; if it names 'f0', the
    // user gets an error.
    const isLost = isUncertain(reply)
    const latest =
      isLost && (await signIn.ask('GET', `/app/im/moments/latest?username=${encodeURIComponent(signIn.me)}`))
    const isDone = reply?.ok || (latest && readLatest(latest.ok)?.cover === sent.id)
    if (!isDone) return reply?.error || tr('封面上传失败')
    // The picture is remembered under its new id first, so that it needn't be fetched once the id
    // is shown.
    rememberImageUrl(sent.id, Promise.resolve(URL.createObjectURL(picture)))
    this.latestOf(signIn.me).setCover(sent.id)
    return undefined
  }

  /** Changes a post wherever it is shown. */
  edit(id: string, change: (post: Moment) => Moment | undefined) {
    for (const list of this.#lists.values()) list.edit(id, change)
  }

  #show = (post: Moment) => {
    this.feedOf().add(post)
    this.feedOf(post.author).add(post)
  }

  #listOf<List extends PostList>(key: string, make: () => List): List {
    // The cast relies on the key's prefix: one key must always go with one class of list.
    const list = (this.#lists.get(key) as List | undefined) ?? make()
    this.#lists.set(key, list)
    return list
  }
}

/**
 * Held weakly, so the posts of a past sign-in can go together with its `Messaging`.
 */
const made = new WeakMap<Messaging, Moments>()

/** The posts for whoever is signed in. Components read it with `useController`, and so go over to the next one. */
export function momentsFor(ctl: Parameters<typeof messagingFor>[0]): Moments {
  const messaging = messagingFor(ctl)
  const moments = made.get(messaging) ?? new Moments(messaging)
  made.set(messaging, moments)
  return moments
}
