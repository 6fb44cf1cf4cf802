import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { atMost } from '#shared/atMost.ts'
import { parseJson } from '#shared/json.ts'
import { Listeners } from '#shared/Listeners.ts'
import { isRecord } from '#shared/records.ts'
import { isAvatarPicture } from '../colleagues/avatarPicture.ts'
import { type FaceSource, type LoadedFace, faces as people } from '../FaceCache.ts'
import { revokeLater } from '../revokeLater.ts'
import { drawMosaic, type MosaicColors } from './drawMosaic.ts'
import { type GroupFace, isAgentAccount } from './groupFaces.ts'

/** What a group's picture is made of. */
export interface MosaicPlan {
  conv: string
  /** Differs whenever the picture would. */
  marker: string
  faces: readonly GroupFace[]
  /** Asked for only when it is drawn: the browser may have to bring all styles up to date for them. */
  colors: () => MosaicColors
}

/** Without a picture none of the faces has one: the letters stay. */
interface StoredMosaic {
  marker: string
  blob: Blob | null
}

interface Mosaic {
  marker: string
  url: string | null
  /** Each face was answered for. Otherwise the next look makes it anew. */
  isWhole: boolean
}

/** A picture on its way. One that was overtaken, or whose owner has signed out, is dropped. */
interface Making {
  marker: string
  done: Promise<void>
}

interface Parts {
  stored: Pick<ValueStore<StoredMosaic>, 'delete' | 'deleteAll' | 'get' | 'set'>
  store: KeyValueStore
  loadFace: (source: FaceSource, account: string) => Promise<LoadedFace>
  draw: typeof drawMosaic
}

const keyPrefix = 'g:'
const keysKey = 'tovra.im.groupAvatar.keys'
const mostMosaics = 300

/** The pictures of groups, made of their members' faces and kept, so that a list needn't load nine for each row. */
export class GroupMosaics {
  /** Last used last. */
  readonly #made = new Map<string, Mosaic>()
  /** The newest one of each group. */
  readonly #making = new Map<string, Making>()
  readonly #listeners = new Listeners()
  readonly #atMostEight = atMost(8)

  constructor(private readonly parts: Parts) {}

  subscribe = this.#listeners.add

  /** The last picture of a group, until its next one is there. */
  groupAvatarFor = (conv: string) => this.#made.get(conv)?.url ?? undefined

  /** Makes the picture unless it is there. */
  async prepare(source: FaceSource, plan: MosaicPlan) {
    const { conv, marker } = plan
    const known = this.#made.get(conv)
    if (known?.marker === marker && known.isWhole) {
      this.#making.delete(conv)
      this.#made.delete(conv)
      this.#made.set(conv, known)
      return
    }
    const under = this.#making.get(conv)
    if (under?.marker === marker) return under.done
    const making: Making = { marker, done: Promise.resolve() }
    const isWanted = () => this.#making.get(conv) === making
    this.#making.set(conv, making)
    making.done = this.#make(source, plan, isWanted).finally(() => {
      if (isWanted()) this.#making.delete(conv)
    })
    return making.done
  }

  async clearGroupAvatarCollages() {
    this.#making.clear()
    for (const { url } of this.#made.values()) revokeLater(url)
    this.#made.clear()
    this.parts.store.remove(keysKey)
    await this.parts.stored.deleteAll(keyPrefix)
  }

  async #make(source: FaceSource, { colors, conv, faces, marker }: MosaicPlan, isWanted: () => boolean) {
    const { draw, stored } = this.parts
    const kept = await stored.get(keyPrefix + conv)
    if (!isWanted()) return
    if (kept?.marker === marker) {
      this.#show(conv, marker, kept.blob, true)
      return this.#touch(conv)
    }
    const answers = await Promise.all(faces.map((face) => this.#pictureOf(source, face)))
    const pictures = answers.map(({ picture }) => picture)
    const blob = pictures.some(Boolean) ? await draw(faces, pictures, colors()) : null
    if (!isWanted() || blob === undefined) return
    const isWhole = answers.every(({ known }) => known)
    this.#show(conv, marker, blob, isWhole)
    if (!isWhole) return
    await Promise.all([stored.set(keyPrefix + conv, { marker, blob }), this.#touch(conv)])
  }

  async #pictureOf(source: FaceSource, { account, avatar }: GroupFace) {
    const { known, url }: LoadedFace = isAgentAccount(account)
      ? { url: (isAvatarPicture(avatar) && avatar) || null, known: true }
      : await this.#atMostEight(() => this.parts.loadFace(source, account))
    return { known, picture: url ? await decoded(url) : undefined }
  }

  #show(conv: string, marker: string, blob: Blob | null, isWhole: boolean) {
    revokeLater(this.#made.get(conv)?.url)
    this.#made.delete(conv)
    this.#made.set(conv, { marker, url: blob && URL.createObjectURL(blob), isWhole })
    const [oldest] = this.#made
    if (oldest && this.#made.size > mostMosaics) {
      this.#made.delete(oldest[0])
      revokeLater(oldest[1].url)
    }
    this.#listeners.tell()
  }

  /** Those that weren't used for longest leave the phone. */
  async #touch(conv: string) {
    const { store, stored } = this.parts
    const known = parseJson(store.get(keysKey) ?? '')
    const keys = [...(Array.isArray(known) ? known.map(String) : []).filter((key) => key !== conv), conv]
    store.set(keysKey, JSON.stringify(keys.slice(-mostMosaics)))
    for (const key of keys.slice(0, -mostMosaics)) await stored.delete(keyPrefix + key)
  }
}

async function decoded(url: string) {
  const image = new Image()
  image.src = url
  return image.decode().then(
    () => image,
    () => undefined,
  )
}

const readMosaic = (value: unknown): StoredMosaic | undefined => {
  if (!isRecord(value) || typeof value.marker !== 'string') return undefined
  const { blob, marker } = value
  return blob === null || blob instanceof Blob ? { marker, blob } : undefined
}

export const groupMosaics = new GroupMosaics({
  stored: new ValueStore('tovra-avatars', 'av', readMosaic),
  store: keyValue,
  loadFace: (source, account) => people.load(source, account),
  draw: drawMosaic,
})

/** Forgets the groups of whoever signed out. */
export const clearGroupAvatars = () => groupMosaics.clearGroupAvatarCollages()
