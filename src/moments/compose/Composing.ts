import { tr } from '#i18n/locale.ts'
import type { KeptForms } from '#im/data/keptForms.ts'
import type { VideoPoster } from '#media/capture/makeVideoPoster.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { filledText, textOf } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { PendingMoment, PostDraft, PostQueue } from '../queue/PostQueue.ts'
import { pickOf, releasePicks, withOwnUrl } from '../queue/picks.ts'
import {
  emptyAudience,
  type MomentAudience,
  type MomentVisibility,
  normalizeAudience,
  readVisibility,
} from '../records/audience.ts'
import { momentLimits } from '../records/moment.ts'
import { mergeMomentPicks } from './mergeMomentPicks.ts'

const nothing: PostDraft = { text: '', picks: [], visibility: 'friends', audience: emptyAudience }

interface Parts {
  forms: KeptForms
  queue: PostQueue
  makePoster: (video: Blob) => Promise<VideoPoster | undefined>
  say: (text: string) => void
}

const writtenIn = ({ key, text, visibility, ...audience }: Readonly<Record<string, unknown>> = {}) => ({
  key: filledText(key),
  text: textOf(text),
  visibility: readVisibility(visibility),
  audience: normalizeAudience(audience),
})

export const isTooLong = (text: string) => countCodePoints(text) > momentLimits.text

export const isEmpty = ({ picks, text }: PostDraft) => text.trim() === '' && picks.length === 0

export const canPost = (draft: PostDraft) => !isEmpty(draft) && !isTooLong(draft.text)

/** The post that is being written. After a new start of the app its words are still there, its photos aren't. */
export class Composing extends Store<PostDraft> {
  /** What was handed over last lies among the forms until the queue has it. */
  #posted: string | undefined

  constructor(private readonly parts: Parts) {
    super({ picks: [], ...writtenIn(parts.forms.get('moment')) })
    void this.#dropIfPosted()
  }

  protected override whileHeard() {
    this.#follow()
    return this.parts.forms.subscribe(this.#follow)
  }

  /** Another window of the app may have written on, chosen other people, or posted it. */
  #follow = () => {
    const written = this.parts.forms.get('moment')
    if (!written) {
      if (this.snapshot().text) this.change({ text: '', key: undefined })
    } else if (written.key !== this.#posted) this.takeLoaded(writtenIn(written))
  }

  /** The app may have ended between handing it over and dropping it here. */
  async #dropIfPosted() {
    const found = this.snapshot()
    if (found.key && (await this.parts.queue.holds(found.key)) && this.snapshot() === found)
      this.#write(nothing)
  }

  /** Goes on with a post that couldn't be sent, unless another one is being written. */
  resume({ key }: PendingMoment) {
    const { picks, text } = this.snapshot()
    if (text || picks.length > 0) return
    const post = this.parts.queue.takeBack(key)
    if (!post) return
    const { attempt, audience, visibility } = post
    this.#write({ text: post.text, picks: post.picks, visibility, audience, attempt, key: undefined })
  }

  write = (text: string) => this.#write({ text })

  setVisibility = (visibility: MomentVisibility, audience: MomentAudience) =>
    this.#write({ visibility, audience })

  add(items: readonly PickedMedia[]) {
    const added = items.map((item) => pickOf(item, crypto.randomUUID()))
    const before = this.snapshot().picks
    const { note, picks } = mergeMomentPicks(before, added)
    releasePicks([...before, ...added].filter((pick) => !picks.includes(pick)))
    this.change({ picks })
    if (note) this.parts.say(note)
    for (const { key, kind, media, url } of picks)
      if (kind === 'video' && !url && media.file) void this.#addPoster(key, media.file)
  }

  removePick(key: string) {
    const { picks } = this.snapshot()
    releasePicks(picks.filter((pick) => pick.key === key))
    this.change({ picks: picks.filter((pick) => pick.key !== key) })
  }

  /** Hands it over to be sent. */
  post() {
    const draft = this.snapshot()
    if (isTooLong(draft.text)) this.parts.say(tr('最多 2000 字'))
    if (!canPost(draft)) return false
    this.#posted = draft.key
    this.change({ ...nothing, key: undefined, attempt: undefined })
    void this.#handOver({ ...draft, text: draft.text.trim() })
    return true
  }

  /** Its words go once the queue has them on the phone. */
  async #handOver(draft: PostDraft) {
    const { forms, queue } = this.parts
    await queue.enqueueMoment(draft)
    if (forms.get('moment')?.key === draft.key) forms.drop('moment')
  }

  /** Gives up what was written. */
  drop() {
    const draft = this.snapshot()
    releasePicks(draft.picks)
    this.#write({ ...nothing, attempt: undefined })
    this.parts.queue.recall(draft)
  }

  async #addPoster(key: string, video: Blob) {
    const poster = await this.parts.makePoster(video)
    if (!poster) return
    const { picks } = this.snapshot()
    this.change({ picks: picks.map((pick) => (pick.key === key ? withOwnUrl(pick, poster.bytes) : pick)) })
  }

  #write(changes: Partial<PostDraft>) {
    const { audience, key = crypto.randomUUID(), text, visibility } = { ...this.snapshot(), ...changes }
    this.change({ ...changes, key: text ? key : undefined })
    if (text) this.parts.forms.keep('moment', { key, text, visibility, ...audience })
    else this.parts.forms.drop('moment')
  }
}
