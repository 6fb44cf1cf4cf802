import type { Messaging } from '#im/data/Messaging.ts'
import type { MessagingSignIn } from '#im/data/MessagingSignIn.ts'
import type { Surroundings } from '#im/data/surroundings.ts'
import { Listeners } from '#shared/Listeners.ts'
import { countOf, finiteNumber } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { laterLooks } from '#shared/sync/late.ts'
import { onlineAgain } from './onlineAgain.ts'

interface MomentsBadge {
  /** Posts of others that I haven't seen. */
  unseen: number
  /** Likes and comments that I haven't seen. */
  notices: number
  /** Grows whenever something may have changed: a reason to ask the relay again. */
  tick: number
}

/** Tells what is new, for as long as the sign-in lasts. */
export class MomentsNews extends Store<MomentsBadge> {
  /** Hears of each post that is gone, or that I may no longer see. */
  readonly momentRemovalListeners = new Listeners<[id: string, isDeleted: boolean]>()
  /** Everybody's posts are on screen, if that is on. */
  #areOpen = false
  /** Grows whenever the numbers change or are asked for: an older answer doesn't count any more. */
  #run = 0
  /** The newest post that was seen again, since the relay didn't know of it. */
  #markedAgain = 0
  readonly #lookLater: () => void

  constructor(
    private readonly signIn: MessagingSignIn,
    private readonly surroundings: Pick<Surroundings, 'clock' | 'isHidden'>,
  ) {
    super({ unseen: 0, notices: 0, tick: 0 })
    const stop = signIn.ctl.onIm(({ event, id, op }) => {
      if (!signIn.isCurrent()) stop()
      else if (event === 'moments') this.#hear(op, typeof id === 'string' ? id : undefined)
    })
    const look = () => {
      this.changed()
      void this.fetchMomentsBadge()
    }
    this.#lookLater = laterLooks(surroundings.clock, () => signIn.isCurrent() && look())
    onlineAgain(signIn, () => {
      look()
      this.#lookLater()
    })
    void this.fetchMomentsBadge()
  }

  /** Something may have changed. */
  changed = () => this.change({ tick: this.snapshot().tick + 1 })

  /** Hears that, and not of numbers that are others now. */
  onChanged = (listener: () => void) => {
    let { tick } = this.snapshot()
    return this.subscribe(() => {
      if (this.snapshot().tick === tick) return
      tick = this.snapshot().tick
      listener()
    })
  }

  /** Whether the user is looking at everybody's posts. */
  attend(areOpen: boolean) {
    this.#areOpen = areOpen
    if (this.#areSeen) this.#markMomentsSeen()
  }

  /** On a phone that is put away nobody sees them: the next look at the numbers tells. */
  get #areSeen() {
    return this.#areOpen && !this.surroundings.isHidden()
  }

  /** The user has read who liked and commented. */
  markNoticesSeen() {
    this.#run++
    this.change({ notices: 0 })
    void this.signIn.ask('POST', '/app/im/moments/notices/seen', { body: {} })
  }

  fetchMomentsBadge = async () => {
    const run = ++this.#run
    const reply = await this.signIn.ask('GET', '/app/im/moments/badge')
    if (!reply?.ok || run !== this.#run) return
    const { latestAt, notices, unseen } = reply.ok
    this.change({ notices: countOf(notices), unseen: this.#areSeen ? 0 : countOf(unseen) })
    const newest = finiteNumber(latestAt) ?? 0
    if (!this.#areSeen || countOf(unseen) === 0 || newest === this.#markedAgain) return
    this.#markedAgain = newest
    this.#markMomentsSeen(newest)
  }

  #hear(op: string | undefined, id: string | undefined) {
    if (id !== undefined && (op === 'delete' || op === 'visibility'))
      this.momentRemovalListeners.tell(id, op === 'delete')
    if (op !== 'seen') {
      this.changed()
      this.#lookLater()
    }
    if (op === 'post' && this.#areSeen) this.#markMomentsSeen()
    else void this.fetchMomentsBadge()
  }

  #markMomentsSeen(latestAt = 0) {
    this.#run++
    this.change({ unseen: 0 })
    // The phone's clock may be late.
    const at = Math.max(this.surroundings.clock.now(), latestAt)
    void this.signIn.ask('POST', '/app/im/moments/seen', { body: { at } })
  }
}

const made = new WeakMap<MessagingSignIn, MomentsNews>()

/** The one of a sign-in: the app's tab and the view tell the same. */
export function momentsNewsFor({ signIn, surroundings }: Pick<Messaging, 'signIn' | 'surroundings'>) {
  const news = made.get(signIn) ?? new MomentsNews(signIn, surroundings)
  made.set(signIn, news)
  return news
}
