import { accountKeyOf } from '#relay/http/requests.ts'
import { pendingMomentQueue } from './queue/pendingMomentQueue.ts'

/** Drops what an account wanted to post. */
export function forgetPosts(former: { account: string; username: string }) {
  pendingMomentQueue.forget(accountKeyOf(former))
}
