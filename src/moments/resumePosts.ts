import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { outboxStorage } from '#shared/outboxStorage.ts'
import { keptPostsKey } from './queue/KeptPosts.ts'

/** Goes on with the posts that an earlier run of the app didn't get out, whether anybody looks at moments or not. */
export async function resumePosts(ctl: MultiNodeController) {
  const kept = await outboxStorage.get(keptPostsKey(accountKeyOf(ctl))).catch(() => undefined)
  if (!kept) return
  const { momentsFor } = await import('./Moments.ts')
  momentsFor(ctl)
}
