/*
 * Holds what the app can show of one person. It starts from the stored copy and asks the relay; a
 * readable answer replaces that copy both in the store and in the snapshot. Callers report changes
 * through look, and the LateList is given loadProfile and the current profile to work with.
 */
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { LateList } from '#shared/sync/late.ts'
import { type ImProfile, readProfile } from './profile.ts'

interface PersonProfileView {
  profile: ImProfile | undefined
  /** Why nothing can be shown. */
  error: string
}

/** What the relay tells of one person; the phone's copy shows until then. */
export class PersonProfile extends Store<PersonProfileView> {
  /**
   * Number of the latest request; while it is zero, look reports that nothing was asked yet.
   */
  #turn = 0
  readonly #key: `profile:${string}`
  readonly #news: LateList

  constructor(
    private readonly username: string,
    private readonly signIn: Asker,
    private readonly store: KeyValueStore = keyValue,
  ) {
    const key = `profile:${normalizeAccount(username)}` as const
    super({ profile: readProfile(readImAux(signIn.me, key, store)), error: '' })
    this.#key = key
    this.#news = new LateList(systemClock, this.loadProfile, () => this.snapshot().profile)
  }

  /** Something that the relay tells has changed since it was asked, or it never was. */
  look = () => this.#news.hear(this.#turn > 0)

  loadProfile = async () => {
    const turn = ++this.#turn
    const query = new URLSearchParams({ username: this.username })
    const reply = await this.signIn.ask('GET', `/app/im/profile?${query}`)
    // An answer overtaken by a newer request is dropped, so a slow old one can't replace fresher
    // data.
    if (!reply || turn !== this.#turn) return
    const profile = readProfile(reply.ok)
    if (!profile) {
      // With a profile in sight a failure changes nothing; the error is for a page that has
      // nothing else.
      if (!this.snapshot().profile) this.change({ error: reply.error || tr('拉取失败') })
      return
    }
    writeImAux(this.signIn.me, this.#key, profile, this.store)
    const known = this.snapshot().profile
    // Equal content keeps the old object, so comparisons by identity see no new profile.
    this.change({ profile: sameJson(profile, known) ? known : profile, error: '' })
  }
}
