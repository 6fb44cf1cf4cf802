import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { filledText, isRecord } from '#shared/records.ts'

interface CoverPreview {
  /** Whose cover it is. */
  owner: string
  /** The relay's file of which it is a small copy. */
  file: string
  /** The picture itself, as a data URL. */
  url: string
}

const key = 'contact-cover-previews'
const mostPeople = 12
const mostCharacters = 1_400_000

function readPreview(value: unknown): CoverPreview[] {
  const { owner, file, url } = isRecord(value) ? value : {}
  const isPicture = typeof url === 'string' && url.startsWith('data:image/')
  return filledText(owner) && filledText(file) && isPicture ? [{ owner, file, url } as CoverPreview] : []
}

/** Small copies of the covers that were shown last: at the next start they are there at once. */
export class CoverPreviews {
  constructor(
    private readonly signIn: Pick<Asker, 'isCurrent' | 'me'>,
    private readonly store: KeyValueStore,
  ) {}

  of = (owner: string) => this.#read().find((preview) => preview.owner === owner)

  /** The newest come first; those for which there is no room go. */
  keep(preview: CoverPreview) {
    const others = this.#read().filter(({ owner }) => owner !== preview.owner)
    let room = mostCharacters
    const fitting = [preview, ...others].slice(0, mostPeople).filter(({ url }) => {
      room -= url.length
      return room >= 0
    })
    if (this.signIn.isCurrent()) this.#write(fitting)
  }

  drop(owner: string) {
    if (this.of(owner)) this.#write(this.#read().filter((preview) => preview.owner !== owner))
  }

  #read(): CoverPreview[] {
    const kept = readImAux(this.signIn.me, key, this.store)
    return Array.isArray(kept) ? kept.flatMap(readPreview) : []
  }

  #write = (previews: CoverPreview[]) => writeImAux(this.signIn.me, key, previews, this.store)
}
