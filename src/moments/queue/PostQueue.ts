import type { MessagingSignIn } from '#im/data/MessagingSignIn.ts'
import { relayBaseOf } from '#im/data/outbox/roads.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import { isSameRelay } from '#relay/http/relayService.ts'
import { sameAccount } from '#shared/account/names.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { isMissingReply } from '../isGoneReply.ts'
import type { MomentAudience, MomentVisibility } from '../records/audience.ts'
import { type Moment, readMoment } from '../records/moment.ts'
import type { KeptPosts } from './KeptPosts.ts'
import {
  type Attempt,
  failureOf,
  findAttempt,
  listOwnPosts,
  type PostBody,
  type PostFailure,
} from './ownPosts.ts'
import { type MomentPick, releasePicks } from './picks.ts'
import type { PickUpload, UploadedPick } from './uploadMomentPick.ts'

const uploadAttempts = 3
const uploadPauseMs = 1500
const retryMs = 30_000
/** What has waited for longer may not be true any more: its author decides. */
const timelyMs = 3 * 24 * 3_600_000

/** What the user hands over to be posted. */
export interface PostDraft {
  /** Known by it on the phone, where the draft may still lie beside what was handed over. */
  key?: string | undefined
  text: string
  picks: readonly MomentPick[]
  visibility: MomentVisibility
  audience: MomentAudience
  /** An earlier try of this post. */
  attempt?: Attempt | undefined
}

export interface PendingMoment extends PostDraft {
  key: string
  /** Who wrote it, and for which relay: nobody else posts it. */
  author: string
  base: string | undefined
  createdAt: number
  status: 'uploading' | 'posting' | 'failed'
  error?: string | undefined
  /** It is tried again without the user. */
  retryable?: boolean
  /** The user has given it up: what may have got out of it is still to be deleted. */
  isUnwanted?: boolean
}

type Owner = Pick<PendingMoment, 'author' | 'base'>

interface Parts {
  clock: Clock
  randomId: () => string
  upload: (upload: PickUpload) => Promise<UploadedPick>
  kept: Pick<KeptPosts, 'add' | 'drop' | 'forget' | 'has' | 'keep' | 'takeOver'>
}

/** Whoever is signed in, and what hears of their posts that got out. */
interface Poster {
  signIn: MessagingSignIn
  onPosted: (post: Moment) => void
}

const interrupted: PostFailure = { error: undefined, retryable: true }

/**
 * Posts on their way to the relay, newest first. Each is safe on the phone before anything else happens to it: whoever
 * signs out or starts the app anew finds theirs going on.
 */
export class PostQueue extends Store<{ posts: readonly PendingMoment[] }> {
  #poster: Poster | undefined
  /** Posts that came from here by their ids, so that one isn't taken for another with the same words. */
  readonly #made = new Map<string, { key: string; post: Moment }>()
  readonly #uploads = new Map<string, AbortController>()
  /** The user's newest posts by their ids, as far as screens have shown them since the last one left. */
  readonly #shown = new Map<string, Moment>()

  constructor(private readonly parts: Parts) {
    super({ posts: [] })
  }

  /** Somebody has signed in. */
  serve(signIn: MessagingSignIn, onPosted: Poster['onPosted']) {
    this.#poster = { signIn, onPosted }
    this.retry()
    void this.parts.kept.takeOver(signIn.me, this.#found)
  }

  #found = (posts: readonly PendingMoment[]) => {
    const all = [...this.snapshot().posts, ...posts]
    this.change({ posts: all.sort((a, b) => b.createdAt - a.createdAt) })
    this.retry()
  }

  /** Whether a post is by whoever is signed in. */
  isOwn = ({ author, base }: Owner) => {
    const signIn = this.#poster?.signIn
    if (!signIn?.isCurrent() || signIn.me !== author) return false
    const current = relayBaseOf(signIn)
    return current === undefined || base === undefined || isSameRelay(base, current)
  }

