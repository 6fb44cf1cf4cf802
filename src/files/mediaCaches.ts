import { HostMediaCache } from './computer/HostMediaCache.ts'
import { clearNativeMedia } from './phone/nativeMedia.ts'
import { ResponseShelf } from './ResponseShelf.ts'
import { ImMediaCache, type ImMediaKind } from './relay/ImMediaCache.ts'

/** Asks the browser once not to clear the caches away by itself. */
function keepForGood() {
  const storage = globalThis.navigator?.storage
  storage
    ?.persisted?.()
    .then((kept) => kept || storage.persist())
    .catch(() => {})
}

const chatFiles = new ImMediaCache({
  shelf: new ResponseShelf('tovra-im-media-v1', globalThis.caches, keepForGood),
})
const hostImages = new HostMediaCache({ shelf: new ResponseShelf('tovra-host-media-v1') })

chatFiles.onPurge((kind) =>
  kind === undefined || kind === 'image' ? Promise.all([hostImages.clear(), clearNativeMedia()]) : undefined,
)

/** A chat file by its id, from the phone when it is there. */
export const fetchImMediaCached: ImMediaCache['fetch'] = (...request) => chatFiles.fetch(...request)
/** Clears the files of one kind, or all with the pictures of computers; signing out does the latter. */
export const purgeImMediaCache = (kind?: ImMediaKind) => chatFiles.purge(kind)
/** What was seen here belongs to whoever saw it. */
export const forgetSeenMedia = () => purgeImMediaCache()
export const onImMediaPurge: ImMediaCache['onPurge'] = (listener) => chatFiles.onPurge(listener)
export const imMediaCacheStats = () => chatFiles.stats()
export const resyncImMediaIndex = () => chatFiles.resync()
export const imMediaCacheFullAt = () => chatFiles.fullAt()

/** A picture of one of the user's computers. */
export const loadHostImage: HostMediaCache['load'] = (request) => hostImages.load(request)
