/*
 * Persists unsent posts in two places: a JSON list of rows for each author, and the photo and
 * video files under the keys of post and pick. `add` writes the row before it copies files, and
 * `takeOver` waits for other windows to close, claims their rows and rebuilds the posts from both
 * places. The set `#own` ties these together: `add` and a claim put keys in, `drop` takes them
 * out, and copying looks there to learn whether the post still matters.
 */
import { tr } from '#i18n/locale.ts'
import { type AlbumPick, pickedFromAlbum, readAlbumPick } from '#media/picker/handles/albumPick.ts'
import { createFileHandle } from '#media/picker/handles/FileHandle.ts'
import { copyToKeep } from '#media/upload/copyToKeep.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { type Windows, windows } from '#platform/windows.ts'
import { definedFields } from '#shared/definedFields.ts'
import { parseJson } from '#shared/json.ts'
import { type OutboxStorage, outboxStorage } from '#shared/outboxStorage.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { normalizeAudience, readVisibility } from '../records/audience.ts'
import { readVideo } from '../records/moment.ts'
import { readAttempt } from './ownPosts.ts'
import type { PendingMoment } from './PostQueue.ts'
import { type MomentPick, pickOf } from './picks.ts'

const prefix = 'tovra.moments.waiting.'
export const keptPostsKey = (author: string) => prefix + JSON.stringify([author])

interface KeptPick extends Pick<MomentPick, 'fileId' | 'key' | 'kind' | 'video'> {
  name: string
  /** Where the phone finds it of which there is no copy. */
  album?: AlbumPick
}

interface Row extends Omit<PendingMoment, 'picks' | 'status'> {
  picks: readonly KeptPick[]
  /** The window of the app that looks after it. */
  window: string
}

interface Parts {
  storage: Pick<OutboxStorage, 'change' | 'get'>
  files: {
    get(key: string): Promise<File | undefined>
    set(key: string, file: File): Promise<unknown>
    deleteAll(prefix: string): Promise<unknown>
  }
  windows: Pick<Windows, 'own' | 'whenClosed'>
}

/**
 * A stored value that isn't a `File` reads as absent.
 */
const stored: Parts = {
  storage: outboxStorage,
  files: new ValueStore('tovra-moments-waiting', 'files', (value) =>
    value instanceof File ? value : undefined,
  ),
  windows,
}

/** The posts that aren't out yet as they lie on the phone, with all but the largest of their photos and videos. */
export class KeptPosts {
  /** Keys of those that this window looks after. */
  readonly #own = new Set<string>()

  constructor(private readonly parts: Parts = stored) {}

