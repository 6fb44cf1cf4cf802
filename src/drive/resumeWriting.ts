import { keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { SharedCtl } from './shared/sharedKind.ts'
import { unsentWritingKey } from './shared/unsentWriting.ts'

/**
 * Sends what an earlier run or another window of the app has taken down for tables and documents and left, whether
 * anybody opens them or not.
 */
export async function resumeWriting(ctl: SharedCtl) {
  const { isCurrent, me } = signedInTo(ctl)
  const key = unsentWritingKey(me)
  if (keyValue.get(key) === undefined) {
    const stop = watchKeyValue((changed) => {
      if (isCurrent() && changed !== key) return
      stop()
      if (isCurrent()) void resumeWriting(ctl)
    })
    return
  }
  const fetched = await Promise.all([
    import('./documents/docKind.ts'),
    import('./tables/tableKind.ts'),
  ]).catch(() => undefined)
  if (!fetched || !isCurrent()) return
  const [{ cloudDocs }, { cloudTables }] = fetched
  cloudDocs(ctl)
  cloudTables(ctl)
}
