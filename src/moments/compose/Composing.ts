import { tr } from '#i18n/locale.ts'
import type { KeptForms } from '#im/data/keptForms.ts'
import type { VideoPoster } from '#media/capture/makeVideoPoster.ts'
import { pickedFromAlbum, readAlbumPick } from '#media/picker/handles/albumPick.ts'
import { albumPicture } from '#media/picker/handles/albumPicture.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { filledText, readRows, textOf } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { PendingMoment, PostDraft, PostQueue } from '../queue/PostQueue.ts'
import { type MomentPick, pickOf, releasePicks, withOwnUrl } from '../queue/picks.ts'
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

const picksOf = (items: readonly PickedMedia[]) => items.map((item) => pickOf(item, crypto.randomUUID()))

export const isTooLong = (text: string) => countCodePoints(text) > momentLimits.text

export const isEmpty = ({ picks, text }: PostDraft) => text.trim() === '' && picks.length === 0

export const canPost = (draft: PostDraft) => !isEmpty(draft) && !isTooLong(draft.text)

/** The post that is being written. After a new start of the app it is still there, with what came from the phone's album. */
export class Composing extends Store<PostDraft> {
  /** What was handed over last lies among the forms until the queue has it. */
  #posted: string | undefined
  readonly #checked: Promise<unknown>

  constructor(private readonly parts: Parts) {
    const written = parts.forms.get('moment')
    const album = readRows(written?.album, readAlbumPick)
    super({ picks: picksOf(album.map((pick) => pickedFromAlbum(pick))), ...writtenIn(written) })
    this.#checked = this.#dropIfPosted()
  }

  protected override whileHeard() {
    this.#follow()
    void this.#checked.then(this.#addPictures)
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
    if (!found.key || !(await this.parts.queue.holds(found.key)) || this.snapshot() !== found) return
    releasePicks(found.picks)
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
    const added = picksOf(items)
    const before = this.snapshot().picks
    const { note, picks } = mergeMomentPicks(before, added)
    releasePicks([...before, ...added].filter((pick) => !picks.includes(pick)))
    this.#write({ picks })
    if (note) this.parts.say(note)
    this.#addPictures()
  }

  removePick(key: string) {
    const { picks } = this.snapshot()
    releasePicks(picks.filter((pick) => pick.key === key))
    this.#write({ picks: picks.filter((pick) => pick.key !== key) })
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

  /** Neither a browser's videos have one, nor what was picked in an earlier run of the app. */
  #addPictures = () => {
    for (const pick of this.snapshot().picks) if (!pick.url) void this.#addPicture(pick)
  }

  async #addPicture({ key, media }: MomentPick) {
    const { file } = media
    const picture = file
      ? (await this.parts.makePoster(file))?.bytes
      : await albumPicture(media).catch(() => undefined)
    if (!picture) return
    const { picks } = this.snapshot()
    this.change({
      picks: picks.map((pick) => (pick.key === key && !pick.url ? withOwnUrl(pick, picture) : pick)),
    })
  }

  #write(changes: Partial<PostDraft>) {
    const draft = { ...this.snapshot(), ...changes }
    const { audience, key = crypto.randomUUID(), picks, text, visibility } = draft
    const album = picks.flatMap(({ media }) => media.album ?? [])
    const isKept = text !== '' || album.length > 0
    this.change({ ...changes, key: isKept ? key : undefined })
    if (isKept) this.parts.forms.keep('moment', { key, text, visibility, ...audience, album })
    else this.parts.forms.drop('moment')
  }
}
