/*
 * Lets a file that the browser already holds be used like any other picked media. Its bytes are
 * there from the start, so progress, cancelling and releasing do nothing.
 */
import type { ChunkSource } from '#files/chunkSource.ts'
import type { FileRead, PickedMedia, SourceRead } from './PickedMedia.ts'
import { readWithRetry } from './readWithRetry.ts'

/**
 * Decides where the type doesn't say video: "clip.MOV" without a type is one, and what neither
 * test matches is an image.
 */
const videoNames = /\.(?:mp4|m4v|mov|webm|3gpp?|mkv|avi)$/i
let made = 0

/** Wraps what a browser's file input gave. */
export const createFileHandle = (file: File): PickedMedia => new FileHandle(file)

class FileHandle implements PickedMedia {
  /**
   * The counter keeps files made in the same millisecond apart.
   */
  readonly id = `file-${Date.now().toString(36)}-${++made}`
  readonly source = 'file'
  readonly kind
  readonly name
  readonly mime
  readonly size
  #read: FileRead | undefined

  constructor(readonly file: File) {
    const { name, type, size } = file
    this.kind = type.startsWith('video/') || videoNames.test(name) ? ('video' as const) : ('image' as const)
    this.name = name
    this.mime = type || 'application/octet-stream'
    this.size = size
  }

  readFile = async (): Promise<FileRead> => {
    if (this.#read) return this.#read
    const { file, state } = await readWithRetry(this.file)
    // A failure isn't kept, so the next call reads the file again.
    if (state !== 'ok') return { ok: false, reason: 'not_ready', detail: state }
    this.#read = { ok: true, file }
    return this.#read
  }

  chunkSource = async (): Promise<SourceRead> => ({ ok: true, source: chunksOf(this.file) })

  onProgress = () => () => {}
  cancel = () => {}
  release = () => {}
}

const chunksOf = (file: File): ChunkSource => ({
  name: file.name,
  type: file.type || 'application/octet-stream',
  size: file.size,
  // Loads only the bytes asked for, not the whole file.
  slice: async (start, end) => new Uint8Array(await file.slice(start, end).arrayBuffer()),
})