  /** Settles once the post would outlive the app, as far as the phone has room for it. */
  async add(post: PendingMoment) {
    // Has to come before the copying: `#copy` stores nothing for a post that isn't in `#own`, and
    // deletes what is there.
    this.#own.add(post.key)
    await this.keep(post)
    // Awaited, since these picks have no album from which they could be read again.
    await this.#copy(
      post.key,
      post.picks.filter(({ media }) => !media.album),
    )
    // The rest can be read anew, unless the user deletes it from the album before the post is out.
    void this.#copy(
      post.key,
      post.picks.filter(({ media }) => media.album),
    )
  }

  /**
   * Copies one pick after the other. `drop` may run during any of the waits, so ownership is
   * checked after each copy is made and once more at the end: a file whose writing had begun
   * before `drop` deleted the others would otherwise stay behind without a row.
   */
  async #copy(post: string, picks: readonly MomentPick[]) {
    for (const { key, media } of picks) {
      const file = await copyToKeep(media)
      if (file && this.#own.has(post)) await this.parts.files.set(fileKey(post, key), file)
    }
    if (!this.#own.has(post)) await this.#dropFiles(post)
  }

  /** How far it has got. */
  keep = (post: PendingMoment) =>
    this.#change(post.author, (rows) => [
      rowOf(post, this.parts.windows.own),
      ...rows.filter(({ key }) => key !== post.key),
    ])

  async drop({ author, key }: Pick<PendingMoment, 'author' | 'key'>) {
    // Goes first, so that a copy still under way stores no further files while the row and the
    // files are being removed.
    this.#own.delete(key)
    await this.#change(author, (rows) => rows.filter((row) => row.key !== key))
    await this.#dropFiles(key)
  }

  has = async ({ author, key }: Pick<PendingMoment, 'author' | 'key'>) =>
    (await this.#rowsOf(author)).some((row) => row.key === key)

  async forget(author: string) {
    for (const row of await this.#rowsOf(author)) await this.drop(row)
  }

  /** Brings what an earlier run of the app has left, and what another window leaves when it is closed. */
  async takeOver(author: string, found: (posts: readonly PendingMoment[]) => void) {
    const rows = await this.#rowsOf(author)
    // Posts of this window are left out, and each other window is waited for once, however many
    // rows it has. The waiting isn't awaited, so `takeOver` settles early and `found` may be
    // called once for each window.
    const left = new Set(rows.filter(({ key }) => !this.#own.has(key)).map(({ window }) => window))
    for (const window of left) {
      void this.parts.windows.whenClosed(window).then(async () => {
        const posts = await this.#claim(author, window)
        if (posts.length > 0) found(posts)
      })
    }
  }

  async #claim(author: string, window: string) {
    const { own } = this.parts.windows
    let claimed: readonly Row[] = []
    // The rows are read anew inside the change, because time has passed since `takeOver` read
    // them. One that another window has claimed meanwhile carries that window's id and no longer
    // matches.
    await this.#change(author, (rows) => {
      claimed = rows.filter((row) => row.window === window && !this.#own.has(row.key))
      return rows.map((row) => (claimed.includes(row) ? { ...row, window: own } : row))
    })
    // From here on a further `takeOver` passes these over.
    for (const { key } of claimed) this.#own.add(key)
    return Promise.all(claimed.map(this.#restore))
  }

  /**
   * Looks for each pick's media in order: the kept copy, then the album. A pick with neither still
   * counts if it has a `fileId`, with an empty file of the same name in its place; without one it
   * is lost.
   */
  #restore = async ({ window: _, ...row }: Row): Promise<PendingMoment> => {
    const picks = await Promise.all(
      row.picks.map(async ({ album, name, ...pick }): Promise<MomentPick | undefined> => {
        const file = await this.parts.files.get(fileKey(row.key, pick.key))
        const media = file ? createFileHandle(file) : album && pickedFromAlbum(album)
        // The kept fields are spread last, so they win over what `pickOf` derives from the media.
        if (media) return { ...pickOf(media, pick.key), ...pick }
        return pick.fileId ? { ...pick, media: createFileHandle(new File([], name)) } : undefined
      }),
    )
    const there = picks.filter((pick) => pick !== undefined)
    // If one of three picks is lost, the post comes back with two, an error and no retry. A whole
    // post keeps the error and `retryable` of its row.
    const isWhole = there.length === picks.length
    return {
      ...row,
      picks: there,
      status: 'failed',
      ...(!isWhole && { error: tr('原文件已不在,请重新选择发送'), retryable: false }),
    }
  }

  /**
   * A failed read counts as no rows.
   */
  #rowsOf = async (author: string) =>
    readKept(await this.parts.storage.get(keptPostsKey(author)).catch(() => undefined))

  #dropFiles = (key: string) => this.parts.files.deleteAll(fileKey(key, ''))

  /** A full phone keeps nothing: the post goes out all the same if the app lives on. */
  async #change(author: string, edit: (rows: readonly Row[]) => readonly Row[]) {
    // When the last row goes, the storage is handed undefined, not an empty list.
    const write = (text: string | undefined) => {
      const rows = edit(readKept(text))
      return rows.length > 0 ? JSON.stringify(rows) : undefined
    }
    await this.parts.storage.change(keptPostsKey(author), write).catch(() => {})
  }
}

/**
 * An empty pick gives the prefix of all files of a post. The slash ends the post's key, so
 * deleting `a1/` leaves `a10/x` alone.
 */
const fileKey = (post: string, pick: string) => `${post}/${pick}`

/**
 * The row becomes JSON, so of the media only the name and the album reference go in. `retryable`
 * is false only for a post that has failed without being marked as retryable; with any other
 * status it is true.
 */
function rowOf({ status, ...post }: PendingMoment, window: string): Row {
  const picks = post.picks.map(({ fileId, key, kind, media, video }) =>
    definedFields({ key, kind, name: media.name, fileId, video, album: media.album }),
  )
  // Whatever was under way is tried again.
  return { ...post, picks, window, retryable: status !== 'failed' || post.retryable === true }
}

const readKept = (text: string | undefined) => readRows(parseJson(text ?? ''), readRow)

/**
 * Key, author and window are indispensable, and a row lacking one is dropped. Other fields fall
 * back: a missing `createdAt` becomes 0, a missing text the empty string.
 */
function readRow(value: unknown): Row | undefined {
  if (!isRecord(value)) return undefined
  const [key, author, window] = [value.key, value.author, value.window].map(filledText)
  if (!key || !author || !window) return undefined
  const { attempt, audience, base, createdAt, error, isUnwanted, picks, retryable, text, visibility } = value
  // `isUnwanted` holds only together with a readable attempt.
  const given = readAttempt(attempt)
  return {
    key,
    author,
    window,
    base: filledText(base),
    text: filledText(text) ?? '',
    createdAt: finiteNumber(createdAt) ?? 0,
    visibility: readVisibility(visibility),
    audience: normalizeAudience(audience),
    attempt: given,
    isUnwanted: isUnwanted === true && given !== undefined,
    error: filledText(error),
    retryable: retryable === true,
    picks: readRows(picks, readPick),
  }
}

/**
 * Only the key is required. Any kind but `video` reads as an image.
 */
function readPick(value: unknown): KeptPick | undefined {
  const key = isRecord(value) && filledText(value.key)
  if (!key) return undefined
  return definedFields({
    key,
    kind: value.kind === 'video' ? ('video' as const) : ('image' as const),
    name: filledText(value.name) ?? '',
    fileId: filledText(value.fileId),
    video: readVideo(value.video),
    album: readAlbumPick(value.album),
  })
}
