import {
  imMediaCacheFullAt,
  imMediaCacheStats,
  purgeImMediaCache,
  resyncImMediaIndex,
} from '#files/mediaCaches.ts'
import { deleteDownloadedFiles, imFilesSummary, readImFilesIndex } from '#files/relay/downloadedFiles.ts'
import type { ImMediaKind, ImMediaStats } from '#files/relay/ImMediaCache.ts'
import { Store } from '#shared/Store.ts'

/** A kind of media, the files that the user has downloaded, or everything. */
export type CachePart = ImMediaKind | 'file' | 'all'

interface View {
  media: ImMediaStats
  files: { count: number; bytes: number }
  /** The phone had no room for a file since something was cleared last. */
  isFull: boolean
  isClearing: boolean
}

/** What chats have left on this phone. It goes only when the user says so. */
export class MediaCache extends Store<View> {
  constructor(private readonly account: string) {
    super({ ...readNow(account), isClearing: false })
  }

  refresh = async () => {
    this.change(readNow(this.account))
    const media = await resyncImMediaIndex()
    if (media) this.change({ media })
  }

  usageOf(part: CachePart): { count: number; bytes: number } {
    const { media, files } = this.snapshot()
    if (part === 'file') return files
    if (part !== 'all') return media.byKind[part]
    return { count: media.count + files.count, bytes: media.bytes + files.bytes }
  }

  /** True when this call has cleared it. */
  clear = async (part: CachePart) => {
    if (this.snapshot().isClearing) return false
    this.change({ isClearing: true })
    const isClear = await this.#purge(part).then(
      () => true,
      () => false,
    )
    await this.refresh().catch(() => {})
    this.change({ isClearing: false })
    return isClear
  }

  async #purge(part: CachePart) {
    if (part !== 'file') await purgeImMediaCache(part === 'all' ? undefined : part)
    if (part === 'file' || part === 'all') await deleteDownloadedFiles(this.account)
  }
}

const readNow = (account: string): Omit<View, 'isClearing'> => ({
  media: imMediaCacheStats(),
  files: imFilesSummary(readImFilesIndex(account)),
  isFull: imMediaCacheFullAt() > 0,
})
