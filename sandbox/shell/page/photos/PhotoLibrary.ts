/*
 * Describes a made-up photo library and delivers its pictures on demand. The list holds
 * descriptions only: the number in an id seeds the picture that a worker paints when `picture` or
 * `original` is called, while the originals of videos and GIFs come from ready-made blobs. Taking
 * and removing photos both go through `#change`, which swaps the whole list and then tells the
 * listeners. Albums are computed afresh from the current list at each call, so nobody has to keep
 * them in step.
 */
import { film, filmMs, filmSize, gif } from './movingPictures.ts'
import type { Order } from './painter.ts'
import Painter from './painter.ts?worker&inline'

export interface Photo {
  id: string
  kind: 'image' | 'video'
  mime: string
  w: number
  h: number
  durationMs?: number
  size: number
  animated?: boolean
  /** When it was changed last, in seconds. */
  v: number
  addedAt: number
}

interface Album {
  id: string
  kind: string
  key?: string
  title: string
  sub?: string
  photos: readonly Photo[]
}

interface LibraryChange {
  removed: readonly string[]
}

export type Kinds = 'image' | 'video' | 'mixed'

const hour = 3_600_000
const sides = [
  [4032, 3024],
  [3024, 4032],
  [4032, 3024],
  [1179, 2556],
] as const

/** What lies in the phone's library, newest first. Every picture is painted when somebody looks at it. */
export class PhotoLibrary {
  #photos: readonly Photo[]
  #painter: Worker | undefined
  #taken = 0
  #listeners: ((change: LibraryChange) => void)[] = []

  constructor(count: number) {
    const now = Date.now()
    // Numbers fall as age grows, which gives the order newest first: of three photos, `photo-3` is
    // 1.7 hours old and `photo-1` is 5.1 hours old.
    this.#photos = Array.from({ length: count }, (_, at) => photo(count - at, now - (at + 1) * 1.7 * hour))
  }

  find = (id: string) => this.#photos.find((known) => known.id === id)

  all = (kinds: Kinds) => this.#photos.filter(({ kind }) => kinds === 'mixed' || kind === kinds)

  /** Somebody takes a picture. */
  take(): Photo {
    // `photo` reads the counter before the id raises it, so the first shot is described by number
    // 100000 but called `new-1`. It is painted from seed 1, the number in its id.
    const taken = { ...photo(100_000 + this.#taken, Date.now()), id: `new-${++this.#taken}` }
    this.#change([taken, ...this.#photos])
    return taken
  }

  remove(ids: readonly string[]) {
    this.#change(
      this.#photos.filter(({ id }) => !ids.includes(id)),
      ids,
    )
  }

  onChange(listener: (change: LibraryChange) => void) {
    this.#listeners.push(listener)
  }

  albums(kinds: Kinds, platform: 'ios' | 'android'): Album[] {
    const photos = this.all(kinds)
    // Takes the last of each group of `step`, counted within the photos of the wanted kinds: a
    // step of 25 gives positions 24, 49 and so on, and nothing from a shorter list.
    const every = (step: number) => photos.filter((_, at) => at % step === step - 1)
    const shots = photos.filter(({ w }) => w === 1179)
    return [
      { id: 'all', kind: 'all', title: 'All', photos },
      {
        id: 'videos',
        kind: 'videos',
        key: 'videos',
        title: 'Videos',
        photos: photos.filter(({ kind }) => kind === 'video'),
      },
      ...(platform === 'android'
        ? [
            {
              id: 'camera',
              kind: 'folder',
              key: 'camera',
              title: 'DCIM',
              photos: photos.filter(({ w }) => w !== 1179),
            },
            {
              id: 'downloads',
              kind: 'folder',
              key: 'downloads',
              title: 'Download',
              sub: '3 个文件夹',
              photos: every(25),
            },
          ]
        : []),
      { id: 'screenshots', kind: 'folder', key: 'screenshots', title: 'Screenshots', photos: shots },
      { id: 'favorites', kind: 'folder', key: 'favorites', title: 'Favourites', photos: every(50) },
      { id: 'shop', kind: 'folder', title: '城西店装修现场照片（五月到七月）', photos: every(57) },
      { id: 'empty', kind: 'folder', title: 'Nothing', photos: [] },
    ]
  }

  /** Some lie in the cloud only, until they are asked for. */
  isInCloud = ({ id }: Photo) => numberOf(id) % 37 === 5

  /** Some files are damaged. */
  isDamaged = ({ id }: Photo) => numberOf(id) % 97 === 11

  /** The picture within so many points, cut to a square on demand. */
  async picture({ id, w, h }: Photo, longest: number, square = false): Promise<Blob> {
    // Never enlarges: 4032 by 3024 within 400 points becomes 400 by 300, but a GIF of 64 by 64
    // stays as it is. A square ignores this scale and is always `longest` on both sides.
    const scale = Math.min(1, longest / Math.max(w, h))
    const [width, height] = square ? [longest, longest] : [w * scale, h * scale].map(Math.round)
    return this.#paint({ seed: numberOf(id), width: width!, height: height!, type: 'image/jpeg' })
  }

  /** The file itself. */
  async original(item: Photo): Promise<Blob> {
    if (item.kind === 'video') return film()
    if (item.mime === 'image/gif') return gif()
    return this.#paint({ seed: numberOf(item.id), width: item.w, height: item.h, type: item.mime })
  }

  #change(photos: readonly Photo[], removed: readonly string[] = []) {
    // The new list must be in place before the listeners run, because they may read the library at
    // once. The old array is left unchanged, so albums handed out earlier keep their photos.
    this.#photos = photos
    for (const listener of this.#listeners) listener({ removed })
  }

  #paint(order: Order) {
    // The worker starts with the first order and serves all later ones. Each order brings its own
    // channel, so answers can't be mixed up when several pictures are under way.
    this.#painter ??= new Painter()
    const { port1, port2 } = new MessageChannel()
    this.#painter.postMessage(order, [port2])
    return new Promise<Blob>((resolve) => {
      port1.onmessage = ({ data }) => {
        port1.close()
        resolve(data as Blob)
      }
    })
  }
}

/**
 * Works for both forms of id, since it takes what follows the first hyphen: `photo-42` gives 42
 * and `new-3` gives 3.
 */
const numberOf = (id: string) => Number(id.slice(id.indexOf('-') + 1))

function photo(number: number, addedAt: number): Photo {
  const common = { id: `photo-${number}`, v: Math.floor(addedAt / 1000), addedAt: Math.floor(addedAt) }
  // The order of the tests matters where both fit: 130 leaves 4 when divided by 9 and 6 when
  // divided by 31, and is a video. Number 6 is a GIF, and 3 falls through to the last of the
  // sides, a PNG screenshot.
  if (number % 9 === 4)
    return { ...common, kind: 'video', mime: 'video/mp4', ...filmSize, durationMs: filmMs, size: 400_000 }
  if (number % 31 === 6)
    return { ...common, kind: 'image', mime: 'image/gif', w: 64, h: 64, size: 10_000, animated: true }
  const [w, h] = sides[number % sides.length]!
  return { ...common, kind: 'image', mime: w === 1179 ? 'image/png' : 'image/jpeg', w, h, size: w * h * 0.2 }
}