  /** Whether the user's post lies here, be it one that an earlier run of the app has left. */
  holds = (key: string) => this.parts.kept.has({ author: this.#poster!.signIn.me, key })

  /** Settles once the phone has it. */
  enqueueMoment(draft: PostDraft) {
    const { signIn } = this.#poster!
    return this.#add({ ...draft, author: signIn.me, base: relayBaseOf(signIn) })
  }

  #add(given: PostDraft & Owner & Pick<PendingMoment, 'isUnwanted'>) {
    const createdAt = this.parts.clock.now()
    const key = given.key ?? `${createdAt}:${this.parts.randomId()}`
    const post: PendingMoment = { ...given, key, createdAt, status: 'uploading' }
    this.change({ posts: [post, ...this.snapshot().posts] })
    const kept = this.parts.kept.add(post)
    void kept.then(() => this.#find(key) && this.#runPendingMoment(key))
    return kept
  }

  /** Hands a failed post back to be edited, photos included. */
  takeBack(key: string): PendingMoment | undefined {
    const post = this.#find(key)
    if (post?.status !== 'failed') return undefined
    this.#removePendingMoment(key)
    return post
  }

  /** Answers the post that has got out of it since the user was asked. */
  discard(key: string): Moment | undefined {
    const post = this.#find(key)
    if (!post) return [...this.#made.values()].find((made) => made.key === key)?.post
    this.#removePendingMoment(key)
    releasePicks(post.picks)
    this.recall(post, post)
    return undefined
  }

  /** An account is gone, and with it what it wanted to post. */
  forget(account: string) {
    for (const { author, key, picks } of this.snapshot().posts) {
      if (author !== account) continue
      this.#removePendingMoment(key)
      releasePicks(picks)
    }
    void this.parts.kept.forget(account)
  }

  /** Deletes a post that isn't wanted any more, in case it got out: now, or once the relay can be reached. */
  recall({ attempt }: Pick<PostDraft, 'attempt'>, owner?: Owner) {
    const { signIn } = this.#poster!
    const { author, base } = owner ?? { author: signIn.me, base: relayBaseOf(signIn) }
    if (attempt) void this.#add({ ...attempt.body, picks: [], attempt, author, base, isUnwanted: true })
  }

  /** Tries again what only the way to the relay has stopped. */
  retry = () => {
    for (const post of this.snapshot().posts)
      if (post.status === 'failed' && post.retryable && this.isOwn(post))
        void this.#runPendingMoment(post.key)
  }

  /** A screen shows the newest posts. One that got out without an answer would stand beside itself as failed. */
  noteShown = (posts: readonly Moment[]) => {
    const me = this.#poster?.signIn.me
    for (const post of posts) if (sameAccount(post.author, me)) this.#shown.set(post.id, post)
    this.retry()
  }

  #find = (key: string) => this.snapshot().posts.find((post) => post.key === key)

  #edit(key: string, changes: Partial<PendingMoment>) {
    const edited = (post: PendingMoment) => (post.key === key ? { ...post, ...changes } : post)
    this.change({ posts: this.snapshot().posts.map(edited) })
  }

  async #keep(key: string) {
    const post = this.#find(key)
    if (post) await this.parts.kept.keep(post)
  }

  #removePendingMoment(key: string) {
    const post = this.#find(key)
    if (post) void this.parts.kept.drop(post)
    this.#uploads.get(key)?.abort()
    this.#uploads.delete(key)
    this.change({ posts: this.snapshot().posts.filter((post) => post.key !== key) })
  }

  async #runPendingMoment(key: string) {
    const poster = this.#poster!
    const post = this.#find(key)!
    // Its author may have signed out while it was stored.
    if (!this.isOwn(post)) return this.#edit(key, { status: 'failed', ...interrupted })
    this.#edit(key, { status: 'uploading', error: undefined, retryable: false })
    const failure = post.isUnwanted
      ? await this.#delete(post, poster)
      : ((await this.#upload(key, poster.signIn)) ?? (await this.#post(key, poster)))
    if (!failure) return
    this.#edit(key, { status: 'failed', ...failure })
    void this.#keep(key)
    // Its author may be back by now.
    if (!poster.signIn.isCurrent()) this.retry()
    else if (failure.retryable) this.parts.clock.after(retryMs, this.retry)
  }

  async #upload(key: string, signIn: MessagingSignIn): Promise<PostFailure | undefined> {
    const stop = new AbortController()
    this.#uploads.set(key, stop)
    const { picks } = this.#find(key)!
    for (const [at, pick] of picks.entries()) {
      // Only its author can tell what to put in the place of a photo, once they know which it is.
      const place = picks.length > 1 ? `${at + 1}/${picks.length}: ` : ''
      let error = pick.fileId ? undefined : ''
      for (let attempt = 0; error !== undefined && attempt < uploadAttempts; attempt++) {
        if (attempt > 0) await sleep(uploadPauseMs * attempt, this.parts.clock)
        if (!this.#find(key) || !signIn.isCurrent()) return interrupted
        const auth = () => (signIn.isCurrent() ? signIn.ctl.httpAuth() : null)
        const sent = await this.parts.upload({ pick, auth, signal: stop.signal })
        if (sent.fileId === undefined) error = (sent.isUnreadable ? place : '') + sent.error
        else {
          error = undefined
          this.#uploaded(key, pick.key, sent)
        }
      }
      if (error !== undefined) return signIn.isCurrent() ? { error, retryable: true } : interrupted
    }
    return undefined
  }

  #uploaded(key: string, pickKey: string, sent: UploadedPick) {
    const picks = this.#find(key)?.picks ?? []
    this.#edit(key, { picks: picks.map((pick) => (pick.key === pickKey ? { ...pick, ...sent } : pick)) })
    void this.#keep(key)
  }

