import { keyValue } from '#platform/keyValue.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { SharedCtl } from './shared/sharedKind.ts'
import { unsentWritingKey } from './shared/unsentWriting.ts'

/** Sends what an earlier run of the app has taken down for tables and documents, whether anybody opens them or not. */
export async function resumeWriting(ctl: SharedCtl) {
  if (keyValue.get(unsentWritingKey(accountKeyOf(ctl))) === undefined) return
  const fetched = await Promise.all([
    import('./documents/docKind.ts'),
    import('./tables/tableKind.ts'),
  ]).catch(() => undefined)
  if (!fetched) return
  const [{ cloudDocs }, { cloudTables }] = fetched
  cloudDocs(ctl)
  cloudTables(ctl)
}
