import { accountKeyOf } from '#relay/http/requests.ts'
import { forgetPostDraft } from './compose/keptDraft.ts'
import { postsOnTheirWay } from './queue/postsOnTheirWay.ts'

/** Drops what an account has written and not posted. */
export function forgetPosts(former: { account: string; username: string }) {
  const account = accountKeyOf(former)
  forgetPostDraft(account)
  postsOnTheirWay.forget(account)
}
