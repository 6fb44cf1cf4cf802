import { systemClock } from '#platform/clock.ts'
import { KeptPosts } from './KeptPosts.ts'
import { PostQueue } from './PostQueue.ts'
import { uploadPick } from './uploadPick.ts'

/** One queue for all accounts that sign in while the app runs. */
export const postsOnTheirWay = new PostQueue({
  clock: systemClock,
  randomId: () => crypto.randomUUID(),
  upload: uploadPick,
  kept: new KeptPosts(),
})
