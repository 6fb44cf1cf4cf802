import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import type { RecorderFormat } from './recorderFormats.ts'
import { isRunning, markRunning } from './runningRecordings.ts'

/** A recording as far as it got. */
export interface UnfinishedRecording {
  blob: Blob
  mediaType: string
  extension: RecorderFormat['extension']
  durationMs: number
  waveform: number[]
}

type Progress = Omit<UnfinishedRecording, 'blob'>

interface Piece extends Progress {
  key: string
  at: number
  bytes: ArrayBuffer
}

interface Schema extends DBSchema {
  pieces: { key: [string, number]; value: Piece }
}

const piecesOf = (key: string) => IDBKeyRange.bound([key], [key, []])

/**
 * Holds what a running recording has taken in so far, so that a page that goes away in the middle of it loses nothing.
 * A key has one recording; whoever has it safe elsewhere removes it here.
 */
export class UnfinishedRecordings {
  readonly #open = lazyDatabase<Schema>('tovra_mobile_unfinished_recordings', 1, (database) => {
    database.createObjectStore('pieces', { keyPath: ['key', 'at'] })
  })
  readonly #inTurn = oneAfterAnother()

  /** Says that the recording is being made; the answer ends that. */
  begin = markRunning

  /** Adds the piece that comes at this place; one that comes after the recording was removed has no place. */
  add(key: string, at: number, piece: Blob, progress: Progress) {
    return this.#inTurn(async () => {
      const bytes = await piece.arrayBuffer()
      const database = await this.#open()
      // The rest of a longer recording under this key would be heard behind the new one.
      if (at === 0) await database.delete('pieces', piecesOf(key))
      else if (!(await database.getKey('pieces', [key, at - 1]))) return
      await database.put('pieces', { ...progress, key, at, bytes })
    })
  }

  /** Nothing while the recording is still being made. */
  load(key: string): Promise<UnfinishedRecording | undefined> {
    return this.#inTurn(async () => {
      if (await isRunning(key)) return undefined
      const pieces = await (await this.#open()).getAll('pieces', piecesOf(key))
      const last = pieces.at(-1)
      if (!last) return undefined
      const { mediaType, extension, durationMs, waveform } = last
      const blob = new Blob(
        pieces.map(({ bytes }) => bytes),
        { type: mediaType },
      )
      return { blob, mediaType, extension, durationMs, waveform }
    })
  }

  /** The keys of all recordings that begin so. */
  keys(start: string) {
    return this.#inTurn(async () => {
      const range = IDBKeyRange.bound([start], [`${start}\uffff`])
      const pieces = await (await this.#open()).getAllKeys('pieces', range)
      return [...new Set(pieces.map(([key]) => key))]
    })
  }

  remove(key: string) {
    return this.#inTurn(async () => (await this.#open()).delete('pieces', piecesOf(key)))
  }

  /** Removes all recordings whose keys begin so. */
  removeAll(start: string) {
    return this.#inTurn(async () =>
      (await this.#open()).delete('pieces', IDBKeyRange.bound([start], [`${start}\uffff`])),
    )
  }
}

export const unfinishedRecordings = new UnfinishedRecordings()
