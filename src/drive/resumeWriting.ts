import { keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { SharedCtl } from './shared/sharedKind.ts'
import { unsentWritingKey, uploadingKey } from './shared/unsentWriting.ts'

/** Goes on with the files that an earlier run of the app was bringing to the drive. */
export async function resumeUploads(ctl: MultiNodeController) {
  const { isCurrent, me } = signedInTo(ctl)
  if (keyValue.get(uploadingKey(me)) === undefined) return
  const fetched = await import('./uploads/DriveUploads.ts').catch(() => undefined)
  if (isCurrent()) fetched?.driveUploadsFor(ctl)
}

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
