import type { DBSchema } from 'idb'
import { type AlbumPick, readAlbumPick } from '#media/picker/handles/albumPick.ts'
import { lazyDatabase } from '#platform/database.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'

/**
 * A file of an unsent message: its bytes or where the phone's album has it, or how the message names it once it was
 * uploaded. Without any of these the phone knows only that it belongs to the message.
 */
export interface KeptFile {
  id: string
  name: string
  type: string
  size: number
  isVideo: boolean
  bytes?: Blob
  album?: AlbumPick
  ref?: string
}

interface Schema extends DBSchema {
  files: { key: [string, string]; value: KeptFile & { at: number } }
}

/** Larger ones would fill the phone. */
const mostBytes = 200 * 1024 * 1024

/** What the phone keeps of a file. */
export const keptForm = ({ bytes, album, ...file }: KeptFile): KeptFile => ({
  ...file,
  ...(!file.ref && bytes && bytes.size <= mostBytes && { bytes }),
  ...(!file.ref && album && { album }),
})

export function readKeptFile(row: unknown): KeptFile | undefined {
  if (!isRecord(row) || typeof row.id !== 'string') return undefined
  const { id, name, type, size, isVideo, bytes, ref } = row
  const album = readAlbumPick(row.album)
  return {
    id,
    name: filledText(name) ?? '',
    type: filledText(type) ?? '',
    size: finiteNumber(size) ?? 0,
    isVideo: isVideo === true,
    ...(bytes instanceof Blob && { bytes }),
    ...(album && { album }),
    ...(filledText(ref) && { ref: filledText(ref) }),
  }
}

/** Keeps the files of unsent messages, by conversation. */
export class KeptFiles {
  readonly #open = lazyDatabase<Schema>('tovra_mobile_draft_files', 1, (database) => {
    database.createObjectStore('files')
  })
  readonly #inTurn = oneAfterAnother()

  /** In the order in which they were added. */
  load = (draft: string): Promise<KeptFile[]> =>
    this.#inTurn(async () => {
      const rows = await (await this.#open()).getAll('files', IDBKeyRange.bound([draft], [draft, []]))
      return readRows(
        rows.sort((a, b) => a.at - b.at),
        readKeptFile,
      )
    })

  put = (draft: string, file: KeptFile, at: number) =>
    this.#inTurn(async () => {
      const database = await this.#open()
      const keep = (kept: KeptFile) => database.put('files', { ...kept, at }, [draft, file.id])
      const kept = keptForm(file)
      // A full phone has room for its name at least.
      await keep(kept).catch(() => keep({ ...kept, bytes: undefined }))
    })

  remove = (draft: string, id: string) =>
    this.#inTurn(async () => (await this.#open()).delete('files', [draft, id]))

  /** Deletes all whose conversations begin so. */
  forget = (prefix: string) =>
    this.#inTurn(async () => {
      if (!globalThis.indexedDB) return
      await (await this.#open()).delete('files', IDBKeyRange.bound([prefix], [`${prefix}\uffff`]))
    })
}

export const keptFiles = new KeptFiles()
