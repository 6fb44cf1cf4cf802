/*
 * Holds the latest post of one person in a store that starts with what was kept for the signed-in
 * user and then asks the relay. Loading starts in whileHeard and is repeated when the news tick
 * differs from the one last asked for. Each accepted result is written back before the change is
 * announced.
 */
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { Store } from '#shared/Store.ts'
import { isGoneReply } from './isGoneReply.ts'
import type { MomentsNews } from './MomentsNews.ts'
import type { CoverPreviews } from './profile/CoverPreviews.ts'
import { type LatestMoment, readLatest } from './records/moment.ts'

interface Parts {
  signIn: Asker
  news: Pick<MomentsNews, 'snapshot' | 'subscribe'>
  keyValue: KeyValueStore
  covers: Pick<CoverPreviews, 'drop'>
}

/** What is shown of one person's posts elsewhere, at first from the last visit. Screens that show it at once ask once. */
export class Latest extends Store<{ latest: LatestMoment | undefined }> {
  /**
   * The news tick of the last question, or undefined after listening has stopped.
   */
  #asked: number | undefined

  constructor(
    private readonly parts: Parts,
    private readonly username: string,
  ) {
    const kept = readImAux(parts.signIn.me, `moments:latest:${username}`, parts.keyValue)
    super({ latest: readLatest(kept) })
  }

  protected override whileHeard() {
    void this.#load()
    const stop = this.parts.news.subscribe(() => {
      if (this.parts.news.snapshot().tick !== this.#asked) void this.#load()
    })
    return () => {
      stop()
      this.#asked = undefined
    }
  }

  /** The user has just chosen another cover. */
  setCover(cover: string) {
    const { latest } = this.snapshot()
    if (latest) this.#keep({ ...latest, cover })
  }

  async #load() {
    const { news, signIn } = this.parts
    const { tick } = news.snapshot()
    this.#asked = tick
    const query = `username=${encodeURIComponent(this.username)}`
    const reply = await signIn.ask('GET', `/app/im/moments/latest?${query}`)
    // A newer tick or the end of listening has overtaken this answer, so it must not replace what
    // is held.
    if (this.#asked !== tick) return
    // A failure that doesn't mean gone changes nothing, so the post from the last visit stays.
    if (reply?.ok) this.#keep(readLatest(reply.ok))
    else if (isGoneReply(reply)) this.#keep(undefined)
  }

  #keep(latest: LatestMoment | undefined) {
    const { covers, keyValue, signIn } = this.parts
    if (!latest?.visible || !latest.cover) covers.drop(this.username)
    writeImAux(signIn.me, `moments:latest:${this.username}`, latest ?? null, keyValue)
    this.change({ latest })
  }
}
