import { cacheFileExists } from '#files/phone/cacheFiles.ts'
import type { CollectedFile } from '#files/phone/downloadSink.ts'
import { removeStagingDir } from '#files/phone/staging.ts'

const keptMs = 10 * 60_000

export interface Downloaded {
  file: CollectedFile
  name: string
  mediaType: string
  size: number
}

/** Files that came from a computer a moment ago, so that whoever shares what they have just saved doesn't wait again. */
export class RecentDownloads {
  readonly #known = new Map<string, Downloaded & { at: number; after: unknown }>()

  constructor(
    private readonly now: () => number,
    /** The last thing said: the assistant may have corrected a file since, and left its size as it was. */
    private readonly lastMessage: () => unknown,
    private readonly exists = cacheFileExists,
  ) {}

  /** Nothing if the file may have changed since, or if its copy has gone. */
  async find(path: string, readSize: () => Promise<number | undefined>): Promise<Downloaded | undefined> {
    const known = this.#known.get(path)
    if (known?.file.kind !== 'cache' || this.now() - known.at >= keptMs) return undefined
    if (known.after !== this.lastMessage()) return undefined
    return (await this.exists(known.file.path)) && (await readSize()) === known.size ? known : undefined
  }

  /** Only a phone has a place for copies; a browser would hold them in its memory. */
  keep(path: string, found: Downloaded) {
    if (found.file.kind !== 'cache') return
    const old = this.#known.get(path)?.file
    if (old?.kind === 'cache' && old.path !== found.file.path) void removeStagingDir(old.path)
    this.#known.set(path, { ...found, at: this.now(), after: this.lastMessage() })
  }
}
