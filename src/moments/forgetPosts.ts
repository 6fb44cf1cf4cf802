import { accountKeyOf } from '#relay/http/requests.ts'
import { postsOnTheirWay } from './queue/postsOnTheirWay.ts'

/** Drops what an account wanted to post. */
export function forgetPosts(former: { account: string; username: string }) {
  postsOnTheirWay.forget(accountKeyOf(former))
}
