import type { ChunkSource } from '#files/chunkSource.ts'
import type { MediaKind } from '#platform/plugins/mediaLibrary.ts'
import type { AlbumPick } from './albumPick.ts'

/** Why something couldn't be read, in the words of `mediaFailureText`. */
export interface ReadFailure {
  ok: false
  reason: string
  detail?: string
}

export type FileRead = { ok: true; file: File } | ReadFailure
export type SourceRead = { ok: true; source: ChunkSource } | ReadFailure

export interface ReadProgress {
  /** "cloud", "transcode", "copy" and others while the phone prepares the item; "read" once its bytes are here. */
  phase: string
  fraction: number
}

/** A photo or video that was picked. Its bytes are read when they are needed; whoever holds it has to release it. */
export interface PickedMedia {
  readonly id: string
  readonly kind: MediaKind
  readonly source: 'library' | 'file'
  readonly name: string
  readonly mime: string
  readonly size?: number
  readonly w?: number
  readonly h?: number
  readonly durationMs?: number
  readonly animated?: boolean
  /** Addresses for showing it at once, for as long as it isn't released. */
  readonly thumbUrl?: string
  readonly previewUrl?: string
  /** What a file input gave. */
  readonly file?: File
  /** With it an item of the phone's album can be read anew after the app has ended. */
  readonly album?: AlbumPick
  readFile(): Promise<FileRead>
  /** Gives it in parts, so that a large video is never in memory as a whole. */
  chunkSource(): Promise<SourceRead>
  onProgress(listener: (progress: ReadProgress) => void): () => void
  cancel(): void
  release(): void
}
