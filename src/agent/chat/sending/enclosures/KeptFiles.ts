import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'

/** A file of an unsent message: its bytes, or how the message names it once it was uploaded. */
export interface KeptFile {
  id: string
  name: string
  type: string
  size: number
  isVideo: boolean
  bytes?: Blob
  ref?: string
}

interface Schema extends DBSchema {
  files: { key: [string, string]; value: KeptFile & { at: number } }
}

/** Larger ones would fill the phone. */
const mostBytes = 200 * 1024 * 1024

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
      return rows.sort((a, b) => a.at - b.at)
    })

  put = (draft: string, file: KeptFile, at: number) =>
    this.#inTurn(async () => {
      const { bytes, ref } = file
      if (ref || (bytes && bytes.size <= mostBytes))
        await (await this.#open()).put('files', { ...file, at }, [draft, file.id])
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
