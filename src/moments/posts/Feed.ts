import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { type ImAuxKey, readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { readRows } from '#shared/records.ts'
import { FreshChanges } from '#shared/sync/late.ts'
import type { MomentsNews } from '../MomentsNews.ts'
import { type Moment, readMoment } from '../records/moment.ts'
import { keepLike } from './applyLike.ts'
import { mergeMomentPages } from './mergeMomentPages.ts'
import { PostList } from './PostList.ts'

const pageSize = 20
const staleMs = 60_000
const nearEndPx = 600

interface Parts {
  signIn: Asker
  news: Pick<MomentsNews, 'snapshot' | 'subscribe'>
  clock: Clock
  keyValue: KeyValueStore
  /** Hears of the newest posts whenever the relay has told them. */
  onNewest: (posts: readonly Moment[]) => void
}

/** The posts of everybody, or of one person. It asks for news while a screen shows it. */
export class Feed extends PostList {
  readonly #parts: Parts
  readonly #key: ImAuxKey
  #loadedAt = Number.NEGATIVE_INFINITY
  #tick = -1
  /** The reader has come to the end of what is here, and nothing older has come since. */
  #isAtEnd = false
  /** Posts that were changed here since the last request: its answer may not know of that. */
  readonly #edited = new Set<string>()
  readonly #fresh: FreshChanges<readonly Moment[]>

  constructor(
    parts: Parts,
    readonly author?: string,
  ) {
    const key: ImAuxKey = author === undefined ? 'moments:feed' : `moments:user:${author}`
    super(readRows(readImAux(parts.signIn.me, key, parts.keyValue), readMoment))
    this.#parts = parts
    this.#key = key
    this.#fresh = new FreshChanges(parts.clock, () => {})
  }

  protected override whileHeard() {
    this.#look()
    return this.#parts.news.subscribe(this.#look)
  }

  #look = () => {
    const { clock, news } = this.#parts
    const { tick } = news.snapshot()
    const isFresh = tick === this.#tick && clock.now() - this.#loadedAt < staleMs
    if (!isFresh) void this.refresh()
  }

  refresh = () => this.#load()

  /** Asks for what is older than all that is here, before the reader has come to the end of it. */
  scrolled({
    clientHeight,
    scrollHeight,
    scrollTop,
  }: Pick<Element, 'clientHeight' | 'scrollHeight' | 'scrollTop'>) {
    this.#isAtEnd = scrollHeight - scrollTop - clientHeight < nearEndPx
    this.#readOn()
  }

  #readOn() {
    const { more, posts } = this.snapshot()
    if (this.#isAtEnd && more) void this.#load(posts.at(-1)?.createdAt)
  }

  /** Shows a post at its place. One from before all that is here comes with its page: others may lie between. */
  add(post: Moment) {
    const isBefore = (posts: readonly Moment[]) => post.createdAt < (posts.at(-1)?.createdAt ?? 0)
    this.#fresh.add((posts) => (isBefore(posts) ? posts : mergeMomentPages([post], posts, false)))
    const { isLoaded, more, posts } = this.snapshot()
    const isWhole = isLoaded && !more
    if (isWhole || !isBefore(posts)) this.#show(mergeMomentPages(posts, [post], false))
  }

  /** Unless `isSure`, the relay's next answer counts, however old it is. */
  override edit(id: string, change: (post: Moment) => Moment | undefined, isSure = true) {
    const { posts } = this.snapshot()
    super.edit(id, change)
    this.#edited.add(id)
    if (this.snapshot().posts === posts) return
    this.#keep()
    // One that the relay didn't delete after all is here again.
    const goes = () => this.snapshot().posts.every((post) => post.id !== id)
    const changed = (post: Moment) => change(post) ?? (goes() ? [] : post)
    if (isSure) this.#fresh.add((told) => told.flatMap((post) => (post.id === id ? changed(post) : post)))
  }

  async #load(before?: number) {
    if (this.snapshot().isLoading) return
    const { clock, news, signIn } = this.#parts
    const { tick } = news.snapshot()
    if (before === undefined) this.#tick = tick
    this.change({ isLoading: true })
    this.#edited.clear()
    const reply = await signIn.ask('GET', `/app/im/moments?${this.#query(before)}`)
    this.#loadedAt = clock.now()
    if (reply?.ok)
      this.#take(readRows(reply.ok.moments, readMoment), reply.ok.more === true, before === undefined)
    this.change({ isLoading: false, isLoaded: true, error: reply?.error ?? '' })
    // What has changed meanwhile may not be in the answer.
    if (reply && news.snapshot().tick !== this.#tick) void this.#load()
    // Whoever stands at the end can't scroll on to ask once more.
    else if (reply?.ok) this.#readOn()
  }

  #query(before: number | undefined) {
    return new URLSearchParams({
      ...(this.author !== undefined && { author: this.author }),
      ...(before !== undefined && { before: String(before) }),
      limit: String(pageSize),
    })
  }

  #take(given: readonly Moment[], more: boolean, isFirst: boolean) {
    const { posts } = this.snapshot()
    const page = (isFirst ? this.#fresh.over(given) : given).flatMap((post) => {
      const known = posts.find(({ id }) => id === post.id)
      return this.#edited.has(post.id) ? (known ?? []) : keepLike(post, known, this.#parts.signIn.me)
    })
    // Between a first page and the posts from before there may be others that never came.
    const isNext = !isFirst || (more && page.some(({ id }) => posts.some((post) => post.id === id)))
    if (!isFirst && page.length > 0) this.#isAtEnd = false
    // A page of nothing new would be asked for again and again.
    this.change({ more: more && (isFirst || page.length > 0) })
    this.#show(mergeMomentPages(isNext ? posts : [], page, isFirst))
    if (isFirst) this.#parts.onNewest(given)
  }

  #show(posts: readonly Moment[]) {
    this.change({ posts })
    this.#keep()
  }

  #keep() {
    const { keyValue, signIn } = this.#parts
    writeImAux(signIn.me, this.#key, this.snapshot().posts.slice(0, pageSize), keyValue)
  }
}