  /** Nothing once what the user gave up isn't out, or the relay keeps it. */
  async #delete({ attempt, key }: PendingMoment, { onPosted, signIn }: Poster) {
    const listed = await listOwnPosts(signIn)
    if ('error' in listed) return interrupted
    const out = findAttempt(attempt!, listed, this.#made)
    // It may as well have come of a post with the same words that is wanted.
    const isDoubtful = (post: PendingMoment) =>
      !post.isUnwanted && post.attempt && findAttempt(post.attempt, [out!], this.#made)
    if (out && this.snapshot().posts.some(isDoubtful)) return interrupted
    const reply = out && (await this.#deleteOut(out, signIn))
    if (out && (!reply || isUncertain(reply))) return interrupted
    this.#removePendingMoment(key)
    if (out && !reply?.ok && !isMissingReply(reply)) onPosted(out)
    return undefined
  }

  #deleteOut = ({ id }: Moment, signIn: MessagingSignIn) =>
    signIn.ask('POST', '/app/im/moments/delete', { body: { id } })

  /** Nothing once the post is out, or isn't wanted any more. */
  async #post(key: string, { onPosted, signIn }: Poster): Promise<PostFailure | undefined> {
    this.#edit(key, { status: 'posting' })
    const listed = await listOwnPosts(signIn)
    const post = this.#find(key)
    if (!post) return undefined
    if ('error' in listed) return listed
    const { attempt: before, audience, createdAt, picks, text, visibility } = post
    const images = picks.map(({ fileId = '', video }) => ({ file: fileId, ...(video && { video }) }))
    const body: PostBody = { text, images, visibility, audience }
    const out = before && findAttempt(before, listed, this.#made)
    if (out && sameJson(before.body, body)) return this.#done(post, out, onPosted)
    if (this.parts.clock.now() - createdAt > timelyMs) return { error: undefined, retryable: false }
    const deleted = out && (await this.#deleteOut(out, signIn))
    if (!this.#find(key)) return undefined
    if (out && !deleted?.ok && !isMissingReply(deleted)) return failureOf(deleted)

    const attempt = { body, known: listed.map(({ id }) => id) }
    this.#edit(key, { attempt })
    // Should the app end now, the next try has to know of this one.
    await this.#keep(key)
    if (!this.#find(key)) return undefined
    this.#shown.clear()
    const reply = await signIn.ask('POST', '/app/im/moments', { body })
    if (!this.#find(key)) this.recall({ attempt }, post)
    else if (reply?.ok) return this.#done(post, readMoment(reply.ok.moment), onPosted)
    else if (reply && !isUncertain(reply)) this.#edit(key, { attempt: undefined })
    else {
      // It may be out all the same, and would stand there twice: once as failed.
      const now = await listOwnPosts(signIn)
      const made = findAttempt(attempt, 'error' in now ? [...this.#shown.values()] : now, this.#made)
      if (made && this.#find(key)) return this.#done(post, made, onPosted)
    }
    return failureOf(reply)
  }

  #done({ key, picks }: PendingMoment, made: Moment | undefined, onPosted: Poster['onPosted']) {
    if (made) this.#made.set(made.id, { key, post: made })
    this.#removePendingMoment(key)
    releasePicks(picks)
    if (made) onPosted(made)
    return undefined
  }
}
